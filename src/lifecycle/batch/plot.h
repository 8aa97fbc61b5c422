#pragma once

#include "lifecycle/batch/operations.h"

/// Printing and plotting one document of a batch.

/// The plot command of applications whose files this program prints itself.
inline const QString internalPlot = QStringLiteral("INTERNAL");

struct PlotOrder {
    QString utility;
    QString attention{};  ///< the recipients, each followed by ";"
    bool redlines = false, watermark = true;
    QString range = QStringLiteral("ALL");  ///< or a page, or "first,last"
    int copies = 1;
};

/// One print job. Whatever goes wrong is a Failure.
class PrintEngine {
public:
    virtual ~PrintEngine() = default;
    /// Gives the number of pages.
    virtual int open(const QString& file, bool redlines) = 0;
    /// Pages count from 1. An empty watermark is none.
    virtual void print(int page, const QString& watermark) = 0;
    /// Hands the job over. One that isn't finished is given up.
    virtual void finish() = 0;
};

/// Each name once, followed by ";".
[[nodiscard]] QString attentionText(QStringList names);

/// Done only when every page of every copy has been printed; that is then logged, and the recipients are
/// added to the document's distribution.
BatchOutcome plotDocument(const DocRecord& document, const PlotOrder& order, PrintEngine& engine);
