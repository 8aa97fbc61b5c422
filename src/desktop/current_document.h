#pragma once

#include <QObject>
#include <optional>

#include "desktop/selection.h"
#include "foundation/doc_key.h"

/// The document that people work on: glb_CurrentDoc has its record, and this object alone changes which one
/// it is. Who shows something of it listens to changed().
class CurrentDocument : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    /// Who makes a document the current one: the person, or a list that was loaded anew and finds it again.
    enum class By { Person, List };
    /// Makes a document the current one, as its register has it now. When it isn't there any more, or the
    /// register can't be read, the person is told and there is no current document.
    bool select(const DocKey& document, By by = By::Person);
    void clear();
    /// Whether it matters that somebody has stored the document's file since it was shown.
    enum class File { Any, AsShown };
    /// Takes the record up anew before something is done with the document. False, and the person has been
    /// told, when that can't be done; a document that has gone is not the current one any more. What isn't
    /// what he has seen is shown first: another document that has got the number, or a later file.
    [[nodiscard]] bool readAgain(File file = File::Any);
    /// Shows a document that has been changed, if it is the current one.
    void show(const DocRecord& document);

    /// Looks again what there is to tell about it, after somebody has drawn on it.
    void lookAgain();
    /// What the desktop tells about it; nothing while none is selected.
    [[nodiscard]] const SelectionMarks& marks() const { return m_marks; }

    /// False while none is selected, and for a part without a drawing.
    [[nodiscard]] static bool isSelected();
    [[nodiscard]] static DocKey key();
    /// Whether a document is the current one, also after it has moved to another register.
    [[nodiscard]] static bool is(const DocKey& document);

Q_SIGNALS:
    void changed();
    /// The person has chosen a document, perhaps the same again. This follows changed().
    void chosen();
    /// Only the marks have; the document is the same.
    void marksChanged();

private:
    void take(const DocRecord& document, const SelectionMarks& marks);
    void findFile();

    SelectionMarks m_marks;
    QString m_stored;        ///< the mark of the file that is shown
    qint64 m_selecting = 0;  ///< how many milliseconds the last selection took
};

/// True when no document is selected.
[[nodiscard]] inline bool fnNoDocSelected() {
    return !CurrentDocument::isSelected();
}
