#pragma once

#include "transmittals/windows/centre_page.h"

class Grid;
class PropertyGrid;

/// Finds inbound transmittals, and shows what was received under one.
class InboundSearchPage : public CentrePage {
public:
    explicit InboundSearchPage(FrmTrans& centre);

    void entered(Id from) override;

private:
    void search();
    /// Shows none for an empty id.
    void ShowXmitInResults(const QString& id);

    PropertyGrid *m_criteria, *m_details;
    Grid *m_found, *m_entries;
};
