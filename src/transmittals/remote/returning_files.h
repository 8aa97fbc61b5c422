#pragma once

#include "register/document_marks.h"
#include "transmittals/remote/stayed_copies.h"

namespace remote {

/// What has been done to a document's files on the portable data set, and what becomes of them at the host.
class ReturningFiles {
public:
    ReturningFiles(const WentOut& wentOut, StayedCopies& stayed) : m_wentOut(wentOut), m_stayed(stayed) {}

    struct Work {
        QStringList comes;     ///< files for the host
        QStringList rivals;    ///< of files that were changed on both sides, the earlier ones
        QString heldBack;      ///< the reason when a file has to stay there
        bool clashes = false;  ///< its drawing was changed there, and issued or archived here
    };
    [[nodiscard]] Work compare(const DocRecord& copy, const DocRecord& host);
    /// Who has erased all his markups there finds none here either, unless he has drawn here since.
    void eraseMarkups(const DocRecord& copy, const DocRecord& host) const;

    /// It may have been archived or renumbered since, on either side.
    [[nodiscard]] DocKey keyOnDeparture(const DocRecord& copy, const DocRecord& host) const;
    [[nodiscard]] const QStringList& redlineExts() const { return m_redlineExts; }

private:
    [[nodiscard]] bool wasErased(const DocRecord& copy, const DocRecord& host, const QString& file);

    const WentOut& m_wentOut;
    StayedCopies& m_stayed;
    const QStringList m_redlineExts = LoadRedlineExts();
};

}  // namespace remote
