#include <QFontDatabase>
#include <QFontInfo>
#include <QFontMetricsF>

#include "platform/drawing/dxf/signs.h"

namespace drawing::dxf {

namespace {

constexpr int size = 100;

/// Some faces have letters as wide as those of a face that is known better, but capitals of another height.
/// As texts are measured in heights of a capital, their letters are made as wide as the known ones.
double widening(const QFont& font, double capital) {
    static constexpr std::pair<const char*, double> known[] = {{"Liberation Sans", 0.716},
                                                               {"Liberation Sans Narrow", 0.716},
                                                               {"Liberation Serif", 0.662},
                                                               {"Liberation Mono", 0.571}};
    const QString family = QFontInfo(font).family();
    if (font.families().constFirst() != family)
        for (const auto& [name, height] : known)
            if (family == QLatin1String(name)) return capital / size / height;
    return 1;
}

Face made(const QStringList& families, bool bold, bool italic) {
    QFont font;
    font.setFamilies(families);
    font.setPixelSize(size);
    font.setBold(bold);
    font.setItalic(italic);
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setKerning(false);
    const QFontMetricsF metrics(font);
    Face face{font, metrics.capHeight() > 0 ? metrics.capHeight() : size * 0.72};
    face.wide = widening(font, face.capital);
    for (int letter = 0; letter < Face::measured; ++letter)
        face.widths.push_back(float(metrics.horizontalAdvance(QChar(letter)) / face.capital * face.wide));
    return face;
}

}  // namespace

int Tables::face(const QString& family, bool bold, bool italic) {
    // Files name a face's file or its family; a face of plain strokes is none that a computer has.
    const QString file = family.section('/', -1).section('\\', -1), name = file.toLower();
    const auto has = [&](const char* part) { return name.contains(QLatin1String(part)); };
    // In these, letters stand for something else.
    const bool signs = has("gdt"), greek = has("greek") || name.section('.', 0, 0) == QLatin1String("symbol");
    const bool pictures = (has("dings") || has("wingd")) && !has(".shx");
    bold = bold || has("bd.");
    QStringList families;
    if (!file.isEmpty() && (signs || greek || !has(".shx"))) families.append(file.section('.', 0, 0));
    if (has("mono") || has("cour") || has("consol"))
        families << QStringLiteral("Courier New") << QStringLiteral("Liberation Mono")
                 << QStringLiteral("DejaVu Sans Mono");
    else if (has("times") || has("romanc") || has("romant") || has("georgia") || has("garamond"))
        families << QStringLiteral("Times New Roman") << QStringLiteral("Liberation Serif");
    else if (has("arialn") || has("narrow"))
        families << QStringLiteral("Arial Narrow") << QStringLiteral("Liberation Sans Narrow");
    families << QStringLiteral("Arial") << QStringLiteral("Liberation Sans") << QStringLiteral("DejaVu Sans");

    const QByteArray known = families.join(',').toUtf8() + (bold ? 'b' : '-') + (italic ? 'i' : '-');
    if (const auto found = m_faces.constFind(known); found != m_faces.cend()) return *found;
    constexpr std::size_t most = 100;
    if (m_shared.faces.size() >= most) return 0;
    Face face = made(families, bold, italic);
    face.missing = pictures && !QFontDatabase::hasFamily(families.first());
    if ((signs || greek) && !QFontDatabase::hasFamily(families.first())) {
        face.greek = greek;
        if (signs) face.plain = Tables::face({}, bold, italic);
        for (int letter = 0; letter < Face::measured; ++letter)
            if (const double width = signWidth(QChar(letter)); signs && width > 0)
                face.widths[std::size_t(letter)] = float(width);
    }
    m_shared.faces.push_back(face);
    return *m_faces.insert(known, int(m_shared.faces.size()) - 1);
}

}  // namespace drawing::dxf
