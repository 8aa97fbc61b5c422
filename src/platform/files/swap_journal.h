#pragma once

#include <QLockFile>
#include <QStringList>

/// Several files of one base name are swapped in one after the other. This note beside them lets the next
/// program that uses them finish what a killed one began, so that no set stays half old and half new. Paths
/// are paths of the machine.
class SwapJournal {
public:
    struct Swap {
        QString temporary, target;
    };
    /// Writes the note: all new files are whole by now. It goes when the scope is left.
    explicit SwapJournal(const QList<Swap>& swaps);
    ~SwapJournal();
    SwapJournal(const SwapJournal&) = delete;
    SwapJournal& operator=(const SwapJournal&) = delete;

    /// The note's place for a file of the set.
    [[nodiscard]] static QString pathFor(const QString& member);
    /// Does what the note at that place says, if there is one and its program is dead. One that lives is
    /// waited for.
    static void finish(const QString& journal, int milliseconds = 2000);

private:
    QString m_path;
    std::shared_ptr<QLockFile> m_alive;
};
