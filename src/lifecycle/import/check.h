#pragma once

#include <QStringList>
#include <optional>

#include "foundation/doc_key.h"
#include "lifecycle/import/counterparts.h"
#include "register/receipts.h"

/// Whether a file from outside clashes with what is registered, and what can be done about it.

/// The notice on a number that ours has in another project.
inline const QString ofAnotherProject = QStringLiteral("Another project has this number");

/// The hint on one that is like none of ours.
inline const QString newDocument = QStringLiteral("A new document");

/// The title of a file of which neither its sender nor our register says one.
inline const QString noTitle = QStringLiteral("Additional Information");

struct ImportStatus {
    QString status;       ///< "Ok", the problem, or empty when the check ended without a finding
    QString description;  ///< of the incoming document
    QStringList solutions;
    QStringList withheld{};     ///< those that the person has no right to; the status says why
    bool nextRevision = false;  ///< the incoming legend follows that of the latest revision
    QString hint{};             ///< what may be of interest though all is "Ok"
    QString notice{};           ///< what a list of files should say first, such as "Has come already"

    [[nodiscard]] bool isConflict() const { return !solutions.isEmpty(); }
};

/// A record whose earlier revision is only in the archive takes that revision's descriptive fields over.
/// Nothing when the registers can't be read, which has been reported. The folder is the application that the
/// file is added to. Typed are the record's members that somebody has filled in here: they stay. The delivery
/// is the inbound transmittal, if there is one: what it has brought already was sent together with the file.
[[nodiscard]] std::optional<ImportStatus> subCheckImportStatus(DocRecord& incoming, const DocKey& folder = {},
                                                               const QStringList& typed = {},
                                                               const QString& delivery = {});

/// Whether a document still has the file of which a conflict told that another one may replace it. A text
/// that told of none says nothing against it.
[[nodiscard]] bool hasToldFile(const DocRecord& document, const QString& conflict);
