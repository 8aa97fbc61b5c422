#include "platform/programs/associations.h"

#ifndef Q_OS_WIN

#include <QFileInfo>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QStandardPaths>

#include "platform/settings/ini.h"

namespace {

settings::Ini read(const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return {};
    return settings::Ini(QString::fromUtf8(file.readAll()).split('\n'));
}

/// The files in which users and systems say what opens what, the ones that count most first.
QStringList lists() {
    QStringList names;
    for (const QString& desktop : qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(':', Qt::SkipEmptyParts))
        names += desktop.toLower() + "-mimeapps.list";
    names += "mimeapps.list";
    QStringList result;
    for (const auto place : {QStandardPaths::GenericConfigLocation, QStandardPaths::ApplicationsLocation})
        for (const QString& folder : QStandardPaths::standardLocations(place))
            for (const QString& name : names)
                if (const QString path = folder + '/' + name; QFileInfo::exists(path)) result += path;
    return result;
}

/// The applications in one folder that say they open a kind of content. Their list in a cache is kept by a
/// package of its own, which small systems lack.
QStringList applicationsIn(const QString& folder, const QString& kind) {
    if (const QString cache = folder + "/mimeinfo.cache"; QFileInfo::exists(cache))
        return read(cache).text("MIME Cache", kind).value_or(QString()).split(';', Qt::SkipEmptyParts);
    QStringList found = QDir(folder).entryList({"*.desktop"}, QDir::Files);
    found.removeIf([&](const QString& name) {
        const auto kinds = read(folder + '/' + name).text("Desktop Entry", "MimeType");
        return !kinds.value_or(QString()).split(';').contains(kind);
    });
    return found;
}

/// The applications for one kind of content, the preferred ones first.
QStringList candidates(const QString& kind) {
    QStringList chosen, added, removed;
    const auto entry = [&](const settings::Ini& ini, const QString& section) {
        return ini.text(section, kind).value_or(QString()).split(';', Qt::SkipEmptyParts);
    };
    for (const QString& path : lists()) {
        const settings::Ini ini = read(path);
        chosen += entry(ini, "Default Applications");
        added += entry(ini, "Added Associations");
        removed += entry(ini, "Removed Associations");
    }
    for (const QString& folder : QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation))
        added += applicationsIn(folder, kind);
    for (const QString& application : added)
        if (!removed.contains(application)) chosen += application;
    return chosen;
}

/// The command of a desktop entry: words in quotes with a backslash before special signs, and codes for what
/// the caller fills in.
programs::Command command(const QString& line) {
    QStringList words;
    QString word;
    bool quoted = false, begun = false;
    for (qsizetype i = 0; i < line.size(); ++i) {
        const QChar c = line[i];
        if (c == '"') {
            quoted = !quoted;
            begun = true;
        } else if (c == ' ' && !quoted) {
            if (begun) words += word;
            word.clear();
            begun = false;
        } else if (c == '\\' && quoted && i + 1 < line.size()) {
            word += line[++i];
        } else if (c == '%' && i + 1 < line.size()) {
            const QChar code = line[++i];
            if (code == '%') word += '%';
            if (QStringView(u"fFuU").contains(code)) word += "%1";
            begun = begun || !word.isEmpty();
        } else {
            word += c;
            begun = true;
        }
    }
    if (begun) words += word;
    return {words.value(0), words.mid(1)};
}

/// Whose application may run what is in the file, rather than show it. A script is still opened as the text
/// that it is. Kinds have several names, and an application may list any of them.
bool isProgram(const QString& kind) {
    static const QSet<QStringView> kinds = {
        u"application/x-ms-dos-executable",
        u"application/vnd.microsoft.portable-executable",
        u"application/x-msdownload",
        u"application/x-msi",
        u"application/x-ms-shortcut",
        u"application/x-bat",
        u"application/x-java-archive",
        u"application/java-archive",
        u"application/x-java-jnlp-file",
        u"application/x-desktop",
        u"application/vnd.appimage",
        u"application/x-iso9660-appimage",
        u"application/x-executable",
        u"application/javascript",
        u"text/vbscript",
        u"text/x-ms-regedit",
        // These are installed.
        u"application/vnd.debian.binary-package",
        u"application/vnd.flatpak",
        u"application/vnd.flatpak.ref",
        u"application/vnd.flatpak.repo",
        u"application/vnd.openofficeorg.extension",
        u"application/vnd.snap",
    };
    const QMimeType known = QMimeDatabase().mimeTypeForName(kind);
    return std::ranges::any_of(QStringList{kind, known.name()} + known.aliases(),
                               [](const QString& name) { return kinds.contains(name); });
}

