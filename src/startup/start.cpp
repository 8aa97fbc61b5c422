#include "startup/start.h"

#include "config/settings.h"
#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"
#include "platform/files/administered.h"
#include "platform/programs/single_copy.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "startup/data_sets.h"
#include "startup/databases.h"
#include "startup/log_on.h"
#include "startup/run_value.h"
#include "startup/state.h"
#include "startup/user_profile.h"
#include "startup/work.h"
#include "startup/workstation.h"

namespace {

QString centralFile(const QString& name) {
    return glb_strCentralPath.trimmed() + "\\" + name;
}

void prepareViewer(ViewerPreferences* viewer) {
    if (!viewer) return;
    viewer->ReadFromRegistry();
    const bool usable = viewer->SnapTypeTolerance != 0 && viewer->PrintPortion == 2;
    if (viewer->SnapTypeTolerance == 0) viewer->SnapTypeTolerance = 4;
    viewer->PrintPortion = 2;
    if (!usable) viewer->SaveToRegistry();
}

/// Lets a newer version install itself before anybody works. Everybody can write to the central folder, so
/// the file itself must show that an administrator put it there.
void RunSelfUpdate() {
    const QString program = centralFile("VMUPDATE.EXE");
    if (!glb_strSwitch.isEmpty() || !fnFileExists(program)) return;
    files::Administered update(program);
    if (!update) {
        ask::message("There is an update, which has not been started: anybody could have put it there.\r\n" +
                         program + "\r\n\r\nIf it comes from your administrator, he can let it start:\r\n" +
                         files::howToAdminister(program),
                     ask::Icon::Exclamation);
        return;
    }
    Displaymes("Running Self - Updates", "WAIT");
    CloseAllConnections();
    glb_strWaitTitle = "Vellumark Self Updates";
    RunProgramAndWait({update.program(), {}});
    OpenDatabases();
}

class Start {
public:
    Start(const Subsystems& subsystems, const QString& line) : m_subsystems(subsystems), m_line(line) {}

    void run() {
        prepareViewer(m_subsystems.viewer);
        LogOn logOn;
        while ((logOn = begin()) == LogOn::OtherDataSet) leaveDataSet();
        SetUpSubmissionDatabase();
        if (logOn == LogOn::Refused) return;
        if (LoadUserProfile(glb_strUserName)) {
            prepareForUser();
            doWork(m_subsystems, m_reference, m_copies->anotherRuns());
        } else {
            glb_strUserName.clear();
        }
        if (glb_strUserName.isEmpty())
            ask::message("Vellumark is stopping because no valid user name was found", ask::Icon::Critical);
    }

private:
    LogOn begin() {
        {
            const waits::Busy busy;
            glb_strSwitch = m_line.trimmed();
            openDataSet();
            LoadServerSettings();
            noteDataSet();
            findOtherCopy();
            findOtherComputer();
            RunSelfUpdate();
            LoadDataFields();
            readCommandLine();
            if (fnFileExists(centralFile("SQL-Log.txt"))) glb_blnSQLLog = true;
        }
        return LogOnUser(m_subsystems.logOn, m_user, m_password, userOfOtherCopy(m_copies->answerOfOther()));
    }

    /// Whoever chose a data set that can't be opened finds the one before at the next start.
    void openDataSet() {
        const auto before = std::exchange(m_choice, presentChoice());
        try {
            ReadWorkstationConfig();
        } catch (const EndProgram&) {
            if (before && presentChoice() == m_choice) goBackTo(*before);
            throw;
        }
        m_choice = presentChoice();
    }

    /// A start with a switch runs beside an open copy and takes its user.
    void findOtherCopy() {
        if (!m_copies)
            m_copies.emplace(glb_strLocalPath, [] { return answerToOtherCopies(glb_strUserName); });
        if (!glb_strSwitch.isEmpty() || !m_copies->anotherRuns()) return;
        ask::message("A previous version is already running", ask::Icon::Critical);
        throw EndProgram();
    }

    /// What is being edited there would look like work that was cut off.
    void findOtherComputer() {
        if (m_copies->otherComputer().isEmpty()) return;
        if (!ask::confirmed("Vellumark is open on the computer " + m_copies->otherComputer() +
                                ", or was cut off there. This one works in the same local folder:\r\n" +
                                glb_strLocalPath.trimmed() +
                                "\r\n\r\nCheck in there what you are editing, and close it first. "
                                "Is it closed ?",
                            ask::Icon::Exclamation, ask::productName, 2))
            throw EndProgram();
        m_copies->takePlace();
    }

    void readCommandLine() {
        if (!m_line.contains("[SELECT_")) return;
        m_reference = GetRunValue(m_line, "SELECT_BC_ID");
        m_user = GetRunValue(m_line, "USERNAME");
        if (!m_user.isEmpty()) m_password = GetRunValue(m_line, "PASSWORD");
        glb_strSwitch.clear();
    }

    void leaveDataSet() {
        const waits::Busy busy;
        m_subsystems.logOn.close();
        CloseAllConnections();
        CloseTesser();
    }

    /// A data set that has no database for submissions does without them.
    void SetUpSubmissionDatabase() {
        glb_blnTesser = singleDatabase() || fnFileExists(databaseFile(LogicalDb::Submissions));
        if (!glb_blnTesser) return;
        OpenTesser();
        if (m_subsystems.submissions) m_subsystems.submissions->LoadGeneralSettings();
    }

    void prepareForUser() {
        LoadUserSettings(glb_strUserName.trimmed());
        glb_strDataSetName = FindDataSet(glb_strCentralPath, glb_strDataPath, glb_strDbKind);
        WriteUserFile();
        glb_strImageRefine = ReadImageRefineSetting();
        if (m_subsystems.mail) m_subsystems.mail->LoadMailClientSettings();
        if (!m_subsystems.submissions) return;
        if (!DoesTableExist("MAIN", "PublishTag"))
            m_subsystems.submissions->CreatePublishTagTable("PublishTag");
    }

    const Subsystems& m_subsystems;
    const QString m_line;
    std::optional<programs::SingleCopy> m_copies;
    std::optional<DataSetChoice> m_choice;  ///< the data set that is open
    QString m_reference, m_user, m_password;
};

}  // namespace

void Main(const Subsystems& subsystems, const QString& commandLine) {
    Start(subsystems, commandLine).run();
}
