#pragma once

#include <QString>
#include <QStringList>

namespace programs {

/// A program and its arguments, kept apart, so that no file name can become a command. Where a site has a
/// shell read them, names are quoted.
struct Command {
    QString program;
    QStringList arguments;

    /// Takes a command line apart, such as "C:\Prog\X.EXE" %1 /p. Do this before anything is filled in.
    [[nodiscard]] static Command of(const QString& line);

    [[nodiscard]] bool takes(const QString& placeholder) const;
    /// The same with a file's whole path on the machine in place of a placeholder, whatever the letter case
    /// of that.
    [[nodiscard]] Command with(const QString& placeholder, const QString& path) const;
    /// The same with a file: in place of %1, or at the end when the command has none.
    [[nodiscard]] Command opening(const QString& path) const;
};

/// A system path as a path of the machine; any other text as it is.
[[nodiscard]] QString machineForm(const QString& argument);

/// The machine's path of a program: a system path, or a name that is looked for beside this program and where
/// the system keeps programs. Empty when there is none.
[[nodiscard]] QString find(const QString& program);

}  // namespace programs
