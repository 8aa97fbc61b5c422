#include "maintenance/item_properties.h"

#include <QRegularExpression>

#include "config/doc_value.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "maintenance/due.h"
#include "maintenance/item_changes.h"
#include "maintenance/item_desk.h"

namespace {

using Editor = ItemField::Editor;

struct TextMember {
    QStringView name;
    QString EquipmentRecord::*member;
    int width;
    bool neverEmpty;  ///< an empty text box is stored as N/A
};
constexpr TextMember textMembers[] = {{u"SET", &EquipmentRecord::SET, 10, false},
                                      {u"SIZE", &EquipmentRecord::SIZE, 20, true},
                                      {u"SUPP", &EquipmentRecord::SUPP, 12, true},
                                      {u"SERIAL", &EquipmentRecord::SERIAL, 30, false},
                                      {u"SPEC", &EquipmentRecord::SPEC, 3, true}};

const TextMember* textMember(const QString& name) {
    for (const TextMember& one : textMembers)
        if (one.name == name) return &one;
    return nullptr;
}

QString valueOf(const EquipmentRecord& item, const ItemField& field) {
    if (field.editor == Editor::Check)
        return values::text(field.name == "INSP" ? item.INSP
                                                 : field.name == "CRIT" && !values::same(item.CRIT, u"N"));
    if (const TextMember* text = textMember(field.name)) return item.*text->member;
    if (field.name == "REC") return dayText(item.REC);
    return field.name == "INST" ? dayText(item.INST) : QString();
}

void take(EquipmentRecord& item, const ItemField& field) {
    const QString value = inOneLine(field.value);
    const bool emptyBox = value.isEmpty() && field.editor == Editor::Text;
    if (field.editor == Editor::Check) {
        if (field.name == "INSP") item.INSP = values::boolean(value);
        if (field.name == "CRIT") item.CRIT = values::boolean(value) ? "Y" : "N";
    } else if (const TextMember* text = textMember(field.name)) {
        item.*text->member = emptyBox && text->neverEmpty ? "N/A" : value;
    } else if (field.name == "REC") {
        item.REC = typedDay(value, field.label);
    } else if (field.name == "INST") {
        item.INST = emptyBox ? noDay.addDays(1) : typedDay(value, field.label);
    }
}

/// A text box gives line ends and no-break spaces back in a form of its own.
QString plain(QString notes) {
    return notes.replace("\r\n", "\n").replace('\r', '\n').replace(QChar::Nbsp, ' ').trimmed();
}

/// They always end in a full stop.
QString storedNotes(const QString& typed) {
    const QString notes = plain(typed).replace("\n", "\r\n");
    return notes.endsWith('.') ? notes : notes + '.';
}

QString typedNumber(const QString& text) {
    static const QRegularExpression whole(QStringLiteral(R"(\A0*([1-9][0-9]{0,8})\z)"));
    const auto found = whole.match(text.trimmed());
    if (!found.hasMatch()) throw Failure("The item number must be a whole number from 1 to 999999999");
    return found.captured(1);
}

QString yesNo(bool yes) {
    return yes ? "Yes" : "No";
}

}  // namespace

int ItemField::width() const {
    const TextMember* text = textMember(name);
    return text ? text->width : 0;
}

QList<ItemField> itemFields() {
    static const QHash<QString, Editor> editors = {
        {"TEXT", Editor::Text}, {"DATE", Editor::Text}, {"SELECT", Editor::Select}, {"YESNO", Editor::Check}};
    const BorrowedTable map("EQUIPMAP", "PLINTH");
    auto row = map->read("SELECT [FieldName],[Label],[Type],[tablecode] FROM " + map.quoted() +
                         " WHERE [SEARCH] <> 0");
    QList<ItemField> fields;
    while (row.next()) {
        const QString name = fnSafeTrim(row.text(0)).toUpper(), label = fnSafeTrim(row.text(1));
        const QString type = fnSafeTrim(row.text(2)).toUpper();
        if (name != "DESC" && name != "ITEM" && editors.contains(type))
            fields.append({name, label, editors[type], fnSafeTrim(row.text(3))});
    }
    return fields;
}

