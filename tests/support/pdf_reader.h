#pragma once

#include <gtest/gtest.h>

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

/// What a reader of the PDF finds in it, as the tools of another maker see it.
inline QString outsideView(const QString& program, const QStringList& options, const QByteArray& pdf) {
    QTemporaryDir folder;
    QFile file(folder.filePath("report.pdf"));
    if (!file.open(QIODevice::WriteOnly)) return {};
    file.write(pdf);
    file.close();
    QProcess reader;
    reader.start(program, options + QStringList{file.fileName()} +
                              (program == "pdftotext" ? QStringList{"-"} : QStringList()));
    if (!reader.waitForFinished() || reader.exitCode() != 0) {
        ADD_FAILURE() << program.toStdString() << ": " << reader.errorString().toStdString();
    }
    return QString::fromUtf8(reader.readAllStandardOutput());
}
