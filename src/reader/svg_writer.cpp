#include "reader/svg_writer.h"

#include "reader/svg_pictures.h"
#include "reader/svg_values.h"

using svg::Command, svg::fitting, svg::length, svg::linkOf, svg::valueOf, svg::viewBox;

namespace {

const QString plainStyle = QStringLiteral("fill:#000000;stroke:none;stroke-width:1");

bool leadsOutside(QStringView link) {
    link = link.trimmed();
    return !link.isEmpty() && !link.startsWith('#') &&
           !link.startsWith(QLatin1String("data:"), Qt::CaseInsensitive);
}

/// What 100 % are in a drawing, in its own units; empty if it doesn't say so.
QSizeF viewportOf(const QXmlStreamAttributes& root) {
    const QString across = valueOf(root, "width"), down = valueOf(root, "height");
    if (const QSizeF box = viewBox(root).size(); !box.isEmpty()) return box;
    return across.contains('%') || down.contains('%') ? QSizeF() : QSizeF(length(across), length(down));
}

bool isSheet(const QXmlStreamReader& element) {
    return element.name() == QLatin1String("page") &&
           element.namespaceUri() == QLatin1String("http://www.inkscape.org/namespaces/inkscape");
}

SvgLook::State stateOfRoot(const QXmlStreamAttributes& root) {
    SvgLook::State state;
    state.viewport = viewportOf(root);
    // In fine units, such as those of circuit boards, the library makes large letters small.
    constexpr double largestFont = 0xffff;
    if (qMax(state.viewport.width(), state.viewport.height()) > largestFont) state.perFontSize = 10'000;
    return state;
}

}  // namespace

void SvgWriter::start(const QString& name, const Attributes& attributes, const Values& changed) {
    const auto isChanged = [&](const QString& attribute) {
        return std::any_of(changed.begin(), changed.end(),
                           [&](const auto& one) { return one.first == attribute; });
    };
    m_to.writeStartElement(name);
    bool linked = false;
    for (const QXmlStreamAttribute& one : attributes) {
        // The library knows links by this name alone.
        const bool link = one.name() == QLatin1String("href");
        const QString attribute = link ? QStringLiteral("xlink:href") : one.qualifiedName().toString();
        const bool isOther = link && (linked || one.value().trimmed() != linkOf(attributes));
        if (isChanged(attribute) || isOther || (link && leadsOutside(one.value()))) continue;
        linked = linked || link;
        m_to.writeAttribute(attribute, one.value().toString());
    }
    for (const auto& [attribute, value] : changed)
        if (!value.isEmpty()) m_to.writeAttribute(attribute, value);
}

void SvgWriter::command(Command command, const QRectF& payload) {
    m_composed = true;
    start("rect", {},
          {{"x", QString::number(payload.x(), 'g', 12)},
           {"y", QString::number(payload.y(), 'g', 12)},
           {"width", QString::number(payload.width(), 'g', 12)},
           {"height", QString::number(payload.height(), 'g', 12)},
           {"style", "fill:" + svg::colourOf(command) + ";stroke:none;visibility:visible"}});
    m_to.writeEndElement();
}

void SvgWriter::use(const QString& name) {
    start("use", {}, {{"xlink:href", '#' + name}});
    m_to.writeEndElement();
}

void SvgWriter::record(Command part, const QString& name) {
    if (name.isEmpty()) return;
    command(part);
    use(name);
    command(Command::RecordEnd);
}

QStringList SvgWriter::leftOut() const {
    QStringList all = m_leftOut;
    if (m_look.lacksColours()) all.append("some colours");
    if (m_look.lacksLengths()) all.append("some sizes");
    return all + m_look.lackingEffects();
}

QString SvgWriter::styleHere() const {
    QString style = plainStyle;
    for (const SvgStyles::Element& around : m_path)
        for (const char* name : {"fill", "stroke", "stroke-width"})
            for (const QString& own :
                 {valueOf(around.attributes, name), SvgDefinitions::property(around.attributes, name)})
                if (!own.isEmpty()) style = SvgDefinitions::changed(style, name + (':' + own));
    return style;
}

void SvgWriter::leaveOut(const QString& what) {
    if (!m_leftOut.contains(what)) m_leftOut.append(what);
}

