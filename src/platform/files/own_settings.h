#pragma once

#include <QFileDevice>
#include <QStringList>

/// A workstation's settings say which programs are started and where mail goes, and the hidden files of its
/// user's home are what his log-on and his other programs go by. Rows and links that anybody on a share can
/// make may lead there, or to a program, and would have him run what he has only stored.
namespace own_settings {

/// Which files they are, beside the hidden ones, the programs, the session's services, the system's own files
/// and the folder of this program, unless some of the paths lie there. What lies in the office's folder is a
/// document.
void lieAt(const QStringList& paths, const QString& office, const QStringList& programs = {});

/// A Failure when a file that is to be written, a path of the machine, is one of them.
void refuse(const QString& path);
/// The same of a file that has been opened, and perhaps gets another name in its folder. Whoever can write to
/// a share may have turned a link on its way meanwhile.
void refuse(const QFileDevice& opened, const QString& name = {});
/// Whether a path of the machine is one of them, whoever writes there.
[[nodiscard]] bool lieThere(const QString& path);

/// While one lives, this thread may write to them.
class Writing {
public:
    Writing();
    ~Writing();
    Writing(const Writing&) = delete;
    Writing& operator=(const Writing&) = delete;
};

}  // namespace own_settings
