#pragma once

#include "program/received/office.h"
#include "register/doc_record.h"

namespace received {

[[nodiscard]] QList<DocRecord> documentsIn(const QString& source);
/// The document in force that shows a drawing, by what its file says.
[[nodiscard]] std::optional<DocRecord> inForce(int drawing);
/// Any revision of it, perhaps in the archive.
[[nodiscard]] std::optional<DocRecord> documentOf(int drawing);
/// The one that has this state of a drawing, perhaps in the archive.
[[nodiscard]] std::optional<DocRecord> documentWith(const Sent& sent);
[[nodiscard]] bool hasType(const DocRecord& document, const QString& type);

/// What the office should have, whatever the program makes of it: what its senders mean, and what people have
/// entered here.
class Meant {
public:
    /// Somebody has taken in one of its files.
    void take(const QString& file);
    void archive(int drawing);
    /// The revision in force was a mistake. The one before stays in the archive.
    void remove(int drawing);
    void enter(int drawing, const QString& name, bool onDraft);
    void file(int drawing, int folder) { m_drawings[drawing].folders += folder; }

    /// Also when it has been archived.
    [[nodiscard]] std::optional<Sent> latest(int drawing) const;
    [[nodiscard]] std::optional<Sent> draft(int drawing) const { return m_drawings.value(drawing).draft; }
    /// The types in which a state of a drawing has come.
    [[nodiscard]] QStringList typesOf(const Sent& sent) const;

    /// How the office differs from that.
    [[nodiscard]] QString fault() const;

private:
    struct Drawing {
        QList<Sent> issued;  ///< each replaces the one before
        bool isInForce = false;
        std::optional<Sent> draft;
        QSet<QString> recipients, ofDraft;
        QSet<int> folders;            ///< drawings, too
        QList<QSet<QString>> before;  ///< the recipients of those that it has replaced
    };

    [[nodiscard]] QString faultOf(int number, const Drawing& drawing, const QList<DocRecord>& main) const;

    QMap<int, Drawing> m_drawings;
    QSet<QByteArray> m_files;  ///< what they say: each must lie somewhere
};

}  // namespace received
