// Goes through the whole desktop program as people with different rights, presses everything that there is to
// press, and looks at what has changed for everybody. WALK=1 tells each change as it happens.

#include "newdataset/documents.h"
#include "program/windows/deeds.h"
#include "program/windows/office_site.h"
#include "program/windows/secret_document.h"
#include "program/windows/walker.h"
#include "register/trays.h"
#include "register/trustees.h"

namespace {

/// Documents in the states that commands tell apart.
struct Kind {
    const char *name, *source, *project, *issue;
    const char* replaces = nullptr;  ///< the status of the revision that it is to replace
};
const Kind kinds[] = {{"in work", "MAIN", "QUAY", "40%-COMPLETE"},
                      {"issued", "MAIN", "QUAY", "ISSUED"},
                      {"under change", "MAIN", "BRIDGE", "RELEASED_FOR_CHANGE", "ISSUED_"},
                      {"archived", "ARCH", "QUAY", "ARCHIVED"},
                      {"scanned", "SCAN", "QUAY", "SCANNED"}};

/// What people may change who may only look at the documents. Whatever they have made themselves is theirs.
struct Allowance {
    const char* where;  ///< a table or a file
    std::function<bool(const Deed&)> what;
    const char* why;
};
bool anything(const Deed&) {
    return true;
}
bool somethingNew(const Deed& deed) {
    return deed.change.isNew();
}
bool itsNewIdentity(const Deed& deed) {
    return deed.change.changed() == QStringList("DATASETID");
}
bool itsOwnFolder(const Deed& deed) {
    return deed.change.isNew() && deed.pressed.contains("Register") &&
           deed.change.field("FDWGNO") == deed.change.field("CDWGNO");
}
const Allowance allowances[] = {
    {R"(.*\.COUNTERTBL|TESSERDB\.COUNTERS)", anything, "whatever is new has drawn a number"},
    {R"(LOGDB\.LOGTBL)", somethingNew, "the log of what they have looked at, or done to their own"},
    {R"(CRVDB\.NEWMAIN|Projects/.*)", somethingNew, "new documents, and reports about those that they see"},
    {R"((Projects|OLDIDG|Scans)/.*\.XML)", somethingNew, "how a drawing is viewed is kept beside it"},
    {R"(.*\.FOLDERTBL)", itsOwnFolder, "a report is filed with its document"},
    {R"(PARTSDB\.(PARTS|GROUPTBL))", somethingNew, "new parts, by whoever may create them"},
    {R"(CRVDB\.WORKFLOW(DOCS|ENTRIES))", somethingNew, "anybody may ask for a change"},
    {R"(CRVDB\.(IN)?TRANS(TBL|ENTRIES)|CRVDB\.MAILTBL|TRANSMIT/.*)", somethingNew,
     "transmittals and messages"},
    {R"(.*\.DISTRIBUTION)", anything,
     "who has the distribution tab edits it, and what was sent is noted there"},
    {R"(TESSERDB\.TASKLIST)", somethingNew, "the submission server is asked to look for applications"},
    {R"(CRVDB\.SERVERSETTINGS)", itsNewIdentity, "the first start gives the data set its id"},
    {R"(TREEDIR\.DAT)", somethingNew, "and the directory of its register trees"},
    {R"(ErrorLog\.txt)", anything, "what went wrong"},
};

class Walk : public testing::Test, protected Walker::Errand {
protected:
    Walk() {
        site.allowEverything();
        execute(
            "INSERT INTO [PROJECTBL] ([PROJECT],[PATH],[CODE],[REGISTER],[ENABLED]) VALUES "
            "('QUAY',?,'QY','GENERAL',-1)",
            {site.data.set.centralPath + "\\Projects\\Quay"});
        files::createFolder(site.data.set.centralPath + "\\Projects\\Quay");
        files::createFolder(site.data.set.centralPath + "\\REGS");
        files::writeLines(site.data.set.centralPath + "\\REGS\\GENERAL.RSF", {"..Approved Section..", "1"});
        files::createFolder("C:\\In");
        files::write("C:\\In\\Outside.TXT", "from outside");
        editTextsWith("true");
        // A colleague's change request, which waits for himself.
        execute(
            "INSERT INTO [WORKFLOWDOCS] "
            "([DocId],[Workflow],[WorkPath],[Type],[Waiting],[WorkflowState],[Document],"
            "[SubMit]) VALUES ('CR900','Change "
            "Request','Change','ECR','MANAGER','Request','BR-300-A,01,MAIN',"
            "'MANAGER')");
        execute(
            "INSERT INTO [WORKFLOWENTRIES] ([DocId],[SignBy],[Position],[Signed],[StateName]) VALUES "
            "('CR900','MANAGER',1,'False','Request')");
        desktopDb().execute("UPDATE [AppsTable] SET [AppViewer] = 'INTERNAL'");
        qputenv("HOME", QFile::encodeName(files::native("C:\\In")));  // where a printer's dialog begins
    }

