#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "foundation/text.h"
#include "platform/files/lock.h"
#include "register/doc_record.h"

/// Where the number of a new document or part comes from: the site's numbering program or, where none is
/// installed, a window of our own.

enum class NumberFor { Document, Detail, Part };

/// Who has settled on a number that isn't stored yet. By that it is told what happens when somebody else is
/// quicker to store it.
enum class NumberFrom {
    Person,    ///< he is asked for another one
    Proposal,  ///< it becomes the next free one
    NextSheet  ///< its sheet becomes the next free one
};

/// Gives the record its number: DWGNO with sheet and revision, for a part PARTNO. What else the numbering
/// fills in is kept. Nothing when no number was given; the record is then as it was.
[[nodiscard]] std::optional<NumberFrom> NumberDocument(DocRecord& record, NumberFor kind);
/// Gives it another number in place of one that can't be had, together with what hangs on it: the part
/// number, and the sheet in the title. Nothing when the person gave none.
[[nodiscard]] std::optional<NumberFrom> renumberDocument(DocRecord& record, NumberFrom from, NumberFor kind);

/// What a person decides in our own window.
struct ChosenNumber {
    QString project, drawingRegister;
    QString number;  ///< without the revision
    QString sheet, revision;
    bool proposed = false;  ///< nobody has typed the number

    /// With the revision at its end, as the register keeps it.
    [[nodiscard]] QString whole() const;
};

/// The next free number of a project in a drawing register, with the register's first revision. After a
/// number that can't be had for another reason, the one that follows it.
[[nodiscard]] ChosenNumber proposeNumber(const QString& project, const QString& drawingRegister,
                                         const QString& after = {});
/// What a person has typed or pasted for a drawing's number. Letters print that with longer dashes than the
/// drawing has, and Arabic and Hebrew systems mark the names of copies by signs that nobody sees; but ours
/// may have been registered so.
[[nodiscard]] QString numberAsTyped(const QString& typed);
/// Why a number can't be given; empty when it can.
[[nodiscard]] QString objectionTo(const ChosenNumber& chosen);
/// Why a number that the program has proposed can't be given any more. Meanwhile a colleague may have begun a
/// document of that number with another legend, of which this one would be a revision.
[[nodiscard]] QString objectionToProposal(const DocRecord& record);
/// Why a column, of the main register unless another is named, can't hold a text as it is: "The sheet may
/// have at most 4 characters." Empty when it can.
[[nodiscard]] QString objectionToLength(const QString& what, const QString& text, QStringView column,
                                        const QString& table = "NEWMAIN", const QString& alias = "MAIN");
/// Why no register could hold this number and sheet as they are; empty when nothing stands against them.
[[nodiscard]] QString objectionToKey(const QString& number, const QString& sheet);
/// Why a document can't have this number and sheet: no register could hold them, or another document has
/// them, in the main register or in the archive, where this one will go some day. A scan may share them.
/// Sheet "1" is the same as "01"; only a document that has such a sheet already (own) keeps it as it is
/// written, also under its next number. Empty when nothing stands against them, or the document has them
/// already. Whoever gives out a number asks this.
[[nodiscard]] QString objectionToNumber(const QString& number, const QString& sheet, const DocKey& own = {});
/// Whether a number seems to end in its revision, and ours don't tell that it does: Q-101 at revision 1 is
/// hardly one of Q-10, and its next revision would have the number of Q-102.
[[nodiscard]] bool endsInRevisionByChance(const QString& number, const QString& sheet, const QString& legend);
/// Whether a number that a person has typed ends in its revision, and not by chance: he may have left that
/// out. Asks where nobody can know: the question says what he does if he answers No, or what happens then.
[[nodiscard]] bool endsInRevision(const QString& number, const QString& sheet, const QString& legend,
                                  const QString& otherwise = {});
/// Of two who make, issue, archive or drop revisions of one sheet at the same moment, one must come second,
/// and so must one of two who store the same number, since the register has no unique key. Whoever stores
/// such a thing holds this meanwhile, and asks again what he has relied on. It may be taken once more while
/// it is held.
[[nodiscard]] std::shared_ptr<files::Lock> lockRevisions(const DocRecord& record);

class NumberingWindow {
public:
    virtual ~NumberingWindow() = default;
    /// Starts from the record's project and register. Gives a number that is free; nothing when cancelled.
    [[nodiscard]] virtual std::optional<ChosenNumber> ask(const DocRecord& record, NumberFor kind) = 0;
};
