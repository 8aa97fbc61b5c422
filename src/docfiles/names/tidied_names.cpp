#include "docfiles/names/tidied_names.h"

#include <QHash>
#include <QRegularExpression>

#include "docfiles/names/vocabulary.h"
#include "foundation/paths.h"
#include "foundation/text.h"

bool isPicture(const QString& fileName) {
    static const QRegularExpression types(R"(\.(JPE?G|PNG|HEIC|WEBP|GIF|BMP)$)",
                                          QRegularExpression::CaseInsensitiveOption);
    return types.match(fileName).hasMatch();
}

QString nameBeforeCopying(const QString& fileName) {
    // Some browsers leave no blank: "A-101_B(1)", "Roof plan(1)". "A-101(1)" may be a sheet. Mail programs
    // count from "A-101 (002)" on, in which portals put an underscore for the blank.
    static const QRegularExpression copied(
        '^' + vocabulary::anyOf(vocabulary::About::Copy) + R"(( \(\d+\))? (of|von|de|di) |((\s+(\(\d+\)|- )" +
            vocabulary::anyOf(vocabulary::About::Copy) +
            R"())+|)"
            R"(_\(00[2-9]\)|(?<=\p{L}\p{L}|\d[-_ ][A-Z]|\d[-_ ][PCT]\d\d|REV[-_ .][A-Z])\(\d\))(?=(\.[^.]*)?$))",
        QRegularExpression::CaseInsensitiveOption);
    // Some write accents apart, and portals blanks as %20.
    const QString name = QString(fileName).replace("%20", " ").normalized(QString::NormalizationForm_C);
    return isPicture(name) ? name : QString(name).remove(copied);
}

QString nameOnArrival(const QString& path) {
    return nameBeforeCopying(GetFileNameOfPath(fnSafeTrim(path)));
}

QString nameBeforeDots(const QString& fileName) {
    static const QRegularExpression added(R"((\.(V\d+|DWG|DXF|DGN|PDF))+$)",
                                          QRegularExpression::CaseInsensitiveOption),
        shortening(R"(\.(?= |$))"), between(R"((?<!\d)\.|\.(?!\d)|[\x{2012}-\x{2015}])"), unfit("[,;]+|%20");
    return RemoveExtension(fileName)
        .remove(added)
        .remove(shortening)
        .replace(between, "-")
        .replace(unfit, " ")
        .simplified();
}

QString withShorterWords(QString text, qsizetype most) {
    static const QRegularExpression word(R"(\p{L}+)"), first(R"(^\p{L}+)"),
        between(R"((?<=\p{L})[-_ ]+(?=\p{L}))");
    const auto cut = [&](qsizetype letters) {
        thread_local QHash<qsizetype, QRegularExpression> prepared;  // which takes longer than its use
        QRegularExpression& longer = prepared[letters];
        if (longer.pattern().isEmpty()) longer.setPattern(QString(R"((\p{L}{%1})\p{L}+)").arg(letters));
        return QString(text).replace(longer, "\\1").simplified();
    };
    if (text.size() <= most) return text;
    for (qsizetype letters = most; letters > 1; --letters)
        if (const QString shorter = cut(letters); shorter.size() <= most) return shorter;
    // "Transport Statement" and "Tree Survey" have the same initials: letters tell more than blanks, and
    // those of the first word get the room that is left.
    const QString begin = first.match(text).captured();
    for (const qsizetype letters : {3, 2, 1})
        if (const QString shorter = cut(letters).remove(between); shorter.size() <= most)
            return begin.left(letters + most - shorter.size()) + shorter.mid(begin.left(letters).size());
    return text.remove(word).simplified();
}
