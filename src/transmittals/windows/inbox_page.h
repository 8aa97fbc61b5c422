#pragma once

#include "transmittals/inbox.h"
#include "transmittals/windows/centre_page.h"

class Grid;

/// The user's internal messages, and the one that is being read.
class InboxPage : public CentrePage {
public:
    explicit InboxPage(FrmTrans& centre);

    void entered(Id from) override;

private:
    void select(int row);
    void DisplayVmMail(const std::optional<VmMail>& mail);
    void deleteSelected();
    void reply();

    Grid *m_list, *m_detail;
    std::optional<VmMail> m_shown;
};
