#include "plans.h"

#include <QPainter>
#include <QPdfWriter>

void writePlans(const QString& file) {
    QPdfWriter writer(file);
    writer.setPageSize(QPageSize(QPageSize::A1));
    writer.setPageOrientation(QPageLayout::Landscape);
    writer.setResolution(300);
    QPainter painter(&writer);
    for (int page = 0; page < 100; ++page) {
        if (page > 0) writer.newPage();
        for (int n = 0; n < 1500; ++n) {
            const int x = n * 761 % 9000, y = n * 457 % 6400;
            painter.drawLine(x, y, x + n % 300, y + n % 170);
            if (n % 10 == 0) painter.drawText(x, y, "Room " + QString::number(n));
        }
    }
}
