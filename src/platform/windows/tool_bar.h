#pragma once

#include <QToolBar>

#include "platform/windows/entry.h"

/// How a tool button is written down. Without a picture key the button shows the picture of its own key.
struct ToolItem {
    enum class Kind { Button, TwoState, Line };
    QString key{};
    QString toolTip{};
    Kind kind = Kind::Button;
    QString picture{};
    QString caption{};
};

/// A row of buttons known by key. One press of Tab reaches the bar, the arrow keys go along it.
class ToolBar : public QToolBar {
    Q_OBJECT

public:
    explicit ToolBar(const QString& name, QWidget* parent = nullptr);

    void addAll(const std::vector<ToolItem>& items);
    Entry& add(const ToolItem& item);
    /// A place in the bar that carries a panel of the window's own.
    Entry& addPanel(const QString& key, QWidget* panel);

    /// Drop-down entries of a button; choosing one raises entryClicked.
    Entry& addEntry(const QString& buttonKey, const QString& key, const QString& caption);
    void clearEntries(const QString& buttonKey);

    [[nodiscard]] Entry& operator[](const QString& key) const { return m_buttons.at(key); }
    [[nodiscard]] Entry* find(const QString& key) const { return m_buttons.find(key); }

Q_SIGNALS:
    void clicked(const QString& key);
    void entryClicked(const QString& buttonKey, const QString& key);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;

private:
    [[nodiscard]] QList<QWidget*> reachable() const;

    EntrySet m_buttons, m_below;
};
