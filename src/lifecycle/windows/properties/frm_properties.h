#pragma once

#include "parts/services.h"
#include "register/doc_record.h"

class QWidget;

/// Shows a document's properties and returns when the window is closed.
void ShowDocProperties(QWidget* owner, const DocRecord& document);

/// The same window for a part.
class PartProperties : public PartPropertiesWindow {
public:
    void show(const PartRec& part) override;
};
