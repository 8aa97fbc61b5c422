#pragma once

#include <QStringList>
#include <functional>

#include "register/doc_record.h"

/// Keeps a document in use while a command works on its files where they lie, so that nobody opens, issues
/// or moves it in between. The mark goes with this object.
class InUseMark {
public:
    /// A Failure unless the document's mark, its place and the columns relied on still hold what was read.
    explicit InUseMark(const DocRecord& read, const QStringList& reliedOn = {});
    ~InUseMark();
    InUseMark(const InUseMark&) = delete;
    InUseMark& operator=(const InUseMark&) = delete;

    /// Frees the document and changes its row, as it is now, in one step. More work for the same transaction
    /// gets the changed record. Gives the stored one, or is a Failure.
    DocRecord store(const std::function<void(DocRecord&)>& change,
                    const std::function<void(const DocRecord&)>& together = {});

private:
    DocRecord m_marked;
    bool m_stored = false;
};

/// A document as it is now. If all that keeps it in use is a command that ended while the databases were out
/// of reach, it is free again.
[[nodiscard]] DocRecord withoutLeftMark(const DocRecord& read);

/// Takes off the mark that this workstation has left on the data set in use when its program was killed.
void endInterruptedMark();