void SvgWriter::open(const QXmlStreamReader& element) {
    const QString name = element.name().toString();
    // The library draws what is in a link as if nothing were around it.
    const QString written =
        name == QLatin1String("a") ? QStringLiteral("g") : element.qualifiedName().toString();
    const bool root = m_open.empty();
    Open opened{name, {Close()}, root ? stateOfRoot(element.attributes()) : m_open.back().state};
    const SvgStyles::Element before = root ? SvgStyles::Element() : m_open.back().last;
    m_path.push_back({name, element.attributes(), before.name, before.attributes});
    if (!root) m_open.back().last = m_path.back();
    const Attributes attributes = m_look.settled(m_path, opened.state);
    Values changed;
    for (const QXmlStreamNamespaceDeclaration& one : element.namespaceDeclarations())
        if (const QString prefix = one.prefix().toString(); prefix != QLatin1String("xlink"))
            changed.append(Value{prefix.isEmpty() ? QStringLiteral("xmlns") : "xmlns:" + prefix,
                                 one.namespaceUri().toString()});
    if (root) {
        openRoot(written, attributes, changed, opened);
        m_open.push_back(opened);
        return;
    }
    noteLeftOut(element, linkOf(attributes));
    QRectF frame;
    if (name == QLatin1String("image")) frame = openPicture(linkOf(attributes), attributes, changed);

    static const QSet<QString> defined{"clipPath", "marker", "pattern", "symbol", "mask"},
        drawn{"g",      "a",    "path",    "line", "polyline", "polygon", "rect",
              "circle", "text", "ellipse", "use",  "image",    "svg"};
    const bool inSwitch = m_open.back().name == QLatin1String("switch");
    // Other programs don't draw such texts either; but their frames would be drawn here.
    const bool formatted = name == QLatin1String("flowRoot") || name == QLatin1String("foreignObject");
    if (formatted && !inSwitch) leaveOut("formatted texts");
    m_open.push_back(opened);
    std::vector<Close>& closes = m_open.back().closes;
    const bool textual = name == QLatin1String("text") || name == QLatin1String("tspan");
    if (!m_spans.empty() && !textual) return;  // such as a link around a part of a text
    if (inSwitch) openCase(attributes, formatted, closes);
    if (formatted) return start("defs", {});
    if (defined.contains(name)) return define(name, attributes, closes);
    if (m_outline && drawn.contains(name)) {
        changed.append(
            Value{"style", SvgDefinitions::changed(valueOf(attributes, "style"),
                                                   "fill:#000000;fill-opacity:1;stroke:none;fill-rule:" +
                                                       m_definitions.property(attributes, "clip-rule"))});
    } else if (drawn.contains(name)) {
        wrap(name, attributes, changed, closes, frame);
    }
    if (name == QLatin1String("svg")) return openDrawing(attributes, changed, closes);
    if (name == QLatin1String("use") && m_definitions.isSymbol(linkOf(attributes).mid(1)))
        return openSymbol(attributes, changed, closes);
    if (textual) return openText(name, attributes, changed);
    lengthenDots(name, attributes, changed);
    start(written, attributes, changed);
}

void SvgWriter::noteLeftOut(const QXmlStreamReader& element, const QString& link) {
    static const QSet<QString> changing{"script", "set", "animate", "animateTransform", "animateMotion"};
    const QString name = element.name().toString();
    if (name == QLatin1String("textPath")) leaveOut("texts along lines");
    if (changing.contains(name)) leaveOut("what changes by itself");
    if (name == QLatin1String("use") && leadsOutside(link)) leaveOut("linked pictures");
    if (m_depth > 0 || !isSheet(element)) return;
    // Some programs lay further sheets beside the one that the file shows.
    const auto side = [&](const char* which) { return length(valueOf(element.attributes(), which)); };
    const QRectF shown(viewBox(m_path.front().attributes).topLeft(), m_open.front().state.viewport),
        sheet(side("x"), side("y"), side("width"), side("height"));
    if (!shown.contains(sheet.center())) leaveOut("further pages");
}

/// Of a line without a length, which is a dot, the library makes a bar that grows with the scale, or nothing.
void SvgWriter::lengthenDots(const QString& name, const Attributes& attributes, Values& changed) {
    constexpr double little = 1e-5;
    const double at = length(valueOf(attributes, "x1"));
    if (name == QLatin1String("line") && at == length(valueOf(attributes, "x2")) &&
        length(valueOf(attributes, "y1")) == length(valueOf(attributes, "y2")))
        changed.append(Value{"x2", QString::number(at + little, 'g', 15)});
    if (name == QLatin1String("path")) changed.append(Value{"d", svg::withDots(valueOf(attributes, "d"))});
    const QStringList points = svg::listed(valueOf(attributes, "points"));
    if (points.size() == 4 && points.first(2) == points.last(2))
        changed.append(
            Value{"points", QStringList{points[0], points[1],
                                        QString::number(points[0].toDouble() + little, 'g', 15), points[1]}
                                .join(' ')});
}

