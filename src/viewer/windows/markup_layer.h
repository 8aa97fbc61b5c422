#pragma once

#include <QPlainTextEdit>
#include <QPointer>

#include "platform/drawing/markup/markup_file.h"
#include "platform/windows/drawing/canvas.h"

/// Lies over a page and shows the markups on it. With a tool in hand people draw new ones, or move and remove
/// their own; without one the page is moved as if nothing lay over it.
class MarkupLayer : public QWidget {
    Q_OBJECT

public:
    enum class Tool { None, Select, Line, Box, Cloud, Arrow, Text };

    explicit MarkupLayer(DrawingCanvas& canvas);

    /// Those that people can only look at, and those of their own.
    void setMarkups(const QList<drawing::Markup>& others, const QList<drawing::Markup>& own);
    [[nodiscard]] QList<drawing::Markup> markups() const { return m_others + m_own; }
    /// The layer of new markups, in place of the person's usual one.
    void setMarkupLayer(int layer) { m_markupLayer = layer; }
    void setTool(Tool tool);
    [[nodiscard]] Tool tool() const { return m_tool; }
    [[nodiscard]] bool hasSelected() const { return selected() != nullptr; }
    void removeSelected();
    /// Ends a text that is being written, and keeps it.
    void finish();

Q_SIGNALS:
    /// Somebody has drawn, changed or removed a markup: it is to be stored and then shown.
    void drawn(const drawing::MarkupFile::Change& change);
    void selectionChanged();
    void undoAsked();
    void redoAsked();
    /// Escape was pressed, and nothing is left here that it could end.
    void escaped();

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    [[nodiscard]] QTransform toCanvas() const;
    [[nodiscard]] QPointF onPage(const QPointF& place) const;
    [[nodiscard]] QRectF room() const;
    [[nodiscard]] const drawing::Page& page() const;
    [[nodiscard]] double scale() const;
    [[nodiscard]] const drawing::Markup* selected() const;
    [[nodiscard]] const drawing::Markup* at(const QList<drawing::Markup>& markups,
                                            const QPointF& place) const;
    [[nodiscard]] drawing::Markup begun(const QPointF& place) const;
    void select(const QString& id);
    void write(const drawing::Markup& text);
    void storeText(const QPlainTextEdit& editor);
    void placeEditor();
    void showCursor(const QPointF& place);

    DrawingCanvas& m_canvas;
    QList<drawing::Markup> m_others, m_own;
    Tool m_tool = Tool::None;
    std::optional<int> m_markupLayer;
    QString m_selected;                     ///< its id
    std::optional<drawing::Markup> m_held;  ///< being drawn or moved, as it looks now
    QPointF m_pressed;                      ///< where that began
    QPointer<QPlainTextEdit> m_editor;
    drawing::Markup m_text;       ///< what is written in the editor, as it was last stored
    bool m_textIsStored = false;  ///< some of that, while the editor is open
    const drawing::Sheet* m_textSheet = nullptr;
    drawing::Page m_textPage;  ///< on which it is written, and which may be out of sight when it ends
    int m_textPages = 0;       ///< of that document
    int m_textTurned = 0;      ///< how that page was shown
    bool m_writingEnds = false;
};
