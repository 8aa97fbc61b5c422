#include <QDirIterator>

#include "docfiles/document_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/batch/media.h"
#include "platform/files/file_set.h"
#include "program/life/chance.h"
#include "register/document_state.h"
#include "startup/operations.h"
#include "support/new_seeds.h"
#include "transmittals/remote/run.h"
#include "transmittals/remote/travelling_office.h"

// One person works for two offices, with one laptop and one stick, and has documents of his own on the
// laptop. All of them have the same few numbers and titles. Whatever is taken along, left behind, brought
// back, renumbered and deleted, and in which order: each document stays its owner's, with its own file, and
// nothing that somebody has written is lost.

namespace {

using travelling::LastStatus;

enum Place { OfficeA, OfficeB, Laptop };

/// Agrees to everything but to another office's documents.
struct Agrees : ask::Person {
    ask::Answer message(const ask::Message& message) override {
        told += message.text;
        const bool isOthers = message.text.contains("didn't go out from") && !isOwnSession;
        return message.buttons == ask::Buttons::Ok ? ask::Answer::Ok
               : isOthers                          ? ask::Answer::No
                                                   : ask::Answer::Yes;
    }
    std::optional<QString> input(const ask::Input& input) override { return input.value; }
    QStringList files(const ask::FileChoice&) override { return {}; }
    QStringList told;
    bool isOwnSession = false;
};

class Traveller {
public:
    explicit Traveller(quint64 seed) : chance(seed) {
        ask::answeredBy(&person);
        clocks::hold(now);
        LoadDataFields();
        for (FieldDef& field : glb_FieldDefs) field.FieldRequired = false;
        for (const Place place : {OfficeA, OfficeB, Laptop}) {
            const DataSet& set = setOf(place);
            for (const char* database : {"\\CRVLOG.MDB", "\\BACKDRAW.MDB", "\\PLINTH.MDB"})
                QFile::copy(files::native(setOf(OfficeA).dataPath + database),
                            files::native(set.dataPath + database));
            for (const char* folder : {"REGS", "OLDIDG", "Recycle", "Projects\\Bridge"})
                files::createFolder(set.centralPath + '\\' + folder);
            for (const QString& name : files::list(set.centralPath + bridge))
                files::remove(set.centralPath + bridge + name);
            Databases there(set);
            for (const char* source : {"MAIN", "ARCH", "SCAN"})
                for (const char* table : {"NEWMAIN", "FOLDERTBL", "DISTRIBUTION", "HISTORY", "REFERENCE"})
                    there.connection(source).execute(QString("DELETE FROM [%1]").arg(table));
        }
        files::createFolder(theStick);
    }
    ~Traveller() {
        goTo(OfficeA);
        clocks::hold({});
        ask::answeredBy(nullptr);
    }
    Traveller(const Traveller&) = delete;
    Traveller& operator=(const Traveller&) = delete;

    /// How a fault came about; nothing if all went well.
    QString play() {
        for (const Place place : {OfficeA, OfficeB}) {
            goTo(place);
            for (int count = 0; count < 5; ++count) make();
        }
        for (int step = 0; step < 40; ++step) {
            now = now.addSecs(3600 * (1 + chance.below(30)));
            clocks::hold(now);
            person.told.clear();
            goTo(Place(chance.below(3)));
            here == Laptop ? workAway() : workInOffice();
            story += "\n      " + person.told.join(" / ").replace("\r\n", " | ") + '\n';
            if (const QString fault = check(); !fault.isEmpty()) return story + fault;
        }
        return {};
    }

private:
    using Deed = void (Traveller::*)();
    void workAway() {
        constexpr Deed deeds[] = {&Traveller::edit, &Traveller::edit, &Traveller::make, &Traveller::recycle,
                                  &Traveller::remark};
        (this->*deeds[chance.below(std::size(deeds))])();
    }
    void workInOffice() {
        constexpr Deed deeds[] = {&Traveller::make,     &Traveller::edit,    &Traveller::correctDate,
                                  &Traveller::renumber, &Traveller::recycle, &Traveller::useStick,
                                  &Traveller::takeOut,  &Traveller::takeOut, &Traveller::bringBack,
                                  &Traveller::bringBack};
        for (int count = 0; count < 2; ++count) (this->*deeds[chance.below(std::size(deeds))])();
    }

    const DataSet& setOf(Place place) const {
        return place == OfficeA ? data.set : place == OfficeB ? other.set : laptop.set;
    }
    void goTo(Place place) {
        here = place;
        CloseAllConnections();
        glb_strCentralPath = setOf(place).centralPath;
        glb_strDataPath = setOf(place).dataPath;
        glb_strDataSetName = setOf(place).name;
        OpenDatabases();
        glb_strUserName = "MANAGER";
        LoadUserProfile(glb_strUserName);
        story += QStringList{"In office A", "In office B", "On the laptop"}[place] + ": ";
    }
    void tell(const QString& deed, const DocRecord& one) {
        story += deed + ' ' + one.DWGNO + " (" + one.NOTES + "). ";
    }