void SvgWriter::close() {
    m_path.pop_back();
    if (!m_spans.empty()) {
        const QString& name = m_open.back().name;
        if (name == QLatin1String("text")) {
            m_spans.clear();
        } else {
            if (name == QLatin1String("tspan")) closeText();
            m_open.pop_back();
            return;
        }
    }
    for (const Close& one : m_open.back().closes)
        if (one)
            command(*one);
        else
            m_to.writeEndElement();
    if (m_open.back().name == QLatin1String("clipPath")) m_outline = false;
    m_open.pop_back();
}

/// A switch draws the first of its elements whose conditions are met. Here one may be written as several,
/// such as the lines of a text; and a formatted text gives way to the next one.
void SvgWriter::openCase(const Attributes& attributes, bool formatted, std::vector<Close>& closes) {
    Values conditions;
    for (const char* which : {"requiredFeatures", "requiredExtensions", "systemLanguage"})
        conditions.append(Value{which, formatted ? QStringLiteral("none") : valueOf(attributes, which)});
    start("g", {}, conditions);
    closes.push_back({});
}

/// The library puts every drawing in the middle of its page, as large as it fits.
void SvgWriter::openRoot(const QString& name, const Attributes& attributes, Values changed, Open& opened) {
    changed.append(Value{"xmlns:xlink", "http://www.w3.org/1999/xlink"});
    // Or the library would stretch what there is over the page.
    if (const QSizeF size = opened.state.viewport; viewBox(attributes).isEmpty() && !size.isEmpty())
        changed.append(Value{"viewBox", QStringLiteral("0 0 %1 %2").arg(size.width()).arg(size.height())});
    const QSizeF page(length(valueOf(attributes, "width"), 0), length(valueOf(attributes, "height"), 0));
    const QString kept = valueOf(attributes, "preserveAspectRatio").simplified();
    const bool usual =
        kept.isEmpty() || kept == QLatin1String("xMidYMid") || kept == QLatin1String("xMidYMid meet");
    if (usual || page.isEmpty() || viewBox(attributes).isEmpty()) return start(name, attributes, changed);
    changed.append(Value{"viewBox", QStringLiteral("0 0 %1 %2").arg(page.width()).arg(page.height())});
    start(name, attributes, changed);
    start("g", {}, {{"transform", fitting(attributes, page)}});
    opened.closes.push_back({});
}

QRectF SvgWriter::openPicture(const QString& link, const Attributes& attributes, Values& changed) {
    if (link.isEmpty()) return {};
    changed.append(Value{"xlink:href", {}});
    if (leadsOutside(link)) {
        leaveOut("linked pictures");
        return {};
    }
    const double whole = qMax(viewport().width(), viewport().height()),
                 part = qMax(length(valueOf(attributes, "width")), length(valueOf(attributes, "height")));
    const std::optional<svg::Picture> picture =
        svg::picture(link, m_depth, part > 0 && whole > 0 ? part / whole : 1);
    if (!picture) {
        leaveOut("some pictures");
        return {};
    }
    m_composed = true;  // that keeps their thin lines
    for (const QString& one : picture->leftOut) leaveOut(one);
    changed.back().second = picture->link;
    // The library would stretch it to fill its place.
    const QSizeF own = picture->size;
    QRectF place(length(valueOf(attributes, "x")), length(valueOf(attributes, "y")),
                 length(valueOf(attributes, "width")), length(valueOf(attributes, "height")));
    if (place.width() <= 0)
        place.setWidth(place.height() > 0 ? place.height() * own.width() / own.height() : own.width());
    if (place.height() <= 0) place.setHeight(place.width() * own.height() / own.width());
    const QRectF frame = place;
    const QString kept = valueOf(attributes, "preserveAspectRatio");
    const bool cut = kept.contains(QLatin1String("slice"));
    if (!kept.startsWith(QLatin1String("none"))) {
        const QSizeF fitting =
                         own.scaled(place.size(), cut ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio),
                     left = place.size() - fitting;
        const auto share = [&](const char* least, const char* most) {
            return kept.contains(QLatin1String(least)) ? 0 : kept.contains(QLatin1String(most)) ? 1 : 0.5;
        };
        place = {place.topLeft() +
                     QPointF(left.width() * share("xMin", "xMax"), left.height() * share("YMin", "YMax")),
                 fitting};
    }
    const std::pair<const char*, double> values[] = {
        {"x", place.x()}, {"y", place.y()}, {"width", place.width()}, {"height", place.height()}};
    for (const auto& [which, value] : values) changed.append(Value{which, QString::number(value, 'g', 12)});
    return cut ? frame : QRectF();
}

