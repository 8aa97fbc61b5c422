#include "platform/drawing/dxf/reading.h"

#include <QtMath>

#include "platform/values/failure.h"

namespace drawing::dxf {

Reading::Reading(const QString& file, const Stop& stop)
    : m_stop(stop),
      m_records(file, stop),
      m_tables(m_drawing->shared),
      m_entities(m_tables, [this](std::string_view name) { return blockNumber(name); }),
      m_model(blockNumber("*Model_Space")),
      m_activePaper(blockNumber("*Paper_Space")) {}

std::unique_ptr<Drawing> Reading::read() {
    // What a file ends in the middle of is not whole.
    while (m_records.next() && m_records.name() != "EOF" && !m_records.cutOff()) take();
    m_entities.finish();
    const bool whole = m_records.name() == "EOF";
    assemble();
    if (m_drawing->model.shapes.empty() && m_drawing->papers.empty())
        throw Failure(whole ? QStringLiteral("There is nothing in this drawing that can be shown.")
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
    }
}

void Reading::takeTable() {
    const std::string_view name = m_records.name();
    if (name == "LAYER") m_tables.readLayer(m_records);
    if (name == "LTYPE") m_tables.readLineType(m_records);
    if (name == "STYLE") m_tables.readTextStyle(m_records);
    if (name == "DIMSTYLE") m_tables.readDimensionStyle(m_records);
    if (name == "BLOCK_RECORD") m_blockHandles.insert(key(m_records.text(5)), blockNumber(m_records.text(2)));
}

void Reading::takeBlock() {
    const std::string_view name = m_records.name();
    if (name == "BLOCK") {
        m_open = blockNumber(m_records.text(2));
        m_blocks[std::size_t(m_open)].base = m_records.point(10);
    } else if (name == "ENDBLK") {
        m_entities.finish();
        m_open = -1;
    } else if (m_open >= 0) {
        takeEntity(m_open);
    }
}

void Reading::takeEntity(int block) {
    if (m_records.name() == "VIEWPORT")
        takeViewport(block);
    else
        m_entities.add(m_records, m_blocks[std::size_t(block)].content);
}

void Reading::takeViewport(int paper) {
    constexpr int paperItself = 1;
    const double height = m_records.real(41), seen = m_records.real(45), width = m_records.real(40);
    if (m_records.whole(69) == paperItself || !(height > 0) || !(seen > 0) || !(width > 0)) return;
    if (m_records.has(68) && m_records.whole(68) == 0) return;
    // The model is flat: only what is seen from above can be shown.
    if (m_records.real(16) != 0 || m_records.real(26) != 0 || m_records.real(36, 1) <= 0) return;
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
    m_papers[paper].viewports.push_back(viewport);
}

void Reading::takeLayout() {
    int block = -1;
    bool layout = false;
    Paper paper;
    for (const Records::Value& value : m_records.values()) {
        if (value.code == 100) layout = m_records.text(value).ends_with("Layout");
        if (value.code == 72 && !layout) paper.perInch = m_records.whole(value) == 0 ? 1 : 25.4;
        if (value.code == 71 && layout) paper.place = m_records.whole(value);
        if (value.code == 330 && layout) block = m_blockHandles.value(key(m_records.text(value)), -1);
    }
    if (block < 0 || block == m_model) return;
    paper.viewports = m_papers[block].viewports;
    m_papers[block] = paper;
}

int Reading::blockNumber(std::string_view name) {
    const QByteArray known = key(name).replace('$', '*');
    const auto found = m_blockNumbers.constFind(known);
    if (found != m_blockNumbers.cend()) return *found;
    m_blocks.emplace_back();
    return *m_blockNumbers.insert(known, int(m_blocks.size()) - 1);
}

void Reading::assemble() {
    Assembly assembly(m_drawing->shared, m_blocks, m_drawing->looks, m_stop);
    const auto contentOf = [&](int block) -> const Content& { return m_blocks[std::size_t(block)].content; };
    Sheet& model = m_drawing->model = assembly.sheet(contentOf(m_model));
    model.perInch = m_tables.perInch();
    if (!contentOf(m_activePaper).shapes.empty()) (void)m_papers[m_activePaper];

    QList<int> papers = m_papers.keys();
    std::stable_sort(papers.begin(), papers.end(),
                     [&](int one, int other) { return m_papers[one].place < m_papers[other].place; });
    for (const int block : papers) {
        if (model.shapes.empty()) m_papers[block].viewports.clear();
        Sheet sheet = assembly.sheet(contentOf(block), m_papers[block].viewports);
        sheet.perInch = m_papers[block].perInch;
        if (!sheet.shapes.empty() || !sheet.viewports.empty()) m_drawing->papers.push_back(std::move(sheet));
    }
}

}  // namespace drawing::dxf
