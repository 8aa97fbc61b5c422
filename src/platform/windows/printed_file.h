#pragma once

#include <QPrinter>
#include <QTemporaryDir>
#include <optional>

/// Whether the print server has taken the job that has just been printed on paper, by this thread. The
/// printer itself hands it over, and doesn't tell.
[[nodiscard]] bool isJobTaken();

/// The PDF file that a printer writes, if it is set to write one. It is made in a folder for temporary files
/// and put in its place once it is whole: a printer doesn't tell that a disk is full, and would have replaced
/// an earlier file by then.
class PrintedFile {
public:
    explicit PrintedFile(QPrinter& printer);
    ~PrintedFile();
    PrintedFile(const PrintedFile&) = delete;
    PrintedFile& operator=(const PrintedFile&) = delete;

    /// A path of the machine, as the printer has it otherwise; empty when it prints on paper.
    [[nodiscard]] const QString& name() const { return m_name; }
    /// Call it when the printer has finished. A Failure when the file isn't whole, or can't be stored.
    void store(const QString& name) const;

private:
    QPrinter& m_printer;
    const QString m_name;
    std::optional<QTemporaryDir> m_folder;
};
