#include "viewer/windows/measure_tools.h"

#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QSpinBox>

#include "platform/ask/ask.h"
#include "platform/windows/drawing_view.h"
#include "platform/windows/tool_bar.h"

MeasureTools::MeasureTools(DrawingView& view)
    : m_view(view),
      m_layer(new MeasureLayer(view.canvas())),
      m_tools(new ToolBar("MeasureTools")),
      m_unit(new QComboBox),
      m_decimals(new QSpinBox),
      m_basis(new QLabel) {
    constexpr auto twoState = ToolItem::Kind::TwoState;
    m_tools->setAccessibleName("Measuring Tools");
    m_tools->addAll(
        {{"DISTANCE", "Measure a distance (hold Shift to place a point freely)", twoState, {}, "Distance"},
         {"AREA", "Measure an area", twoState, {}, "Area"},
         {"CALIBRATE", "Set the scale by a length that you know", twoState, "MEASURE", "Calibrate"}});
    m_unit->setObjectName("MeasureUnit");
    m_unit->setAccessibleName("Unit");
    m_unit->addItems(measureUnits());
    m_decimals->setObjectName("MeasurePrecision");
    m_decimals->setAccessibleName("Decimals");
    m_decimals->setToolTip("Decimals");
    m_decimals->setRange(0, Ruler::mostDecimals);
    m_basis->setObjectName("MeasureBasis");
    m_basis->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    for (QWidget* control : std::initializer_list<QWidget*>{m_tools, m_unit, m_decimals})
        row->addWidget(control);
    row->addWidget(m_basis, 1);

    m_layer->label = [this](const QPolygonF& points) { return figure(points); };
    connect(m_tools, &ToolBar::clicked, this, [this](const QString& key) {
        const Step step = key == "DISTANCE" ? Step::Distance : key == "AREA" ? Step::Area : Step::Calibrate;
        begin(step == m_step ? Step::None : step);
    });
    connect(m_unit, &QComboBox::currentTextChanged, this, [this](const QString& unit) {
        clsRxViewSettings::Values settings = m_settings;
        settings.MeasureUnit = unit;
        change(settings);
    });
    connect(m_decimals, &QSpinBox::valueChanged, this, [this](int decimals) {
        clsRxViewSettings::Values settings = m_settings;
        settings.MeasurePrecision = decimals;
        change(settings);
    });
    // Queued: a result may open a box, and the reader that brought it may be closed meanwhile.
    connect(m_layer, &MeasureLayer::measured, this, &MeasureTools::MeasureResult, Qt::QueuedConnection);
    connect(m_layer, &MeasureLayer::escaped, this, [this] { begin(Step::None); });
    connect(&view.canvas(), &DrawingCanvas::moved, this, &MeasureTools::showState);
    Entry& drawing = view.tool(DrawingView::Tool::DrawMarkups);
    connect(&drawing, &Entry::clicked, this, [this, &drawing] {
        if (drawing.ticked()) begin(Step::None);
    });
    showState();
}

void MeasureTools::setSettings(const clsRxViewSettings::Values& settings) {
    m_settings = settings;
    showState();
    m_layer->update();
}

void MeasureTools::change(const clsRxViewSettings::Values& settings) {
    setSettings(settings);
    Q_EMIT changed(settings);
}

void MeasureTools::measureVolume() {
    begin(Step::VolumeArea);
}

std::optional<Ruler> MeasureTools::ruler() const {
    const DrawingCanvas& canvas = m_view.canvas();
    if (canvas.page() < 0) return {};
    return Ruler(*canvas.sheet()->page(canvas.page()), canvas.page(), m_settings);
}

