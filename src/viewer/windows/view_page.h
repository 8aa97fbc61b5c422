#pragma once

#include "desktop/windows/desk_context.h"
#include "viewer/windows/document_view.h"

/// The page "View" of the desktop. While it is in front it shows the current document.
class ViewPage : public QWidget {
    Q_OBJECT

public:
    explicit ViewPage(const DeskContext& context, QWidget* parent = nullptr);

    void ViewDoc(const DocRecord& document);

protected:
    void showEvent(QShowEvent* event) override;

private:
    void showDocument();

    const CurrentDocument& m_document;
    DocumentView* m_view;
};

/// Gives the desktop its view page, and the menu its entry "Auto View".
void addViewer(const DeskContext& desk);
