#include "transmittals/windows/remote_page.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QScopeGuard>

#include "config/state.h"
#include "desktop/desk_documents.h"
#include "foundation/machine.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/grid.h"
#include "platform/windows/tool_bar.h"
#include "register/desk_list.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/references.h"
#include "register/state.h"
#include "startup/result_security.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/inbound/inbound_page.h"

namespace {

enum Column { Tick, Number, Sheet, Source, Rev, Title, Type, Filedesc, RedlineFiles, Redline, Actioned };

QString listKey(const DocKey& document) {
    return registerKey(document.DBSOURCE) + matchKey(document.DWGNO, document.SHEETNO);
}

GridTick tickOf(bool ticked) {
    return ticked ? GridTick::Ticked : GridTick::Unticked;
}

}  // namespace

RemotePage::RemotePage(FrmTrans& centre)
    : CentrePage(centre, "szTabletFrame", "Remote Working", "COPYTOFOLDER"),
      m_dataSets(new ChoiceBox("lstRemoteData", ChoiceBox::Typing::ListOnly)),
      m_sessions(new ChoiceBox("lstSession", ChoiceBox::Typing::ListOnly)),
      m_direction(new QPushButton),
      m_way(new QLabel),
      m_delete(new QCheckBox("Delete Remote Documents")),
      m_tools(new ToolBar("tlbrRWTolls")),
      m_list(new Grid("grdRemoteWorking")) {
    m_list->setAccessibleName("Transfer List");
    m_list->setFormatText(
        "|<D.Number|<Sht|<Source|<Rev|<Title|<Type|<Filedesc|Redline Files|<RedlineY/N|<Actioned");
    for (const int column : {Tick, Redline, Actioned}) m_list->setColumnType(column, Grid::Type::Boolean);
    m_list->setColumnHidden(RedlineFiles, true);  // always empty
    m_list->setStretchColumn(Filedesc);
    m_list->setEditable(true);
    m_list->fitColumns();
    addTools();
    addPanel(choicePanel());
    addPanel(m_tools);
    addPanel(m_list, 1);
    addPanel(dataSetPanel());

    connect(m_list, &Grid::beforeEdit, this,
            [&centre](int, int column, bool& refuse) { refuse = column != Tick || centre.isBusy(); });
    connect(m_direction, &QPushButton::clicked, this,
            [this, &centre] { centre.perform("btnDirection_Click:", [this] { switchDirection(); }); });
    connect(m_dataSets, &ChoiceBox::chosen, this,
            [this, &centre] { centre.perform("lstRemoteData_Click:", [this] { showDataSet(); }); });
    connect(m_sessions, &ChoiceBox::chosen, this,
            [this, &centre] { centre.perform("lstSession_Click:", [this] { showSession(); }); });
}

QWidget* RemotePage::choicePanel() {
    m_direction->setObjectName("btnDirection");
    m_direction->setToolTip("Click here to change direction");
    m_delete->setObjectName("chkDelete");
    m_delete->setChecked(true);
    m_choices = new FieldPanel;
    m_host = m_choices->add<ShownText>("lblCurrentDataSet", "Current Data Set");
    m_direction->setAccessibleName("Direction");
    auto* direction = new QWidget;
    auto* sentence = new QHBoxLayout(direction);
    sentence->setContentsMargins({});
    sentence->addWidget(m_direction);
    sentence->addWidget(m_way, 1);
    m_choices->add(direction, "Direction");
    m_choices->add(m_dataSets, "Portable Data Set");
    m_choices->add(m_sessions, "SessionName");

    auto* note = new QLabel(
        "Please Note: When transferring make sure you are logged into your main server Data Set and that you "
        "are transferring to and from your Portable Data Set.");
    note->setObjectName("Label1");
    note->setWordWrap(true);
    auto* start = new QPushButton("Start Transfer");
    start->setObjectName("btnCopy");
    connect(start, &QPushButton::clicked, this, [this] {
        centre().perform(m_back ? "subRW_CopyIn: " : "subRW_CopyOut:", [this] { transfer(); });
    });

    auto* beside = new QVBoxLayout;
    beside->setContentsMargins(8, 8, 8, 8);
    beside->addWidget(note);
    beside->addStretch();
    beside->addWidget(m_delete);
    beside->addWidget(start, 0, Qt::AlignLeft);
    auto* panel = new QWidget;
    auto* row = new QHBoxLayout(panel);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(m_choices, 1);
    row->addLayout(beside, 1);
    return panel;
}

QWidget* RemotePage::dataSetPanel() {
    auto* fields = new FieldPanel(2);
    m_computer = fields->add<ShownText>("lblComputerName", "This Comp. Name");
    m_kind = fields->add<ShownText>("lblDBType", "DB Type");
    m_data = fields->add<ShownText>("lblData", "Data Path");
    m_central = fields->add<ShownText>("lblCentral", "Remote Central");
    m_login = fields->add<ShownText>("lblLogin", "Login String", true);
    return fields;
}

