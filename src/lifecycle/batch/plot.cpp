#include "lifecycle/batch/plot.h"

#include <QRegularExpression>

#include "docfiles/app_table.h"
#include "docfiles/office_places.h"
#include "docfiles/utilities.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/joint_transaction.h"
#include "platform/clock/clock.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/activity.h"
#include "register/distribution.h"
#include "register/read.h"
#include "startup/operations.h"

namespace {

std::pair<int, int> pagesOf(const QString& range, int pages) {
    if (values::same(range.trimmed(), u"ALL")) return {1, pages};
    static const QRegularExpression form(R"(^(\d{1,6})(?:\s*[,-]\s*(\d{1,6}))?$)");
    const auto typed = form.match(range.trimmed());
    // Of "1,3,5" some pages would be missing, and nobody would hear of it.
    require(typed.hasMatch(),
            "Type ALL, a page, or the first and the last page (2,4) in place of the range " + range);
    const int first = typed.captured(1).toInt();
    return {first, typed.hasCaptured(2) ? typed.captured(2).toInt() : first};
}

void print(const QString& file, const PlotOrder& order, PrintEngine& engine) {
    const int pages = std::max(1, engine.open(file, order.redlines));
    const auto [first, last] = pagesOf(order.range, pages);
    require(first >= 1 && first <= last && last <= pages,
            QString("The range %1 doesn't fit its %2 page/s").arg(order.range).arg(pages));
    const QStringList recipients = SplitDelimited(order.attention, ';');
    for (int page = first; page <= last; ++page)
        for (int copy = 0; copy < order.copies; ++copy)
            engine.print(page, order.watermark ? "Copy for " + recipients.value(copy) : QString());
    engine.finish();
}

void record(const DocKey& key, const QStringList& served) {
    (void)AddLogEntry(key.DWGNO, key.SHEETNO, {}, "PRINT", "Prints for:" + attentionText(served));
    for (const QString& name : served)
        (void)AddDistributionItem(
            key, {name, values::format(clocks::now(), u"dd/mm/yyyy"), "Batch Plot", false, true});
}

}  // namespace

QString attentionText(QStringList names) {
    names.removeAll(QString());
    names.removeDuplicates();
    return names.isEmpty() ? QString() : names.join(';') + ';';
}

BatchOutcome plotDocument(const DocRecord& document, const PlotOrder& order, PrintEngine& engine) {
    if (const QString objection = objectionTo(Operation::View, document); !objection.isEmpty())
        return {.reason = objection};
    const QString file = fnSafeTrim(document.FILEDESC) + fnSafeTrim(document.EXT);
    try {
        requireOfficePlace(file);
        require(order.copies > 0, "No copies were asked for");
        require(!order.utility.isEmpty(), "Nothing is set up here that plots " + fnSafeTrim(document.EXT) +
                                              " files. Open it, and plot it from its own program.");
        if (values::same(order.utility, internalPlot)) {
            print(file, order, engine);
        } else {
            require(mayConvert(order.utility, fnSafeTrim(document.EXT)),
                    "It was not given to " + order.utility);
            for (int copy = 0; copy < order.copies; ++copy) {
                const MadeFile plot = RunPlotUtility(file, order.utility);
                require(bool(plot), plot.error);
            }
        }
    } catch (const Failure& failure) {
        return {.reason = sheetName(document) + ": " + failure.description()};
    }
    // Whoever gets no copy goes on waiting for one.
    const QStringList names = SplitByChar(order.attention, ';'),
                      served = names.first(std::min<qsizetype>(order.copies, names.size())),
                      others = names.sliced(served.size());
    record(GetDocKey(document), served);
    return {.done = true,
            .remark = others.isEmpty()
                          ? QString()
                          : "There was no copy of " + sheetName(document) + " for " + others.join(", ")};
}
