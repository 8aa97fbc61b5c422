#pragma once

#include <QString>

/// What the only drawing in an archive is called, without its type. The archive's name may tell more of it,
/// such as its number or revision. But web mail and drives on the net only say "attachments.zip" or
/// "download-20260328-001.zip", and people "Rev_C.zip", "Steelwork Rev C.zip" or "1234_C.zip", after the job.
[[nodiscard]] QString nameOfUnpacked(const QString& archive, const QString& document);
