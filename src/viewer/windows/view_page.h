#pragma once

#include <QTimer>

#include "desktop/windows/desk_context.h"
#include "viewer/windows/document_view.h"

/// The page "View" of the desktop. While it is in front it shows the current document.
class ViewPage : public QWidget {
    Q_OBJECT

public:
    explicit ViewPage(const DeskContext& context, QWidget* parent = nullptr);

    void ViewDoc(const DocRecord& document);
    /// Shows the document again whose file a command has taken, when the command has changed nothing.
    void takeBack();

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void showDocument();
    void showPageCount();
    void showProgress(int percent);
    void stopLoading();

    const CurrentDocument& m_document;
    DocumentView* m_view;
    int m_percent = 0;  ///< of the file that is being opened
    QTimer m_noticed;
    bool m_progressShown = false;
    bool m_taken = false;  ///< the file, by a command
};

/// Gives the desktop its view page, and the menu its entry "Auto View".
void addViewer(const DeskContext& desk);
