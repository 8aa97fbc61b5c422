// The header of a delivery.

#include "config/pick_lists.h"
#include "docfiles/numbers.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "foundation/wrong_entry.h"
#include "platform/clock/clock.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/meanwhile.h"
#include "register/read.h"
#include "startup/visible_projects.h"
#include "transmittals/inbound/delivery.h"

namespace {

QString InTransRecord::*textMember(const QString& key) {
    using R = InTransRecord;
    static const QHash<QString, QString R::*> members = {
        {"TRANSID", &R::TransID},       {"FROM", &R::From},         {"EXTERNALID", &R::ExternalID},
        {"IMPORTEDBY", &R::ImportedBy}, {"COMMENTS", &R::Comments}, {"PROJECT", &R::Project},
        {"REGISTER", &R::Register},     {"IMPORTTO", &R::ImportTo}, {"FILEOPTIONS", &R::FileOptions}};
    return members.value(key.toUpper(), nullptr);
}

/// Numbers can be typed too, so the counter's next one may be taken. After a backup was restored, only the
/// files that wait here may tell that.
QString unusedTransmittalId() {
    QString id = GetNumber("INTRANSID");
    while (ReadTransmittalInRec(id) || !stagedFiles(id).isEmpty()) id = GetNumber("INTRANSID");
    return id;
}

/// Empty for an unknown key.
QString valueOf(const InTransRecord& header, const QString& key) {
    if (const auto member = textMember(key)) return header.*member;
    if (values::same(key, u"DATE")) return generalDate(header.Date);
    return values::same(key, u"COMPLETE") ? values::text(header.Complete) : QString();
}

PropertySheet withValues(PropertySheet sheet, const Delivery& delivery) {
    for (Property& row : sheet) {
        row.value = delivery.GetTransInValue(row.key);
        row.locked = delivery.header().TransID.isEmpty();
    }
    return sheet;
}

}  // namespace

void Delivery::LoadGridXmitIn(const InTransRecord& header) {
    m_header = m_readHeader = header;
    m_issue = "ISSUED";
    m_ticksByHand.clear();
    LoadInXmitDocList();
}

bool Delivery::fnCreateInboundTransmittal(const QString& from, QString id, const QDateTime& date) {
    const auto draw = [&] { id = unusedTransmittalId(); };
    if (id.isEmpty() &&
        !attempt("Failed to obtain an inbound transmittal ID: ", draw, ask::Icon::Exclamation))
        return false;
    LoadGridXmitIn({.TransID = id,
                    .From = from,
                    .Date = date.isValid() ? date : clocks::now(),
                    .FileOptions = "Auto",
                    .ImportTo = "MAIN",
                    .ImportedBy = glb_strUserName.trimmed()});
    return true;
}

QString Delivery::GetTransInValue(const QString& key) const {
    return values::same(key, u"ISSUE") ? m_issue : valueOf(m_header, key);
}

void Delivery::SetTransInValue(const QString& key, const QString& value) {
    if (const auto member = textMember(key)) {
        m_header.*member = value;
        if (member == &InTransRecord::TransID) LoadInXmitDocList();
    } else if (values::same(key, u"DATE")) {
        const QDateTime date = values::date(value);
        if (!date.isValid()) throw WrongEntry::ofDate(value, "Date");
        m_header.Date = date;
    } else if (values::same(key, u"COMPLETE")) {
        if (!quietly([&] { m_header.Complete = values::boolean(value); }))
            throw WrongEntry('"' + value + "\" is no choice for \"Complete\".\r\nChoose True or False",
                             failures::typeMismatch);
    } else if (values::same(key, u"ISSUE")) {
        m_issue = value;
    }
}

/// Somebody else may go on with the same delivery. What only he has changed stays so.
void Delivery::takeOthersChanges() {
    const auto now = ReadTransmittalInRec(m_header.TransID);
    if (!now) return;
    const auto valueIn = [](const InTransRecord& header, const QString& key) {
        const QString value = valueOf(header, key).trimmed();
        return value == u"N/A" ? QString() : value;  // that is stored for none
    };
    Meanwhile others;
    for (const Property& field : headerDetails() + headerDefaults()) {
        QString read = valueIn(m_readHeader, field.key);
        const QString stored = valueIn(*now, field.key), wanted = valueIn(m_header, field.key);
        if (wanted == read && stored != read) SetTransInValue(field.key, valueOf(*now, field.key));
        others.compare(field.label, read, stored, wanted);
    }
    if (!others.mayBeReplaced("Transmittal " + m_header.TransID)) m_header = *now;
}

void Delivery::SaveGridXmitIn() {
    takeOthersChanges();
    SaveTranmittalInRec(m_header);
    m_readHeader = m_header;
}

void Delivery::editHeader(const QString& key, const QString& value) {
    if (m_header.TransID.isEmpty()) return;
    if (values::same(key, u"TRANSID")) {
        if (value.isEmpty()) return;
        const auto stored = ReadTransmittalInRec(value);
        if (!stored) return SetTransInValue(key, value);
        LoadGridXmitIn(*stored);
        // What somebody else has sent belongs to no application.
        const auto isOfApplication = [&](const ImportFileRecord& row) {
            return m_application && row.folder == GetDocKey(*m_application);
        };
        if (std::ranges::none_of(m_rows, isOfApplication)) leaveApplication();
        return;
    }
    SetTransInValue(key, value);
    if (ReadTransmittalInRec(m_header.TransID)) SaveGridXmitIn();
    if (GetTransInValue(key) != value) return;  // a colleague's stays
    if (!m_rows.isEmpty() && QStringList{"PROJECT", "REGISTER", "ISSUE"}.contains(key, Qt::CaseInsensitive) &&
        ask::confirmed("Would you like to set all Inbound Documents to this value"))
        SetInXmitDocsValue(key, value);
}

PropertySheet Delivery::headerDetails() const {
    return withValues({{.key = "TRANSID", .label = "Trans ID", .length = 30},
                       {.key = "FROM", .label = "From"},
                       {.key = "EXTERNALID", .label = "Senders Doc ID", .length = 100},
                       {.key = "DATE", .label = "Date"},
                       {.key = "IMPORTEDBY", .label = "By", .length = 30},
                       {.key = "COMMENTS", .label = "Comments"},
                       {.key = "COMPLETE", .label = "Complete"}},
                      *this);
}

PropertySheet Delivery::headerDefaults() const {
    return withValues(
        {{.key = "PROJECT", .label = "Project", .choices = [] { return LoadProjectList(Entries::Enabled); }},
         {.key = "REGISTER",
          .label = "Register",
          .choices = [] { return LoadRegisterList(Entries::Enabled); }},
         {.key = "ISSUE", .label = "Status", .choices = [] { return LoadIssueList(IssueLevels::All); }},
         {.key = "IMPORTTO", .label = "Database", .choices = [] { return QStringList("MAIN"); }},
         {.key = "FILEOPTIONS", .label = "File Options", .choices = [] { return QStringList("Auto"); }}},
        *this);
}
