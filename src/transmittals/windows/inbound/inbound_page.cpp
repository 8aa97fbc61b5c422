#include "transmittals/windows/inbound/inbound_page.h"

#include <QBoxLayout>
#include <QFileInfo>
#include <QLabel>
#include <QScrollArea>

#include "config/applications.h"
#include "config/windows/property_grid.h"
#include "docfiles/incoming_files.h"
#include "docfiles/packages.h"
#include "foundation/report.h"
#include "lifecycle/windows/create/file_choice.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/panes.h"
#include "register/document_state.h"
#include "transmittals/inbound/rows.h"
#include "transmittals/inbound/unlisted_files.h"
#include "transmittals/windows/frm_trans.h"
#include "viewer/windows/full_view.h"

namespace {

enum Column { Key, Import, Comment, Action, Number, Sheet, Revision, Title, FileName, Path };

ask::FileChoice severalFiles(const QString& title) {
    const QString applications = BuildAppFileFilter();
    return {.kind = ask::FileChoice::Kind::OpenSeveral,
            .title = title,
            .filter = "All Files (*.*)|*.*" + (applications.isEmpty() ? "" : '|' + applications) +
                      "|Vellumark Package (VZP)|*.VZP"};
}

/// Without a header the list shows what waits of all deliveries.
QString wayToImport(const QList<ImportFileRecord>& waiting) {
    QStringList deliveries;
    for (const ImportFileRecord& file : waiting) deliveries += file.TRANSID;
    deliveries.removeDuplicates();
    return "To import " + QString(waiting.size() == 1 ? "this document" : "these documents") +
           " choose New, and replace its Trans ID by " + deliveries.join(" or ");
}

/// What is wrong with a document. It is as high as its text, and scrolls where there is no room for that.
class Verdict : public QScrollArea {
public:
    explicit Verdict(QLabel* text) {
        setWidget(text);
        setWidgetResizable(true);
        setFrameShape(QFrame::NoFrame);
        setFocusPolicy(Qt::NoFocus);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Maximum);
        text->setAutoFillBackground(false);
        viewport()->setAutoFillBackground(false);
    }
    [[nodiscard]] QSize sizeHint() const override {
        return {0, widget()->heightForWidth(viewport()->width())};
    }
    [[nodiscard]] QSize minimumSizeHint() const override {
        constexpr int lines = 3;
        return sizeHint().boundedTo({0, lines * fontMetrics().lineSpacing()});
    }

protected:
    bool event(QEvent* event) override {
        if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Resize) updateGeometry();
        return QScrollArea::event(event);
    }
};

}  // namespace

QWidget* captioned(const QString& caption, QWidget* control) {
    control->setAccessibleName(caption);
    auto* label = new QLabel(caption);
    QFont font = label->font();
    font.setBold(true);
    label->setFont(font);
    auto* panel = new QWidget;
    auto* rows = new QVBoxLayout(panel);
    rows->setContentsMargins(4, 4, 4, 2);
    rows->setSpacing(2);
    rows->addWidget(label);
    rows->addWidget(control, 1);
    return panel;
}

