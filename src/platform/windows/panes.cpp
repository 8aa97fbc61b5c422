#include "platform/windows/panes.h"

#include <QKeyEvent>
#include <QPainter>
#include <cmath>
#include <numeric>

#include "platform/windows/twips.h"

namespace {

class Divider : public QSplitterHandle {
public:
    Divider(Qt::Orientation orientation, QSplitter* parent) : QSplitterHandle(orientation, parent) {
        setFocusPolicy(Qt::TabFocus);
        setAccessibleName(QStringLiteral("Divider"));
    }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        const bool sideways = orientation() == Qt::Horizontal;
        const int back = sideways ? Qt::Key_Left : Qt::Key_Up;
        const int on = sideways ? Qt::Key_Right : Qt::Key_Down;
        if (event->key() != back && event->key() != on) return QSplitterHandle::keyPressEvent(event);
        moveSplitter((sideways ? x() : y()) + (event->key() == on ? 16 : -16));
    }

    void focusInEvent(QFocusEvent* event) override {
        QSplitterHandle::focusInEvent(event);
        update();
    }

    void focusOutEvent(QFocusEvent* event) override {
        QSplitterHandle::focusOutEvent(event);
        update();
    }

    void paintEvent(QPaintEvent* event) override {
        QSplitterHandle::paintEvent(event);
        if (hasFocus()) QPainter(this).fillRect(rect(), palette().highlight());
    }
};

}  // namespace

Panes::Panes(const QString& name, Qt::Orientation orientation, QWidget* parent)
    : QSplitter(orientation, parent) {
    setObjectName(name);
    setChildrenCollapsible(false);
}

int Panes::add(QWidget* pane) {
    addWidget(pane);
    m_sized.append(false);
    setStretchFactor(count() - 1, 1);
    return count() - 1;
}

int Panes::pixels(int pane) const {
    // The toolkit lays out later; a pane just hidden still has its size there.
    return widget(pane) && !widget(pane)->isHidden() ? sizes().at(pane) : 0;
}

int Panes::twips(int pane) const {
    return twips::fromPixels(pixels(pane));
}

void Panes::setTwips(int pane, int twips) {
    setPixels(pane, twips::toPixels(twips));
}

double Panes::share(int pane) const {
    return length() > 0 ? double(pixels(pane)) / length() : 0;
}

void Panes::setShare(int pane, double share) {
    // A share that was measured and stored gives the same size again.
    setPixels(pane, int(std::floor(length() * share + 0.001)));
}

int Panes::length() const {
    return orientation() == Qt::Horizontal ? width() : height();
}

void Panes::setPixels(int pane, int pixels) {
    QList<int> now = sizes();
    if (pane < 0 || pane >= now.size()) return;
    m_sized[pane] = true;
    setStretchFactor(pane, 0);

    // What the pane gains or loses the free panes give or take, in proportion to what they have.
    int free = 0;
    for (int i = 0; i < now.size(); ++i)
        if (i != pane && !m_sized.at(i) && !widget(i)->isHidden()) free += now.at(i);
    const int rest = std::max(0, free + now.at(pane) - pixels);
    for (int i = 0; i < now.size(); ++i)
        if (i != pane && !m_sized.at(i) && free > 0) now[i] = int(qint64(now.at(i)) * rest / free);
    now[pane] = pixels;
    setSizes(now);
}

QSplitterHandle* Panes::createHandle() {
    return new Divider(orientation(), this);
}
