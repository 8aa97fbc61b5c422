#pragma once

#include <QByteArray>
#include <QList>

/// Small ZIP archives in memory, such as office documents.
namespace zips {

struct Member {
    QString name;  ///< with its folders, separated by "/"
    QByteArray content;
};

/// A Failure when the archive is damaged, or unpacks to more than any such document does.
[[nodiscard]] QList<Member> membersOf(const QByteArray& archive);
[[nodiscard]] QByteArray archiveOf(const QList<Member>& members);

}  // namespace zips
