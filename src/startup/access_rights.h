#pragma once

#include <QList>

#include "register/doc_record.h"
#include "register/trustees.h"

/// What a person may do with a project or a document. Projects and sheets may have trustees, and the site
/// switches whether each kind counts. A sheet's own trustees replace those of its project. Groups are those
/// of the person logged on, who is the user in every call.

/// Document security lets this user do everything.
inline const QString builtInManager = QStringLiteral("MANAGER");

[[nodiscard]] TrusteeRights GetProjectRights(const QString& project, const QString& user);
[[nodiscard]] TrusteeRights GetDocRights(const QString& number, const QString& sheet, const QString& project,
                                         const QString& user);
[[nodiscard]] TrusteeRights GetDocRights(const DocRecord& document, const QString& user);

/// Whether a user may change who has rights on a project: the MANAGER, whoever supervises it, and anybody
/// while it has no trustees.
[[nodiscard]] bool mayChangeProjectTrustees(const QString& project, const QString& user);

/// Rights for whole lists, in a few statements.
[[nodiscard]] QList<TrusteeRights> GetProjectRights(const QStringList& projects, const QString& user);
struct ProjectSheet {
    QString DWGNO, SHEETNO, PROJECT;
};
[[nodiscard]] QList<TrusteeRights> GetDocRights(const QList<ProjectSheet>& sheets, const QString& user);

/// What a person may not even know of, for lists that are made from a register without reading its documents
/// one by one.
struct Hidden {
    QStringList projects;
    QList<ProjectSheet> sheets;  ///< kept from him by trustees of their own
};
[[nodiscard]] Hidden hiddenFrom(const QString& user);

/// Some people see issued documents only: whether the one logged on may know of a document of that status.
[[nodiscard]] bool maySeeStatus(const QString& issue);
/// Whether he may know of a document that has been read. For whole lists there is a quicker one
/// (startup/result_security.h).
[[nodiscard]] bool mayKnowOf(const DocRecord& document);

/// Those of some documents that a colleague may not look at, whoever is logged on.
[[nodiscard]] QList<DocRecord> closedTo(const QString& colleague, const QList<DocRecord>& documents);

/// Those of some papers that people find who don't find the document beside them, such as letters that were
/// added to an application before that was kept from somebody.
[[nodiscard]] QList<DocKey> openToOthers(const QList<DocKey>& papers, const DocKey& beside);

/// By what a document may be kept from people: a project's trustees are often just those who work on it, and
/// its drawings no secret.
enum class KeptBy { ItsTrustees, ItsProjectToo };
/// Those of some papers that are kept from people who may find any of the documents beside them, such as a
/// neighbour's letter in an application's folder.
[[nodiscard]] QList<DocKey> keptFromOthers(const QList<DocKey>& papers, const QList<DocKey>& beside,
                                           KeptBy by = KeptBy::ItsProjectToo);
