#pragma once

#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/register_document.h"
#include "parts/part.h"
#include "platform/windows/form.h"

class Banner;
class ChoiceBox;
class PropertyGrid;
class QCheckBox;
class TabStrip;
class ToolBar;

/// The window in which a numbered document is described and registered. CreateNewDoc() opens it.
class FrmNewDoc : public Form {
public:
    struct Outcome {
        DocRecord registered;
        bool open = false;  ///< the user wants to work on it at once
    };

    FrmNewDoc();

    /// Returns when the window has been closed; nothing when no document was registered. The user fills in
    /// the options that the window shows.
    [[nodiscard]] std::optional<Outcome> run(QWidget* owner, const DocRecord& prepared,
                                             const RegisterOptions& options);

protected:
    [[nodiscard]] bool queryUnload(CloseReason reason) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void addTools();
    [[nodiscard]] QWidget* makeFolderPanel();
    void listen();

    void showRows();
    void goToFirstOpenRow();
    void subSetTools();
    void showFolderProject(const QString& project);
    void edited(const QString& key, const QString& value);
    void subChooseExternalFile();
    void clearAttachment();
    void runTool(const QString& key);
    void registerDocument(bool open);

    std::optional<PendingDocument> m_pending;
    PartRec m_part;
    RegisterOptions m_options;
    std::optional<Outcome>* m_outcome = nullptr;
    QString m_notes;            ///< on a received file
    QStringList m_missingHere;  ///< on the tab in front
    bool m_registering = false, m_entered = false;

    ToolBar* m_tools;
    Banner* m_banner;
    TabStrip* m_tabs;
    PropertyGrid* m_grid;
    QCheckBox *m_restrict, *m_own, *m_createPart, *m_asFolder;
    ChoiceBox *m_folderProject, *m_folder;
    StatusBar* m_status;
};
