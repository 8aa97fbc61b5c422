#pragma once

#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "newdataset/documents.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/save.h"
#include "submissions/general_settings.h"
#include "support/data_set.h"
#include "support/scripted_person.h"

/// Two applications. The overview SUB1/PP-A holds the form SUB1-1-1/A, which holds a drawing; only the form
/// has the reference 26/1. The planning application SUB2-1-1/A has none yet.
inline void addApplications(const TestDataSet& data) {
    const QStringList rows[] = {{"SUB1/PP-A", ".XLS", "SUB1", "", "Overview"},
                                {"SUB1-1-1/A", ".PDF", "SUB1", "26/1", "Full Plans"},
                                {"SUB1-0012-1/A", ".PDF", "SUB1", "", "Plan"},
                                {"SUB2-1-1/A", ".pdf", "SUB2", "", "Householder"}};
    const BorrowedTable documents("NEWMAIN");
    for (const QStringList& row : rows) {
        DocRecord record = findDocument("BR-300-A", "01", "MAIN").value();
        record.DWGNO = row[0];
        record.EXT = row[1];
        record.VMUSER9 = row[2];
        record.VMUSER10 = row[3];
        record.DRGTYPE = row[4];
        record.DSIZE = "A3";
        documents::complete(record, data.set, data.set.centralPath + "\\Projects\\Bridge");
        files::write(record.DWGFILE, "content");
        ASSERT_TRUE(fnSaveDoc(record, SaveMode::New));
    }
    EXPECT_TRUE(Addtofold({"SUB1/PP-A", "01", "MAIN"}, {"SUB1-1-1/A", "01", "MAIN"}));
    EXPECT_TRUE(Addtofold({"SUB1-1-1/A", "01", "MAIN"}, {"SUB1-0012-1/A", "01", "MAIN"}));
    LoadGeneralSettings();
}

/// Runs a statement in which "@" stands for the table.
inline void change(const QString& table, const QString& alias, QString statement,
                   const database::Values& values = {}) {
    const BorrowedTable borrowed(table, alias);
    borrowed->execute(statement.replace('@', borrowed.quoted()), values);
}

/// Some columns of all rows, sorted, as "a b; c d".
inline QString contentOf(const QString& table, const QString& alias, const QString& columns) {
    const BorrowedTable borrowed(table, alias);
    QStringList rows;
    for (auto row = borrowed->read("SELECT " + columns + " FROM " + borrowed.quoted()); row.next();) {
        QStringList cells;
        for (int column = 0; column < row.columns(); ++column) cells.append(values::text(row.value(column)));
        rows.append(cells.join(' '));
    }
    rows.sort();
    return rows.join("; ");
}

/// All that was said since the last call.
inline QString said(ScriptedPerson& person) {
    QStringList texts;
    for (const ask::Message& message : std::exchange(person.messages, {})) texts.append(message.text);
    return texts.join('|');
}