    static QList<DocRecord> documentsOf(const DataSet& set) {
        Databases there(set);
        QList<DocRecord> found;
        auto row = there.connection("MAIN").read("SELECT * FROM [NEWMAIN] ORDER BY [DWGNO]");
        while (row.next()) found += documentOf(row, "MAIN");
        return found;
    }
    std::optional<DocRecord> any(const std::function<bool(const DocRecord&)>& fits = {}) {
        QList<DocRecord> all = documentsOf(setOf(here));
        if (fits) all.removeIf(std::not_fn(fits));
        return all.isEmpty() ? std::nullopt : std::optional(all[chance.below(int(all.size()))]);
    }
    /// Few, so that everybody has the same.
    QString anyNumber() { return QString("D-%1-A").arg(1 + chance.below(5)); }

    /// Each line of a document's files has its sign: its owner's letter, and a count.
    void write(const QString& path, const DocRecord& document) {
        const QByteArray before = files::exists(path) ? files::read(path) : QByteArray();
        files::write(path, before + document.NOTES.toUtf8() + ' ' + QByteArray::number(++lines) + '\n');
        QFile file(files::native(path));
        if (file.open(QIODevice::ReadWrite)) file.setFileTime(now, QFile::FileModificationTime);
    }

    void make() {
        now = now.addSecs(61);
        clocks::hold(now);
        const auto isFolder = [](const DocRecord& one) {
            return fnIsFolder(one.DWGNO, one.SHEETNO, one.DBSOURCE);
        };
        const auto folder = chance.oneIn(2) ? any(isFolder) : std::nullopt;
        DocRecord made{.DWGNO = anyNumber(), .SHEETNO = "01"};
        if (!objectionToNumber(made.DWGNO, made.SHEETNO).isEmpty()) return;
        // What is made on the laptop belongs to its folder's office.
        const QChar owner = here == Laptop && folder ? folder->NOTES[0] : QChar("ABP"[here]);
        made.NOTES = owner + QString::number(++documents);
        made.TITLE = chance.oneIn(2) ? "Ground floor plan" : "Section";
        made.ISSUE = "60%-COMPLETE";
        made.PROJECT = "BRIDGE";
        made.REVDESCRIPTION = "A";
        made.EXT = ".TXT";
        made.DBSOURCE = "MAIN";
        made.DATE = now;
        made.USE = "NO";
        made.ONLINE = made.LOCATION = "ONLINE";
        markAsNew(made);
        setFileBase(made, unusedBase(made, setOf(here).centralPath + bridge + made.DWGNO));
        write(made.DWGFILE, made);
        ASSERT_TRUE(fnSaveDoc(made, SaveMode::New));
        if (chance.oneIn(3)) (void)Createfold(made.DWGNO, made.SHEETNO, made.PROJECT, made.DBSOURCE);
        if (folder) (void)Addtofold(GetDocKey(*folder), GetDocKey(made));
        tell("makes", made);
        if (folder) tell("files it in", *folder);
    }
    void edit() {
        const auto one = any([](const DocRecord& each) { return files::exists(each.DWGFILE); });
        if (!one) return;
        write(one->DWGFILE, *one);
        tell("edits", *one);
    }
    void remark() {
        const auto one = any();
        if (!one) return;
        write(one->FILEDESC + ".002", *one);
        tell("remarks on", *one);
    }
    void correctDate() {
        auto one = any();
        if (!one) return;
        one->DATE = now.addDays(-30);
        (void)fnSaveDoc(*one, SaveMode::Old);
        tell("corrects the date of", *one);
    }
    void recycle() {
        const auto one =
            any([](const DocRecord& each) { return objectionTo(Operation::Recycle, each).isEmpty(); });
        if (one && SendToRecycle(*one)) tell("deletes", *one);
    }
    /// As an approval does, also while the document is away.
    void renumber() {
        const auto one = any();
        const QString number = anyNumber();
        if (!one || !objectionToNumber(number, one->SHEETNO).isEmpty()) return;
        DocRecord named = *one;
        named.DWGNO = number;
        if (!fnSaveDoc(named, SaveMode::Old, GetDocKey(*one))) return;
        relationsFollow(GetDocKey(*one), GetDocKey(named));
        tell("gives " + number + " to", *one);
    }

