#include "platform/report/look.h"

#include <algorithm>

namespace report {
namespace {

constexpr double highestPicture = 4000;

const Cell& cellOf(const Row& row, int column) {
    static const Cell none;
    return column < row.cells.size() ? row.cells[column] : none;
}

QColor firstValid(const QColor& one, const QColor& other) {
    return one.isValid() ? one : other;
}

}  // namespace

Look look(const Table& table, const Row& row, int column, Part part) {
    const Cell& cell = cellOf(row, column);
    const bool heading = part == Part::Heading;
    Look made;
    // People may have hidden every column of a list that they print.
    made.align =
        cell.align.value_or(column < table.columns.size() ? table.columns[column].align : Align::Left);
    made.bold = cell.bold.value_or(row.bold.value_or(heading || table.bold));
    made.underline = cell.underline;
    made.fontSize = row.fontSize > 0 ? row.fontSize : table.fontSize;
    made.back = firstValid(firstValid(cell.back, row.back), heading ? QColor(headingBack) : QColor());
    const bool dark = made.back.isValid() && qGray(made.back.rgb()) < 110;
    made.colour = firstValid(firstValid(cell.colour, row.colour), QColor(dark ? lightInk : ink));
    if (!heading && column == table.outlineColumn) made.indent = row.level * levelIndent;
    return made;
}

QString printable(const QString& text) {
    QString made;
    made.reserve(text.size());
    for (qsizetype at = 0; at < text.size(); ++at) {
        const QChar sign = text[at];
        if (sign == u'\r' || sign == QChar::LineSeparator || sign == QChar::ParagraphSeparator) {
            made += u'\n';
            if (sign == u'\r' && at + 1 < text.size() && text[at + 1] == u'\n') ++at;
        } else if (sign == u'\t') {
            made += u"    ";
        } else if (sign == u'\n' || sign.category() != QChar::Other_Control) {
            made += sign;
        }
    }
    while (made.endsWith(u'\n')) made.chop(1);
    return made;
}

bool isSymbol(const QImage& picture) {
    return picture.deviceIndependentSize().height() <= 32;
}

QSizeF pictureSize(const QImage& picture, double columnWidth, double letterHeight) {
    if (picture.isNull()) return {0, 0};
    const QSizeF natural = picture.deviceIndependentSize() * pixel;
    const double mostWidth = std::max(1.0, columnWidth - 2 * cellMarginX);
    const double mostHeight = isSymbol(picture) ? letterHeight : highestPicture;
    return natural * std::min({1.0, mostWidth / natural.width(), mostHeight / natural.height()});
}

}  // namespace report
