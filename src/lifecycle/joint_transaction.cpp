#include "lifecycle/joint_transaction.h"

#include "config/state.h"
#include "foundation/connections.h"
#include "foundation/logs.h"
#include "foundation/report.h"
#include "platform/values/failure.h"
#include "register/read.h"

JointTransaction::Member::Member(const QString& name)
    : alias(name), table(name == u"PARTSDB" ? "PARTSLISTBL" : "NEWMAIN", name) {}

JointTransaction::JointTransaction(const Aliases& aliases)
    : m_aliases(singleDatabase() ? Aliases{.deciding = aliases.deciding} : aliases) {
    // Every workstation locks the files in the same order.
    QStringList all = m_aliases.before + m_aliases.after + QStringList{m_aliases.deciding};
    all.sort();
    for (const QString& alias : all) m_members.emplace_back(alias);
    for (Member& member : m_members) member.transaction.emplace(*member.table);
}

bool JointTransaction::commit() {
    for (const QString& alias : m_aliases.before) commit(alias);
    try {
        commit(m_aliases.deciding);
    } catch (const Failure&) {
        takeBackPartsList();
        throw;
    }
    bool all = true;
    for (const QString& alias : m_aliases.after) try {
            commit(alias);
        } catch (const Failure& failure) {
            WriteErrorLog("JointTransaction", failure, "Rows have stayed behind in " + alias);
            all = false;
        }
    return all;
}

void JointTransaction::commit(const QString& alias) {
    for (Member& member : m_members)
        if (member.alias == alias) member.transaction->commit();
}

void JointTransaction::takeBackPartsList() {
    if (!m_aliases.before.contains("PARTSDB") || m_aliases.made.DWGNO.isEmpty()) return;
    for (Member& member : m_members) member.transaction.reset();
    const auto& [number, sheet, source] = m_aliases.made;
    quietly([&] {
        if (!FindDocRegister(number, sheet).isEmpty()) return;  // a scan of the same number shares the list
        const BorrowedTable lists("PARTSLISTBL", "PARTSDB");
        lists->execute("DELETE FROM " + lists.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                       {number, sheet});
    });
}

QStringList partsDatabase() {
    return glb_ServerSettings.PartsEnabled ? QStringList{"PARTSDB"} : QStringList();
}

DocRecord require(const ChangeResult& result) {
    require(bool(result), result.error);
    return result.document;
}

void require(const SaveResult& result) {
    require(bool(result), result.error);
}

void require(bool done, const QString& otherwise) {
    if (!done) throw Failure(otherwise);
}
