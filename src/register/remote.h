#pragma once

#include <optional>

#include "foundation/db_access.h"
#include "foundation/doc_key.h"
#include "register/doc_record.h"

class StatusLine;

/// The registers of another data set, to which documents are copied for work elsewhere and from which they
/// come back. Each call gets an open connection to one of its databases. Documents are saved there by
/// fnRW_WriteToMain (save.h).

/// A register's table there, under the name that it has in that kind of database.
[[nodiscard]] BorrowedTable portableTable(const QString& table, const QString& source,
                                          database::Connection& portable);

[[nodiscard]] std::optional<DocRecord> fnRW_ReadRdb(const QString& number, const QString& sheet,
                                                    const QString& source, database::Connection& portable);

/// Nothing for a project that the data set doesn't have.
[[nodiscard]] std::optional<QString> fnRW_GetProjectPath(const QString& project,
                                                         database::Connection& portable);
/// Gives the data set a project of this one, with files in another folder. False when there is no such
/// project.
[[nodiscard]] bool fnRW_CopyProjectInfo(const QString& project, const QString& path,
                                        database::Connection& portable);
/// See LoadRedlineExts (document_marks.h).
[[nodiscard]] QStringList fnRW_LoadRedlineExts(database::Connection& portable);

/// Reports its own failure and answers False. That the folder is there already is told on the form, when
/// there is one.
[[nodiscard]] bool fnRW_Createfold(const DocKey& folder, const QString& project,
                                   database::Connection& portable, StatusLine* form = nullptr);
/// A row that can't be stored is a Failure.
void fnRW_Addtofold(const DocKey& folder, const DocKey& member, database::Connection& portable);
/// What is filed in a folder, each document once and never the folder itself.
[[nodiscard]] QList<DocKey> ReturnRWFolderSubEntries(const DocKey& folder, database::Connection& portable);

/// Where a document was copied out says which session it belongs to.
inline const QString remoteLocation = QStringLiteral("REMOTE<");
/// Stands before the session in the note that the host keeps of where a document went, and in that of a copy
/// that stayed away after its return.
inline const QString sessionMark = QStringLiteral(" SID>");
inline const QString broughtBack = "Brought back" + sessionMark;  ///< begins the latter
/// Stands in place of a session for the copies that stayed away when it came back.
[[nodiscard]] QString returnedCopies(const QString& session);
/// Whether it began in the data set whose table REMOTEFILES this is. There its documents are at home.
[[nodiscard]] bool beganThere(const QString& session, const BorrowedTable& remoteFiles);
/// The names of the sessions whose documents the register holds.
[[nodiscard]] QStringList fnRW_LoadRemoteSessions(database::Connection& portable,
                                                  const QString& source = "MAIN");
[[nodiscard]] QList<DocKey> fnRW_LoadRemoteSessionDocs(const QString& session, database::Connection& portable,
                                                       const QString& source = "MAIN");