    void beginWith(const Kind& kind);
    void walkAs(const QString& user);
    void expectOnlyAllowedChanges();
    [[nodiscard]] bool isAllowed(const Deed& deed) const;
    void store(DocRecord& document);
    DocRecord make(const QString& number, const QString& revision, const QString& issue);

    bool isSelected(const QString& row) override;
    void renew() override;
    void done(const QString& pressed) override;

    void execute(const QString& statement, const database::Values& values = {}) {
        site.data.databases.connection("CRVDB").execute(statement, values);
    }

    OfficeSite site{false};
    QString onlyLooks;  ///< the trustee who may see the documents, and not even know of those beside them
    QList<Deed> deeds;

private:
    const Kind* m_kind = nullptr;
    DocRecord m_document;
    int m_made = 0;
    std::optional<SharedState> m_before;
    QSet<QString> m_own;  ///< places of rows, and names of documents, that the person has made
};

QString placeOf(const Change& change) {
    return change.where + ' ' + QString::number(change.row);
}
QString documentOf(const Change& change) {
    return change.field("DWGNO") + ',' + change.field("SHEETNO");
}

void Walk::store(DocRecord& document) {
    const QString folder = document.PROJECT == u"QUAY" ? "\\Projects\\Quay" : "\\Projects\\Bridge";
    documents::complete(document, site.data.set, site.data.set.centralPath + folder);
    documents::insert(site.data.databases, document);
    files::write(document.DWGFILE, document.TITLE.toUtf8());
    if (!onlyLooks.isEmpty())
        SetDocTrustee(onlyLooks, "P", document.DWGNO, document.SHEETNO, {.Exist = true, .View = true});
}

DocRecord Walk::make(const QString& number, const QString& revision, const QString& issue) {
    DocRecord document;
    document.DBSOURCE = m_kind->source;
    document.DWGNO = number + '-' + revision;
    document.SHEETNO = "01";
    document.REVDESCRIPTION = revision;
    document.REV = revision == u"A" ? 1 : 2;
    document.TITLE = QString("A document ") + m_kind->name;
    document.ISSUE = issue;
    document.PROJECT = m_kind->project;
    document.DRGTYPE = "Note";
    document.DRAWNBY = "MANAGER";
    document.EXT = ".TXT";
    document.APP = "NOTE";
    document.VMUSER10 = "26/0700";
    if (revision == u"B") document.TMPOS = number + "-A";
    store(document);
    // A report about it has been registered.
    DocRecord report = document;
    report.SHEETNO = "92";
    report.EXT = ".PDF";
    report.APP = "PDF";
    store(report);
    // It is a folder, has a parts list, and shows the pump.
    const DocKey key = GetDocKey(document);
    addRows(key, {{.partNo = "BOLT", .label = "1", .quantity = 2}});
    for (const QString& member : {key.DWGNO, QString("BR-300-A")})
        BorrowedTable("FOLDERTBL", key.DBSOURCE)
            ->execute(
                "INSERT INTO [FOLDERTBL] ([FDWGNO],[FSHEETNO],[FPROJECT],[FDBSOURCE],[CDWGNO],[CSHEETNO],"
                "[CDBSOURCE]) VALUES (?,'01',?,?,?,'01',?)",
                {key.DWGNO, document.PROJECT, key.DBSOURCE, member,
                 member == key.DWGNO ? key.DBSOURCE : QString("MAIN")});
    site.data.databases.connection("PLINTHDB")
        .execute("UPDATE [EQUIPMENT] SET [Dwgno] = ?, [Sheetno] = '01' WHERE [ITEM] = '1'", {key.DWGNO});
    if (!onlyLooks.isEmpty()) hideBeside(key, site.data);
    return findDocument(document.DWGNO, document.SHEETNO, document.DBSOURCE).value();
}

bool Walk::isSelected(const QString& row) {
    if (!row.split('\t').contains(m_document.DWGNO)) return false;
    const auto now = findDocument(m_document.DWGNO, m_document.SHEETNO, m_document.DBSOURCE);
    return now && now->ISSUE == m_document.ISSUE && now->USE == m_document.USE &&
           now->ONLINE == m_document.ONLINE && now->APPROVED == m_document.APPROVED;
}

void Walk::renew() {
    if (!isSelected(m_document.DWGNO)) {
        const QString number = "BR-" + QString::number(700 + ++m_made);
        if (m_kind->replaces) (void)make(number, "A", m_kind->replaces);
        m_document = make(number, m_kind->replaces ? "B" : "A", m_kind->issue);
        m_before.emplace(site.data);
    }
    for (int tray = 0; tray <= recentTray; ++tray) {
        const QString table = '[' + deskTable(tray) + ']';
        desktopDb().execute("DELETE FROM " + table);
        desktopDb().execute(
            "INSERT INTO " + table +
                " ([DWGNO],[SHEETNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],[ACCESS]) VALUES "
                "(?,'01',?,?,-1,-1,-1)",
            {m_document.DWGNO, m_document.DBSOURCE, m_document.PROJECT});
    }
}

void Walk::done(const QString& pressed) {
    SharedState now(site.data);
    for (const Change& change : now.since(*m_before)) {
        deeds += {QString(m_kind->name) + ": " + pressed, change};
        if (change.isNew()) m_own += placeOf(change);
        if (change.isNew() && change.where == u"CRVDB.NEWMAIN") m_own += documentOf(change);
        if (qEnvironmentVariableIsSet("WALK"))
            std::cerr << qPrintable(deeds.last().pressed) << "\n    " << qPrintable(change.text()) << '\n';
    }
    m_before = std::move(now);
}

void Walk::beginWith(const Kind& kind) {
    m_kind = &kind;
    m_document = {};
    renew();
}

void Walk::walkAs(const QString& user) {
    beginWith(kinds[0]);
    Walker person;
    person.logOn(user);
    person.fileToChoose = files::native("C:\\In\\Outside.TXT");
    person.folderToChoose = files::native("C:\\In");
    if (!onlyLooks.isEmpty()) person.unseen = secretWord;
    for (const Kind& kind : kinds) {
        if (m_kind != &kind) beginWith(kind);
        person.walk(kind.name, *this);
    }
    for (const auto& [place, pressed] : person.found.asKeyValueRange())
        if (!isNumberOfAttached(place))
            ADD_FAILURE() << qPrintable(pressed) << "\n    shows " << qPrintable(place);
}

bool Walk::isAllowed(const Deed& deed) const {
    const bool isOwn = !deed.change.isNew() && m_own.contains(placeOf(deed.change));
    return isOwn || m_own.contains(documentOf(deed.change)) ||
           std::ranges::any_of(allowances, [&](const Allowance& one) {
               const QRegularExpression where(QRegularExpression::anchoredPattern(one.where));
               return where.match(deed.change.where).hasMatch() && one.what(deed);
           });
}

void Walk::expectOnlyAllowedChanges() {
    for (const Deed& deed : deeds)
        EXPECT_TRUE(isAllowed(deed)) << qPrintable(deed.pressed) << "\n    "
                                     << qPrintable(deed.change.text());
}

TEST_F(Walk, AReaderChangesNothing) {
    walkAs("READER");
    expectOnlyAllowedChanges();
}

TEST_F(Walk, WhoeverMayOnlySeeTheDocumentsDoesNotChangeThem) {
    onlyLooks = "ENGINEER";
    execute("INSERT INTO [PROJECTBL] ([PROJECT],[PATH],[ENABLED]) VALUES (?,?,-1)",
            {secretWord, site.data.set.centralPath + "\\Projects\\Secret"});
    SetProjectTrustee("MANAGER", "P", secretWord, TrusteeRights::all());
    for (const char* source : {"MAIN", "SCAN", "ARCH"}) {
        const BorrowedTable table("NEWMAIN", source);
        for (auto row = table->read("SELECT [DWGNO],[SHEETNO] FROM " + table.quoted()); row.next();)
            SetDocTrustee(onlyLooks, "P", row.text(0), row.text(1), {.Exist = true, .View = true});
    }
    walkAs(onlyLooks);
    expectOnlyAllowedChanges();
}

TEST_F(Walk, TheManagerDoesEverything) {
    walkAs("MANAGER");
    for (int operation = 0; operation <= int(Operation::AskToPublish); ++operation) {
        // Known gaps: the walk doesn't get the remote page to copy a document out, which the office's day
        // does, brings no file from outside that a document has already, and may recycle a document whose
        // file it has just collected before it looks.
        const QList gaps = {Operation::CopyOut, Operation::ReplaceFile, Operation::CollectFile,
                            Operation::TakeIssued};
        if (gaps.contains(Operation(operation))) continue;
        EXPECT_TRUE(
            std::ranges::any_of(deeds, [&](const Deed& deed) { return shows(Operation(operation), deed); }))
            << "operation " << operation << " has changed nothing";
    }
}

}  // namespace
