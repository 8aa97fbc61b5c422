#pragma once

#include <QStringList>
#include <map>
#include <memory>

#include "platform/files/lock.h"

/// What stands for the paths of a document in the command line and the parameter files of a utility.
inline const QString inFile = QStringLiteral("<INFILE>"), outFile = QStringLiteral("<OUTFILE>");

/// Fills in the placeholders of a parameter file. False when there is no such file.
bool PatchExternalFile(const QString& path, const QString& input, const QString& outputName);

/// Keeps the parameter files of one run of a utility, and puts them back however the run ends.
class ParameterFiles {
public:
    ParameterFiles() = default;
    ParameterFiles(const ParameterFiles&) = delete;
    ParameterFiles& operator=(const ParameterFiles&) = delete;
    ~ParameterFiles();

    /// A Failure when another run keeps one of them.
    void fill(const QStringList& paths, const QString& input, const QString& outputName);

private:
    std::map<QString, std::unique_ptr<files::Lock>> m_locks;
};