InboundPage::InboundPage(FrmTrans& centre)
    : CentrePage(centre, "PanelXmitIn", "Import Documents and VZP Packages", "IMPORT"),
      m_delivery(&centre.status()),
      m_details(new PropertyGrid("gridXmitInDetails0")),
      m_defaults(new PropertyGrid("gridXmitInDetails1")),
      m_document(new PropertyGrid("gridInDocDetails")),
      m_list(new Grid("gridInXmitDocList")),
      m_id(new QLabel),
      m_verdict(new QLabel),
      m_solutions(new ListBox("lstAction")) {
    m_list->setFormatText("<ID|<Import|<Comment|<Action|<Doc.No|<Sht.No|<Rev|<Title/Desc|<FileName|<Path|");
    m_list->setColumnType(Import, Grid::Type::Boolean);
    m_id->setObjectName("lblID");
    m_verdict->setWordWrap(true);
    m_verdict->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    for (QLabel* label : {m_id, m_verdict}) {
        label->setTextFormat(Qt::PlainText);
        label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    }
    layOut();
    connectControls();

    addCommand("NEW", [this] {
        if (const auto& application = m_delivery.application();
            application && !ask::confirmed("Is the new delivery for application " + sheetName(*application) +
                                               ", like the last one ?",
                                           ask::Icon::Question, ask::productName, 2))
            m_delivery.leaveApplication();
        if (!m_delivery.fnCreateInboundTransmittal()) return;
        m_details->setCurrentCell(m_details->rowOf("FROM"), PropertyGrid::Value);
        m_details->setFocus();
        this->centre().status().show(
            "Enter who the documents are from and select the files, or type the Trans ID of an earlier "
            "delivery");
    });
    const auto current = [this] { return m_list->currentRow() - m_list->firstRow(); };
    addCommand(
        "DELETE",
        [this, current] {
            m_delivery.removeLostRow(current());
            tellWaiting();
        },
        [this, current] { return m_delivery.hasLostItsFile(current()); });
    addCommand("SELECT", [this] { ExternalGet(); });
    addCommand("IMPORT", [this] { runImport(); });
    addCommand(
        "VIEW", [this] { viewCurrentFile(); }, [this] { return !m_delivery.rows().isEmpty(); });
}

void InboundPage::layOut() {
    auto* header = new Panes("panesXmitInHeader", Qt::Horizontal);
    header->add(captioned("Inbound Transmittal Details", m_details));
    header->add(captioned("Inbound Transmittal Defaults", m_defaults));
    auto* delivery = new Panes("panesXmitInList", Qt::Vertical);
    delivery->add(header);
    delivery->add(captioned("Inbound Document List", m_list));
    delivery->setSizes({225, 335});

    QWidget* details = captioned("Selected Document Details", m_document);
    static_cast<QBoxLayout*>(details->layout())->insertWidget(1, m_id);
    QWidget* solving = captioned("Solve Action", m_solutions);
    static_cast<QBoxLayout*>(solving->layout())->insertWidget(1, new Verdict(m_verdict));
    m_solutions->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);  // has the room that is left
    m_solutions->setMinimumHeight(m_solutions->minimumSizeHint().height());
    auto* document = new Panes("panesXmitInDocument", Qt::Vertical);
    document->add(details);
    document->add(solving);
    document->setSizes({250, 310});  // a conflict tells what becomes of the person's own document

    auto* page = new Panes("panesXmitIn", Qt::Horizontal);
    page->add(delivery);
    page->add(document);
    page->setSizes({690, 300});
    addPanel(page, 1);
}

void InboundPage::connectControls() {
    for (PropertyGrid* grid : {m_details, m_defaults})
        connect(grid, &PropertyGrid::edited, this, [this, grid](const QString& key, const QString& value) {
            const auto take = [&] {
                m_delivery.editHeader(key, value);
                tellWaiting();
                // They wait where somebody has selected them.
                if (values::same(key, u"TRANSID") && m_delivery.rows().isEmpty() &&
                    ReadTransmittalInRec(m_delivery.header().TransID))
                    centre().status().show("No files of this delivery wait on this computer");
            };
            if (!centre().perform("gridXmitInDetails_AfterEdit:", take)) grid->refuse(key);
        });
    connect(m_document, &PropertyGrid::edited, this, [this](const QString& key, const QString& value) {
        const auto take = [&] {
            m_delivery.editSelected(key, value);
            tellWaiting();
        };
        if (!centre().perform("gridInDocDetails_AfterEdit:", take)) m_document->refuse(key);
    });
    connect(m_list, &Grid::cellClicked, this, [this](int row, int column) {
        if (row < m_list->firstRow()) return;
        const int entry = row - m_list->firstRow();
        const bool wasTicked = m_delivery.isTicked(entry);
        // What is typed and solved next is meant for the row that is marked, also when only its tick was
        // clicked.
        if (column != Import || !m_delivery.selected() || m_delivery.selected()->row != entry) select(row);
        if (column == Import && m_delivery.isTicked(entry) == wasTicked)
            centre().perform("gridInXmitDocList_Click:", [&] { m_delivery.toggleTick(entry); });
    });
    connect(m_list, &Grid::currentRowChanged, this, [this](int row, Grid::By by) {
        if (by != Grid::By::Click) select(row);
    });
    // Not on every change of the current item: the list takes its first one when it gets the focus.
    connect(m_solutions, &QListWidget::itemSelectionChanged, this, [this] {
        const QString solution = m_solutions->selected().value(0);
        if (solution.isEmpty()) return;
        centre().perform("lstAction_Click:", [&] {
            m_delivery.chooseSolution(solution);
            tellWaiting();
        });
    });
}

