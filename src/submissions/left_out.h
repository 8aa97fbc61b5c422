#pragma once

#include <QSet>

#include "foundation/doc_key.h"
#include "register/doc_record.h"
#include "submissions/publishing.h"

/// Papers that whoever publishes several at a time hardly means, though they may be public. They lie in an
/// application's folder, or a search has found them, and all were ticked together.
class LeftOut {
public:
    /// The holder is the document whose folder is published. Who only allows publishing may do so before a
    /// paper is finished.
    LeftOut(PublishScope scope, const DocRecord& holder, const QList<DocKey>& papers, bool onlyAllows);

    /// What speaks against a paper, such as "is in the archive"; else empty.
    [[nodiscard]] QString why(const DocRecord& paper) const;

private:
    [[nodiscard]] QString whyNotWithFolder(const DocRecord& paper) const;

    const PublishScope m_scope;
    const DocRecord m_holder;
    const bool m_mustBeFinished;
    QSet<QString> m_private, m_takenOff;
    QList<DocKey> m_replaced;
};