/// Pictures, letters, tables, drawings and the like.
bool isDocument(const QString& kind) {
    static const QRegularExpression documents(
        "^(text/(?!x-)|text/x-log$|(image|audio|video|model|message|font)/|application/("
        "vnd\\.|pdf$|postscript$|rtf$|ms(word|excel|powerpoint)$|xml$|json$|zip$|gzip$|step$|iges$|"
        "(x-)?(dwg|dxf|step|iges|ifc|7z-compressed|tar|compressed-tar|rar)$))");
    return kind.contains(documents) && !isProgram(kind);
}

QMimeType kindOf(const QString& fileName) {
    return QMimeDatabase().mimeTypeForFile("x" + fileName.mid(fileName.lastIndexOf('.')),
                                           QMimeDatabase::MatchExtension);
}

std::optional<programs::Application> application(const QString& id) {
    // A dash in the name may stand for a folder.
    QString path = QStandardPaths::locate(QStandardPaths::ApplicationsLocation, id);
    if (path.isEmpty() && id.contains('-'))
        path = QStandardPaths::locate(QStandardPaths::ApplicationsLocation,
                                      QString(id).replace(id.indexOf('-'), 1, '/'));
    if (path.isEmpty()) return std::nullopt;
    const settings::Ini entry = read(path);
    const auto value = [&](const QString& name) {
        return entry.text("Desktop Entry", name).value_or(QString()).replace("\\\\", "\\");
    };
    const programs::Application found{value("Name"), value("Icon"), command(value("Exec"))};
    if (found.command.program.isEmpty() || value("Hidden") == "true" || value("Terminal") == "true" ||
        programs::find(found.command.program).isEmpty())
        return std::nullopt;
    return found;
}

}  // namespace

std::optional<programs::Application> programs::associated(const QString& fileName) {
    if (!fileName.contains('.')) return std::nullopt;
    QStringList kinds;
    // Other programs add kinds of their own, such as a second one for scripts.
    for (const QMimeType& type :
         QMimeDatabase().mimeTypesForFileName("x" + fileName.mid(fileName.lastIndexOf('.'))))
        kinds += QStringList(type.name()) + type.aliases() + type.allAncestors();
    kinds.removeIf(isProgram);
    for (const QString& kind : std::as_const(kinds))
        for (const QString& id : candidates(kind))
            if (const auto found = application(id)) return found;
    return std::nullopt;
}

bool programs::isOnlyShown(const QString& fileName) {
    const QMimeType type = kindOf(fileName);
    return std::ranges::any_of(QStringList(type.name()) + type.aliases(), isDocument);
}

#else

#include "platform/settings/registry.h"

namespace {

/// Opening one runs what is in it.
bool isProgram(const QString& extension) {
    static const QSet<QStringView> kinds = {
        u".EXE", u".COM", u".SCR", u".PIF", u".BAT", u".CMD", u".MSI", u".MSP", u".HTA", u".JS",  u".JSE",
        u".VBS", u".VBE", u".WSF", u".WSH", u".PS1", u".REG", u".LNK", u".CPL", u".MSC", u".JAR", u".JNLP"};
    return kinds.contains(extension.toUpper());
}

}  // namespace

std::optional<programs::Application> programs::associated(const QString& fileName) {
    const QString classes = "HKEY_CLASSES_ROOT\\", extension = fileName.mid(fileName.lastIndexOf('.'));
    if (isProgram(extension)) return std::nullopt;
    const QString kind = settings::value(classes + extension, {}).toString();
    const QString line = settings::value(classes + kind + "\\shell\\open\\command", {}).toString();
    if (kind.isEmpty() || line.isEmpty()) return std::nullopt;
    const Command command = Command::of(line);
    return Application{command.program.section('\\', -1), command.program, command};
}

bool programs::isOnlyShown(const QString& fileName) {
    return !isProgram(fileName.mid(fileName.lastIndexOf('.')));
}

#endif
