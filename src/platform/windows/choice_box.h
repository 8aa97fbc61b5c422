#pragma once

#include <QComboBox>
#include <QElapsedTimer>
#include <QListWidget>

/// A drop-down list. With typing, any text may be entered; without, only what the list holds. Texts set by
/// code raise nothing; chosen() tells of the user's choice from the list.
class ChoiceBox : public QComboBox {
    Q_OBJECT

public:
    enum class Typing { Allowed, ListOnly };

    explicit ChoiceBox(const QString& name, Typing typing = Typing::Allowed, bool sorted = false,
                       QWidget* parent = nullptr);

    [[nodiscard]] QString text() const { return currentText(); }
    /// Without typing, a text that the list does not hold leaves nothing chosen.
    void setText(const QString& text);

    /// Adds at the end, or where letter order puts it when the box is sorted.
    void add(const QString& text);
    /// Replaces the whole list; the text stays, where the list lets it.
    void setItems(const QStringList& texts);
    [[nodiscard]] QStringList items() const;
    void showPopup() override;

Q_SIGNALS:
    void chosen(const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    [[nodiscard]] int entry() const;
    bool takesKey(QKeyEvent& key);
    void search(const QString& letter);

    bool m_sorted;
    QString m_typed;         ///< to find an entry by
    QElapsedTimer m_typing;  ///< since its last letter
};

/// A list that shows several texts at once.
class ListBox : public QListWidget {
    Q_OBJECT

public:
    explicit ListBox(const QString& name, bool sorted = false, QWidget* parent = nullptr);

    void setItems(const QStringList& texts);
    [[nodiscard]] QStringList items() const;
    [[nodiscard]] QStringList selected() const;

protected:
    void mousePressEvent(QMouseEvent* event) override;

private:
    bool m_isJustFilled = false;  ///< while the same event is handled
};
