#pragma once

#include <QStringList>

#include "register/doc_record.h"

/// What lies beside a document's own file goes along wherever that is sent. So other files that show the
/// document must show what it is now.

/// The .PDF beside a drawing of another type, for people who can't open that. An earlier one ends in "~", as
/// what editors leave beside documents: people can look at it, and nobody is sent it.
struct Plot {
    QString path;  ///< empty when there is none
    bool isEarlier = false;
};
[[nodiscard]] Plot plotOf(const QString& drawing);

/// Whether a file from outside is one that the document has beside it, be it as an earlier one.
[[nodiscard]] bool hasBeside(const DocRecord& document, const QString& file);

/// Whoever changes a drawing's content calls this, with the files or types that arrive together with that.
/// Unless a .PDF is among them, the one that is there is an earlier one from now on; else there is none any
/// more. Best called first: what is cut off in between, or read by a colleague, then has no plot rather than
/// a wrong one.
void outdatePlot(const QString& drawing, const QStringList& arrived);

/// Whether people have written into the .PDF itself, in place of drawing markups. What can't be read counts
/// as a plain plot. Many offices stamp what they issue: where it goes out, a stamp alone is no remark.
enum class Stamps { Count, DontCount };
[[nodiscard]] bool hasRemarks(const QString& plot, Stamps stamps = Stamps::Count);

/// Once a file of another type has taken the place of a document's own, the earlier one goes to Recycle.
/// Gives what the user must be told of it, or nothing.
[[nodiscard]] QString recycleEarlierType(const DocRecord& before, const DocRecord& now,
                                         const QStringList& arrived);
/// Once somebody has sent another .PDF for a document's own, the drawings beside it go there, too, unless
/// they have arrived with it: people would build from what the earlier .PDF was made of.
[[nodiscard]] QString recycleDrawingsOf(const DocRecord& plot, const QStringList& arrived);

/// Once a draft has come in force in place of an archived revision, remarks on the draft no longer lie over
/// it: they go to Recycle. Those of the types that have arrived with it stay. Gives what the user must be
/// told, or nothing.
[[nodiscard]] QString recycleMarkups(const DocRecord& issued, const DocRecord& archived,
                                     const QStringList& arrived = {});
/// Whoever draws the next revision has begun without markups that have come home from elsewhere. Gives what
/// the user must be told then, or nothing.
[[nodiscard]] QString noteOnLateMarkups(const DocRecord& document);
