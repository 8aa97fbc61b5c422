#pragma once

#include "transmittals/windows/centre_page.h"

class ChoiceBox;
class Grid;
class QLineEdit;

/// Finds stored transmittals, and opens one on the outbound page.
class SentSearchPage : public CentrePage {
public:
    explicit SentSearchPage(FrmTrans& centre);

    void entered(Id from) override;

private:
    [[nodiscard]] QWidget* criteriaFields();
    [[nodiscard]] QWidget* documentField();
    void askForOtherRecipient();
    void search();
    void clear();

    ChoiceBox *m_to, *m_company, *m_created;
    QLineEdit *m_id, *m_document;
    Grid* m_found;
};
