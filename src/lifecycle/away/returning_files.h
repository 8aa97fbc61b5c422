#pragma once

#include <functional>

#include "lifecycle/away/went_out.h"
#include "register/doc_record.h"

/// "A-100 Sht. 01 is ISSUED, so its newer file stays at ..."
[[nodiscard]] QString noteOnStaying(const DocRecord& host, const QString& what, const QString& file);

/// What has been done to a document's files on a laptop or another medium, and what becomes of them here.
/// Both records tell of the same document: the copy leads to the files that were taken along.
class ReturningFiles {
public:
    /// Whether a file there is just what came back when the document was brought back before.
    using IsAsReturned = std::function<bool(const DocRecord& copy, const QString& file)>;
    ReturningFiles(const WentOut& wentOut, IsAsReturned isAsReturned);

    struct Work {
        QStringList comes;     ///< files for here
        QStringList rivals;    ///< of files that were changed on both sides, the earlier ones
        QStringList clashes;   ///< changed there, of a document that was issued or archived here
        QStringList heldBack;  ///< why others that were changed have to stay there
        QStringList beside;    ///< why new ones beside the drawing stay there, unless that comes as a clash
        bool waits = false;    ///< one of them can come once the person, or another one, has seen to it
        QStringList told;      ///< what else the person must know, once the files have come
    };
    [[nodiscard]] Work compare(const DocRecord& copy, const DocRecord& host) const;
    /// Who has erased all his markups there finds none here either, unless he has drawn here since. Gives
    /// what he must be told where the copy may be another one, such as on an earlier stick.
    QStringList eraseMarkups(const DocRecord& copy, const DocRecord& host) const;

    /// It may have been archived or renumbered since, on either side.
    [[nodiscard]] DocKey keyOnDeparture(const DocRecord& copy, const DocRecord& host) const;
    [[nodiscard]] const QStringList& redlineExts() const { return m_redlineExts; }

private:
    [[nodiscard]] WentOut::Changes changesOf(const QString& file, const QString& own, const DocRecord& copy,
                                             const DocRecord& host) const;
    void leaveWhatShowsOthers(const DocRecord& copy, const DocRecord& host, Work& work) const;
    [[nodiscard]] bool wasErased(const DocRecord& copy, const DocRecord& host, const QString& file) const;
    [[nodiscard]] bool isMarkup(const QString& file) const;
    void compareNew(const QString& file, const DocRecord& copy, const DocRecord& host, Work& work) const;

    const WentOut& m_wentOut;
    const IsAsReturned m_isAsReturned;
    const QStringList m_redlineExts;
};
