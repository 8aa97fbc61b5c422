#pragma once

#include <QSplitter>

/// Panels side by side or one below the other, with dividers that the user drags (or moves with the arrow
/// keys). The code reads and sets a pane's size in twips and as a share of the whole. Panes that the code has
/// sized keep their size when the window grows; the others take the room.
class Panes : public QSplitter {
    Q_OBJECT

public:
    Panes(const QString& name, Qt::Orientation orientation, QWidget* parent = nullptr);

    int add(QWidget* pane);

    [[nodiscard]] int twips(int pane) const;
    void setTwips(int pane, int twips);
    /// Between 0 and 1. The size counts, not the moment: a hidden pane has the share 0.
    [[nodiscard]] double share(int pane) const;
    void setShare(int pane, double share);

protected:
    QSplitterHandle* createHandle() override;

private:
    [[nodiscard]] int length() const;
    [[nodiscard]] int pixels(int pane) const;
    void setPixels(int pane, int pixels);

    QList<bool> m_sized;
};
