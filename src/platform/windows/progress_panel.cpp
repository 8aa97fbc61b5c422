#include "platform/windows/progress_panel.h"

#include <QKeyEvent>
#include <QMouseEvent>

ProgressPanel::ProgressPanel(const QString& name, QWidget* parent) : QProgressBar(parent) {
    setObjectName(name);
    setRange(0, 100);
    setValue(0);
    setFocusPolicy(Qt::TabFocus);
    setAlignment(Qt::AlignCenter);
    setCaption(QString());
}

void ProgressPanel::setFill(double percent) {
    setValue(qRound(qBound(0.0, percent, 100.0)));
    repaint();  // long operations seldom let paint events through
}

void ProgressPanel::setCaption(const QString& caption) {
    // The toolkit would fill in %p, %v and %m.
    setTextVisible(!caption.isEmpty());
    setFormat(QString(caption).replace(QLatin1Char('%'), QStringLiteral("%\u200B")));
}

void ProgressPanel::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint())) Q_EMIT clicked();
}

void ProgressPanel::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Space) return QProgressBar::keyPressEvent(event);
    Q_EMIT clicked();
}
