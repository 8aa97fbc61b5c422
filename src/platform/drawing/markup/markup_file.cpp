#include "platform/drawing/markup/markup_file.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>
#include <cmath>

#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "platform/files/ordinary.h"
#include "platform/values/failure.h"

using namespace drawing;

namespace {

constexpr QByteArrayView first = "VELLUMARK MARKUPS ", version = "1", last = "END";
// More than anybody draws, and few enough to appear at once.
constexpr qint64 mostBytes = 1 << 20;
constexpr qsizetype mostMarkups = 1000, mostLetters = 100'000;
constexpr double farthest = 1e14;  // no reader gives larger pages
constexpr int mostPages = 1'000'000;
constexpr qsizetype longestName = 255;

constexpr const char* shapes[] = {"line", "box", "cloud", "arrow", "text"};  // in the order of Shape

QByteArray lineOf(const Markup& markup) {
    const auto place = [](const QPointF& point) { return QJsonArray{point.x(), point.y()}; };
    QJsonObject line{{"id", markup.id},
                     {"shape", shapes[int(markup.shape)]},
                     {"page", markup.page + 1},
                     {"from", place(markup.from)},
                     {"colour", markup.colour.name()},
                     {"layer", markup.layer},
                     {"author", markup.author},
                     {"drawn", markup.drawn.toUTC().toString(Qt::ISODate)}};
    if (markup.shape == Markup::Shape::Text) {
        line["text"] = markup.text;
        line["height"] = markup.height;
        line["turned"] = markup.turned;
    } else {
        line["to"] = place(markup.to);
        line["width"] = markup.width;
    }
    if (!markup.pageSize.isEmpty())
        line["pageSize"] = place({markup.pageSize.width(), markup.pageSize.height()});
    if (markup.pages > 0) line["pages"] = markup.pages;
    return QJsonDocument(line).toJson(QJsonDocument::Compact);
}

[[noreturn]] void damaged() {
    throw Failure("The file is damaged.");
}

double number(const QJsonValue& value, double least, double most) {
    const double read = value.toDouble(std::nan(""));
    if (!(read >= least && read <= most)) damaged();
    return read;
}

QPointF place(const QJsonValue& value) {
    const QJsonArray both = value.toArray();
    return {number(both.at(0), -farthest, farthest), number(both.at(1), -farthest, farthest)};
}

Markup markupOf(const QByteArray& text) {
    const QJsonObject line = QJsonDocument::fromJson(text).object();
    const auto* shape = std::find(std::begin(shapes), std::end(shapes), line["shape"].toString());
    if (shape == std::end(shapes)) damaged();
    Markup markup{.id = line["id"].toString(),
                  .shape = Markup::Shape(shape - shapes),
                  .page = int(number(line["page"], 1, mostPages)) - 1,
                  .from = place(line["from"]),
                  .text = line["text"].toString(),
                  .colour = QColor(line["colour"].toString()),
                  .layer = int(number(line["layer"], 0, INT16_MAX)),
                  .author = line["author"].toString(),
                  .drawn = QDateTime::fromString(line["drawn"].toString(), Qt::ISODate)};
    if (markup.shape == Markup::Shape::Text) {
        markup.height = number(line["height"], 0, farthest);
        markup.turned = int(number(line["turned"], 0, 270)) / 90 * 90;
    } else {
        markup.to = place(line["to"]);
        markup.width = number(line["width"], 0, farthest);
    }
    if (line.contains("pageSize")) {
        const QPointF size = place(line["pageSize"]);
        markup.pageSize = {size.x(), size.y()};
    }
    if (line.contains("pages")) markup.pages = int(number(line["pages"], 1, INT_MAX));
    if (markup.id.isEmpty() || !markup.colour.isValid() || markup.author.size() > longestName) damaged();
    return markup;
}

bool areTooMany(const QList<Markup>& markups) {
    qsizetype letters = 0;
    for (const Markup& one : markups) letters += one.text.size();
    return markups.size() > mostMarkups || letters > mostLetters;
}

MarkupFile::Change back(const MarkupFile::Change& change) {
    return {.before = change.after, .after = change.before};
}

}  // namespace

bool drawing::isMarkupFile(const QString& path) {
    return ordinary::beginning(files::native(path), first.size()) == first;
}

QByteArray drawing::written(const QList<Markup>& markups) {
    QByteArray content = first.toByteArray() + version.toByteArray() + '\n';
    for (const Markup& markup : markups) content += lineOf(markup) + '\n';
    return content + last.toByteArray() + '\n';
}

