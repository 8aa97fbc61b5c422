#pragma once

#include <QList>
#include <optional>

#include "platform/drawing/markup/markup.h"

namespace files {
class Lock;
}

/// The files that markups are kept in. They are plain text in UTF-8, with lines that end in LF:
///
///     VELLUMARK MARKUPS 1
///     {"author":"CHECKER","colour":"#008000","drawn":"2026-03-02T09:30:00Z","from":[120,80.5], ... }
///     END
///
/// The number in the first line is that of the format. Between the first line and the last, each line is one
/// markup as a JSON object:
///
///     id       a text that no other markup has
///     shape    "line", "box", "cloud", "arrow" or "text"
///     page     from 1
///     from, to [x, y] in units of the page, to the right and downwards from its upper left corner, or from
///              the drawing's own origin where it has one: the ends, or two opposite corners. A text has no
///              "to": "from" is the corner where it begins.
///     width    of the line; a text has none
///     text     with LF between its lines; with "height" of a line, and "turned" clockwise in degrees: 0, 90,
///              180 or 270
///     colour   "#rrggbb"
///     layer    from 0
///     author   the name that the person logs on with
///     drawn    date and time, UTC, or those of its last change
///     pageSize [width, height] of the page when it was drawn; earlier versions write none
///     pages    that the document had then; earlier versions write none
namespace drawing {

/// Whether a file holds markups, by its first bytes and whatever its name.
[[nodiscard]] bool isMarkupFile(const QString& path);
[[nodiscard]] QByteArray written(const QList<Markup>& markups);
/// A Failure says why a file can't be read: another program's, a newer one, a damaged one.
[[nodiscard]] QList<Markup> readMarkups(const QByteArray& content);

/// The markups that a person keeps beside a document, under an extension of his own. Every change is stored
/// at once, together with what was stored from elsewhere meanwhile. A file that can't be read is never
/// changed.
class MarkupFile {
public:
    /// Of one markup: what it was and what it is then. A new one was nothing, one that is removed becomes
    /// nothing.
    struct Change {
        std::optional<Markup> before{}, after{};
        bool goesOn = false;  ///< with the last change: both are undone in one step
    };

    /// The document's path, and the extension without a dot. Nothing is read yet.
    MarkupFile(const QString& document, const QString& extension);
    [[nodiscard]] const QString& path() const { return m_path; }

    /// A Failure says why no change could be stored now.
    void checkStorable() const;
    /// On a Failure the markups are those of before.
    void read();
    [[nodiscard]] const QList<Markup>& markups() const { return m_markups; }

    /// False when the markup was changed from elsewhere meanwhile: it stays as it is there. On a Failure
    /// nothing has changed.
    [[nodiscard]] bool make(Change change);
    /// The same for the last change that was made here, and for the last that was undone.
    [[nodiscard]] bool undo();
    [[nodiscard]] bool redo();
    [[nodiscard]] bool canUndo() const { return !m_done.isEmpty(); }
    [[nodiscard]] bool canRedo() const { return !m_undone.isEmpty(); }

    /// Takes in markups from elsewhere. Of two forms of one the later stays. False when that is one from
    /// elsewhere.
    [[nodiscard]] bool join(QList<Markup> arriving);

private:
    [[nodiscard]] files::Lock begin() const;
    [[nodiscard]] bool store(const Change& change);
    void write(const QList<Markup>& markups);
    [[nodiscard]] bool again(QList<Change>& from, QList<Change>& to);

    QString m_document, m_path;
    QList<Markup> m_markups;
    QList<Change> m_done, m_undone;  ///< as they are to be made to go back, and to go forward
};

}  // namespace drawing