    void useStick() {
        const auto one = any();
        if (!one) return;
        const bool isAway = one->ONLINE == u"REMOVABLE";
        if (!isAway && !chance.oneIn(3)) return takeOut();
        const QString there = one->LOCATION + one->EXT;
        if (isAway && chance.oneIn(2) && files::exists(there)) {
            write(there, *one);
            return tell("edits on the stick", *one);
        }
        try {
            InUseMark mark(*one, {});
            const BatchOutcome outcome =
                isAway ? bringOnline(*one, mark)
                       : takeOffline(*one, {.folder = theStick, .note = "Stick", .removable = true}, mark);
            tell(isAway ? "brings from the stick" : "takes to the stick", *one);
            story += outcome.remark + outcome.reason + ' ';
        } catch (const Failure& failure) {
            story += failure.description() + ' ';
        }
    }
    void takeOut() {
        QList<TransferRow> rows;
        for (int count = 1 + chance.below(3); count > 0; --count)
            if (const auto one = any(); one && std::ranges::none_of(rows, [&](const TransferRow& row) {
                                            return row.document == GetDocKey(*one);
                                        }))
                rows.append({GetDocKey(*one)});
        Portable portable(LoadDataset(laptop.set.name), status);
        if (!rows.isEmpty()) (void)subRW_CopyOut(rows, portable, {}, status);
        for (const TransferRow& row : std::as_const(rows))
            story += (row.actioned ? "takes " : "can't take ") + row.document.DWGNO + " along. ";
    }
    void bringBack() {
        Portable portable(LoadDataset(laptop.set.name), status);
        const QString session = chance.among(portable.sessions());
        if (session.isEmpty()) return;
        QList<TransferRow> rows;
        person.isOwnSession = true;
        for (const DocRecord& one : portable.documentsOf(session)) {
            person.isOwnSession &= one.NOTES.startsWith(QChar("AB"[here]));
            rows.append({GetDocKey(one), !chance.oneIn(3)});
        }
        const bool deletes = !chance.oneIn(3);
        Delivery delivery;
        subRW_CopyIn(rows, portable, {session, deletes}, delivery, status);
        for (const TransferRow& row : std::as_const(rows))
            if (row.actioned) story += "brings " + row.document.DWGNO + " back. ";
        if (!deletes) story += "Leaves the copies there. ";
    }

    /// All lines that anybody has written into the files below a folder, and those of several documents in
    /// one file.
    static QSet<QByteArray> linesBelow(const QString& folder, QString& fault) {
        QSet<QByteArray> all;
        QDirIterator at(files::native(folder), QDir::Files, QDirIterator::Subdirectories);
        while (at.hasNext()) {
            QFile file(at.next());
            if (file.fileName().endsWith(".MDB") || !file.open(QIODevice::ReadOnly)) continue;
            QSet<QByteArray> signs;
            for (const QByteArray& line : file.readAll().split('\n')) {
                static const QRegularExpression written("^[ABP]\\d+ \\d+$");
                if (!written.match(line).hasMatch()) continue;
                all += line;
                signs += line.split(' ')[0];
            }
            if (signs.size() > 1) fault += file.fileName() + " has lines of several documents\n";
        }
        return all;
    }
    QString check() {
        QString fault;
        QSet<QByteArray> present = linesBelow(theStick, fault) + linesBelow(data.set.localPath, fault);
        for (const Place place : {OfficeA, OfficeB, Laptop}) {
            const DataSet& set = setOf(place);
            const QSet<QByteArray> its = linesBelow(set.centralPath, fault);
            present += its;
            const auto isOthers = [&](const auto& sign) {
                return place != Laptop && !sign.startsWith("AB"[place]);
            };
            for (const QByteArray& line : its)
                if (isOthers(line)) fault += set.centralPath + " has got line " + line + '\n';
            for (const DocRecord& one : documentsOf(set)) {
                const QString name = one.DWGNO + " (" + one.NOTES + ") of " + set.name;
                if (isOthers(one.NOTES.toUtf8())) fault += name + " belongs to somebody else\n";
                if (!files::exists(one.DWGFILE)) fault += name + " has no file\n";
                for (const QString& file : files::set(one.FILEDESC))
                    if (!files::read(file).startsWith(one.NOTES.toUtf8() + ' '))
                        fault += name + " has another one's " + file + '\n';
            }
        }
        for (const QByteArray& line : std::as_const(known))
            if (!present.contains(line)) fault += "Line " + line + " is lost\n";
        known = present;
        return fault;
    }

    const QString bridge = "\\Projects\\Bridge\\", theStick = "C:\\Stick";
    life::Chance chance;
    Agrees person;
    TestDataSet data;
    PortableDataSet other{data, "Other", 'O'}, laptop{data, "Laptop", 'P'};
    LastStatus status;
    QDateTime now{QDate(2026, 1, 5), QTime(9, 0)};
    Place here = OfficeA;
    int documents = 0, lines = 0;
    QSet<QByteArray> known;
    QString story;
};

}  // namespace

TEST(Traveller, KeepsApartWhatBelongsToDifferentOffices) {
    const FilesInMemory files;
    for (const quint64 seed : {1, 2, 3, 44}) playWith<Traveller>(seed);
}

TEST(NewLife, GoesOnBetweenOfficesOnOneLaptop) {
    playNewSeeds(playWith<Traveller>);
}
