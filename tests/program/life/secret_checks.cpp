// What trustees keep from people.

#include "config/state.h"
#include "foundation/rows_of.h"
#include "foundation/user.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "program/life/checks.h"
#include "program/life/deeds.h"
#include "register/document_state.h"
#include "register/read.h"
#include "startup/access_rights.h"
#include "startup/user_groups.h"

namespace life {

namespace {

/// Who may look at which document of a state.
class Secrets {
public:
    explicit Secrets(const State& state) : m_state(state) {
        for (const State::Row& row : state.tables["SECURITYTBL MAIN"]) {
            QSet<QString>& people = m_trustees[matchKey(row.number, row.sheet)];
            if (values::boolean(row["VIEW"])) people += peopleOf(row["PERSON"]);
        }
    }

    [[nodiscard]] bool maySee(const QString& person, const DocRecord& document) const {
        const auto trustees = m_trustees.find(matchKey(document.DWGNO, document.SHEETNO));
        return trustees == m_trustees.end() || trustees->contains(person);
    }

    /// A report tells what its drawing tells, so who has lost that one loses it when it is registered anew.
    [[nodiscard]] bool isOfHiddenDrawing(const QString& person, const DocRecord& report) const {
        static const QString note = "Auto Created from sheet ";
        if (!report.NOTES.startsWith(note)) return false;
        const auto trustees = m_trustees.find(matchKey(report.DWGNO, report.NOTES.mid(note.size())));
        return trustees != m_trustees.end() && !trustees->contains(person);
    }

    /// What stands in the files of the documents that he may see, or in those that he may not, and in which.
    [[nodiscard]] QHash<QByteArray, QString> lines(const QString& person, bool seen) const {
        QHash<QByteArray, QString> found;
        for (const DocRecord& document : m_state.documents) {
            // A scan shares the trustees of a drawing that gets its number.
            if (isInRegister(document, u"SCAN") || document.FILEDESC.isEmpty() ||
                maySee(person, document) != seen)
                continue;
            const QString base = files::native(document.FILEDESC) + '.';
            for (auto file = m_state.files.lowerBound(base);
                 file != m_state.files.end() && file.key().startsWith(base); ++file)
                for (const QByteArray& line : file->split('\n'))
                    if (line.startsWith('#')) found[line] = file.key();
        }
        return found;
    }

private:
    static QSet<QString> peopleOf(const QString& trustee) {
        const QStringList members = trustee == u"CHECKERS" ? GetGroupMembers(trustee) : QStringList(trustee);
        return {members.begin(), members.end()};
    }

    const State& m_state;
    QHash<QString, QSet<QString>> m_trustees;
};

QStringList secretsAreKept(const Played& played) {
    // What somebody outside sends, he has been given.
    if (!glb_ServerSettings.DocumentSecurity || played.step.showsOthers || played.step.receives) return {};
    QStringList faults;
    const Secrets before(played.before), after(played.after);
    for (const QString& person : Office::people()) {
        if (person == u"MANAGER") continue;  // who sees everything
        const auto hidden = before.lines(person, false), seen = before.lines(person, true);
        for (const auto& [line, file] : after.lines(person, true).asKeyValueRange())
            if (hidden.contains(line) && !seen.contains(line))
                faults += person + " may now read \"" + line + "\" in " + file;
        for (const DocRecord& document : played.before.documents) {
            const DocRecord* now = successorOf(document, played.after);
            const bool isScan = isInRegister(document, u"SCAN") || (now && isInRegister(*now, u"SCAN"));
            const bool maySeeNow = now && after.maySee(person, *now);
            if (!now || isScan || before.maySee(person, document) == maySeeNow) continue;
            if (maySeeNow || !after.isOfHiddenDrawing(person, *now))
                faults += person + (maySeeNow ? " may now see " : " may no longer see ") + described(*now);
        }
    }
    return faults;
}

/// Nobody needs the title of what he may not know of to be told that a number is taken.
QStringList titlesAreKept(const Played& played) {
    if (played.step.changesLinks || played.step.isOfSeveral) return {};
    const QString all = (played.step.answers.told + played.step.toldByWindow).join('\n');
    QStringList faults;
    for (const DocRecord& document : played.before.documents) {
        const QString ofCopies = "Like " + document.TITLE;  // which may have been made on a laptop
        if (!document.TITLE.startsWith(titleOfNew) || !QString(all).remove(ofCopies).contains(document.TITLE))
            continue;
        const bool isKnown = std::ranges::any_of(played.before.documents, [&](const DocRecord& one) {
            return one.TITLE.contains(document.TITLE) && GetDocRights(one, glb_strUserName).Exist;
        });
        if (!isKnown)
            faults += glb_strUserName + " may not know of " + described(document) + ", and reads its title";
    }
    return faults;
}

}  // namespace

QList<Check> checksOnSecrets() {
    return {{"what is kept from somebody stays so", secretsAreKept},
            {"nobody reads the title of what he may not know of", titlesAreKept}};
}

}  // namespace life