void InboundPage::entered(Id from) {
    // A transfer from a portable data set leaves its delivery here to be looked at. Whoever looks something
    // up while he begins one finds again what he has entered.
    const QString id = m_delivery.header().TransID;
    const bool stays = !id.isEmpty() && (from == RemoteWorking || !ReadTransmittalInRec(id));
    if (!stays) m_delivery.LoadGridXmitIn({});
    if (!m_delivery.header().TransID.isEmpty()) return;
    centre().status().show(m_delivery.rows().isEmpty()
                               ? "Choose New to start an inbound transmittal, or to go on with an earlier one"
                               : wayToImport(m_delivery.rows()));
}

bool InboundPage::mayLeave() {
    for (PropertyGrid* grid : {m_details, m_defaults, m_document}) grid->commitEdit();
    return true;
}

void InboundPage::ExternalGet() {
    if (m_delivery.header().From.isEmpty() || m_delivery.header().TransID.isEmpty())
        return centre().status().show("You must enter who the documents are from and have a ID");
    m_delivery.SaveGridXmitIn();
    const QStringList paths = ChooseDocumentFiles(&centre(), severalFiles("Select files to import"));
    if (paths.isEmpty()) return;
    if (!std::ranges::all_of(paths, isPackage))
        m_delivery.receive(paths);
    else  // a transmittal may have come as one for each drawing
        for (const QString& package : paths)
            attempt("Import:\r\n", [&] { m_delivery.receivePackage(package); });
    tellWaiting();
}

bool InboundPage::GetExternalFiles() {
    QStringList paths = ask::files(severalFiles("Select Multiple Files to Add to application"));
    if (paths.isEmpty()) return false;
    // A single file is named in capitals, unless they don't lead back to it.
    if (const QString named = paths.first().toUpper();
        paths.size() == 1 && QFileInfo(files::native(named)) == QFileInfo(files::native(paths.first())))
        paths = {named};
    m_delivery.receive(paths);
    tellWaiting();
    return true;
}

void InboundPage::runImport() {
    if (m_delivery.header().TransID.isEmpty())
        return centre().status().show(
            "Set Up a new Inbound Tranmittal first" +
            (m_delivery.rows().isEmpty() ? QString() : ". " + wayToImport(m_delivery.rows())));
    if (m_delivery.rows().isEmpty()) return;
    const auto [imported, failed] = m_delivery.RunImport();
    centre().status().show(QString("%1 imported, %2 failed, %3 still in the list")
                               .arg(imported)
                               .arg(failed)
                               .arg(m_delivery.rows().size()));
}

void InboundPage::viewCurrentFile() {
    if (m_list->currentRow() < m_list->firstRow()) return;
    const QString file = m_delivery.rows().at(m_list->currentRow() - m_list->firstRow()).file();
    if (!files::exists(file)) return centre().status().show("Document file not found");
    viewFileLarge(file);
}

