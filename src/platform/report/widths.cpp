#include "platform/report/widths.h"

#include <algorithm>
#include <numeric>

#include "platform/report/look.h"

namespace report {
namespace {

constexpr double smallestScale = 0.7;

constexpr double scaleForBrief = 0.8;
constexpr int briefLength = 20;

struct Need {
    double whole = 0;  ///< every text on one line
    double brief = 0;  ///< no word cut, and short texts, such as a date with its time, on one line
    double word = 0;   ///< no word cut
    double fixed = 0;  ///< what doesn't shrink with the letters
};

double sum(const QList<double>& values) {
    return std::accumulate(values.begin(), values.end(), 0.0);
}

void measure(const Table& table, const QList<Row>& rows, Part part, LetterCase& letters, double available,
             QList<Need>& needs) {
    for (const Row& row : rows) {
        const int cells = static_cast<int>(std::min(row.cells.size(), needs.size()));
        for (int column = 0; column < cells; ++column) {
            const Cell& cell = row.cells[column];
            const Look style = look(table, row, column, part);
            const Letters& type = letters.get(style.fontSize, style.bold);
            double fixed = 2 * cellMarginX + style.indent;
            if (!cell.picture.isNull()) {
                fixed += pictureSize(cell.picture, available, type.lineHeight()).width() +
                         (cell.text.isEmpty() ? 0 : pictureGap);
            }
            const QString text = printable(cell.text);
            Need& need = needs[column];
            need.whole = std::max(need.whole, type.width(text) + fixed + 1);
            const double word = type.widestWord(text) * 1.005 + 1;
            need.word = std::max(need.word, word);
            need.brief =
                std::max(need.brief, text.size() > briefLength ? word : type.width(text) * 1.005 + 1);
            need.fixed = std::max(need.fixed, fixed);
        }
    }
}

/// Gives every column what it can't do without, taken from those that have more than they need.
void settle(QList<double>& widths, const QList<double>& least, double available) {
    double wanted = 0;
    double spare = 0;
    for (qsizetype column = 0; column < widths.size(); ++column) {
        wanted += std::max(widths[column], least[column]);
        spare += std::max(0.0, widths[column] - least[column]);
    }
    const double missing = std::max(0.0, wanted - available);
    for (qsizetype column = 0; column < widths.size(); ++column) {
        if (missing >= spare && missing > 0) {
            widths[column] = least[column] * available / sum(least);
        } else {
            const double own = std::max(0.0, widths[column] - least[column]);
            widths[column] =
                std::max(widths[column], least[column]) - (missing > 0 ? own * missing / spare : 0);
        }
    }
}

double wish(const Width& width, const Need& need, double available) {
    switch (width.kind) {
        case Width::Kind::Percent:
            return available * width.value / 100;
        case Width::Kind::Twips:
            return width.value;
        case Width::Kind::Fitted:
            break;
    }
    return need.whole;
}

/// The narrowest that the columns can be. A word may be a path as long as the page: no column keeps the
/// others out for one.
QList<double> least(const QList<Need>& needs, double available, double scale = 1,
                    double Need::*what = &Need::word) {
    QList<double> widths;
    for (const Need& need : needs) widths.append(std::min(need.*what * scale + need.fixed, available * 0.35));
    return widths;
}

/// Makes the letters smaller until the columns have room for their texts.
void fitLetters(Fit& made, const QList<Need>& needs, double available) {
    double Need::*what = &Need::brief;
    while (sum(least(needs, available, made.scale, what)) > available) {
        made.scale -= 0.05;
        if (what == &Need::brief && made.scale < scaleForBrief) {
            what = &Need::word;
            made.scale = 1;
        } else if (made.scale < smallestScale) {
            break;
        }
    }
    settle(made.widths, least(needs, available, made.scale, what), available);
}

/// Gives the columns without a width of their own what the others leave.
void fitRest(Fit& made, const QList<bool>& fitted, const QList<Need>& needs, double available) {
    const QList<double> words = least(needs, available);
    QList<double> widths, least;
    double rest = available;
    for (qsizetype column = 0; column < needs.size(); ++column) {
        if (fitted[column]) {
            widths.append(made.widths[column]);
            least.append(words[column]);
        } else {
            rest -= made.widths[column];
        }
    }
    settle(widths, least, std::max(rest, available * 0.1));
    for (qsizetype column = 0; column < needs.size(); ++column)
        if (fitted[column]) made.widths[column] = widths.takeFirst();
}

}  // namespace

Fit fit(const Table& table, double available, LetterCase& letters) {
    QList<bool> fitted;
    for (const Column& column : table.columns) fitted.append(column.width.kind == Width::Kind::Fitted);
    const bool measured = table.elastic || fitted.contains(true);
    QList<Need> needs(table.columns.size());
    if (measured) {
        measure(table, table.headings, Part::Heading, letters, available, needs);
        measure(table, table.rows, Part::Body, letters, available, needs);
    }

    Fit made;
    for (qsizetype column = 0; column < needs.size(); ++column)
        made.widths.append(wish(table.columns[column].width, needs[column], available));
    if (table.elastic)
        fitLetters(made, needs, available);
    else if (measured)
        fitRest(made, fitted, needs, available);
    if (const double total = sum(made.widths); total > available)
        for (double& width : made.widths) width *= available / total;
    return made;
}

}  // namespace report
