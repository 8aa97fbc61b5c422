#pragma once

#include <QHash>
#include <QSet>

#include "config/property_sheet.h"
#include "transmittals/inbound/records.h"
#include "transmittals/inbound/staging.h"

class StatusLine;

/// The inbound transmittal that is being worked on: its header, the files staged under it, and the selected
/// one with its record and solutions. Staged rows are stored as they change. Failures go to the caller,
/// except that a file which can't be staged, checked or imported is reported and the others go on.
class Delivery {
public:
    explicit Delivery(StatusLine* status = nullptr) : m_status(status) {}

    // The header. Keys are TRANSID, FROM, EXTERNALID, DATE, IMPORTEDBY, COMMENTS, COMPLETE, and for the
    // documents' defaults PROJECT, REGISTER, ISSUE, IMPORTTO and FILEOPTIONS, in any letter case.

    [[nodiscard]] const InTransRecord& header() const { return m_header; }
    /// Takes another header and lists its staged files. An empty one lists those of all transmittals.
    void LoadGridXmitIn(const InTransRecord& header);
    /// Starts a header that isn't stored yet, with the next number and dated now unless these are given.
    /// False when there is no number, which has been reported.
    [[nodiscard]] bool fnCreateInboundTransmittal(const QString& from = {}, QString id = {},
                                                  const QDateTime& date = {});
    /// Empty for an unknown key.
    [[nodiscard]] QString GetTransInValue(const QString& key) const;
    /// An unknown key changes nothing; a text that is no date or no Boolean is a Failure.
    void SetTransInValue(const QString& key, const QString& value);
    void SaveGridXmitIn();
    /// What a person's edit does: another Trans ID leads to that transmittal, a default may go to all staged
    /// documents, and a header that is stored already stays so.
    void editHeader(const QString& key, const QString& value);
    [[nodiscard]] PropertySheet headerDetails() const;
    [[nodiscard]] PropertySheet headerDefaults() const;

    // Receiving files.

    /// From now on received files are numbered as documents of this application, and filed under it.
    void addToApplication(const DocRecord& application);
    [[nodiscard]] const std::optional<DocRecord>& application() const { return m_application; }
    void leaveApplication() { m_application.reset(); }
    /// Stages the files and checks them, until the person stops it. Side files (.V_I) are read with their
    /// documents, not staged.
    void receive(QStringList paths);
    /// Unpacks a package, and receives its documents.
    void receivePackage(const QString& package);
    /// Stages what has come back in a consultation folder under a new, stored header: markups of registered
    /// documents, and new documents of the application. A folder without such files starts no transmittal.
    void receiveConsultation(const QString& folder);
    /// Stages a file whose record is known, unchecked. The entry may bring a folder, an action and a comment.
    void stage(DocRecord record, const QString& path, ImportFileRecord entry = {});

    // The list. Rows begin at 0.

    [[nodiscard]] const QList<ImportFileRecord>& rows() const { return m_rows; }
    /// How many rows need no import of their own.
    [[nodiscard]] int comingAlong() const;
    /// Whether the next import takes the row. A tick that the user has taken off stays off through checks.
    [[nodiscard]] bool isTicked(int row) const;
    void toggleTick(int row);
    /// A row whose file is gone can be neither imported nor selected, so no solution takes it off the list.
    [[nodiscard]] bool hasLostItsFile(int row) const;
    /// Takes such a row off the list, once the user has agreed.
    void removeLostRow(int row);
    void CheckInXmitDocList();
    /// Gives one field of every staged document whose file is there a value.
    void SetInXmitDocsValue(const QString& key, const QString& value);

    struct Selected {
        int row = 0;
        DocRecord record;
        QStringList solutions{};
    };
    [[nodiscard]] const std::optional<Selected>& selected() const { return m_selected; }
    /// Selects and checks a row. When its file is gone the status line says so, and the selection stays.
    bool SelectInXmitDocRow(int row);
    [[nodiscard]] PropertySheet selectedProperties() const;
    void editSelected(const QString& key, const QString& value);
    void chooseSolution(const QString& solution);

    struct Counts {
        int imported = 0, failed = 0;
    };
    /// As a step of something larger it runs to its end.
    enum class Stopping { Allowed, Never };
    /// Imports the ticked rows. Those that fail, or aren't reached, stay in the list.
    [[nodiscard]] Counts RunImport(Stopping stopping = Stopping::Allowed);

private:
    void takeOthersChanges();
    void LoadInXmitDocList();
    [[nodiscard]] bool repeatsEarlierRow(int row) const;
    /// The file of an earlier row with which this one's is imported; empty when it comes by itself.
    [[nodiscard]] QString bringerOf(int row) const;
    /// The staging keys of those that come along with this one.
    [[nodiscard]] QStringList comingWith(int row) const;
    /// They stay the same sheet when the person gives theirs another number.
    void numberAlike(const QStringList& keys, const DocRecord& document);
    /// The row that another one repeated may be a different document now, or gone.
    void checkRepeatsAgain();
    [[nodiscard]] bool stillFits(const QString& key, bool isFirst);
    /// A solution was chosen for the clash that the comment told of.
    [[nodiscard]] bool clashesOtherwise(int row, const QString& before) const;
    void chooseAgain(int row);
    /// In another project ours may turn out to be another drawing.
    void solveAnewInProject(int row, const QString& edited, const QString& before);
    /// Since the list was made, links may have taken the place of its files: another delivery was unpacked
    /// there. What they lead to was never chosen.
    void leaveOutNewLinks(QList<ImportFileRecord>& rows) const;
    void CheckInXmitDocRow(int row, bool repeated);
    /// The same for one row after the other. Those above it have these sheets.
    void checkRow(int row, QSet<QString>& above);
    [[nodiscard]] QSet<QString> listedSheets() const;
    void showProgress(qsizetype done, qsizetype all);
    [[nodiscard]] bool stopWanted() const;
    void tell(const QString& message) const;

    void AddUnknownFileToTransIn(const QString& path, const QString& note, bool hasSideFile,
                                 QStringList& unread);
    void takeApplicationValues(DocRecord& record, const QString& fileName);
    /// A colleague may have given the number to another document of the application since the row was listed.
    /// Whether it has another one now.
    [[nodiscard]] bool numberAnew(int row);
    void takeHeaderDefaults(DocRecord& record) const;
    /// Its sender's project may be one of ours that everybody sees. In a register that only he has, nobody
    /// would have to sign it.
    void leaveSendersNames(DocRecord& sent) const;
    /// For a file whose number was another drawing's.
    void describeAnew(DocRecord& record, const DocRecord& before, ImportFileRecord& entry) const;
    /// Who goes on with a colleague's delivery may not know of the drawing that has given the title.
    void leaveHiddenTitle(ImportFileRecord& entry) const;

    StatusLine* m_status;
    int m_percent = -1;
    InTransRecord m_header, m_readHeader;
    QString m_issue = QStringLiteral("ISSUED");  ///< the default status, which is not stored
    QList<ImportFileRecord> m_rows;
    QStringList m_links;                 ///< that the person takes in
    QHash<QString, bool> m_ticksByHand;  ///< by staging key
    std::optional<Selected> m_selected;
    std::optional<DocRecord> m_application;
    int m_intBulkCount = 0;  ///< files added to the application so far
};

/// "Ok", or what keeps a staged record from being registered.
[[nodiscard]] QString CheckMinimumData(const DocRecord& record);

/// Stands in a staged record until a project is chosen.
inline const QString temporaryProject = QStringLiteral("[TEMP PROJECT]");
