#include "platform/drawing/dxf/reading.h"

#include <QtMath>

#include "platform/drawing/dxf/entity_order.h"
#include "platform/values/failure.h"

namespace drawing::dxf {

Reading::Reading(const QString& file, const Stop& stop)
    : m_stop(stop),
      m_records(file, stop),
      m_tables(m_drawing->shared),
      m_entities(m_tables,
                 {[this](std::string_view name) { return blockNumber(name); },
                  [this](int block) { return !m_blocks[std::size_t(block)].content.shapes.empty(); }}),
      m_model(blockNumber("*Model_Space")),
      m_activePaper(blockNumber("*Paper_Space")) {}

std::unique_ptr<Drawing> Reading::read() {
    bool whole = false;
    while (m_records.next()) {
        whole = m_records.name() == "EOF";
        if (whole) break;
        if (m_records.damaged()) m_drawing->omissions.add(Omission::Damage);
        if (!m_records.cutOff() || m_records.name() == "ENDSEC") take();
        // Some programs write no mark at the end.
        whole = m_entitiesEnded && m_records.name() == "ENDSEC";
    }
    m_entities.finish();
    if (!whole) m_drawing->omissions.add(Omission::End);
    assemble();
    if (m_drawing->model.shapes.empty() && m_drawing->papers.empty())
        throw Failure(
            whole ? ("There is nothing in this drawing that can be shown. " + m_drawing->omissions.line())
                        .trimmed()
                  : QStringLiteral("The drawing is damaged: it ends before anything is drawn."));
    return std::move(m_drawing);
}

void Reading::take() {
    const std::string_view name = m_records.name();
    if (name == "SECTION") {
        m_section = key(m_records.text(2));
        if (m_section == "header") m_tables.readHeader(m_records);
    } else if (name == "ENDSEC") {
        m_entities.finish();
        m_entitiesEnded |= m_section == "entities";
        m_section.clear();
        m_open = -1;
    } else if (m_section == "tables") {
        takeTable();
    } else if (m_section == "blocks") {
        takeBlock();
    } else if (m_section == "entities") {
        takeEntity(m_records.whole(67) ? m_activePaper : m_model);
    } else if (name == "LAYOUT") {
        takeLayout();
    } else if (name == "DICTIONARY") {
        takeDictionary();
    } else if (name == "XRECORD") {
        if (std::vector<QPointF> points = m_records.points(10); points.size() > 1)
            m_outlines.insert(m_records.handle(), std::move(points));
    } else if (name == "MLINESTYLE") {
        m_tables.readMultiLineStyle(m_records);
    } else if (name == "SPATIAL_FILTER") {
        takeClip();
    } else if (name == "SORTENTSTABLE") {
        takeOrder();
    }
}

void Reading::takeTable() {
    const std::string_view name = m_records.name();
    if (name == "LAYER") m_tables.readLayer(m_records);
    if (name == "LTYPE") m_tables.readLineType(m_records);
    if (name == "STYLE") m_tables.readTextStyle(m_records);
    if (name == "DIMSTYLE") m_tables.readDimensionStyle(m_records);
    if (name == "BLOCK_RECORD") {
        m_tables.readBlock(m_records);
        m_blockHandles.insert(key(m_records.text(5)), blockNumber(m_records.text(2)));
    }
}

void Reading::takeBlock() {
    const std::string_view name = m_records.name();
    if (name == "BLOCK") {
        m_open = blockNumber(m_records.text(2));
        Block& block = m_blocks[std::size_t(m_open)];
        constexpr int otherFile = 4 | 8;
        block.base = m_records.point(10);
        block.absent = m_records.whole(70) & otherFile ? std::optional(Omission::Reference) : std::nullopt;
    } else if (name == "ENDBLK") {
        m_entities.finish();
        m_open = -1;
    } else if (m_open >= 0) {
        takeEntity(m_open);
    }
}

void Reading::takeEntity(int block) {
    if (m_records.damaged()) return;  // half an entity would be drawn in a wrong place
    Block& into = m_blocks[std::size_t(block)];
    if (m_records.name() == "VIEWPORT") return takeViewport(block);
    // What follows an entity is part of it.
    const std::string_view name = m_records.name();
    if (name != "VERTEX" && name != "SEQEND" && name != "ATTRIB") {
        m_entities.finish();
        into.entities.push_back({m_records.handle(), quint32(into.content.shapes.size())});
    }
    m_entities.add(m_records, into.content, into.page);
}

void Reading::takeViewport(int block) {
    if (block == m_model) return;
    Paper& paper = m_papers[block];
    // The first one is the view of the sheet itself. Only on the sheet that was open last do they have
    // numbers and a state; on all others just the flag tells which are off.
    constexpr int paperItself = 1, offFlag = 0x20000;
    const int number = m_records.whole(69, paperItself + 1);
    const bool first = !std::exchange(paper.anyViewport, true);
    if (number == paperItself || (first && number < paperItself)) return;
    if (m_records.has(90) ? m_records.whole(90) & offFlag : number > 0 && m_records.whole(68, 1) == 0) return;
    const double height = m_records.real(41), seen = m_records.real(45), width = m_records.real(40);
    if (!(height > 0) || !(width > 0)) return;
    // The model is flat: only what is seen from above can be shown.
    constexpr double rounding = 1e-6;
    if (!(seen > 0) || !(length(m_records.point(16)) < rounding * m_records.real(36, 1)))
        return paper.omissions.add(Omission::Viewport);
    const QPointF centre = m_records.point(10), half(width / 2, height / 2);
    // Written so that numbers which are none don't pass.
    constexpr double farthest = 1e9;
    if (!(std::abs(centre.x()) + half.x() < farthest && std::abs(centre.y()) + half.y() < farthest)) return;
    Viewport viewport;
    viewport.frame.add(centre - half);
    viewport.frame.add(centre + half);
    const double scale = height / seen;
    viewport.place = Affine::moved(centre)
                         .after(Affine::scaled(scale, scale))
                         .after(Affine::moved(-m_records.point(12)))
                         .after(Affine::turned(qDegreesToRadians(m_records.real(51))))
                         .after(Affine::moved(-m_records.point(17)));
    for (const Records::Value& value : m_records.values())
        if (value.code == 331 || value.code == 341)
            if (const int layer = m_tables.layerOfHandle(m_records.text(value)); layer >= 0)
                viewport.hiddenLayers.push_back(layer);
    paper.viewports.push_back(viewport);
    paper.outlines.push_back(m_records.handle(340));
}

void Reading::takeLayout() {
    int block = -1, place = 0;
    bool layout = false;
    double perInch = 0;
    for (const Records::Value& value : m_records.values()) {
        if (value.code == 100) layout = m_records.text(value).ends_with("Layout");
        if (value.code == 72 && !layout) perInch = m_records.whole(value) == 0 ? 1 : 25.4;
        if (value.code == 71 && layout) place = m_records.whole(value);
        if (value.code == 330 && layout) block = m_blockHandles.value(key(m_records.text(value)), -1);
    }
    if (block < 0 || block == m_model) return;
    m_papers[block].perInch = perInch;
    m_papers[block].frames = paperFrames(m_records);
    m_papers[block].place = place;
}

void Reading::takeDictionary() {
    const quint64 owner = m_records.handle(330);
    m_owners.insert(m_records.handle(5), owner);
    bool hole = false;
    for (const Records::Value& value : m_records.values()) {
        if (value.code == 3) hole = m_records.text(value) == "ACAD_INVERTEDCLIP_ROUNDTRIP";
        if (hole && (value.code == 350 || value.code == 360)) m_holes.insert(m_records.handle(value), owner);
    }
}

/// An outline, and at the end two matrices: one that undoes the insert's placing as it was when the outline
/// was drawn, and one that leads into the outline's plane.
void Reading::takeClip() {
    std::vector<QPointF> outline = m_records.points(10);
    if (!m_records.whole(71, 1) || outline.size() < 2) return;
    Affine toBlock;
    std::vector<double> numbers;
    for (const Records::Value& value : m_records.values())
        if (value.code == 40) numbers.push_back(m_records.real(value));
    constexpr std::size_t matrixSize = 12;
    if (numbers.size() >= 2 * matrixSize) {
        const auto matrix = [&](std::size_t fromEnd) {
            const double* at = &numbers[numbers.size() - fromEnd * matrixSize];
            return Affine{at[0], at[4], at[1], at[5], at[3], at[7]};
        };
        toBlock = matrix(2).after(matrix(1).inverted());
        if (!(toBlock.scale() > 0)) return;
    }
    m_clips.push_back({m_records.handle(), m_records.handle(330), std::move(outline), toBlock});
}

void Reading::takeOrder() {
    QByteArray block;
    QHash<quint64, quint64> places;
    quint64 entity = 0;
    for (const Records::Value& value : m_records.values()) {
        if (value.code == 330) block = key(m_records.text(value));  // the last one
        if (value.code == 331) entity = m_records.handle(value);
        if (value.code == 5 && entity != 0) places.insert(std::exchange(entity, 0), m_records.handle(value));
    }
    if (const int number = m_blockHandles.value(block, -1); number >= 0 && !places.isEmpty())
        m_orders.insert(number, places);
}

int Reading::blockNumber(std::string_view name) {
    const QByteArray known = key(name).replace('$', '*');
    const auto found = m_blockNumbers.constFind(known);
    if (found != m_blockNumbers.cend()) return *found;
    m_blocks.emplace_back().page = known.startsWith("*model_space") || known.startsWith("*paper_space");
    return *m_blockNumbers.insert(known, int(m_blocks.size()) - 1);
}

/// An insert has a dictionary, which has one of filters, which has the clipping. That may have a dictionary
/// again, with the outline within which nothing is seen.
void Reading::settleClips() {
    QHash<quint64, std::vector<QPointF>> holes;
    for (auto hole = m_holes.cbegin(); hole != m_holes.cend(); ++hole)
        if (const auto outline = m_outlines.constFind(hole.key()); outline != m_outlines.cend())
            holes.insert(*hole, *outline);
    for (const BlockClip& clip : m_clips) {
        const quint64 dictionary = m_owners.value(clip.filters);
        if (dictionary == 0) continue;
        std::vector<QPointF> outline = cornersOf(clip.outline);
        if (const auto hole = holes.constFind(clip.handle); hole != holes.cend())
            outline = withHole(std::move(outline), cornersOf(*hole));
        for (QPointF& point : outline) point = clip.toBlock(point);
        m_drawing->shared.clips[dictionary] = std::move(outline);
    }
}

void Reading::assemble() {
    settleClips();
    for (auto paper = m_papers.begin(); paper != m_papers.end(); ++paper)
        for (std::size_t n = 0; n < paper->viewports.size(); ++n) {
            if (paper->outlines[n] == 0) continue;
            std::vector<QPointF>& outline = paper->viewports[n].outline;
            outline = outlineOf(paper->outlines[n], m_blocks[std::size_t(paper.key())]);
            if (outline.empty()) paper->omissions.add(Omission::Outline);
        }
    m_tables.settleMultiLines();
    for (auto order = m_orders.cbegin(); order != m_orders.cend(); ++order)
        putInOrder(m_blocks[std::size_t(order.key())], *order);

    m_tables.settleSigns();
    Assembly assembly(m_drawing->shared, m_blocks, m_drawing->looks, m_stop);
    const auto contentOf = [&](int block) -> const Content& { return m_blocks[std::size_t(block)].content; };
    Sheet& model = m_drawing->model = assembly.sheet(contentOf(m_model));
    model.perInch = m_tables.perInch();
    if (!contentOf(m_activePaper).shapes.empty()) (void)m_papers[m_activePaper];

    QList<int> papers = m_papers.keys();
    std::stable_sort(papers.begin(), papers.end(),
                     [&](int one, int other) { return m_papers[one].place < m_papers[other].place; });
    for (const int block : papers) {
        Paper& paper = m_papers[block];
        if (model.shapes.empty()) paper.viewports.clear();
        Sheet sheet = assembly.sheet(contentOf(block), paper.viewports, paper.frames);
        if (sheet.perInch == 0) sheet.perInch = paper.perInch;
        sheet.omissions.add(paper.omissions);
        if (!sheet.viewports.empty()) sheet.omissions.add(model.omissions);
        if (!sheet.shapes.empty() || !sheet.viewports.empty())
            m_drawing->papers.push_back(std::move(sheet));
        else
            m_drawing->omissions.add(sheet.omissions);
    }
    if (model.shapes.empty()) m_drawing->omissions.add(model.omissions);
}

}  // namespace drawing::dxf
