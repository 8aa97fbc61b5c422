#include "platform/report/document.h"

#include <cmath>

#include "platform/values/failure.h"

namespace report {
namespace {

constexpr int twipsToInch = 1440;

std::function<QPageSize()>& usualPaper() {
    static std::function<QPageSize()> source;
    return source;
}

std::function<QString()>& usualFont() {
    static std::function<QString()> source;
    return source;
}

QPageLayout pageOf(const QPageSize& paper, QPageLayout::Orientation orientation) {
    return {paper.isValid() ? paper : QPageSize(QPageSize::A4), orientation, QMarginsF(54, 66, 54, 60),
            QPageLayout::Point};
}

Column column(QStringView format) {
    Column made;
    qsizetype at = 0;
    for (; at < format.size(); ++at) {
        const QChar mark = format[at];
        if (mark == u'<')
            made.align = Align::Left;
        else if (mark == u'^')
            made.align = Align::Centre;
        else if (mark == u'>')
            made.align = Align::Right;
        else if (mark != u'+')
            break;
    }
    QStringView width = format.mid(at).trimmed();
    if (width.isEmpty()) return made;
    made.width.kind = Width::Kind::Twips;
    if (width.endsWith(u'%')) {
        made.width.kind = Width::Kind::Percent;
        width.chop(1);
    }
    bool number = false;
    made.width.value = width.toDouble(&number);
    if (!number || made.width.value < 0) {
        throw Failure(QStringLiteral("Not a column of a table: %1").arg(format), failures::invalidArgument);
    }
    return made;
}

/// Thirds are written as 33%; together they still reach the margin.
void fillPage(QList<Column>& columns) {
    double total = 0;
    for (const Column& column : columns) {
        if (column.width.kind != Width::Kind::Percent) return;
        total += column.width.value;
    }
    if (total < 97 || total >= 100) return;
    for (Column& column : columns) column.width.value *= 100 / total;
}

}  // namespace

void paperFrom(std::function<QPageSize()> source) {
    usualPaper() = std::move(source);
}

void fontFrom(std::function<QString()> source) {
    usualFont() = std::move(source);
}

QList<Column> columns(QStringView format) {
    if (format.endsWith(u';')) format.chop(1);
    QList<Column> made;
    for (const QStringView part : format.split(u'|')) made.append(column(part));
    return made;
}

QList<Row> fixedRows(QStringView text) {
    if (text.endsWith(u';')) text.chop(1);
    QList<Row> rows;
    if (text.isEmpty()) return rows;
    for (const QStringView line : text.split(u';')) {
        Row row;
        for (const QStringView cell : line.split(u'|')) row.cells.append(cell.toString());
        rows.append(row);
    }
    return rows;
}

Document::Document(const QString& documentTitle)
    : title(documentTitle),
      header(documentTitle),
      m_page(pageOf(usualPaper() ? usualPaper()() : QPageSize(), QPageLayout::Portrait)) {
    const QString font = usualFont() ? usualFont()() : QString();
    setFont(font);
    setHeaderFont(font);
}

void Document::setPaper(const QPageSize& paper, QPageLayout::Orientation orientation) {
    m_page = pageOf(paper, orientation);
}

int Document::printableWidth() const {
    return static_cast<int>(std::floor(m_page.paintRect(QPageLayout::Inch).width() * twipsToInch));
}

void Document::setFont(const QString& name) {
    if (!name.trimmed().isEmpty()) m_font = name.trimmed();
}

void Document::setHeaderFont(const QString& name, double size) {
    if (!name.trimmed().isEmpty()) m_headerFont = name.trimmed();
    if (size > 0) m_headerFontSize = size;
}

void Document::paragraph(const QString& text, Align align) {
    m_blocks.append(Paragraph{text, align, m_fontSize, m_bold});
}

void Document::newPage() {
    m_blocks.append(PageBreak{});
}

void Document::table(Table table) {
    if (table.fontSize <= 0) table.fontSize = m_fontSize;
    table.bold = table.bold || m_bold;
    // A row with more texts than there are columns still prints all of them.
    for (const QList<Row>* rows : {&table.headings, &table.rows}) {
        for (const Row& row : *rows) {
            while (row.cells.size() > table.columns.size() && !row.cells.last().text.isEmpty()) {
                table.columns.append(Column());
            }
        }
    }
    fillPage(table.columns);
    m_blocks.append(std::move(table));
}

void Document::table(const QString& format, const Row& heading, const QList<Row>& rows, Rules rules) {
    Table made;
    made.columns = columns(format);
    if (!heading.cells.isEmpty()) made.headings.append(heading);
    made.rows = rows;
    made.rules = rules;
    table(std::move(made));
}

void Document::titleBlock(const QString& company, const QString& reportTitle) {
    Table made;
    made.columns = columns(u"^+100%;");
    made.rules = Rules::None;
    Row name{company};
    name.fontSize = 11;
    name.colour = QColor(0x5b, 0x66, 0x75);
    Row what{reportTitle};
    what.fontSize = 18;
    what.bold = true;
    made.rows = {name, what};
    table(std::move(made));
}

void Document::fields(const QString& format, const QList<Row>& rows) {
    Table made;
    made.columns = columns(format);
    made.rows = rows;
    for (Row& row : made.rows) {
        for (qsizetype at = 0; at < row.cells.size(); ++at) {
            Cell& cell = row.cells[at];
            if (!cell.bold) cell.bold = at % 2 == 1;
            if (at % 2 == 0 && !cell.colour.isValid()) cell.colour = QColor(0x5b, 0x66, 0x75);
        }
    }
    table(std::move(made));
}

}  // namespace report
