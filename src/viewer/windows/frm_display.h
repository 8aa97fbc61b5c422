#pragma once

#include "platform/windows/form.h"

class DocumentView;

/// "File View": a small window that shows a file while people choose one in a file dialog. Who chooses opens
/// it, if the person wants it, and unloads it afterwards.
class FrmDisplay : public Form {
    Q_OBJECT

public:
    FrmDisplay();

    /// Whether the person wants to see files while choosing: kept between runs.
    [[nodiscard]] static bool isWanted();
    static void setWanted(bool wanted);

    /// Shows a file in place of the one before.
    void showFile(const QString& path);

protected:
    void load() override;
    [[nodiscard]] bool queryUnload(CloseReason reason) override;

private:
    DocumentView* m_view;
};
