#include "lifecycle/windows/properties/frm_properties.h"

#include <QLabel>
#include <QVBoxLayout>

#include "config/doc_value.h"
#include "config/windows/property_grid.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "lifecycle/windows/create/file_choice.h"
#include "lifecycle/windows/tool_page.h"
#include "parts/part.h"
#include "parts/part_properties.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/status_bar.h"
#include "register/desk_list.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "startup/operations.h"

namespace {

/// What the windows of documents and parts share: the grid, and saving only what is complete.
class FrmProperties : public Form {
public:
    FrmProperties(const QString& title, const QString& picture, const QString& saveTip)
        : Form("FrmProperties") {
        setWindowTitle("Vellumark Properties");
        m_tools = addCaptionedTools(
            *this, "Toolbar1",
            {{.key = "SAVE", .toolTip = saveTip, .caption = "Save"},
             {.key = "ARCHIVE", .toolTip = "Move document to archive data set", .caption = "Archive"},
             {.key = "IMPORT", .toolTip = "Collect External File", .caption = "Collect"},
             {.key = "MOVEPROJECT", .toolTip = "Bring document to main data set", .caption = "To Main"},
             {.key = "DELETE", .toolTip = "Delete", .caption = "Delete"},
             {.key = "EXIT", .toolTip = "Leave Properties", .caption = "Close"}});
        tool("SAVE").setEnabled(false);
        tool("SAVE").setShortcut("Ctrl+S");
        connect(m_tools, &ToolBar::clicked, this, &FrmProperties::run);
        leaveByEscape(*this, tool("EXIT"));

        m_subject->setObjectName("lblEdit");
        m_subject->setTextFormat(Qt::PlainText);
        auto* banner = new Banner(title, picture);
        banner->addControl(m_subject);
        addBannerPage(*this, banner)->addWidget(m_grid);
        m_message = addMessagePanel(*this);

        m_grid->setAccessibleName(title);
        connect(m_grid, &PropertyGrid::edited, this, [this](const QString& key, const QString& value) {
            if (!take(key, value)) return m_grid->refuse(key);
            m_unsaved = true;
            showWhetherComplete();
        });
        connect(m_grid, &PropertyGrid::rejected, this, [this](const QString& key) {
            putBack(key);
            showWhetherComplete();
        });
        // What is being typed counts too: a click on Save takes it over.
        connect(m_grid, &Grid::startEdit, this, &FrmProperties::showWhetherComplete);
        connect(m_grid, &Grid::typing, this, &FrmProperties::showWhetherComplete);
        connect(m_grid, &Grid::beforeEdit, this, [this](int row) { showHint(row); });
        connect(m_grid, &Grid::currentRowChanged, this, [this](int row) { showHint(row); });
        resize(560, 620);
        keepSize();
    }

protected:
    /// False when the field can't hold the value, which the person has been told.
    [[nodiscard]] virtual bool take(const QString& key, const QString& value) = 0;
    /// Gives a field the value with which the window was opened, and shows it.
    virtual void putBack(const QString& key) = 0;
    [[nodiscard]] virtual bool save() = 0;
    /// True when the window has nothing more to show.
    [[nodiscard]] virtual bool act(const QString&) { return false; }
    [[nodiscard]] virtual QString lockOn(const Property&) const {
        return "It is not possible to change this field";
    }

    void present(const QString& subject, const PropertySheet& sheet, const QString& hint = {}) {
        m_subject->setText(subject);
        m_message->setText(hint);
        m_grid->setProperties(sheet);
        m_grid->setFocus();
    }

    [[nodiscard]] Entry& tool(const QString& key) const { return (*m_tools)[key]; }

    [[nodiscard]] bool checkComplete() const {
        if (!m_grid->complete()) ask::message("Not enough details entered", ask::Icon::Information);
        return m_grid->complete();
    }

    void load() override { CentreForm(*this); }

    bool queryUnload(CloseReason reason) override {
        if (reason == CloseReason::Code) return true;
        m_grid->commitEdit();
        return !m_unsaved || mayDiscardEntries();
    }

    bool m_unsaved = false;

private:
    void showWhetherComplete() {
        tool("SAVE").setEnabled(m_grid->complete());
        showHint(m_grid->currentRow());
    }

    void showHint(int row) {
        if (row < 0 || row >= m_grid->properties().size()) return;
        const Property& property = m_grid->properties().at(row);
        const QStringList missing = m_grid->missing();
        m_message->setText(property.locked      ? lockOn(property)
                           : !missing.isEmpty() ? stillMissing(missing)
                                                : "Select from list or double-click to edit");
    }

    void run(const QString& key) {
        if (!m_grid->finishEdit()) return;
        if (key == u"EXIT") return void(unload(CloseReason::User));
        bool over = false;
        {
            const Blocked blocked(this);
            attempt(
                "Properties:", [&] { over = key == u"SAVE" ? checkComplete() && save() : act(key); },
                ask::Icon::Exclamation);
        }
        if (over) unload();
    }

