#pragma once

#include "transmittals/inbound/delivery.h"
#include "transmittals/windows/centre_page.h"

class Grid;
class ListBox;
class PropertyGrid;
class QLabel;

/// Receives the files of a delivery, lets people complete them and solve their clashes, and imports them.
class InboundPage : public CentrePage {
public:
    explicit InboundPage(FrmTrans& centre);

    [[nodiscard]] Delivery& delivery() { return m_delivery; }

    void entered(Id from) override;
    [[nodiscard]] bool mayLeave() override;
    void showState() override;

    /// Asks for files to add to an application, and receives them. False when that was cancelled.
    [[nodiscard]] bool GetExternalFiles();

private:
    void layOut();
    void connectControls();
    void ExternalGet();
    void runImport();
    void viewCurrentFile();
    void select(int gridRow);
    [[nodiscard]] QString commentOn(const ImportFileRecord& entry) const;
    void showList();
    void showSelected();
    void tellWaiting();

    Delivery m_delivery;
    PropertyGrid *m_details, *m_defaults, *m_document;
    Grid* m_list;
    QLabel *m_id, *m_verdict;
    ListBox* m_solutions;
    QHash<QString, QStringList> m_unlisted;  ///< what else comes with a row's file
    QList<QStringList> m_shownRows;          ///< so that only rows that have changed are shown anew
};

/// A control under its caption, which is also its accessible name.
[[nodiscard]] QWidget* captioned(const QString& caption, QWidget* control);
