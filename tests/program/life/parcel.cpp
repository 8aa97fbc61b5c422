#include "program/life/parcel.h"

#include <zip.h>

#include <QDir>

#include "docfiles/title_file.h"
#include "foundation/paths.h"
#include "parts/side_files.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/zip/zip.h"
#include "program/life/surroundings.h"
#include "program/life/trouble.h"

namespace life {

namespace {

/// Names that no honest program would write, and links.
void packStrangely(const QStringList& paths, const QString& archive, Chance& chance, Mischief& mischief) {
    int error = 0;
    zip_t* zip =
        zip_open(QFile::encodeName(files::native(archive)).constData(), ZIP_CREATE | ZIP_TRUNCATE, &error);
    QList<QByteArray> contents;
    for (const QString& path : paths) {
        const bool isLink = chance.oneIn(6);
        const QString name = GetFileNameOfPath(path);
        contents += isLink ? QFile::encodeName(files::native(privateBase + ".TXT")) : files::read(path);
        const QString within = chance.oneIn(3) ? mischief.text(name) : name;
        zip_source_t* source =
            zip_source_buffer(zip, contents.last().constData(), zip_uint64_t(contents.last().size()), 0);
        const zip_int64_t entry = zip_file_add(zip, within.toUtf8().constData(), source, ZIP_FL_ENC_UTF_8);
        if (entry < 0)
            zip_source_free(source);
        else if (isLink)
            zip_file_set_external_attributes(zip, zip_uint64_t(entry), 0, ZIP_OPSYS_UNIX, 0120777U << 16);
    }
    if (zip_close(zip) != 0) zip_discard(zip);
}

}  // namespace

Parcel::Parcel(Step& step) : m_step(step), m_mischief(step.chance), m_folder(Office::outside() + "\\Parcel") {
    const trouble::Calm calm;
    QDir(files::native(m_folder)).removeRecursively();
    files::createFolder(m_folder);
}

QString Parcel::add(const DocRecord& document) {
    static const QStringList types = {".TXT", ".TXT", ".TXT", ".txt", ".PDF",
                                      ".DWG", ".EXE", "",     ".V_I", ".LNK"};
    QString base = files::cleanName(document.DWGNO + '_' + document.SHEETNO + '_' + document.REVDESCRIPTION);
    if (m_step.chance.oneIn(3)) base = m_mischief.fileName(base);
    base = QFile::decodeName(QFile::encodeName(base.left(120)));  // half a letter has another name on a disk
    const QString type = m_step.chance.among(types);
    addFile(base + type);
    if (DocRecord told = document; !m_step.chance.oneIn(4)) {
        if (told.EXT.isEmpty()) told.EXT = type;
        m_step.chance.oneIn(8) ? addLink(base + ".V_I") : put(base + ".V_I", sideFileOf(told));
    }
    if (m_step.chance.oneIn(3)) addBeside(base);
    return m_folder + '\\' + base + type;
}

/// By the machine's own means: some names would mean something else to the program.
void Parcel::put(const QString& name, const QByteArray& content) {
    const QString path = files::native(m_folder) + '/' + name;
    QFile::remove(path);  // perhaps a link
    if (QFile file(path); file.open(QIODevice::WriteOnly)) file.write(content);
}

void Parcel::addFile(const QString& name) {
    const trouble::Calm calm;
    const QString written = m_step.office.fileFromOutside("written.TXT");
    put(name, files::read(written));
    files::remove(written);
}

void Parcel::addLink(const QString& name) {
    const QString own = privateBase + GetExtension(name);
    QFile::link(files::native(files::exists(own) ? own : privateBase + ".TXT"),
                files::native(m_folder) + '/' + name);
}

QByteArray Parcel::sideFileOf(const DocRecord& document) {
    const trouble::Calm calm;
    const QString written = Office::outside() + "\\written.V_I";
    WriteTitleFile(document, TitleForm::Plain, written);
    QStringList lines = files::readLines(written);
    files::remove(written);
    if (m_step.chance.oneIn(3)) m_mischief.spoil(lines);
    QByteArray content = lines.join("\r\n").toUtf8();
    if (m_step.chance.oneIn(6)) m_mischief.spoil(content);
    return content;
}

void Parcel::addBeside(const QString& base) {
    static const QStringList extensions = {".LEA", ".CHR",  ".XCM", ".001", ".PLO", ".MPL", ".BAK", ".TXT",
                                           ".RFA", ".PDF~", ".PDF", ".HST", ".XML", ".SPL", ".DWG", ".lock"};
    const QString name = base + m_step.chance.among(extensions);
    if (isPartsListFile(name) || name.endsWith(".RFA") || name.endsWith(".HST")) {
        QStringList lines = {"1,P-1,4", "2,P-2,1", "3,NUT,8", privateBase + ".TXT", "BR-1001-A,01,MAIN"};
        m_mischief.spoil(lines);
        return m_step.chance.oneIn(4) ? addLink(name) : put(name, lines.join("\r\n").toUtf8());
    }
    m_step.chance.oneIn(4) ? addLink(name) : addFile(name);
}

QStringList Parcel::paths() const {
    QStringList paths;
    for (const QString& name : files::list(m_folder)) paths += m_folder + '\\' + name;
    return paths;
}

QString Parcel::packed() {
    return packed(Office::outside() + "\\Parcel.VZP");
}

QString Parcel::zipped(const DocRecord& document) {
    const QString name = files::cleanName(document.DWGNO).left(60);
    return packed(Office::outside() + '\\' + (m_step.chance.oneIn(3) ? "attachments" : name) + ".zip");
}

QString Parcel::packed(const QString& archive) {
    const trouble::Calm calm;
    QStringList own = paths();
    own.removeIf([](const QString& path) { return QFileInfo(files::native(path)).isSymLink(); });
    if (files::exists(archive)) files::remove(archive);
    if (m_step.chance.oneIn(2))
        packStrangely(own, archive, m_step.chance, m_mischief);
    else
        zips::pack(own, archive, {});
    if (m_step.chance.oneIn(4) && files::exists(archive)) {
        QByteArray content = files::read(archive);
        m_mischief.spoil(content);
        files::write(archive, content);
    }
    return archive;
}

}  // namespace life
