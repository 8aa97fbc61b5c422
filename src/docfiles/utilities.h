#pragma once

#include <optional>

#include "platform/programs/command.h"
#include "register/doc_record.h"

/// The converters, plot writers and packers that this workstation has set up: the rows of UTILITY.

struct Utility {
    QString RUNLINE;  ///< with <INFILE> and <OUTFILE>
    QString WorkDir, outputtype;
    QStringList Externalfile;  ///< parameter files, which may hold the same placeholders
};
[[nodiscard]] std::optional<Utility> readUtility(const QString& name);

/// The file that a utility has made, or why there is none.
struct [[nodiscard]] MadeFile {
    QString file, error;
    explicit operator bool() const { return error.isEmpty(); }

    /// By whether the file is there.
    static MadeFile at(const QString& path);
    static MadeFile withoutUtility(const QString& name);
};

/// Where output of this name and type goes: into the workstation's TEMP folder, which is made.
[[nodiscard]] QString outputPath(const QString& name, const QString& type);

/// Runs a command with its placeholders filled in and waits for its end. What an earlier run has left at the
/// output path doesn't count as its result.
MadeFile runOnFile(const programs::Command& command, const QString& folder, const QString& input,
                   const QString& output);

/// Runs a utility on a file. Its parameter files are filled in for the run and are as before afterwards.
MadeFile RunUtility(const QString& input, const QString& outputName, const QString& utility);

/// The same for a plot. A utility whose command line names no output file is judged by its exit code.
MadeFile RunPlotUtility(const QString& input, const QString& utility);

/// Runs the utility that the document's application names for issuing, on a copy of its files that then takes
/// their place. False when there is none. A Failure when the files couldn't be fetched or put back, or the
/// utility failed; the document's own are as they were then.
bool RunIssueCommand(const DocRecord& document);