QList<Markup> drawing::readMarkups(const QByteArray& content) {
    if (!content.startsWith(first)) throw Failure("It was made by another program.");
    QList<QByteArray> lines = content.split('\n');
    if (lines.takeFirst().trimmed().mid(first.size()) != version)
        throw Failure("It was made by a newer version of this program.");
    while (!lines.isEmpty() && lines.constLast().trimmed().isEmpty()) lines.removeLast();
    if (lines.isEmpty() || lines.takeLast().trimmed() != last) damaged();
    if (lines.size() > mostMarkups) throw Failure("It holds too many markups.");
    QList<Markup> markups;
    for (const QByteArray& line : lines) markups.append(markupOf(line));
    if (areTooMany(markups)) throw Failure("It holds too many markups.");
    return markups;
}

MarkupFile::MarkupFile(const QString& document, const QString& extension) : m_document(document) {
    const qsizetype dot = document.lastIndexOf(u'.');
    m_path = (dot > document.lastIndexOf(u'\\') ? document.left(dot) : document) + u'.' + extension;
}

void MarkupFile::read() {
    if (!files::exists(m_path)) return m_markups.clear();
    if (files::size(m_path) > mostBytes) throw Failure("It is too large to be a file of markups.");
    m_markups = readMarkups(files::read(m_path));
}

files::Lock MarkupFile::begin() const {
    // Beside a document that was moved or issued meanwhile, nobody would ever find the markup. A plot that
    // has become an earlier one ends in "~", and shows it still.
    const QString other = m_document.endsWith(u'~') ? m_document.chopped(1) : m_document + u'~';
    if (!files::exists(m_document) && !files::exists(other))
        throw Failure("The document is no longer there: " + m_document, failures::fileNotFound);
    return files::Lock(m_path);
}

void MarkupFile::checkStorable() const {
    const files::Lock lock = begin();
    if (files::exists(m_path) && files::readOnly(m_path))
        throw Failure("Permission denied: " + m_path, failures::permissionDenied);
}

void MarkupFile::write(const QList<Markup>& markups) {
    if (markups.isEmpty()) {
        if (files::exists(m_path)) files::remove(m_path);
    } else {
        const QByteArray content = written(markups);
        if (content.size() > mostBytes || areTooMany(markups))
            throw Failure("There are too many markups on this document.");
        files::write(m_path, content);
    }
    m_markups = markups;
}

bool MarkupFile::store(const Change& change) {
    const files::Lock lock = begin();
    read();
    QList<Markup> markups = m_markups;
    if (change.before) {
        const auto isIt = [line = lineOf(*change.before)](const Markup& one) { return lineOf(one) == line; };
        const auto found = std::find_if(markups.begin(), markups.end(), isIt);
        if (found == markups.end()) return false;
        if (change.after)
            *found = *change.after;
        else
            markups.erase(found);
    } else if (change.after) {
        markups.append(*change.after);
    }
    write(markups);
    return true;
}

bool MarkupFile::make(Change change) {
    // So that it is known as the later form of the markup, also where the earlier one comes back from
    // outside.
    if (change.before && change.after) change.after->drawn = clocks::now();
    if (!store(change)) return false;
    if (change.goesOn && !m_done.isEmpty())
        m_done.last().before = change.after;
    else
        m_done.append(back(change));
    m_undone.clear();
    return true;
}

bool MarkupFile::again(QList<Change>& from, QList<Change>& to) {
    if (from.isEmpty()) return true;
    const Change change = from.constLast();
    const bool made = store(change);
    from.removeLast();
    if (made) to.append(back(change));
    return made;
}

bool MarkupFile::undo() {
    return again(m_done, m_undone);
}

bool MarkupFile::redo() {
    return again(m_undone, m_done);
}

bool MarkupFile::join(QList<Markup> arriving) {
    const files::Lock lock = begin();
    read();
    QList<Markup> others;
    bool areUnchanged = true;
    for (const Markup& one : std::as_const(m_markups)) {
        const auto now = std::ranges::find(arriving, one.id, &Markup::id);
        if (now == arriving.end()) {
            others.append(one);
            continue;
        }
        // Earlier versions of the program don't hand these on.
        if (now->pageSize.isEmpty()) now->pageSize = one.pageSize;
        if (now->pages == 0) now->pages = one.pages;
        // Who was sent it may send back what has been corrected here since. Where both say the same time, an
        // earlier version of the program may have corrected his.
        if (one.drawn > now->drawn) *now = one;
        if (lineOf(*now) != lineOf(one)) areUnchanged = false;
    }
    write(arriving + others);
    return areUnchanged;
}
