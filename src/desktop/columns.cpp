#include "desktop/columns.h"

#include <algorithm>

#include "foundation/report.h"
#include "foundation/text.h"

namespace {

/// The pictures before it stand for other things, those after it for programs and types of files.
constexpr int unknownProgram = 18;

}  // namespace

QString DeskColumns::Column::cell(const DocRecord& document) const {
    QString line = text(document);
    const auto breaks = [](QChar letter) { return letter < u' '; };
    if (std::ranges::any_of(std::as_const(line), breaks)) std::ranges::replace_if(line, breaks, u' ');
    return line;
}

DeskColumns::DeskColumns(const QList<LayoutColumn>& layout)
    : m_columns{{"TREE", ""}, {"SELECT", ""}, {"APPSICON", ""}, {"ACCESS", ""}, {"DATA", "", true}},
      // Whatever is shown, these make out which document it is, its pictures and its colours.
      m_fields{"DWGNO", "SHEETNO", "REVDESCRIPTION", "PARTNO",  "PROJECT", "APP", "ISSUE",
               "EXT",   "USE",     "ONLINE",         "LOCATION"} {
    bool shortNumbers = false;
    for (const auto& [key, caption] : layout) {
        // Layouts mean the legend by REV, never the counter.
        const QString field = key == "REV" ? "REVD" : key;
        m_columns.append({key, caption, false, docText(field)});
        shortNumbers |= key == "SHORTDWGNO";
        const DocField* member = memberOfField(field);
        if (member && !m_fields.contains(member->name)) m_fields.append(member->name.toString());
    }
    m_dwgNo = columnOf("DWGNO");
    m_sheetNo = columnOf("SHEETNO");
    if (shortNumbers) m_columns[m_dwgNo].hidden = true;
}

int DeskColumns::columnOf(const QString& key) {
    for (int column = 0; column < m_columns.size(); ++column)
        if (m_columns[column].key == key) return column;
    m_columns.append({key, "", true, docText(key)});
    return int(m_columns.size()) - 1;
}

QString DeskColumns::headings() const {
    QStringList headings;
    for (const Column& column : m_columns)
        headings.append(column.text ? column.caption : "<" + column.caption);
    return headings.join('|');
}

void DeskColumns::setPictures(const QStringList& keys) {
    m_pictures.clear();
    for (int number = unknownProgram + 1; number < keys.size(); ++number)
        m_pictures.insert(keys[number].toUpper(), number);
}

int DeskColumns::fnAppIconIndex(const QString& application, const QString& extension) const {
    const auto program = m_pictures.constFind(application.trimmed().toUpper());
    if (program != m_pictures.cend()) return *program;
    return m_pictures.value(fnSafeTrim(extension).mid(1).toUpper(), unknownProgram);
}

DeskColumns LoadTitleGridKeys(const QString& interfaceName, const QString& deskKind) {
    if (deskKind.trimmed() == "MAINT")
        return DeskColumns({{"DWGNO", "DwgNo"},
                            {"SHEETNO", "ShtNo"},
                            {"TITLE", "Title"},
                            {"REVD", "Rev"},
                            {"ISSUE", "Status"}});
    QList<LayoutColumn> layout;
    attempt("LoadTitleGridKeys:", [&] {
        const auto own = readInterfaceLayout(interfaceName.trimmed());
        layout = documentColumns(own ? own : readInterfaceLayout(usualInterface));
    });
    return DeskColumns(layout);
}
