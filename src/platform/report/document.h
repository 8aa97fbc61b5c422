#pragma once

#include <QColor>
#include <QImage>
#include <QList>
#include <QPageLayout>
#include <QString>
#include <QStringList>
#include <functional>
#include <initializer_list>
#include <optional>
#include <variant>

/// What every printed or saved report is drawn on. A report starts as a Document, takes its paragraphs and
/// tables in order, and ends by being shown (windows/report_view.h) or saved (save.h).
namespace report {

enum class Align { Left, Centre, Right };

/// As wide as the texts need, a share of the printable width, or a length.
struct Width {
    enum class Kind { Fitted, Percent, Twips };
    Kind kind = Kind::Fitted;
    double value = 0;
};

struct Column {
    Align align = Align::Left;
    Width width;
};

/// A cell is given as it is: no character in it separates anything. What a cell leaves open its row decides,
/// then its column, then the document. An invalid colour is "none"; without a text colour, texts are dark on
/// a light ground and light on a dark one.
struct Cell {
    Cell() = default;
    Cell(const QString& cellText) : text(cellText) {}
    Cell(const char* cellText) : text(QString::fromUtf8(cellText)) {}

    QString text;
    QImage picture;  ///< before the text, in its own size (96 pixels to the inch)
    std::optional<Align> align;
    std::optional<bool> bold;
    bool underline = false;
    QColor colour;
    QColor back;
};

struct Row {
    Row() = default;
    Row(std::initializer_list<Cell> rowCells) : cells(rowCells) {}
    Row(const QList<Cell>& rowCells) : cells(rowCells) {}
    Row(const QStringList& texts) : cells(texts.begin(), texts.end()) {}

    QList<Cell> cells;
    std::optional<bool> bold;
    double fontSize = 0;  ///< in points; 0 is the table's
    QColor colour;
    QColor back;
    int height = 0;  ///< at least, in twips: room to write by hand
    int level = 0;   ///< outline level; the texts of the outline column are indented by it
};

/// The rules that are drawn: none, a thin one below each row, the same with a frame around the table, or a
/// frame around every cell (for boxes that are filled in by hand).
enum class Rules { None, Rows, Frame, Cells };

struct Table {
    QList<Column> columns;
    QList<Row> headings;  ///< shaded, bold, and repeated on every page that the table reaches
    QList<Row> rows;
    Rules rules = Rules::Rows;
    int outlineColumn = 0;
    /// For lists of data: columns give room to others whose words would be cut, and when that is not enough
    /// the table's letters become smaller. Tables that must line up with one another leave it off.
    bool elastic = false;
    double fontSize = 0;  ///< in points; 0 is the document's at the time the table is added
    bool bold = false;    ///< the body's texts
};

/// The columns of a format text: "<", "^" or ">" for the alignment, then a width in percent ("30%") or in
/// twips
/// ("1440"), or none; "|" between the columns and ";" at the end. A "+" lets the row grow with long texts,
/// which it always does.
[[nodiscard]] QList<Column> columns(QStringView format);

/// The rows of a text such as "Date|Pass|Code;", "|" between cells and ";" after each row. For texts that are
/// fixed in the program only: a value may hold these characters itself.
[[nodiscard]] QList<Row> fixedRows(QStringView text);

struct Paragraph {
    QString text;
    Align align = Align::Left;
    double fontSize = 0;
    bool bold = false;
};
struct PageBreak {};
using Block = std::variant<Paragraph, Table, PageBreak>;

/// Who knows the usual paper, asked for each new document: in the program, the default printer. Without
/// anyone it is A4.
void paperFrom(std::function<QPageSize()> usualPaper);
/// The same for the font of the text and the page header. An empty name keeps the built-in one.
void fontFrom(std::function<QString()> usualFont);

class Document {
public:
    /// The title names the file to whoever opens it and stands in the page header until that is changed.
    explicit Document(const QString& title = {});

    QString title;
    QString header;  ///< at the top of every page
    QString footer;  ///< at the bottom of every page, beside "Page 1 of 3"

    /// Paper, orientation and margins. Until they are set, the paper is the usual one (see paperFrom).
    void setPage(const QPageLayout& page) { m_page = page; }
    void setPaper(const QPageSize& paper, QPageLayout::Orientation orientation = QPageLayout::Portrait);
    [[nodiscard]] const QPageLayout& page() const { return m_page; }
    /// In twips, between the margins.
    [[nodiscard]] int printableWidth() const;

    /// An empty name keeps the font there is.
    void setFont(const QString& name);
    void setHeaderFont(const QString& name, double size = 0);
    [[nodiscard]] const QString& font() const { return m_font; }
    [[nodiscard]] const QString& headerFont() const { return m_headerFont; }
    [[nodiscard]] double headerFontSize() const { return m_headerFontSize; }

    /// Size and weight of what is added from here on.
    void setFontSize(double points) { m_fontSize = points; }
    void setBold(bool bold) { m_bold = bold; }

    /// Without a text, an empty line.
    void paragraph(const QString& text = {}, Align align = Align::Left);
    void newPage();
    void table(Table table);
    /// A table with one heading row, or none when that is empty.
    void table(const QString& format, const Row& heading, const QList<Row>& rows = {},
               Rules rules = Rules::Rows);

    /// The head of a report: whose it is, and what it is.
    void titleBlock(const QString& company, const QString& title);
    /// Names and values side by side: {"Revision", "B", "Sheet No.", "1"}. Every second column is a value.
    void fields(const QString& format, const QList<Row>& rows);

    [[nodiscard]] const QList<Block>& blocks() const { return m_blocks; }

private:
    QPageLayout m_page;
    QString m_font = QStringLiteral("Arial");
    QString m_headerFont = QStringLiteral("Arial");
    double m_headerFontSize = 8;
    double m_fontSize = 9.5;
    bool m_bold = false;
    QList<Block> m_blocks;
};

}  // namespace report
