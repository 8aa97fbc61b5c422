#include "newdataset/drawing/sheet.h"

#include "newdataset/drawing/dxf_device.h"

using Align = Draughtsman::Align;
using Ink = Draughtsman::Ink;

namespace sheet {

namespace {

constexpr double left = 641, right = 825, top = 16, bottom = 578;

void cell(Draughtsman& draw, double x, double y, double wide, double high, const QString& caption,
          const QString& value, double height = 5, bool bold = false) {
    draw.pen(Draughtsman::thin);
    draw.noFill();
    draw.box({x, y, wide, high});
    draw.pen(Draughtsman::thin, Ink::Grey);
    draw.text({x + 2, y + 4.4}, 2.4, caption);
    draw.pen(Draughtsman::thin);
    double fitting = height;
    const double room = wide - 5, needed = Draughtsman::width(height, value, bold);
    if (needed > room) fitting *= room / needed;
    draw.text({x + 2.5, y + high - 3.2}, fitting, value, Align::Left, 0, bold);
}

void office(Draughtsman& draw, const TitleBlock& title, double y) {
    const QColor blue(28, 78, 140), pale(150, 178, 208);
    draw.solid({{left + 8, y + 25}, {left + 8, y + 9}, {left + 20, y + 3}, {left + 20, y + 25}}, blue);
    draw.solid({{left + 22, y + 25}, {left + 22, y + 12}, {left + 32, y + 17}, {left + 32, y + 25}}, pale);
    draw.pen(Draughtsman::thin);
    draw.text({left + 38, y + 14}, 7, title.office, Align::Left, 0, true);
    draw.pen(Draughtsman::thin, Ink::Grey);
    draw.text({left + 38, y + 23}, 3.6, QStringLiteral("Civil, structural and building engineers"));
}

void revisions(Draughtsman& draw, const TitleBlock& title, double y) {
    const double row = 8;
    draw.pen(Draughtsman::thin);
    const double widths[] = {14, 26, 116, 28};
    const QString heads[] = {QStringLiteral("Rev"), QStringLiteral("Date"), QStringLiteral("Description"),
                             QStringLiteral("By")};
    const auto line = [&](double at, const QStringList& values, double height) {
        double x = left;
        for (int n = 0; n < 4; ++n) {
            draw.text({x + 2, at - 2.5}, height, values.value(n));
            x += widths[n];
        }
        draw.line(left, at, right, at);
    };
    line(y, {heads[0], heads[1], heads[2], heads[3]}, 2.6);
    const qsizetype shown = qMin<qsizetype>(5, title.revisions.size());
    for (qsizetype n = 0; n < shown; ++n) {
        const auto& one = title.revisions[title.revisions.size() - shown + n];
        line(y - row * double(n + 1),
             {one.legend, one.date.toString(QStringLiteral("dd.MM.yy")), one.what, one.by}, 3);
    }
    double x = left;
    const double highest = y - row * double(shown + 1);
    draw.line(left, highest, right, highest);
    for (int n = 0; n < 3; ++n) {
        x += widths[n];
        draw.line(x, highest, x, y);
    }
}

void stamp(Draughtsman& draw, const QString& status) {
    if (status.isEmpty()) return;
    const bool issued = status == QLatin1String("ISSUED");
    draw.painter().save();
    draw.painter().translate(left + 140, 366);
    draw.painter().rotate(-8);
    draw.pen(1.1, issued ? Ink::Green : Ink::Red);
    draw.noFill();
    const QString words = issued ? QStringLiteral("ISSUED") : status;
    const double wide = Draughtsman::width(6, words, true) + 12;
    draw.painter().drawRoundedRect(QRectF(-wide / 2, -10, wide, 14), 2, 2);
    draw.text({0, 0.2}, 6, words, Align::Centre, 0, true);
    draw.painter().restore();
}

}  // namespace

void frame(Draughtsman& draw, const TitleBlock& title) {
    const DxfGroup group(draw.painter(), QStringLiteral("FRAME"));
    draw.noFill();
    draw.pen(Draughtsman::fine, Ink::Grey);
    draw.box({6, 6, large.width() - 12, large.height() - 12});
    draw.pen(Draughtsman::thick);
    draw.box({16, top, right - 16, bottom - top});
    draw.line(left, top, left, bottom);
    // Marks that help to find a place on the sheet.
    draw.pen(Draughtsman::thin, Ink::Grey);
    for (int n = 1; n <= 8; ++n) {
        const double x = 16 + (right - 16) * (n - 0.5) / 8;
        draw.text({x, 13.5}, 4, QString::number(n), Align::Centre);
        if (n < 8) draw.line(16 + (right - 16) * n / 8, 6, 16 + (right - 16) * n / 8, 16);
    }
    for (int n = 1; n <= 6; ++n) {
        const double y = top + (bottom - top) * (n - 0.5) / 6;
        draw.text({11, y + 2}, 4, QString(QChar('A' + n - 1)), Align::Centre);
        if (n < 6) draw.line(6, top + (bottom - top) * n / 6, 16, top + (bottom - top) * n / 6);
    }

    if (!title.office.isEmpty()) office(draw, title, 432);
    revisions(draw, title, 428);
    draw.pen(Draughtsman::medium);
    draw.line(left, 428, right, 428);
    cell(draw, left, 462, 184, 14, QStringLiteral("Client"), title.client);
    cell(draw, left, 476, 184, 14, QStringLiteral("Project"), title.project);
    draw.pen(Draughtsman::thin);
    draw.box({left, 490, 184, 32});
    draw.pen(Draughtsman::thin, Ink::Grey);
    draw.text({left + 2, 494.4}, 2.4, QStringLiteral("Title"));
    draw.pen(Draughtsman::thin);
    const double size = Draughtsman::width(7.5, title.title) < 340 ? 7.5 : 5.5;
    draw.lines({left + 2.5, 505}, size, 178, title.title, 1.6);
    const double third = 184.0 / 4;
    cell(draw, left, 522, third, 14, QStringLiteral("Drawn"), title.drawn, 4);
    cell(draw, left + third, 522, third, 14, QStringLiteral("Checked"), title.checked, 4);
    cell(draw, left + third * 2, 522, third, 14, QStringLiteral("Date"),
         title.date.toString(QStringLiteral("dd.MM.yyyy")), 4);
    cell(draw, left + third * 3, 522, third, 14, QStringLiteral("Scale"), title.scale, 5, true);
    cell(draw, left, 536, 184, 21, QStringLiteral("Drawing number"), title.number, 11, true);
    cell(draw, left, 557, 92, 21, QStringLiteral("Sheet"),
         title.sheet.isEmpty() ? QString()
                               : title.sheet + QStringLiteral(" of ") +
                                     QStringLiteral("%1").arg(title.sheets, 2, 10, QLatin1Char('0')),
         8);
    cell(draw, left + 92, 557, 92, 21, QStringLiteral("Revision"), title.revision, 11, true);
    stamp(draw, title.status);
}

void notes(Draughtsman& draw, const QStringList& notes) {
    draw.pen(Draughtsman::thin);
    draw.text({left + 6, 32}, 6, QStringLiteral("Notes"), Align::Left, 0, true);
    double y = 44;
    for (qsizetype n = 0; n < notes.size(); ++n) {
        draw.text({left + 6, y}, 4, QString::number(n + 1));
        y = draw.lines({left + 15, y}, 4, 160, notes[n], 1.7) + 3.5;
    }
}

void viewTitle(Draughtsman& draw, QPointF at, const QString& name, const QString& scale) {
    draw.pen(Draughtsman::thin);
    draw.text(at, 8, name, Align::Left, 0, true);
    const double wide = Draughtsman::width(8, name, true);
    draw.pen(Draughtsman::medium);
    draw.line(at.x(), at.y() + 3, at.x() + wide + 4, at.y() + 3);
    draw.pen(Draughtsman::thin, Ink::Grey);
    draw.text(at + QPointF(0, 10), 4.5, scale);
}

void viewTitle(Draughtsman& draw, const TitleBlock& title) {
    const QString name = title.title.section(QStringLiteral(", "), -1);
    viewTitle(draw, {field.left() + 10, field.bottom() - 14}, name.left(1).toUpper() + name.mid(1),
              QStringLiteral("Scale ") + title.scale);
}

void bubble(Draughtsman& draw, QPointF at, const QString& name) {
    draw.pen(Draughtsman::thin);
    draw.fill(Qt::white);
    draw.circle(at, 6);
    draw.noFill();
    draw.text(at + QPointF(0, 2.4), 4.8, name, Align::Centre);
}

}  // namespace sheet
