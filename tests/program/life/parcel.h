#pragma once

#include "program/life/mischief.h"
#include "program/life/step.h"

namespace life {

/// A folder of files that somebody outside has made with a program like this one, and then may have spoilt.
class Parcel {
public:
    explicit Parcel(Step& step);

    /// A document's file, perhaps with a side file, markups and other files beside it. Gives its path.
    QString add(const DocRecord& document);
    /// A file of that name, or a link to a private one of the receiver.
    void addLink(const QString& name);
    void addFile(const QString& name);
    /// All that has been added, as one package, or as a ZIP of a drawing's name.
    [[nodiscard]] QString packed();
    [[nodiscard]] QString zipped(const DocRecord& document);

    [[nodiscard]] const QString& folder() const { return m_folder; }
    /// What a person chooses there: everything.
    [[nodiscard]] QStringList paths() const;

private:
    [[nodiscard]] QString packed(const QString& archive);
    void put(const QString& name, const QByteArray& content);
    [[nodiscard]] QByteArray sideFileOf(const DocRecord& document);
    void addBeside(const QString& base);

    Step& m_step;
    Mischief m_mischief;
    const QString m_folder;
};

}  // namespace life
