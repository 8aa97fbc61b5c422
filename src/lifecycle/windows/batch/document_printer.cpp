#include "lifecycle/windows/batch/document_printer.h"

#include <QFileInfo>
#include <QScopeGuard>

#include "foundation/paths.h"
#include "lifecycle/joint_transaction.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/report/document.h"
#include "platform/values/values.h"
#include "platform/wait/wait.h"
#include "viewer/markups.h"
#include "viewer/view_plan.h"

namespace {

constexpr double dotsPerInch = 300, mostDots = 7000, metresPerInch = 0.0254;
constexpr int footPlace = int(Qt::AlignHCenter) | int(Qt::AlignBottom) | int(Qt::TextWordWrap);

QString numberedPrint(const QString& file, int number) {
    if (number == 1) return file;
    const QFileInfo first(file);
    return QString("%1/%2_%3.%4")
        .arg(first.path(), first.completeBaseName(), QString::number(number), first.suffix());
}

QString freeFileName(const QString& wanted, QStringList* givenUp) {
    for (int number = 1;; ++number) {
        const QString name = numberedPrint(wanted, number);
        const bool isGivenUp = givenUp && givenUp->removeOne(name);
        if (isGivenUp || !QFileInfo::exists(name)) return name;
    }
}

/// A print that lacks some of the markups asked for would mislead.
QList<drawing::Markup> markupsOf(const QString& file) {
    require(maySeeMarkups(), "You do not have the rights to see its markups. Untick Redline to print it.");
    const SeenMarkups others = otherMarkups(file);
    require(others.problems.isEmpty(), others.problems.join(' '));
    drawing::MarkupFile own = ownMarkups(file);
    own.read();
    return others.markups + own.markups();
}

}  // namespace

QStringList earlierPrints(const QString& first, int prints) {
    QStringList earlier;
    for (int number = 2; number <= prints; ++number)
        if (const QString print = numberedPrint(first, number); QFileInfo::exists(print)) earlier += print;
    return earlier;
}

DocumentPrinter::~DocumentPrinter() {
    if (!m_painter.isActive()) return;
    m_printer.abort();
    m_painter.end();
}

int DocumentPrinter::open(const QString& file, bool redlines) {
    require(files::exists(file), "The file is not there.");
    const ViewPlan shown = planView(file, GetExtension(file));
    require(!shown.path.isEmpty(), shown.reason);
    require(!shown.isEarlier,
            "Its .PDF is from before the last change. Open the drawing, and plot it from its own program.");
    m_reading = std::make_unique<drawing::Reading>(files::native(shown.path), shown.extension);
    QObject::connect(m_reading.get(), &drawing::Reading::failed, m_reading.get(),
                     [this](const QString& why) { m_unreadable = why; });
    const auto pages = std::make_shared<int>();
    await([pages](drawing::Document& document) { *pages = document.pages(); });
    if (redlines) m_markups = markupsOf(file);
    m_printer.setDocName(GetFileNameOfPath(file));
    return m_pages = *pages;
}

void DocumentPrinter::await(const std::function<void(drawing::Document&)>& step) {
    const auto answer = std::make_shared<std::optional<QString>>();
    m_reading->ask(step, [answer](const QString& failure) { *answer = failure; });
    waits::until([&] { return *answer || !m_unreadable.isEmpty() || isGivenUp(); });
    require(m_unreadable.isEmpty(), m_unreadable);
    require(answer->has_value(), "Printing was stopped.");
    require((*answer)->isEmpty(), **answer);
}

drawing::Page DocumentPrinter::pageAt(int page) {
    const auto found = std::make_shared<drawing::Page>();
    await([=](drawing::Document& document) { *found = document.page(page); });
    return *found;
}

bool DocumentPrinter::isGivenUp() {
    constexpr int patience = 3000;
    if (m_stopWanted() && !m_sinceStop.isValid()) m_sinceStop.start();
    return m_sinceStop.isValid() && m_sinceStop.hasExpired(patience);
}

