#include <QDir>
#include <QRegularExpression>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"

namespace {

/// Names that mean a device on some machines, whatever their extension.
bool isDevice(const QString& name) {
    static const QRegularExpression device(
        QStringLiteral("^(CON|PRN|AUX|NUL|CONIN\\$|CONOUT\\$|(COM|LPT)[0-9¹²³]) *(\\.|$)"),
        QRegularExpression::CaseInsensitiveOption);
    return device.match(name).hasMatch();
}

bool isUnfit(QChar c) {
    return QStringView(u"<>:\"/\\|?*").contains(c) || c.category() == QChar::Other_Control ||
           c.category() == QChar::Other_Format;
}

void dropEnds(QString& name) {
    const auto isFit = [](QChar c) { return c != ' ' && c != '.'; };
    name.remove(0, std::ranges::find_if(name, isFit) - name.begin());
    while (name.endsWith(' ') || name.endsWith('.')) name.chop(1);
}

/// Where a path really leads, links followed as far as it exists; empty for a link that leads nowhere.
QString real(QString path) {
    while (!QFileInfo::exists(path)) {
        if (QFileInfo(path).isSymLink()) return {};
        const QString above = QFileInfo(path).path();
        if (above == path) break;
        path = above;
    }
    return QFileInfo(path).canonicalFilePath();
}

}  // namespace

QString files::cleanName(const QString& text) {
    QString name = disk::composed(text);
    for (QChar& c : name)
        if (isUnfit(c)) c = '-';
    dropEnds(name);
    // File systems hold 255 bytes; the extension says what the file is, so the stem gives way.
    constexpr qsizetype most = 200;
    if (name.toUtf8().size() > most) {
        const qsizetype dot = name.lastIndexOf('.');
        const QString extension = dot > 0 && name.size() - dot <= 20 ? name.mid(dot) : QString();
        name.chop(extension.size());
        name.truncate(most);  // a stranger's text may be of any length, and each sign takes a byte at least
        while (name.toUtf8().size() + extension.toUtf8().size() > most)
            name.chop(name.size() > 1 && name.back().isLowSurrogate() ? 2 : 1);
        dropEnds(name);
        name += extension;
    }
    return name.isEmpty() || isDevice(name) ? '_' + name : name;
}

bool files::leadsInto(const QString& folder, const QString& path) {
    const QString home = native(folder);
    if (!QFileInfo::exists(home)) return true;
    const QString root = QFileInfo(home).canonicalFilePath(), end = real(native(path));
    return end == root || end.startsWith(root.endsWith('/') ? root : root + '/');
}

QString files::inside(const QString& folder, const QString& name) {
    const auto refuse = [&] {
        throw Failure("The name leads outside its folder: " + name, failures::invalidArgument);
    };
    const QStringList parts = QString(name).replace('\\', '/').split('/');
    for (const QString& part : parts)
        if (part.isEmpty() || part.endsWith('.') || part.endsWith(' ') || part.contains(':') ||
            part.contains(QChar(0)) || isDevice(part))
            refuse();
    const QString result = (folder.endsWith('\\') ? folder : folder + '\\') + parts.join('\\');
    if (!leadsInto(folder, result)) refuse();
    return result;
}
