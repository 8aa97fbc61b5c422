#pragma once

#include "config/settings.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/read.h"
#include "support/both_kinds.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "transmittals/inbound/delivery.h"

/// Somebody who gets a delivery, in an office of the tests' data set.
namespace receiving {

inline const QDateTime now(QDate(2007, 3, 5), QTime(15, 30));

class Receiver {
protected:
    ~Receiver() { clocks::hold({}); }

    void begin() {
        clocks::hold(now);
        LoadDataFields();
        for (FieldDef& field : glb_FieldDefs) field.FieldRequired &= field.FieldName != u"DRGTYPE";
        LoadUserProfile("MANAGER");
        glb_ServerSettings.RealNames = true;
        BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [DRAWINGREGISTER] = 'GENERAL'");
        files::createFolder("C:\\In");
        files::writeLines(glb_strCentralPath + "\\SEPARATOR.TXT", {"-"});
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("O'Neill Steel"));
        delivery.SetTransInValue("project", "BRIDGE");
    }
    /// A file whose content is its name, with a side file when there are fields for one.
    static QString file(const QString& name, const QStringList& fields = {}) {
        const QString path = "C:\\In\\" + name;
        files::write(path, name.toUtf8());
        if (!fields.isEmpty())
            files::writeLines(path.section('.', 0, -2) + ".V_I", QStringList("Title File") + fields);
        return path;
    }
    inline static const QString isNew = "Ok. A new document";

    QString column(QString ImportFileRecord::*member) const {
        QStringList texts;
        for (const ImportFileRecord& row : delivery.rows()) texts += (row.*member).section('\r', 0, 0);
        return texts.join('|');
    }
    DocRecord staged(int row) const { return ReadImportRec(delivery.rows().at(row).StagingKey).value(); }
    void solve(int row, const QString& solution) {
        ASSERT_TRUE(delivery.SelectInXmitDocRow(row));
        ASSERT_TRUE(delivery.selected()->solutions.contains(solution)) << solution.toStdString();
        delivery.chooseSolution(solution);
    }
    QString firstSolution(int row) {
        return delivery.SelectInXmitDocRow(row) ? delivery.selected()->solutions.value(0) : QString();
    }
    QString runImport() {
        const auto [imported, failed] = delivery.RunImport();
        return QString("%1 imported, %2 failed").arg(imported).arg(failed);
    }
    QString told() {
        QStringList texts;
        for (const ask::Message& message : std::exchange(person.messages, {})) texts += message.text;
        return texts.join('|');
    }
    static DocRecord registered(const QString& number, const QString& sheet = "01") {
        return findDocument(number, sheet, "MAIN").value();
    }
    static QString projectFolder() { return glb_strCentralPath + "\\Projects\\Bridge"; }

    ScriptedPerson person;
    Delivery delivery;
};

class Receiving : public testing::Test, public Receiver {
protected:
    void SetUp() override { begin(); }
    TestDataSet data;
};

class ReceivingOnBoth : public OnBothKinds, public Receiver {
protected:
    void SetUp() override { begin(); }
};

}  // namespace receiving
