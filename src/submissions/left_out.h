#pragma once

#include <QSet>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Papers that whoever publishes an application's whole folder hardly means, though they lie in it and may be
/// public: what belongs to another application, was put into the archive or taken off the web site by itself,
/// and what its trustees keep from people who find the application, such as a neighbour's letter.
class LeftOut {
public:
    LeftOut(const DocRecord& application, const QList<DocKey>& papers);

    inline static const QString isPrivate = QStringLiteral("is kept from others by its trustees");
    /// What speaks against a paper, such as "is in the archive"; else empty.
    [[nodiscard]] QString why(const DocRecord& paper) const;

private:
    DocRecord m_application;
    QSet<QString> m_private, m_takenOff;
};

/// A decision that a colleague is writing, or that waits for signatures, isn't one yet. What the applicant
/// has sent is public while it is decided on.
[[nodiscard]] QString whyUnfinished(const DocRecord& paper);
