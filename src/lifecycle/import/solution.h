#pragma once

#include <functional>
#include "lifecycle/create/predecessor.h"
#include "lifecycle/import/check.h"

/// What is left to do once a conflict has been resolved.
struct [[nodiscard]] ImportPlan {
    enum class Next {
        Register,  ///< hand the record and the predecessor to the registration
        Finished,  ///< the files have gone to the record's document, which was registered already
        Cancelled  ///< nothing has changed; where something stood against it, the user has been told
    };

    Next next = Next::Register;
    DocRecord record;
    std::optional<Predecessor> predecessor;
    Original original{};  ///< without a predecessor

    /// The person is told why, if there is anything to tell.
    static ImportPlan cancelled(const QString& why = {});
};

using TypesDelivered = std::function<QStringList(const DocRecord& document)>;

/// Resolves a conflict by one of the texts in `solutions`, or an older one that a staged file may have.
/// Replacing and importing markups are done at once; every other resolution changes nothing yet. The incoming
/// file is the record's SEEDFILE. A file is replaced only if it is still the one that the conflict told of.
/// What somebody here has typed for the file, which names the record's members, describes the document that
/// it becomes, rather than what the registered one says. The types in which the same delivery has brought the
/// document already stay beside the new file.
ImportPlan subApplyImportSolution(const QString& solution, const DocRecord& incoming,
                                  const QString& conflict = {}, const QStringList& typed = {},
                                  const TypesDelivered& delivered = {});

/// For an incoming document that clashes with nothing. Its earlier revision may lie in the archive.
ImportPlan planWithoutConflict(const DocRecord& incoming);

/// Takes a project that isn't known here out of the record, and fills in what it lacks from the file
/// VM-DEFAULT.DAT beside the incoming file.
void applyImportDefaults(DocRecord& record);
