#pragma once

#include <QFrame>
#include <functional>

class QKeyEvent;
class QListWidget;

/// What drops down below an editor. It takes neither the focus nor the mouse: keys stay with the editor, and
/// a click elsewhere does there what it says.
class DropDown : public QFrame {
public:
    DropDown(QWidget* editor, QWidget* content);

    void openWith(QSize content);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* m_editor;
};

class DropDownList : public DropDown {
    Q_OBJECT

public:
    DropDownList(QWidget* editor, const QStringList& entries);

    void open();
    /// False when that is none of them.
    bool showOnly(const std::function<bool(int entry)>& wanted);
    /// The highlighted entry; -1 when there is none.
    [[nodiscard]] int current() const;
    void setCurrent(int entry);
    /// What an arrow key does in a list.
    void move(const QKeyEvent& key);

Q_SIGNALS:
    void picked(int entry);

private:
    QListWidget* m_list;
};
