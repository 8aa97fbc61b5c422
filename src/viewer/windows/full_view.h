#pragma once

#include "docfiles/services.h"

namespace desk {
class Commands;
}

/// The ways into the two large viewer windows. Each tests the rights to view, and reports its own failures.

class LargeViewer : public FullView {
public:
    void subLoadFullView(const DocRecord& document, bool clearFirst = true, bool second = false) override;
};

/// Shows a file that is in no register in the first window, in place of what is open there.
void viewFileLarge(const QString& path);
/// The same for pages of text: as wide as the screen.
void readFileLarge(const QString& path);
/// The windows that show this document take up its record as it is now.
void refreshDocumentInfo(const DocRecord& document);

/// "Vellumark Vadaz Evev", "View Selected" and "Compare".
void addViewerCommands(desk::Commands& commands);