void InboundPage::select(int gridRow) {
    m_document->commitEdit();
    const int row = gridRow - m_list->firstRow();
    centre().perform("gridInXmitDocList_Click:", [&] {
        if (!m_delivery.SelectInXmitDocRow(row)) return;
        if (!m_delivery.header().TransID.isEmpty()) return tellWaiting();
        centre().status().show(wayToImport({m_delivery.rows().at(row)}));
    });
    const PropertySheet& fields = m_document->properties();
    const auto missing = std::ranges::find_if(
        fields, [](const Property& one) { return one.required && !one.locked && one.value.isEmpty(); });
    if (missing != fields.end())
        m_document->setCurrentCell(int(missing - fields.begin()), PropertyGrid::Value);
}

void InboundPage::tellWaiting() {
    const QList<ImportFileRecord>& rows = m_delivery.rows();
    const auto ready = std::ranges::count(rows, true, &ImportFileRecord::COMPLIANT);
    const int along = m_delivery.comingAlong();
    const QString text =
        QString("%1 of %2 ready to import").arg(ready).arg(rows.size() - along) +
        (along > 0 ? QString(", %1 %2 along with them").arg(along).arg(along == 1 ? "comes" : "come")
                   : QString());
    centre().status().show(rows.isEmpty() ? QString() : text);
}

void InboundPage::showState() {
    m_details->setProperties(m_delivery.headerDetails());
    m_defaults->setProperties(m_delivery.headerDefaults());
    showList();
    showSelected();
}

QString InboundPage::commentOn(const ImportFileRecord& entry) const {
    const QString comment = QString(entry.COMMENTS).remove('\r');
    const QStringList with = m_unlisted.value(entry.StagingKey);
    if (with.isEmpty() || isCancelled(entry)) return comment;
    const QString told = "Comes with " + with.join(", ");
    // The list has room for the beginning, and nobody clicks a row that is ready and seems to be like others.
    if (comment == ok || comment == ok + ". " + newDocument) return told + ".\n" + comment;
    return comment + (comment.endsWith('.') ? "\n" : ".\n") + told;
}

void InboundPage::showList() {
    m_unlisted = unlistedFiles(m_delivery.rows());
    QList<QStringList> rows;
    for (const ImportFileRecord& entry : m_delivery.rows())
        rows.append({entry.StagingKey, values::text(m_delivery.isTicked(int(rows.size()))),
                     commentOn(entry).simplified(), entry.ACTION, entry.DWGNO, entry.SHEETNO, entry.REVD,
                     entry.TITLE, entry.SHORTFILE, entry.PATH});
    if (rows == m_shownRows && !rows.isEmpty()) return;
    if (rows.size() < m_shownRows.size()) {
        m_list->clearRows();
        m_shownRows.clear();
    }
    for (int row = 0; row < rows.size(); ++row) {
        if (row >= m_shownRows.size())
            m_list->addRow(rows.at(row));
        else if (rows.at(row) != m_shownRows.at(row))
            m_list->setRowText(row + m_list->firstRow(), rows.at(row));
    }
    m_shownRows = rows;
    m_list->fitColumns(0, -1, 4);
    // The whole texts stand beside the list; here they would push the numbers out of sight.
    for (const int column : {Comment, Action})
        m_list->setColumnWidth(column, std::min(m_list->columnWidth(column), 170));
}

void InboundPage::showSelected() {
    const auto& selected = m_delivery.selected();
    const ImportFileRecord entry = selected ? m_delivery.rows().at(selected->row) : ImportFileRecord{};
    m_id->setText(selected ? "ID " + entry.StagingKey + ": " + legibleName(entry.SHORTFILE) : QString());
    m_verdict->setText(commentOn(entry));
    m_document->setProperties(m_delivery.selectedProperties());

    const QSignalBlocker quiet(m_solutions);
    const QStringList offered = selected ? selected->solutions : QStringList();
    if (offered != m_solutions->items()) m_solutions->setItems(offered);
    m_solutions->clearSelection();
    m_solutions->setCurrentRow(int(offered.indexOf(entry.ACTION)), QItemSelectionModel::ClearAndSelect);
}
