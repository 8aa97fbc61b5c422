#include "newdataset/password_prompt.h"

#include <QTextStream>

#include "platform/values/failure.h"

#ifdef Q_OS_WIN
#include <io.h>
#include <windows.h>
#else
#include <termios.h>
#include <unistd.h>
#endif

namespace {

#ifdef Q_OS_WIN
bool atTerminal() {
    return _isatty(_fileno(stdin));
}
class NoEcho {
public:
    NoEcho() {
        GetConsoleMode(m_input, &m_before);
        SetConsoleMode(m_input, m_before & ~DWORD(ENABLE_ECHO_INPUT));
    }
    ~NoEcho() { SetConsoleMode(m_input, m_before); }

private:
    HANDLE m_input = GetStdHandle(STD_INPUT_HANDLE);
    DWORD m_before = 0;
};
#else
bool atTerminal() {
    return isatty(STDIN_FILENO);
}
class NoEcho {
public:
    NoEcho() {
        tcgetattr(STDIN_FILENO, &m_before);
        termios silent = m_before;
        silent.c_lflag &= ~tcflag_t(ECHO);
        tcsetattr(STDIN_FILENO, TCSAFLUSH, &silent);
    }
    ~NoEcho() { tcsetattr(STDIN_FILENO, TCSAFLUSH, &m_before); }

private:
    termios m_before{};
};
#endif

}  // namespace

QString askPassword(const QString& question) {
    QTextStream in(stdin), out(stdout);
    const auto typed = [&](const QString& words) {
        out << words << Qt::flush;
        const NoEcho silent;
        const QString line = in.readLine();
        out << Qt::endl;
        return line;
    };
    QString password;
    if (!atTerminal()) {
        password = in.readLine();
    } else {
        password = typed(question);
        while (!password.isEmpty() && typed("Once more: ") != password)
            password = typed("These were two different ones. " + question);
    }
    if (password.trimmed().isEmpty()) throw Failure("A user needs a password; nothing was changed.");
    return password;
}

bool askYes(const QString& question) {
    QTextStream in(stdin), out(stdout);
    out << question << Qt::flush;
    const QString answer = in.readLine().trimmed().toLower();
    if (!atTerminal()) out << Qt::endl;
    return answer == QLatin1String("yes") || answer == QLatin1String("y");
}
