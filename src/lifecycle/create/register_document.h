#pragma once

#include <functional>
#include <optional>

#include "docfiles/numbering.h"
#include "lifecycle/create/predecessor.h"

/// How a prepared record becomes a document of the register.

struct RegisterOptions {
    bool own = false;             ///< the user becomes its owner, where the site has owners
    bool restrictAccess = false;  ///< the user becomes its only trustee, unless it replaces a protected one
    bool asFolder = false;
    QString folder;  ///< "number,sheet" of the folder that it is filed in; empty for none
    std::optional<Predecessor> predecessor;
    Original original{};
    NumberFrom numberFrom = NumberFrom::Person;
    NumberFor numberingRule = NumberFor::Document;
    /// Gives the next number of those that aren't counted by project, at each call a later one. Without it
    /// `numberFrom` says what takes the place of a number that somebody else has got.
    std::function<QString()> nextNumber{};
};

/// Why the user may not register a document; the next revision of one also needs no more than the right to
/// release.
[[nodiscard]] QString objectionToRegistering(bool nextRevision);
/// When he may not, he has been told.
[[nodiscard]] bool mayRegister(bool nextRevision);

/// Copies the base file (SEEDFILE) with its companions into the project's folder under a new name, adds the
/// row, puts the document on the desk and applies the options. When somebody else has got the number
/// meanwhile the record gets another one, as `numberFrom` says; a revision, whose number is given, does not.
/// True once the row is there, and the record is then as it was stored. Otherwise the user has been told why,
/// and of the record no more than the number has changed.
[[nodiscard]] bool subRegisterDoc(DocRecord& record, const RegisterOptions& options = {});

/// A document that is in force without having been issued here is issued by its sender or, when nothing names
/// him, by whoever registers it. A draft has no day of issue.
void nameIssuer(DocRecord& record);

/// Takes the extension of a file, and the application that is set up for it.
void takeFileType(DocRecord& record, const QString& path);
