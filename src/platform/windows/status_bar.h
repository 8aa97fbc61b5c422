#pragma once

#include <QHash>
#include <QStatusBar>
#include <QToolButton>

/// One panel of a status bar: a picture and a text, one line, cut with an ellipsis when there is no room.
class StatusPanel : public QToolButton {
    Q_OBJECT

public:
    explicit StatusPanel(const QString& key, QWidget* parent = nullptr);

    /// As it stands: the letter behind an "&" belongs to the menus.
    void setText(const QString& text);
    void setPicture(const QString& pictureKey);
    /// A panel that runs something when it is clicked; it can then be reached by keyboard too.
    void setClickable(bool clickable);
    [[nodiscard]] bool isClickable() const { return m_clickable; }

    /// A word that belongs to the panel and is not shown.
    QString tag;

    [[nodiscard]] QSize sizeHint() const override;
    [[nodiscard]] QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;

private:
    bool m_clickable = false;
};

/// A status bar whose panels are known by key.
class StatusBar : public QStatusBar {
    Q_OBJECT

public:
    explicit StatusBar(const QString& name, QWidget* parent = nullptr);

    /// Panels stand in the order in which they are added. The wide one takes the room that is left.
    StatusPanel& add(const QString& key, const QString& toolTip = QString(), bool wide = false);
    /// A place for a control of the window's own, such as a progress panel.
    void addControl(QWidget* control) { addPermanentWidget(control); }

    /// A Failure when there is no such panel.
    [[nodiscard]] StatusPanel& operator[](const QString& key) const;

Q_SIGNALS:
    void clicked(const QString& key);

private:
    QHash<QString, StatusPanel*> m_panels;
};
