#include "platform/windows/tab_strip.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QSignalBlocker>
#include <QStackedWidget>
#include <QStyleOptionTab>
#include <QStylePainter>

namespace {

/// Tabs one below the other, with texts that read from left to right.
class UprightBar : public QTabBar {
public:
    UprightBar() {
        setShape(QTabBar::RoundedWest);
        setUsesScrollButtons(true);
    }

protected:
    QSize tabSizeHint(int tab) const override {
        const QSize text = fontMetrics().size(0, tabText(tab));
        const int picture = tabIcon(tab).isNull() ? 0 : iconSize().width() + 6;
        return {text.width() + picture + 24, text.height() + 18};
    }

    void paintEvent(QPaintEvent*) override {
        QStylePainter painter(this);
        for (int i = 0; i < count(); ++i) {
            if (!isTabVisible(i)) continue;
            const QRect tab = tabRect(i);
            if (i == currentIndex()) {
                painter.fillRect(tab, palette().midlight());
                painter.fillRect(QRect(tab.topLeft(), QSize(3, tab.height())), palette().highlight());
            }
            painter.fillRect(tab.left(), tab.bottom(), tab.width(), 1, palette().mid());
            QRect room = tab.adjusted(12, 0, -6, 0);
            if (!tabIcon(i).isNull()) {
                tabIcon(i).paint(&painter, QRect(room.topLeft(), QSize(iconSize().width(), room.height())));
                room.setLeft(room.left() + iconSize().width() + 6);
            }
            painter.drawItemText(room, Qt::AlignLeft | Qt::AlignVCenter, palette(), isTabEnabled(i),
                                 tabText(i), QPalette::WindowText);
            if (i == currentIndex() && hasFocus()) {
                QStyleOptionFocusRect focus;
                focus.initFrom(this);
                focus.rect = tab.adjusted(4, 1, -1, -1);
                painter.drawPrimitive(QStyle::PE_FrameFocusRect, focus);
            }
        }
    }
};

}  // namespace

TabStrip::TabStrip(const QString& name, QWidget* parent, Side side)
    : QWidget(parent), m_bar(side == Side::Left ? new UprightBar : new QTabBar), m_pages(new QStackedWidget) {
    setObjectName(name);
    m_bar->setDrawBase(true);
    m_bar->setExpanding(false);
    m_bar->setDocumentMode(side == Side::Top);
    auto* layout =
        new QBoxLayout(side == Side::Left ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    if (side == Side::Left)
        layout->addWidget(m_bar, 0, Qt::AlignTop);
    else
        layout->addWidget(m_bar);
    layout->addWidget(m_pages, 1);
    connect(m_bar, &QTabBar::currentChanged, this, &TabStrip::setCurrent);
}

int TabStrip::addTab(const QString& caption, QWidget* page) {
    if (page) m_pages->addWidget(page);
    m_pageOf.append(page || m_pageOf.isEmpty() ? page : m_pageOf.constLast());
    m_offered.append(true);
    const QSignalBlocker quiet(m_bar);
    const int tab = m_bar->addTab(caption);
    if (m_current < 0) take(tab);
    return tab;
}

void TabStrip::setPage(int tab, QWidget* page) {
    m_pages->addWidget(page);
    QWidget* before = std::exchange(m_pageOf[tab], page);
    if (m_current == tab) m_pages->setCurrentWidget(page);
    if (!m_pageOf.contains(before)) delete before;
}

int TabStrip::count() const {
    return m_bar->count();
}

void TabStrip::setCurrent(int tab) {
    if (tab < 0 || tab >= count() || tab == m_current) return;
    const int old = m_current;
    bool refuse = false;
    Q_EMIT switching(old, tab, refuse);
    if (refuse) {
        const QSignalBlocker quiet(m_bar);
        m_bar->setCurrentIndex(m_current);
        return;
    }
    take(tab);
    Q_EMIT switched(old, tab);
}

void TabStrip::showTab(int tab) {
    if (tab >= 0 && tab < count()) take(tab);
}

void TabStrip::take(int tab) {
    const int old = m_current;
    m_current = tab;
    const QSignalBlocker quiet(m_bar);
    showInBar(tab, true);
    m_bar->setCurrentIndex(tab);
    if (old >= 0 && !m_offered.at(old)) showInBar(old, false);
    if (m_pageOf.at(tab)) m_pages->setCurrentWidget(m_pageOf.at(tab));
}

QString TabStrip::caption(int tab) const {
    return m_bar->tabText(tab);
}

void TabStrip::setCaption(int tab, const QString& caption) {
    m_bar->setTabText(tab, caption);
}

void TabStrip::setOffered(int tab, bool offered) {
    if (tab < 0 || tab >= count()) return;
    m_offered[tab] = offered;
    const QSignalBlocker quiet(m_bar);
    if (offered || tab != m_current) showInBar(tab, offered);
}

/// The bar forgets to lay out its tabs anew when a call that changes nothing follows one that does. The arrow
/// keys and the wheel pass over disabled tabs only, not over hidden ones.
void TabStrip::showInBar(int tab, bool visible) {
    if (m_bar->isTabVisible(tab) == visible) return;
    m_bar->setTabVisible(tab, visible);
    m_bar->setTabEnabled(tab, visible);
}

void TabStrip::keyPressEvent(QKeyEvent* event) {
    const bool control = event->modifiers().testFlag(Qt::ControlModifier);
    const bool on = event->key() == Qt::Key_PageDown || event->key() == Qt::Key_Tab;
    const bool back = event->key() == Qt::Key_PageUp || event->key() == Qt::Key_Backtab;
    if (!control || (!on && !back)) return QWidget::keyPressEvent(event);
    for (int step = 1; step < count(); ++step) {
        const int tab = (m_current + (on ? step : count() - step)) % count();
        if (m_offered.at(tab)) return setCurrent(tab);
    }
}
