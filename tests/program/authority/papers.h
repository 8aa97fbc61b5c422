#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// What applicants and officers write. Each file says itself whose it is, so that the checks needn't believe
/// the register.
namespace authority {

/// What the papers of an amendment are called.
inline const QString amended = "Amended";

/// The type of consultees' remarks, which say on whose papers they are.
inline const QString remarks = ".002";

/// One revision of a paper.
struct Paper {
    QString application;  ///< "SUB1/2" is the second form of a submission, and "SUB1/0" what belongs to all
    QString name;         ///< "Site plan"; each applicant has one
    int revision = 0;

    [[nodiscard]] static Paper read(const QByteArray& file);
    void write(const QString& path) const;
    /// As the file holds it.
    [[nodiscard]] QString text() const;
    [[nodiscard]] QString submission() const { return application.section('/', 0, 0); }
    [[nodiscard]] bool isForm() const { return name == u"Application form"; }
    [[nodiscard]] bool isOverview() const { return name == u"Overview"; }
    /// What its revisions have in common.
    [[nodiscard]] QString drawing() const { return application + '|' + name; }
};

/// A paper where it is registered.
struct Document {
    DocRecord record;
    Paper paper;
    bool isReplaced = false;  ///< a later revision is in force, or was so

    [[nodiscard]] DocKey key() const;
    [[nodiscard]] bool isArchived() const;
    /// It is to replace another revision, and nobody outside sees it before.
    [[nodiscard]] bool isDraft() const;
    bool operator==(const Document& other) const { return key() == other.key(); }
};
/// Of the main register and the archive. The papers of documents without a file are empty.
[[nodiscard]] QList<Document> registered();

}  // namespace authority
