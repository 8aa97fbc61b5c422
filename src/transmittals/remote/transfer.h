#pragma once

#include "transmittals/remote/portable.h"

class Delivery;

/// Copying documents to a portable data set and back. Files go first, and marks are written or cleared only
/// when the files have arrived, so a transfer that was interrupted anywhere can simply be run again. No file
/// is ever deleted, but for markups that their owner has erased away, and copies that the office has in full
/// and that aren't to stay away. Each run tells the user what it didn't do, and why.

struct TransferRow {
    DocKey document;
    bool ticked = true;     ///< takes part; cleared once it has been transferred
    bool actioned = false;  ///< how its last transfer went
};

/// "PC1-311224-2359": this computer, and the present time. Of two that begin in one minute the second gets
/// the next minute that is free. Another office may have begun those that the portable data set has.
[[nodiscard]] QString newSessionName(const QStringList& there = {});

/// Begins a new session unless one is given. False when the user may not transfer, or the portable data set
/// couldn't be reached or went away.
[[nodiscard]] bool subRW_CopyOut(QList<TransferRow>& rows, Portable& portable, const QString& session,
                                 StatusLine& status);

struct CopyInOptions {
    QString session;
    bool deleteRemote = true;  ///< the portable record goes; otherwise it only leaves its session
};
/// Documents that were made in a returned folder are received and imported through the delivery.
void subRW_CopyIn(QList<TransferRow>& rows, Portable& portable, const CopyInOptions& options,
                  Delivery& delivery, StatusLine& status);

/// The name of the host among the workstation's data sets.
[[nodiscard]] QString hostDataSetName();