/// Of what follows, only what is in a frame is seen.
void SvgWriter::clipTo(const QRectF& frame) {
    command(Command::Clip);
    start("rect", {},
          {{"x", QString::number(frame.x())},
           {"y", QString::number(frame.y())},
           {"width", QString::number(frame.width())},
           {"height", QString::number(frame.height())},
           {"style", plainStyle}});
    m_to.writeEndElement();
    command(Command::ClipContent);
}

/// Puts the commands around an element that is clipped, filled with a pattern, or has markers.
void SvgWriter::wrap(const QString& name, const Attributes& attributes, Values& changed,
                     std::vector<Close>& closes, const QRectF& frame) {
    static const QSet<QString> lines{"path", "line", "polyline", "polygon"};
    QString clip = m_definitions.reference(attributes, "clip-path", "clipPath"),
            mask = m_definitions.reference(attributes, "mask", "mask");
    for (QString* one : {&clip, &mask})
        if (m_definitions.clipsByShare(*one)) {
            one->clear();
            leaveOut("some borders");
        }
    const QString pattern = m_definitions.reference(attributes, "fill", "pattern");
    if (!m_definitions.reference(attributes, "stroke", "pattern").isEmpty()) leaveOut("patterned lines");
    QStringList markers;
    if (lines.contains(name))
        for (const char* place : {"marker-start", "marker-mid", "marker-end"}) {
            const QString own = m_definitions.property(attributes, place);
            markers.append(m_definitions.reference(attributes, own.isEmpty() ? "marker" : place, "marker"));
        }
    const bool marked = !markers.join(QString()).isEmpty();
    if (clip.isEmpty() && mask.isEmpty() && pattern.isEmpty() && !marked && frame.isEmpty()) return;

    start("g", {}, {{"id", valueOf(attributes, "id")}, {"transform", valueOf(attributes, "transform")}});
    changed.append(Values{{"id", {}}, {"transform", {}}});
    if (!clip.isEmpty()) {
        command(Command::Clip);
        use(clip);
        command(Command::ClipContent);
    }
    if (!frame.isEmpty()) clipTo(frame);
    if (!mask.isEmpty()) {
        command(Command::Mask);
        use(mask);
        command(m_definitions.isAlphaMask(mask) ? Command::AlphaMaskContent : Command::MaskContent);
    }
    record(Command::Pattern, pattern);
    if (!pattern.isEmpty())
        changed.append(
            Value{"style", SvgDefinitions::changed(valueOf(attributes, "style"),
                                                   "fill:" + svg::colourOf(Command::PatternColour))});
    for (int n = 0; n < markers.size(); ++n) record(Command(int(Command::StartMarker) + n), markers[n]);
    if (marked || !pattern.isEmpty()) closes.push_back(Command::DrawMarkers);
    if (!mask.isEmpty()) closes.push_back(Command::MaskEnd);
    for (const bool clipped : {!frame.isEmpty(), !clip.isEmpty()})
        if (clipped) closes.push_back(Command::ClipEnd);
    closes.push_back({});
}

/// What is only drawn where something uses it.
void SvgWriter::define(const QString& name, const Attributes& attributes, std::vector<Close>& closes) {
    start("defs", {});
    closes.push_back({});
    if (name == QLatin1String("marker")) return defineMarker(attributes, closes);
    if (name == QLatin1String("pattern")) return definePattern(attributes, closes);
    m_outline = m_outline || name == QLatin1String("clipPath");
    start("g", attributes);
}

