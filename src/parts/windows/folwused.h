#pragma once

#include <QStringList>

#include "register/doc_record.h"

class QWidget;

/// Lists about a part or a document that can be printed. Each returns when its window has been closed, and
/// reports its own failure.

/// The documents that have a part in their parts lists. That there are none is told.
void FindWhereused(QWidget* owner, const QString& partNo);
/// The documents that refer to a document. Without any, nothing is shown.
void FindWhereRefUsed(QWidget* owner, const DocRecord& document);
/// A document's files: rows of extension, comment and size, and the path that they share.
void showFileCheck(QWidget* owner, const DocRecord& document, const QList<QStringList>& rows,
                   const QString& path);
