#pragma once

#include <map>

#include "lifecycle/away/went_out.h"
#include "register/doc_record.h"
#include "transmittals/remote/portable.h"

namespace remote {

/// What stays on a portable data set after it has come back: copies that weren't deleted there, and documents
/// that were made there and are registered at the host now. Somebody may go on working on them.
class StayedCopies {
public:
    explicit StayedCopies(Portable& portable) : m_portable(portable) {}

    /// Takes a document out of its session, and notes in which it came back and what its files were like.
    void add(const DocKey& document, const QString& session);
    /// Whether a file is just what came back. False for a document that hasn't, or is out again.
    [[nodiscard]] bool isAsReturned(const DocRecord& copy, const QString& file);
    /// Names those whose files have been changed since. They come back only if they are copied out again.
    [[nodiscard]] QStringList changed();

private:
    [[nodiscard]] WentOut& returned(const QString& session);
    [[nodiscard]] bool hasChanged(const DocRecord& copy);

    Portable& m_portable;
    std::map<QString, WentOut> m_returned;
};

}  // namespace remote
