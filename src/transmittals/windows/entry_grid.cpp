#include "transmittals/windows/entry_grid.h"

#include <QPainter>

#include "detail/windows/detail_tabs.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "platform/ask/ask.h"
#include "register/read.h"
#include "startup/result_security.h"
#include "startup/state.h"
#include "transmittals/outbound/outbound_transmittal.h"
#include "transmittals/services.h"
#include "transmittals/windows/frm_trans.h"

namespace {

QPixmap actionedStamp() {
    QPixmap stamp(300, 130);
    stamp.fill(Qt::transparent);
    QPainter painter(&stamp);
    QFont font = painter.font();
    font.setPixelSize(38);
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(QColor(128, 128, 128, 40));
    painter.translate(stamp.rect().center());
    painter.rotate(-14);
    painter.drawText(stamp.rect().translated(-stamp.rect().center()), Qt::AlignCenter, "ACTIONED");
    return stamp;
}

QString keyOf(const DocKey& document) {
    return registerKey(document.DBSOURCE) + matchKey(document.DWGNO, document.SHEETNO);
}

}  // namespace

EntryGrid::EntryGrid(FrmTrans& centre, OutboundTransmittal& transmittal)
    : Grid("TransGrid"), m_centre(centre), m_transmittal(transmittal) {
    setAccessibleName("Attachments");
    setFormatText(
        "|<D.Number|<Sht|<Source|<Rev|<Title|<No.|<Type|<Comment|Actioned|<Format|<Method|<Compress");
    setColumnType(Actioned, Type::Boolean);
    setColumnHidden(Id, true);
    setStretchColumn(Title);
    addMenus();
    connect(this, &Grid::menuWanted, this, &EntryGrid::showMenu);
    connect(this, &Grid::beforeEdit, this, [this](int row, int column, bool& refuse) {
        const bool byHand = column == Actioned && m_transmittal.isOnPaper(row - firstRow());
        refuse = m_centre.isBusy() || (column != Comment && !byHand);
    });
    connect(this, &Grid::afterEdit, this, [this](int row, int column) {
        m_centre.perform("TransGrid_AfterEdit:", [&] { takeEdit(row, column); });
    });
}

void EntryGrid::addMenus() {
    Menus& menus = m_centre.menus();
    menus.add({.key = "mnuPopUp", .items = {{"mnuEdit", "Edit"}}, .visible = false});
    menus.add({.key = "mnuDel",
               .items = {{"mnudeldelete", "Remove"}, {"mnuDelEmailToApp", "Email to App Contact"}},
               .visible = false});
    menus["mnuDelEmailToApp"].setVisible(glb_blnTesser && provided<Applications>());
    const auto add = [&](const QString& key, void (EntryGrid::*command)()) {
        connect(&menus[key], &Entry::clicked, this,
                [=, this] { m_centre.perform(key + "_Click:", [&] { (this->*command)(); }); });
    };
    add("mnuEdit", &EntryGrid::askForValue);
    add("mnudeldelete", &EntryGrid::subRemoveTransEntry);
    add("mnuDelEmailToApp", &EntryGrid::addApplicant);
}

void EntryGrid::lookUpNew() {
    QList<DocKey> documents;
    for (const TransEntry& entry : m_transmittal.entries())
        if (!m_known.contains(keyOf(entry.document))) documents.append(entry.document);
    if (documents.isEmpty()) return;
    // What can't be found out now stays hidden, and is asked again.
    quietly([&] {
        const QList<bool> known = mayKnowOf(documents);
        for (qsizetype at = 0; at < documents.size(); ++at) m_known.insert(keyOf(documents[at]), known[at]);
    });
}

bool EntryGrid::showsAll() const {
    return std::ranges::all_of(m_transmittal.entries(), [this](const TransEntry& entry) {
        return m_known.value(keyOf(entry.document));
    });
}

void EntryGrid::showEntries() {
    lookUpNew();
    const QList<TransEntry>& entries = m_transmittal.entries();
    setRowCount(firstRow() + int(entries.size()));
    int row = firstRow();
    for (const TransEntry& entry : entries)
        setRowText(row++, QStringList{QString::number(entry.ID), entry.document.DWGNO, entry.document.SHEETNO,
                                      entry.document.DBSOURCE, entry.Rev,
                                      m_known.value(keyOf(entry.document)) ? entry.title : QString(),
                                      QString::number(entry.Copies), entry.Doctype, entry.Comment,
                                      entry.Commited ? "1" : "0", entry.SendFormat, entry.SendMethod,
                                      entry.Compression});
    fitColumns(Number);
    setEditable(!m_transmittal.isActioned());
    setBackground(m_transmittal.isActioned() ? actionedStamp() : QPixmap());
}

int EntryGrid::editableEntry() const {
    return m_transmittal.isActioned() || currentRow() < firstRow() ? -1 : currentRow() - firstRow();
}

void EntryGrid::showMenu(int, int column, QPoint place) {
    if (editableEntry() < 0) return;
    if (column == Copies || column == Comment) m_centre.menus().popUp("mnuPopUp", place);
    if (column >= Number && column <= Source) m_centre.menus().popUp("mnuDel", place);
}

void EntryGrid::subRemoveTransEntry() {
    const int index = editableEntry();
    if (index < 0) return;
    const TransEntry& entry = m_transmittal.entries()[index];
    const QString document = entry.document.DWGNO + " sht " + entry.document.SHEETNO;
    // Some may have gone out while the others wait.
    const QString lost =
        entry.Commited
            ? "It has been sent. Nobody will find that any more who searches for what was sent.\r\n\r\n"
            : "";
    if (ask::confirmed(lost + "Are you sure you wish to remove document\r\n" + document + " ?"))
        m_transmittal.removeEntry(index);
}

void EntryGrid::askForValue() {
    const int index = editableEntry();
    if (index < 0) return;
    if (currentColumn() == Copies) {
        if (const auto copies = ask::input({.text = "Please enter number of copies", .value = "1"}))
            m_transmittal.setCopies(index, *copies);
    } else if (currentColumn() == Comment) {
        const auto comment = ask::input(
            {.text = "Please enter comment", .value = m_transmittal.entries()[index].Comment.trimmed()});
        if (comment && comment->contains('\''))
            ask::message("Invalid character in comment '", ask::Icon::Exclamation);
        else if (comment)
            m_transmittal.setComment(index, *comment);
    }
}

void EntryGrid::addApplicant() {
    const int index = editableEntry();
    if (auto* applications = provided<Applications>(); applications && index >= 0)
        m_transmittal.addRecipients(
            {applications->fnGetAppContactEmail(m_transmittal.entries()[index].document)});
}

/// Saving and handing over report their own failures.
void EntryGrid::takeEdit(int row, int column) {
    const int index = row - firstRow();
    const TransEntry entry = m_transmittal.entries().at(index);
    if (column == Comment && text(row, column) != entry.Comment) {
        m_transmittal.setComment(index, text(row, column));
        setText(row, column, m_transmittal.entries().at(index).Comment);
        // Whoever types one for each document would have to close a box after each.
        if (m_transmittal.SaveTransMittal(OutboundTransmittal::Confirmation::None))
            m_centre.status().show("Comment saved");
    } else if (column == Actioned && isTicked(row, column)) {
        std::ignore = m_transmittal.handOver(index);
        ShowtabDetail();
    } else if (column == Actioned) {
        m_transmittal.subSetActioned(entry.document, false);
    }
}
