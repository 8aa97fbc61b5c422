#include "platform/windows/printed_file.h"

#include <QFileInfo>
#include <QLibrary>

#include "platform/ask/saving.h"
#include "platform/files/files.h"
#include "platform/files/incoming.h"
#include "platform/values/failure.h"

namespace {

/// A PDF file ends by saying where its table of contents begins. What a full disk has kept out moves that.
bool isWhole(const QString& path) {
    constexpr qint64 longestEnd = 64;
    QFile file(path);
    if (!file.open(QFile::ReadOnly) || !file.seek(std::max<qint64>(file.size() - longestEnd, 0)))
        return false;
    const QList<QByteArray> lines = file.readAll().trimmed().split('\n');
    return lines.size() > 2 && lines.last() == "%%EOF" && file.seek(lines[lines.size() - 2].toLongLong()) &&
           file.readLine() == "xref\n";
}

}  // namespace

bool isJobTaken() {
    // The library remembers for each thread how its last request ended, and the job was that. Machines that
    // print in another way don't have it.
    constexpr int firstError = 0x400;
    static const auto lastStatus = reinterpret_cast<int (*)()>(QLibrary::resolve("cups", 2, "cupsLastError"));
    return !lastStatus || lastStatus() < firstError;
}

PrintedFile::PrintedFile(QPrinter& printer) : m_printer(printer), m_name(printer.outputFileName()) {
    if (m_name.isEmpty()) return;
    m_folder.emplace();
    // Where no folder can be made, the printer finds none.
    m_printer.setOutputFileName((m_folder->isValid() ? m_folder->path() : m_name) + '/' +
                                QFileInfo(m_name).fileName());
}

PrintedFile::~PrintedFile() {
    if (m_folder) m_printer.setOutputFileName(m_name);
}

void PrintedFile::store(const QString& name) const {
    const QString made = m_printer.outputFileName();
    if (m_printer.outputFormat() == QPrinter::PdfFormat && !isWhole(made))
        throw Failure("The PDF file could not be made. The disk for temporary files may be full.",
                      failures::device);
    if (const QString against = ask::objectionToSaving(files::system(name)); !against.isEmpty())
        throw Failure(against);
    Incoming file(name);
    file.copyFrom(made);
    file.swapIn();
    file.keep();
}