void RemotePage::addTools() {
    using Kind = ToolItem::Kind;
    m_tools->setAccessibleName("Transfer List Toolbar");
    m_tools->addAll({{"ADDSINGLE", "Add currently Selected Document"},
                     {"ADDSELECTED", "Add currently selected Desktop Documents"},
                     {"ADDDESKTOP", "Add all desktop documents"},
                     {"ADDOTHER", "Add other associated documents", Kind::Button, "ADD"},
                     {"SEP1", {}, Kind::Line},
                     {"DELETE", "Remove Selected Document from List", Kind::Button, "REMOVE"}});
    m_tools->addEntry("ADDOTHER", "ADDFOLD", "Add Folder Documents");
    m_tools->addEntry("ADDOTHER", "ADDREFS", "Add Reference Files");
    connect(m_tools, &ToolBar::clicked, this, &RemotePage::runTool);
    connect(m_tools, &ToolBar::entryClicked, this,
            [this](const QString&, const QString& key) { runTool(key); });
}

void RemotePage::runTool(const QString& key) {
    if (m_back) return;
    centre().perform("tlbrRWTolls_ButtonClick:", [&] {
        if (key == u"ADDSINGLE")
            addDocuments({GetDocKey(glb_CurrentDoc)});
        else if (key == u"ADDSELECTED" || key == u"ADDDESKTOP")
            addDocuments(GetDeskDocs(key == u"ADDDESKTOP" ? DeskDocs::All : DeskDocs::Selected));
        else if (key == u"DELETE")
            subRW_RemoveSelectedRow();
        else
            subAddStructureDocs(key == u"ADDOTHER" ? "ADDFOLD" : key);
    });
}

void RemotePage::entered(Id) {
    m_host->setText(hostDataSetName());
    m_computer->setText(fnComputerName());
    const QStringList names = LoadDataSetList(m_host->text());
    m_dataSets->setItems(names);
    m_dataSets->setText(names.size() == 1 ? names.first() : centre().remoteDataSet);
    // The user's own page switch is no command yet, and connecting lets events run.
    if (centre().isBusy())
        showDataSet();
    else
        centre().perform("lstRemoteData_Click:", [this] { showDataSet(); });
}

void RemotePage::showState() {
    m_direction->setText(m_back ? "To" : "From");
    m_direction->setIcon(pictures::icon(m_back ? "UP" : "DOWN"));
    m_way->setText(m_back ? "this data set, from the portable one" : "this data set, to the portable one");
    m_choices->setFieldVisible(m_sessions, m_back);
    m_delete->setVisible(m_back);
    m_tools->setEnabled(!m_back);
}

DocKey RemotePage::documentAt(int row) const {
    return {m_list->text(row, Number), m_list->text(row, Sheet), m_list->text(row, Source)};
}

bool RemotePage::fnRW_IsDocListed(const DocKey& document) const {
    return m_listed.contains(listKey(document));
}

void RemotePage::subRW_AddDocRow(const DocRecord& document, const QColor& colour, int row) {
    const DocKey key = GetDocKey(document);
    if (key.DWGNO.isEmpty() || fnRW_IsDocListed(key)) return;
    m_listed.insert(listKey(key));
    row = m_list->addRow(
        QStringList{"True", key.DWGNO, key.SHEETNO, key.DBSOURCE, fnSafeTrim(document.REVDESCRIPTION),
                    fnSafeTrim(document.TITLE), fnSafeTrim(document.EXT), fnSafeTrim(document.FILEDESC), "",
                    "True", "False"},
        row);
    if (colour.isValid()) m_list->setTextColour(row, colour);
}

void RemotePage::addDocuments(const QList<DocKey>& documents, const QColor& colour, int row) {
    QList<DocKey> known = onlyKnown(documents), gone;
    known.removeIf([](const DocKey& key) { return key.DWGNO.isEmpty() || isExternal(key); });
    for (const DocRecord& document : stillThere(known, &gone)) subRW_AddDocRow(document, colour, row);
    m_list->fitColumns();
    const bool isFromDesk = !colour.isValid();
    if (isFromDesk) tellOfGone("These documents have not been added to the list", gone);
}

void RemotePage::subAddStructureDocs(const QString& r_strStructureType) {
    const bool folders = r_strStructureType == u"ADDFOLD";
    if (!folders && r_strStructureType != u"ADDREFS") return;
    const int row = m_list->currentRow();
    if (row < m_list->firstRow())
        ask::message("Select a document to add the references of", ask::Icon::Information);
    else if (folders)
        addDocuments(ReturnFolderEntries(documentAt(row)), glb_UserDeskSettings.FolderColour, row + 1);
    else
        addDocuments(ReturnRefs(documentAt(row)), glb_UserDeskSettings.RefColour, row + 1);
}

void RemotePage::subRW_RemoveSelectedRow() {
    const int row = m_list->currentRow();
    if (row < m_list->firstRow()) return;
    m_listed.remove(listKey(documentAt(row)));
    m_list->removeRow(row);
}

