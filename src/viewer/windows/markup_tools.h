#pragma once

#include "viewer/markups.h"
#include "viewer/windows/markup_layer.h"

class DrawingView;
class QLabel;
class ToolBar;

/// People's markups in a drawing view: shows them over the page, and says which can't be shown. The tools to
/// draw them are open while somebody wants to draw on this document.
class MarkupTools : public QWidget {
    Q_OBJECT

public:
    /// The view has the buttons to show markups and to draw some.
    explicit MarkupTools(DrawingView& view);

    void setShown(bool shown);
    [[nodiscard]] bool shown() const { return m_shown; }
    /// Stores what is being written, if anything is.
    void finish() { m_layer->finish(); }
    [[nodiscard]] MarkupLayer& layer() const { return *m_layer; }

Q_SIGNALS:
    /// The document has markups of this person now, or has none any more.
    void marked();

protected:
    bool event(QEvent* event) override;

private:
    void addTools();
    void showDocument(const QString& path);
    void readAll();
    void showAll();
    void showNotice();
    void openTools(bool open);
    void choose(const QString& key);
    void store(const std::function<bool(drawing::MarkupFile&)>& step, const QString& typed = {});
    [[nodiscard]] QString obstacle() const;
    void showState();
    void tellOfRevision();

    DrawingView& m_view;
    MarkupLayer* m_layer;
    QLabel* m_notice;
    ToolBar* m_tools;
    bool m_shown = true;
    QString m_document;  ///< empty while there is none to draw on
    SeenMarkups m_others;
    std::shared_ptr<drawing::MarkupFile> m_own;  ///< null while there is no document
    bool m_toldOfRevision = false;
    QString m_problem;       ///< why it can't be read
    int m_noticedPage = -1;  ///< that the notice is about
};
