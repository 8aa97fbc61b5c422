#pragma once

#include <QMap>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// A run may take half an hour, and a colleague issue a drawing or its next revision meanwhile: whoever is
/// left isn't to get it as it was.
class ChangedMeanwhile {
public:
    /// Those of some documents that aren't any more what was read.
    [[nodiscard]] QList<DocKey> among(const QList<DocRecord>& read);
    /// Names them all, and what became of them.
    void tell() const;

private:
    QMap<QString, QString> m_became;  ///< by sheet
};
