#include "lifecycle/create/pending_document.h"

#include "config/applications.h"
#include "config/doc_value.h"
#include "config/pick_lists.h"
#include "docfiles/doc_properties.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "docfiles/packages.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/register_document.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "startup/access_rights.h"
#include "startup/result_security.h"

namespace {

/// Set by the registration or by later commands with rights of their own, never typed in.
const QStringList notTyped = {"DWGNO", "FILEDESC", "DRGNO", "SEEDFILE", "APPROVED", "ISSUEBY", "ISSDATE"};

QString memberOf(const QString& key) {
    const DocField* field = memberOfField(key);
    return field ? field->name.toString() : QString();
}

}  // namespace

PendingDocument::PendingDocument(DocRecord prepared) : m_record(std::move(prepared)) {
    m_record.USE = "No";
    m_record.SHEETNO = fnSafeTrim(m_record.SHEETNO);
    if (m_record.SHEETNO == u"-1") m_record.SHEETNO = GetNextSheetNo(m_record.DWGNO, m_record.REVDESCRIPTION);
    m_attached = m_record.SEEDFILE;
    if (!m_attached.isEmpty()) {
        takeFileType(m_record, m_attached);
        m_record.DSIZE = importedBase;
    } else if (m_record.DSIZE == importedBase || m_record.DSIZE == externalBase) {
        m_record.DSIZE.clear();
    }
    for (const DocField& field : docFields())
        if (const QString name = field.name.toString(); !docText(name)(m_record).isEmpty())
            m_given.insert(name);

    m_typeChosen = m_given.contains("EXT");
    if (!m_attached.isEmpty()) return;
    if (m_given.contains("APP")) subSetApplication(fnSafeTrim(m_record.APP));
    if (m_given.contains("DSIZE")) subSetBaseDocument(fnSafeTrim(m_record.DSIZE));
}

PropertySheet PendingDocument::subLoadDocRows() const {
    PropertySheet rows = documentProperties(m_record, DetailFields::Main);
    rows.removeIf([](const Property& row) { return memberOf(row.key).isEmpty(); });
    for (Property& row : rows) {
        const QString member = memberOf(row.key);
        row.locked = notTyped.contains(member) || (m_given.contains(member) && member != u"TITLE");
        row.required = !row.locked && (row.required || m_given.contains(member));
        if (member == u"DSIZE") row.choices = [copy = *this] { return copy.baseDocuments(); };
    }
    return rows;
}

PendingDocument::Next PendingDocument::set(const QString& key, const QString& value) {
    const QString member = memberOf(key);
    if (value.isEmpty()) return Next::Nothing;
    if (member == u"DSIZE") return subSetBaseDocument(value);
    if (member == u"APP")
        subSetApplication(value);
    else if (!SetDocValue(m_record, key, value))
        return Next::Refused;
    return Next::Nothing;
}

void PendingDocument::takeNumber(const DocRecord& renumbered) {
    using D = DocRecord;
    for (QString D::*member : {&D::DWGNO, &D::SHEETNO, &D::REVDESCRIPTION, &D::PROJECT, &D::DRAWINGREGISTER,
                               &D::PARTNO, &D::TITLE})
        m_record.*member = renumbered.*member;
}

void PendingDocument::attach(const QString& path) {
    if (isPackage(path)) {
        ask::message(packageHoldsSeveral, ask::Icon::Exclamation);
        return;
    }
    m_attached = m_record.SEEDFILE = unpackedIfSentAsZip(path);
    m_record.DSIZE = externalBase;
    takeFileType(m_record, m_attached);
    m_record.NOTES = fnSafeTrim(m_record.NOTES) + " . Original external file : " + path;
}

void PendingDocument::clearAttachment() {
    m_attached.clear();
    m_record.SEEDFILE.clear();
    m_record.DSIZE.clear();
    m_given.remove("DSIZE");  // another base must be chosen now
}

PendingDocument::Next PendingDocument::subSetBaseDocument(const QString& size) {
    const bool isListed = size != importedBase && size != externalBase;
    const QString listed = isListed ? inBorders(GetBaseDocFile(size)) : QString();
    m_record.DSIZE = size;
    if (isListed)
        m_record.SEEDFILE = listed;
    else if (m_attached.isEmpty() || !files::exists(m_attached))
        return Next::ChooseFile;
    else
        m_record.SEEDFILE = m_attached;
    // A base document may have a file of the chosen type beside the one that it is listed with.
    const auto isOfType = [&](const ArrivingFile& one) { return values::same(one.extension, m_record.EXT); };
    const bool hasType = m_typeChosen && std::ranges::any_of(filesArrivingWith(m_record.SEEDFILE), isOfType);
    takeFileType(m_record, hasType ? RemoveExtension(m_record.SEEDFILE) + m_record.EXT : m_record.SEEDFILE);
    return Next::Nothing;
}

void PendingDocument::subSetApplication(const QString& name) {
    m_record.APP = name;
    const QString extension = fnSafeTrim(GetAppExt(name).value_or(QString()));
    if (extension.isEmpty()) return;
    m_record.EXT = extension;
    m_typeChosen = true;
}

/// Those of the chosen file type; where it has none, all of them, so that there is always something to begin
/// on.
QStringList PendingDocument::baseDocuments() const {
    QStringList sizes =
        m_typeChosen ? LoadBaseDocList(Entries::Enabled, fnSafeTrim(m_record.EXT)) : QStringList();
    if (sizes.isEmpty()) sizes = LoadBaseDocList(Entries::Enabled);
    return sizes << externalBase;
}

QString GetBaseDocFile(const QString& size) {
    const BorrowedTable sizes("DSIZETBL", "CRVDB");
    return fnSafeTrim(
        sizes->value("SELECT [FileName] FROM " + sizes.quoted() + " WHERE [DSIZE] = ?", {size}).toString());
}

QStringList subLoadFoldersInProject(const QString& project) {
    QList<DocKey> folders;
    {
        const BorrowedTable links("FOLDERTBL", "CRVDB");
        auto row = links->read("SELECT DISTINCT [FDWGNO],[FSHEETNO] FROM " + links.quoted() +
                                   " WHERE [FPROJECT] = ? ORDER BY [FDWGNO],[FSHEETNO]",
                               {project});
        while (row.next()) folders.append({row.text(0).trimmed(), row.text(1).trimmed(), "MAIN"});
    }
    if (glb_blnSecIssuedDocOnly) folders = onlyKnown(folders);  // trustees are asked below
    QList<ProjectSheet> sheets;
    for (const DocKey& folder : std::as_const(folders))
        sheets.append({folder.DWGNO, folder.SHEETNO, project});
    const QList<TrusteeRights> rights = GetDocRights(sheets, glb_strUserName);
    QStringList entries;
    for (qsizetype at = 0; at < folders.size(); ++at)
        if (rights[at].Edit) entries.append(folders[at].DWGNO + ',' + folders[at].SHEETNO + ",MAIN");
    return entries;
}