void DocumentPrinter::print(int page, const QString& watermark) {
    require(!isGivenUp(), "Printing was stopped.");
    const drawing::Page sheet = pageAt(page - 1);
    require(!sheet.size.isEmpty(), "The page is empty.");
    beginSheet();
    m_painter.save();
    QSizeF paper = m_printer.pageRect(QPrinter::DevicePixel).size();
    if ((sheet.size.width() > sheet.size.height()) != (paper.width() > paper.height())) {
        m_painter.translate(paper.width(), 0);
        m_painter.rotate(90);
        paper.transpose();
    }
    render(page - 1, sheet.size.scaled(paper, Qt::KeepAspectRatio));
    // A damaged file may only have been noticed by now.
    QString foot =
        (pageAt(page - 1).leftOut + ' ' + misplaced(m_markups, page - 1, sheet, m_pages)).trimmed();
    const auto sizeAbove = [&](const QString& text) {
        const QSizeF room(paper.width(), paper.height() - heightOf(text, paper));
        return sheet.size.scaled(room, Qt::KeepAspectRatio);
    };
    // To say how large it is makes it a little smaller.
    if (const QString scale = scaleOf(sheet, sizeAbove(foot)); !scale.isEmpty())
        foot = (foot + ' ' + scaleOf(sheet, sizeAbove(foot + ' ' + scale))).trimmed();
    const QSizeF size = sizeAbove(foot);
    m_painter.drawText(QRectF({}, paper), footPlace, foot);
    paper.rheight() -= heightOf(foot, paper);
    m_painter.translate((paper.width() - size.width()) / 2, (paper.height() - size.height()) / 2);
    m_painter.setRenderHint(QPainter::SmoothPixmapTransform);
    m_painter.drawImage(QRectF({}, size), m_picture);
    if (!watermark.isEmpty()) stamp(watermark, size);
    m_painter.restore();
}

void DocumentPrinter::finish() {
    const bool onPaper = m_file.name().isEmpty();
    require(m_painter.end() && m_printer.printerState() != QPrinter::Error && (!onPaper || isJobTaken()),
            "The printer has not taken the job.");
    if (!onPaper) m_file.store(freeFileName(m_file.name(), m_givenUp));
}

void DocumentPrinter::beginSheet() {
    if (m_painter.isActive()) return require(m_printer.newPage(), "The printer has stopped.");
    require(!m_file.name().isEmpty() || m_printer.outputFormat() == QPrinter::NativeFormat,
            "There is no printer. Choose one, or a file, in the printer settings.");
    require(m_painter.begin(&m_printer), "The printer can't be used.");
}

void DocumentPrinter::render(int page, const QSizeF& paper) {
    if (page == m_pictured) return;
    const drawing::Page sheet = pageAt(page);
    const double scale =
        std::min(dotsPerInch / m_printer.resolution(), mostDots / std::max(paper.width(), paper.height()));
    const auto picture =
        std::make_shared<QImage>((paper * scale).toSize().expandedTo({1, 1}), QImage::Format_RGB32);
    picture->fill(Qt::white);
    picture->setDotsPerMeterX(qRound(scale * m_printer.resolution() / metresPerInch));  // for lines' weights
    const auto stop = std::make_shared<drawing::Stop>();
    const auto ended = qScopeGuard([&] { stop->ask(); });
    // A sender may have drawn over the page any number of times.
    await([=, markups = m_markups](drawing::Document& document) {
        document.draw(page, QRectF({}, sheet.size), {.printed = true}, *picture, *stop);
        QPainter over(picture.get());
        over.setRenderHint(QPainter::Antialiasing);
        const double dotsPerUnit = picture->width() / sheet.size.width();
        over.scale(dotsPerUnit, dotsPerUnit);
        over.translate(sheet.origin);
        for (const drawing::Markup& stored : markups) {
            const drawing::Markup markup = placed(stored, sheet);
            if (markup.page == page && fits(markup, drawing::roomOf(sheet)) && !stop->asked())
                drawing::paint(over, markup, 2 / dotsPerUnit);
        }
    });
    m_picture = std::exchange(*picture, QImage());
    m_pictured = page;
}

double DocumentPrinter::heightOf(const QString& foot, const QSizeF& paper) {
    if (foot.isEmpty()) return 0;
    constexpr double points = 10, pointsPerInch = 72;
    QFont font(report::Document().font());
    font.setBold(true);
    font.setPixelSize(qRound(points / pointsPerInch * m_printer.resolution()));
    m_painter.setFont(font);
    m_painter.setPen(Qt::black);
    return m_painter.boundingRect(QRectF({}, paper), footPlace, foot).height();
}

QString DocumentPrinter::scaleOf(const drawing::Page& page, const QSizeF& printed) const {
    if (page.perInch <= 0) return {};
    const double percent =
        100 * (printed.width() / m_printer.resolution()) / (page.size.width() / page.perInch);
    constexpr double smallest = 10;  // of those that need no decimals
    const QString figure =
        percent < smallest ? QString::number(percent, 'g', 2) : QString::number(percent, 'f', 0);
    return figure == QLatin1String("100") ? QString() : "Printed at " + figure + " %.";
}

void DocumentPrinter::stamp(const QString& text, const QSizeF& paper) {
    const QString lines = text + '\n' + values::format(clocks::now(), u"dd-mmm-yyyy");
    QFont font(report::Document().font());
    font.setBold(true);
    const double side = std::min(paper.width(), paper.height());
    font.setPixelSize(std::max(1, int(std::min(side / 12, paper.width() * 1.3 / double(text.size())))));
    m_painter.setFont(font);
    m_painter.setPen(QColor(128, 128, 128, 80));  // the drawing stays readable below it
    m_painter.drawText(QRectF({}, paper), Qt::AlignCenter, lines);
}
