#include <QFontDatabase>

#include "platform/values/greek.h"
#include "reader/svg_values.h"
#include "reader/svg_writer.h"

using svg::length, svg::valueOf;

namespace {

/// The attributes of an element in another, with what it takes over.
QXmlStreamAttributes merged(const QXmlStreamAttributes& outer, const QXmlStreamAttributes& own) {
    QXmlStreamAttributes all;
    const QString style = QStringLiteral("style");
    for (const QXmlStreamAttribute& one : outer)
        if (!own.hasAttribute(one.qualifiedName().toString()) && one.qualifiedName() != style)
            all.append(one);
    for (const QXmlStreamAttribute& one : own)
        if (one.qualifiedName() != style) all.append(one);
    const QString styles =
        SvgDefinitions::changed(outer.value(style).toString(), own.value(style).toString());
    if (!styles.isEmpty()) all.append(style, styles);
    return all;
}

/// Whether a letter is known by its place in a face of Windows alone.
bool isOwn(QChar letter) {
    return letter > QChar(0xF020) && letter <= QChar(0xF0FF);
}

}  // namespace

QList<double> SvgWriter::lengths(const Attributes& attributes, const char* name) const {
    const double whole = name[0] == 'x' || name[1] == 'x' ? viewport().width() : viewport().height();
    QList<double> all;
    for (const QString& one : svg::listed(valueOf(attributes, name)))
        all.append(length(one, whole, m_open.back().state.fontSize));
    return all;
}

void SvgWriter::openText(const QString& name, const Attributes& attributes, Values changed) {
    const bool first = name == QLatin1String("text") || m_spans.empty();
    if (first) {
        m_spans.clear();
        m_place = {};
    }
    for (const char* which : {"x", "y", "dx", "dy"}) changed.append(Value{which, {}});
    static const QSet<QString> usual{"", "0", "none", "baseline"};
    if (!usual.contains(m_definitions.property(attributes, "baseline-shift")))
        leaveOut("how high some letters stand");
    if (m_open.back().state.struckOut)
        leaveOut("which texts are struck out");
    else if (!usual.contains(m_definitions.property(attributes, "text-decoration")))
        leaveOut("lines under texts");
    if (m_open.back().state.outlined) leaveOut("the outlines of letters");
    const QList<double> across = lengths(attributes, "x"), down = lengths(attributes, "y");
    const QPointF shift(lengths(attributes, "dx").value(0), lengths(attributes, "dy").value(0));
    bool moves = first || !across.isEmpty() || !down.isEmpty();
    if (!across.isEmpty()) m_place.setX(across.front());
    if (!down.isEmpty()) m_place.setY(down.front());
    if (!shift.isNull() && (moves || !m_written)) {
        m_place += shift;
        moves = true;
    } else if (!shift.isNull()) {
        leaveOut("how high some letters stand");
    }
    m_across = across.mid(1);
    m_down = down.mid(1);
    if (!moves && m_spans.size() > 1) m_to.writeEndElement();
    if (moves && !first) endLine();
    m_spans.push_back(
        {m_spans.size() > 1 ? merged(m_spans.back().attributes, attributes) : attributes, changed});
    if (moves)
        startLine();
    else
        startSpan();
}

void SvgWriter::closeText() {
    m_to.writeEndElement();
    m_spans.pop_back();
    if (m_spans.size() > 1) startSpan();
}

/// The library gives a part within a part of a text no colour of its own: they come one after the other.
void SvgWriter::startSpan() {
    start("tspan", m_spans.back().attributes, m_spans.back().changed);
}

void SvgWriter::startLine() {
    m_written = false;
    Values changed = m_spans.front().changed;
    const SvgLook::State& state = m_open.back().state;
    const double feet = m_place.y() + state.below * state.fontSize;
    const double unit = state.perFontSize;
    const Attributes& text = m_spans.front().attributes;
    if (unit != 1) {
        const QString place = changed.contains({"transform", {}}) ? QString() : valueOf(text, "transform");
        changed.append(Value{"transform", QStringLiteral("%1 scale(%2)").arg(place).arg(unit).trimmed()});
    }
    changed.append(Values{{"x", QString::number(m_place.x() / unit, 'g', 12)},
                          {"y", QString::number(feet / unit, 'g', 12)}});
    // The library knows only a text's own alignment.
    const QString anchor = m_definitions.property(m_spans.back().attributes, "text-anchor");
    if (!anchor.isEmpty())
        changed.append(
            Value{"style", SvgDefinitions::changed(valueOf(text, "style"), "text-anchor:" + anchor)});
    start("text", text, changed);
    if (m_spans.size() > 1) startSpan();
}

void SvgWriter::endLine() {
    m_to.writeEndElement();
    if (m_spans.size() > 1) m_to.writeEndElement();
}

QString SvgWriter::withSigns(QString text) {
    const SvgLook::State& state = m_open.back().state;
    if (state.greek) std::transform(text.cbegin(), text.cend(), text.begin(), greek);
    // Programs of Windows write signs so. Others would have nothing in their place, or something else.
    const bool areOwn = std::any_of(text.cbegin(), text.cend(), isOwn) ||
                        state.face.contains(QLatin1String("dings"), Qt::CaseInsensitive);
    if (areOwn && !text.trimmed().isEmpty() && !QFontDatabase::hasFamily(state.face)) leaveOut("some signs");
    return text;
}

void SvgWriter::write(const QString& written) {
    // Styles are in the elements by now, and the others would be taken for a part of the text around them.
    static const QSet<QString> unseen{"style", "title", "desc", "metadata", "script"};
    if (!m_open.empty() && unseen.contains(m_open.back().name)) return;
    const QString text = m_spans.empty() ? written : withSigns(written);
    if (m_spans.empty() || text.trimmed().isEmpty()) return m_to.writeCharacters(text);
    // The library knows that of whole texts only.
    if (m_definitions.property(m_spans.back().attributes, "display") == QLatin1String("none")) return;
    qsizetype done = 0;
    for (; done < text.size() && !(m_across.isEmpty() && m_down.isEmpty()); ++done) {
        m_to.writeCharacters(text.mid(done, 1));
        if (!m_across.isEmpty()) m_place.setX(m_across.takeFirst());
        if (!m_down.isEmpty()) m_place.setY(m_down.takeFirst());
        endLine();
        startLine();
    }
    m_to.writeCharacters(text.mid(done));
    m_written = true;
}
