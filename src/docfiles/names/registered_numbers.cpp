#include "docfiles/names/registered_numbers.h"

#include <QDeadlineTimer>
#include <QRegularExpression>

#include "docfiles/known_drawings.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/numbers.h"
#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"

namespace {

QString separatorIn(const QString& path) {
    if (!files::exists(path)) return "/";
    files::ValueReader reader(path);
    const QString separator = reader.atEnd() ? QString() : reader.next();
    return separator.isEmpty() ? "/" : separator;
}

}  // namespace

/// Each received file is compared with dozens of names, and the share may be far away: one look in a second
/// will do.
QString revisionSeparator() {
    struct Read {
        QString place, separator;
        QDeadlineTimer holds;
    };
    thread_local Read last;
    const QString path = glb_strCentralPath.trimmed() + "\\SEPARATOR.TXT",
                  place = files::driveFolder(path.front()) + path;
    if (last.place != place || last.holds.hasExpired())
        last = {place, separatorIn(path), QDeadlineTimer(1000)};
    return last.separator;
}

QString fitting(const QString& number, const QString& legend) {
    constexpr qsizetype most = longestNumber;
    static const QRegularExpression edges("^[-_ ]+|[-_ ]+$"), figure("\\d"),
        word(R"([-_]\p{L}{3,}$|[-_]\p{L}{4,}[-_]\p{L}{3,}[-_])");
    const bool hasWords = number.contains(' '), endsInFigures = number.mid(most).contains(figure);
    const QList<Word> words = wordsOf(number);
    const qsizetype code = joined(words.first(sizeOfNumber(words))).size();
    const qsizetype whole = code > 0 && code < most ? code + 1 : 0;
    const bool isTitle = hasWords ? code == 0 : number.contains(word);
    const QString part =
        !isTitle && !hasWords ? number.right(most)
        : isTitle || endsInFigures
            ? (number.left(whole) + withShorterWords(number.mid(whole), most - whole)).left(most)
            : number.left(most);
    return QString(part).remove(edges) + revisionSeparator() + legend;
}

ParsedFileName withSheet(const QList<Word>& drawing, const QString& legend) {
    const Word& last = drawing.last();
    const QString whole = joined(drawing), number = joined(drawing.first(drawing.size() - 1));
    if (!number.isEmpty() && last.isJoined() && last.text.size() <= 2 &&
        (number.back().isDigit() || drawingOfFiles(number, last.text)))
        return {fitting(number, legend), last.text, legend};
    return {fitting(whole, legend), whole.contains('-') || whole.contains('_') ? "01" : "1", legend};
}

bool isOurs(const QList<Word>& drawing) {
    return drawingOfFiles(withoutLegend(fitting(joined(drawing), "A"), "A"), "01").has_value();
}