ItemPage pageOf(const EquipmentRecord& item, QList<ItemField> fields) {
    for (ItemField& field : fields) field.value = valueOf(item, field);
    return {item.ITEM, item.DESC, item.BLMA, item.DETAIL, fields};
}

std::optional<QString> SaveItemProperties(const std::optional<EquipmentRecord>& read, const ItemPage& page) {
    const bool isNew = !read || page.number.trimmed() != read->ITEM;
    if (!maySaveItems() || (isNew && !mayCreateItems())) return {};
    if (page.blma.trimmed().isEmpty()) {
        ask::message("You must have a valid BLMA code", ask::Icon::Exclamation, plinth::dashedTitle);
        return {};
    }
    EquipmentRecord wanted = isNew ? EquipmentRecord() : *read;
    bool saved = false;
    warnOnFailure([&] {
        if (isNew) wanted.ITEM = typedNumber(page.number);
        if (isNew || page.description != read->DESC) wanted.DESC = inOneLine(page.description);
        wanted.BLMA = page.blma;
        const bool sameNotes = read && plain(page.notes) == plain(read->DETAIL);
        wanted.DETAIL = sameNotes ? read->DETAIL : storedNotes(page.notes);
        QHash<QString, QString> labels = {{"DESC", "Desc"}, {"DETAIL", "Notes"}};
        for (const ItemField& field : page.fields) {
            labels.insert(field.name, field.label);
            if (isNew || field.value != valueOf(*read, field)) take(wanted, field);
        }
        if (isNew) {
            addMaintItem(wanted);
        } else {
            EquipmentRecord known = *read;
            if (!mayReplaceOthersChanges(known, wanted, labels)) return;
            WriteMaintItem(known, wanted);
        }
        saved = true;
    });
    if (!saved) return {};
    const QString copied = "Item " + wanted.ITEM + " has been added, without schedules. Item " +
                           (read ? read->ITEM : QString()) + " stays as it was";
    ask::message(isNew && read ? copied : "Item properties updated", ask::Icon::Information,
                 plinth::dashedTitle);
    attempt("AddToDeskMaint:", [&] { AddToDeskMaint({wanted.ITEM}); });
    return wanted.ITEM;
}

QList<QStringList> itemDetails(const EquipmentRecord& item) {
    const auto day = [](const QDate& date) { return date.year() > 1900 ? dayText(date) : QString(); };
    QList<QStringList> rows = {{"Item No", item.ITEM},
                               {"Descr.", item.DESC},
                               {"BLMA", item.BLMA},
                               {"DwgNo.", item.DWGNO},
                               {"Sht.No.", item.SHEETNO},
                               {"Size", item.SIZE},
                               {"Supplier", item.SUPP},
                               {"Serial No.", item.SERIAL},
                               {"Spec ", item.SPEC},
                               {"Received", day(item.REC)},
                               {"Installed", day(item.INST)},
                               {"Insp Req.", yesNo(item.INSP)},
                               {"Critical", yesNo(item.isCritical())}};
    for (int n = 1; n <= 3; ++n) {
        const Schedule& schedule = item.schedule(n);
        rows.append({QString("Insp Code%1").arg(n), schedule.CODE});
        rows.append(
            {QString("Insp Freq%1.").arg(n), schedule.CODE.isEmpty() ? QString() : weeksText(schedule.FREQ)});
        rows.append({QString("Insp Last%1.").arg(n), day(schedule.LAST)});
        rows.append(
            {QString("Insp Next%1.").arg(n), lacksDate(schedule) ? nextText(schedule) : day(schedule.NEXT)});
    }
    if (item.ITEM.isEmpty())
        for (QStringList& row : rows) row.last().clear();
    return rows;
}