void RemotePage::startWith(const DocKey& document, bool blnIncludeFolderDocs) {
    if (m_back) switchDirection();  // the centre may be open, and show a session
    addDocuments({document});
    if (!fnRW_IsDocListed(document)) return;
    int row = m_list->lastRow();  // others may stand there from before
    while (row > m_list->firstRow() && listKey(documentAt(row)) != listKey(document)) --row;
    m_list->setCurrentRow(row);
    if (blnIncludeFolderDocs) subAddStructureDocs("ADDFOLD");
}

void RemotePage::switchDirection() {
    m_back = !m_back;
    m_back ? subRW_LoadSessions() : takeSessionOffList();
}

void RemotePage::takeSessionOffList() {
    if (std::exchange(m_listsSession, false)) clearList();
}

void RemotePage::clearList() {
    m_list->clearRows();
    m_listed.clear();
}

void RemotePage::showDataSet() {
    if (m_dataSets->text().isEmpty()) return;
    centre().remoteDataSet = m_dataSets->text();
    m_dataSet = LoadDataset(m_dataSets->text());
    m_kind->setText(m_dataSet.DATABASE);
    m_login->setText(withoutPassword(m_dataSet.PROVIDER));
    m_data->setText(m_dataSet.DATAPATH);
    m_central->setText(m_dataSet.CENTRALPATH);
    subRW_LoadSessions();
}

void RemotePage::subRW_LoadSessions() {
    m_sessionMade = false;
    takeSessionOffList();
    m_sessions->clear();
    m_sessions->setItems(Portable(m_dataSet, centre().status()).sessions());
    m_sessions->setCurrentIndex(-1);
}

void RemotePage::showSession() {
    clearList();
    const QString session = m_sessions->text().trimmed();
    m_listsSession = !session.isEmpty();
    if (session.isEmpty()) return;
    const QList<DocRecord> documents = Portable(m_dataSet, centre().status()).documentsOf(session);
    QList<DocKey> keys;
    for (const DocRecord& document : documents) keys.append(GetDocKey(document));
    const QList<bool> known = mayKnowOf(keys);
    for (qsizetype i = 0; i < documents.size(); ++i)
        if (known[i]) subRW_AddDocRow(documents[i]);
    m_list->fitColumns();
    if (const qsizetype hidden = known.count(false); hidden > 0)
        ask::message(
            QString("Documents of this session that you may not see here: %1\r\nWhat was done to them "
                    "stays on the portable data set until one of their trustees adds you, or brings "
                    "them back.")
                .arg(hidden),
            ask::Icon::Information);
}

void RemotePage::transfer() {
    StatusLine& status = centre().status();
    if (m_dataSets->text().isEmpty()) return status.show("Choose the portable data set");
    if (m_back && m_sessions->text().isEmpty())
        return status.show(m_sessions->count() > 0
                               ? QString("Choose the session to bring back")
                               : "There is nothing to bring back from " + m_dataSets->text());
    if (!m_back && m_sessionMade)
        return status.show("Choose the portable data set again to start another session");

    QList<TransferRow> rows;
    for (int row = m_list->firstRow(); row <= m_list->lastRow(); ++row)
        rows.append({documentAt(row), m_list->isTicked(row, Tick), m_list->isTicked(row, Actioned)});
    if (rows.isEmpty()) return status.show("There are no documents on the list");
    if (std::ranges::none_of(rows, &TransferRow::ticked))
        return status.show(
            "Tick the documents to transfer. Those that have been transferred are no longer ticked");

    // Another choice would be shown, and not be taken.
    m_choices->setEnabled(false);
    const auto free = qScopeGuard([this] { m_choices->setEnabled(true); });
    Portable portable(m_dataSet, status);
    if (m_back)
        subRW_CopyIn(rows, portable, {m_sessions->text().trimmed(), m_delete->isChecked()},
                     centre().page<InboundPage>(Inbound).delivery(), status);
    else
        m_sessionMade = subRW_CopyOut(rows, portable, {}, status);

    int at = m_list->firstRow();
    for (const TransferRow& row : rows) {
        m_list->setTick(at, Tick, tickOf(row.ticked));
        m_list->setTick(at++, Actioned, tickOf(row.actioned));
    }
    const DocKey current = GetDocKey(glb_CurrentDoc);
    if (!fnRW_IsDocListed(current)) return;
    if (const auto marked = ReadRdb(current.DWGNO, current.SHEETNO, current.DBSOURCE))
        RefreshDesktopRow(*marked);
}

void subCreateRW(const DocKey& document, bool blnIncludeFolderDocs) {
    if (!ReadRdb(document.DWGNO, document.SHEETNO, document.DBSOURCE)) return;
    ShowCommsCentre(CentrePage::RemoteWorking, [&](FrmTrans& centre) {
        centre.page<RemotePage>(CentrePage::RemoteWorking).startWith(document, blnIncludeFolderDocs);
    });
}
