#include "lifecycle/import/other_accents.h"

#include <QRegularExpression>

#include "foundation/connections.h"

namespace {

/// Capitals of A to Z, where there are any.
QString plain(const QString& name) {
    QString text = name.toUpper().normalized(QString::NormalizationForm_D);
    text.removeIf([](QChar sign) { return sign >= QChar(0x300) && sign < QChar(0x370); });
    return text.replace(u'Ł', u'L').replace(u'Ø', u'O');
}

QString withUmlautsSpelled(QString name) {
    return plain(name.replace(u'Ä', "AE").replace(u'Ö', "OE").replace(u'Ü', "UE"));
}

Condition beginsWith(const QString& start) {
    return {"[DWGNO] BETWEEN ? AND ?", {start, QString(start + QChar::ReplacementCharacter)}, {"DWGNO"}};
}

}  // namespace

QString withoutAccents(const QString& name) {
    static const QRegularExpression spelled(R"((?<=[AOU])E(?=\pL))");
    return plain(name).remove(spelled);
}

Condition hasOtherAccents(const QString& number) {
    const QString written = number.toUpper();
    // A server puts letters with accents beside those without. Database files have them behind Z.
    if (singleDatabase())
        return beginsWith(withoutAccents(written)) || beginsWith(withUmlautsSpelled(written));
    static const QString accented =
        QStringLiteral("ÄäÅåÁáÀàÂâĄąÇçĆćČčÉéÈèÊêĘęĞğİıÍíŁłŃńÑñÖöØøÓóÔôŚśŞşŠšÜüÚúŻżŽž");
    QList<Condition> starts;
    for (qsizetype at = 0; at < written.size(); ++at) {
        const QString before = written.left(at), rest = written.mid(at), letter = plain(rest.first(1));
        if (letter != rest.first(1))
            for (const QString& other : {withoutAccents(rest), withUmlautsSpelled(rest)})
                starts += beginsWith(before + other);
        for (const QChar other : accented)
            if (other != rest[0] && plain(other) == letter) starts += beginsWith(before + other);
    }
    return anyOf(starts);
}