void SvgWriter::defineMarker(const Attributes& attributes, std::vector<Close>& closes) {
    const QString turn = valueOf(attributes, "orient");
    const QSizeF size(length(valueOf(attributes, "markerWidth"), 1, 16, 3),
                      length(valueOf(attributes, "markerHeight"), 1, 16, 3));
    const QRectF box = viewBox(attributes);
    const double scale = box.isEmpty() ? 1 : qMin(size.width() / box.width(), size.height() / box.height());
    start("g", {}, {{"id", valueOf(attributes, "id")}, {"style", styleHere()}});
    command(Command::MarkerTurn,
            {turn == QLatin1String("auto-start-reverse") ? 2.0
             : turn == QLatin1String("auto")             ? 1.0
                                                         : 0.0,
             valueOf(attributes, "markerUnits") == QLatin1String("userSpaceOnUse") ? 0.0 : 1.0, 1, 1});
    start("g", attributes,
          {{"id", {}},
           {"transform", QStringLiteral("rotate(%1) scale(%2) translate(%3 %4)")
                             .arg(turn.toDouble())
                             .arg(scale)
                             .arg(-length(valueOf(attributes, "refX")))
                             .arg(-length(valueOf(attributes, "refY")))}});
    closes.push_back({});
}

/// A pattern can be another one that lies in another way.
void SvgWriter::definePattern(const Attributes& attributes, std::vector<Close>& closes) {
    const QString id = valueOf(attributes, "id"), base = linkOf(attributes).mid(1),
                  place = valueOf(attributes, "patternTransform"), tile = QStringLiteral("-tile");
    start("g", {}, {{"id", id}, {"transform", place}});
    use(base.isEmpty() ? id + tile : place.isEmpty() ? base : base + tile);
    m_to.writeEndElement();
    start("g", {}, {{"id", id + tile}, {"style", styleHere()}});
    closes.push_back({});
    if (!base.isEmpty()) {
        use(base + tile);
        start("g", {});
        return;
    }
    if (valueOf(attributes, "patternContentUnits") == QLatin1String("objectBoundingBox") &&
        viewBox(attributes).isEmpty())
        leaveOut("some hatches and pictures");
    const bool own = valueOf(attributes, "patternUnits") == QLatin1String("userSpaceOnUse");
    const QRectF part(length(valueOf(attributes, "x")), length(valueOf(attributes, "y")),
                      length(valueOf(attributes, "width")), length(valueOf(attributes, "height")));
    command(own ? Command::Tile : Command::TileOfShape, part);
    start("g", attributes, {{"id", {}}, {"transform", fitting(attributes, part.size())}});
}

void SvgWriter::openSymbol(const Attributes& attributes, Values changed, std::vector<Close>& closes) {
    const QString name = linkOf(attributes).mid(1);
    const Attributes symbol = m_definitions.symbol(name);
    const auto side = [&](const char* which, double whole) {
        const double own = length(valueOf(attributes, which), whole);
        return own > 0 ? own : length(valueOf(symbol, which), whole, 16, whole);
    };
    const bool wrapped = changed.contains({"transform", {}});
    const QString place =
        QStringLiteral("%1 translate(%2 %3) %4")
            .arg(wrapped ? QString() : valueOf(attributes, "transform"))
            .arg(length(valueOf(attributes, "x"), viewport().width()))
            .arg(length(valueOf(attributes, "y"), viewport().height()))
            .arg(fitting(symbol, {side("width", viewport().width()), side("height", viewport().height())}));
    changed.removeAll({"transform", {}});
    for (const char* which : {"x", "y", "width", "height", "xlink:href"}) changed.append(Value{which, {}});
    changed.append(Value{"transform", place.trimmed()});
    start("g", attributes, changed);
    start("use", {}, {{"xlink:href", '#' + name}});
    closes.insert(closes.begin(), Close());
}

/// A drawing in the drawing, which ends at its borders.
void SvgWriter::openDrawing(const Attributes& attributes, const Values& changed, std::vector<Close>& closes) {
    const QSizeF room(length(valueOf(attributes, "width"), viewport().width(), 16, viewport().width()),
                      length(valueOf(attributes, "height"), viewport().height(), 16, viewport().height()));
    start("g", {},
          {{"transform", QStringLiteral("translate(%1 %2)")
                             .arg(length(valueOf(attributes, "x"), viewport().width()))
                             .arg(length(valueOf(attributes, "y"), viewport().height()))}});
    std::vector<Close> own{Close()};
    if (m_definitions.property(attributes, "overflow") != QLatin1String("visible") && !room.isEmpty()) {
        clipTo({{0, 0}, room});
        own.push_back(Command::ClipEnd);
    }
    const QSizeF box = viewBox(attributes).size();
    m_open.back().state.viewport = box.isEmpty() ? room : box;
    Values values = changed;
    for (const char* which : {"x", "y", "width", "height", "viewBox"}) values.append(Value{which, {}});
    values.removeAll({"transform", {}});
    values.append(Value{"transform", fitting(attributes, room)});
    start("g", attributes, values);
    closes.insert(closes.begin(), own.begin(), own.end());
}