void MeasureTools::showState() {
    const std::optional<Ruler> now = ruler();
    const QSignalBlocker quietUnit(m_unit), quietDecimals(m_decimals);
    setEnabled(now.has_value());
    if (now) m_unit->setCurrentText(now->chosenUnit());
    if (m_decimals->value() != m_settings.MeasurePrecision) m_decimals->setValue(m_settings.MeasurePrecision);
    m_basis->setText(now ? now->basis() : QString());
    (*m_tools)["DISTANCE"].setTicked(m_step == Step::Distance || m_step == Step::VolumeHeight);
    (*m_tools)["AREA"].setTicked(takesOutline());
    (*m_tools)["CALIBRATE"].setTicked(m_step == Step::Calibrate);
}

void MeasureTools::begin(Step step) {
    if (Entry& drawing = m_view.tool(DrawingView::Tool::DrawMarkups); step != Step::None && drawing.ticked())
        drawing.click();
    if (step == Step::None && m_step == Step::None) return;
    m_step = step;
    using Shape = MeasureLayer::Shape;
    m_layer->setShape(step == Step::None ? Shape::None : takesOutline() ? Shape::Outline : Shape::Line);
    showState();
    Q_EMIT told(takesOutline()               ? "Measure Area - Right Click when done"
                : step == Step::VolumeHeight ? "Measure distance to represent height"
                : step == Step::Calibrate    ? "Click both ends of a length that you know"
                : step == Step::Distance     ? "Click both ends of the distance"
                                             : "");
}

QString MeasureTools::figure(const QPolygonF& points) const {
    const std::optional<Ruler> now = ruler();
    if (!now) return {};
    return takesOutline() ? now->text(now->area(points), 2) : now->text(now->length(points));
}

void MeasureTools::MeasureResult(const QPolygonF& points) {
    const std::optional<Ruler> now = ruler();
    if (!now) return;
    if ((m_step == Step::VolumeArea || m_step == Step::VolumeHeight) && now->isLeftOut()) {
        begin(Step::None);
        ask::message("Other pages of this file are calibrated, but this one isn't. Calibrate it first.",
                     ask::Icon::Exclamation);
        return;
    }
    switch (m_step) {
        case Step::Distance:
        case Step::Area:
            return Q_EMIT told((takesOutline() ? "Area: " : "Distance: ") + figure(points));
        case Step::Calibrate:
            return calibrate(*now, points);
        case Step::VolumeArea:
            m_dblArea = now->area(points) * now->unitLength() * now->unitLength();
            m_areaHasSize = now->knowsSize();
            return begin(Step::VolumeHeight);
        case Step::VolumeHeight:
            return showVolume(*now, now->length(points));
        case Step::None:
            return;
    }
}

void MeasureTools::calibrate(const Ruler& ruler, const QPolygonF& line) {
    const QString file = m_view.currentFile();
    const QString question = "How long is this line really, in " + ruler.chosenUnit() +
                             "?\r\nLeave it empty to measure in the file's own size again.";
    for (QString typed;;) {
        const std::optional<QString> answer = ask::input({.text = question, .value = typed});
        if (!answer || m_view.currentFile() != file) return begin(Step::None);
        typed = answer->trimmed();
        const std::optional<double> length = typedLength(typed);
        if (!length && !typed.isEmpty()) {
            ask::message("Please enter a number above 0.", ask::Icon::Exclamation);
            continue;
        }
        change(ruler.calibrated(line, length));
        return begin(Step::Distance);
    }
}

void MeasureTools::showVolume(const Ruler& ruler, double height) {
    begin(Step::None);
    if (ruler.knowsSize() != m_areaHasSize) {
        ask::message(
            "The area and the height are not in the same units. Calibrate the drawing whose size is unknown.",
            ask::Icon::Exclamation);
        return;
    }
    // No point is placed more exactly than this, and what follows would only be noise.
    const auto rounded = [](double value) { return QString::number(value, 'g', 7).toDouble(); };
    const double area = rounded(m_dblArea / ruler.unitLength() / ruler.unitLength());
    ask::message(volumeText(area, rounded(height)));
    QApplication::clipboard()->setText(numberText(area * rounded(height)));
}