    ToolBar* m_tools;
    QLabel* m_subject = new QLabel;
    PropertyGrid* m_grid = new PropertyGrid("GridDetails");
    StatusPanel* m_message;
};

class DocumentWindow : public FrmProperties {
public:
    DocumentWindow() : FrmProperties("Document Properties", "DOCUMENT", "Save Document Properties") {}

    void start(const DocRecord& document) {
        m_read = m_edited = document;
        m_unsaved = false;
        m_objection = objectionTo(Operation::Change, document).simplified();
        m_seen = markOfFile(document);
        showDocument();
    }

private:
    void showDocument() {
        const OfferedActions offered = actionsOn(m_read);
        tool("ARCHIVE").setEnabled(offered.archive);
        tool("IMPORT").setVisible(offered.collect);
        tool("MOVEPROJECT").setVisible(offered.bringToMain);
        tool("DELETE").setEnabled(offered.recycle);
        PropertySheet sheet = editableProperties(m_edited);
        for (Property& property : sheet) property.locked |= !m_objection.isEmpty();
        present(fnSafeTrim(m_read.DWGNO) + ',' + fnSafeTrim(m_read.SHEETNO), sheet, m_objection);
    }

    bool take(const QString& key, const QString& value) override { return SetDocValue(m_edited, key, value); }
    void putBack(const QString& key) override {
        SetDocValue(m_edited, key, m_read);
        showDocument();
    }

    [[nodiscard]] QString lockOn(const Property& property) const override {
        return m_objection.isEmpty() ? lockOnField(m_read, property.key) : m_objection;
    }

    bool save() override {
        if (!subSaveDocProperties(m_read, m_edited)) return false;
        RefreshDesktopRow(m_edited);
        ask::message("Document properties saved", ask::Icon::Information);
        return true;
    }

    bool act(const QString& key) override {
        // The window closes then, and what is archived can't be changed any more.
        if (key == u"ARCHIVE") return (!m_unsaved || mayDiscardEntries()) && archiveOnRequest(m_read);
        if (key == u"DELETE") return !refused(workSinceOpened()) && subRecycleDoc(m_read);
        if (key == u"IMPORT") collect();
        if (key == u"MOVEPROJECT" && checkComplete() && subMoveScanToMain(m_read, m_edited))
            start(DocRecord(m_edited));
        return false;
    }

    /// The window may have been open for hours. Whoever has been told may go on.
    [[nodiscard]] QString workSinceOpened() {
        const QString against = objectionToStoredSince(m_read, m_seen);
        m_seen = markOfFile(m_read);
        return against;
    }

    void collect() {
        const auto choose = [this] {
            const ask::FileChoice choice{
                .title = "Collect External File",
                .filter = documentFileFilter(fnSafeTrim(m_read.APP), fnSafeTrim(m_read.EXT))};
            return ChooseDocumentFiles(this, choice, FileView::On).value(0);
        };
        DocRecord collected = m_read;
        if (!CollectFile(collected, choose)) return;
        m_seen = markOfFile(collected);
        // What has been edited but not saved stays an edit.
        for (DocRecord* record : {&m_read, &m_edited})
            for (const auto member :
                 {&DocRecord::EXT, &DocRecord::SEEDFILE, &DocRecord::APP, &DocRecord::DWGFILE})
                record->*member = collected.*member;
        showDocument();
        RefreshDesktopRow(collected);
    }

    DocRecord m_read, m_edited;
    QString m_objection;  ///< to any change; saving would meet it
    QString m_seen;       ///< the mark of its file
};

class PartWindow : public FrmProperties {
public:
    PartWindow() : FrmProperties("Part Properties", "PART", "Save Part Properties") {
        for (const char* key : {"ARCHIVE", "IMPORT", "MOVEPROJECT"}) tool(key).setVisible(false);
        tool("DELETE").setEnabled(false);
    }

    void start(const PartRec& part) {
        m_part = m_PartAtLoad = part;
        showPart();
    }

private:
    void showPart() { present(fnSafeTrim(m_part.PartNo), partProperties(m_part)); }

    bool take(const QString& key, const QString& value) override {
        return enterPartValue(m_part, key, value);
    }
    void putBack(const QString& key) override {
        SetPartFieldValue(m_part, key, m_PartAtLoad);
        showPart();
    }

    bool save() override {
        if (!subSavePartProperties(m_part, &m_PartAtLoad)) return false;
        ask::message("Part properties saved", ask::Icon::Information);
        return true;
    }

    PartRec m_part, m_PartAtLoad;
};

}  // namespace

void ShowDocProperties(QWidget* owner, const DocRecord& document) {
    auto& window = Form::of<DocumentWindow>();
    window.start(document);
    window.showAndWait(owner);
}

void PartProperties::show(const PartRec& part) {
    QWidget* owner = Form::front();
    auto& window = Form::of<PartWindow>();
    window.start(part);
    window.showModal(owner);
}
