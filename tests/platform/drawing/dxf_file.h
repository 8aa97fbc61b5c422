#pragma once

#include <QDataStream>
#include <QFile>
#include <QTemporaryDir>
#include <QtEndian>

#include "platform/drawing/formats.h"

/// Small drawings for tests. "LINE|8 WALLS|10 0|20 0" is an entity with its codes and values.
namespace dxf_file {

inline QByteArray record(const QByteArray& text) {
    QByteArray lines = "0\n";
    for (const QByteArray& part : text.split('|')) {
        const qsizetype blank = part.indexOf(' ');
        lines += lines.size() == 2 ? part + '\n' : part.left(blank) + '\n' + part.mid(blank + 1) + '\n';
    }
    return lines;
}

inline QByteArray records(const QList<QByteArray>& all) {
    QByteArray lines;
    for (const QByteArray& one : all) lines += record(one);
    return lines;
}

struct Parts {
    QList<QByteArray> entities, tables = {}, blocks = {}, objects = {};
    QByteArray header = {};  ///< "9 $INSUNITS|70 4"
};

inline QByteArray text(const Parts& parts) {
    QByteArray file;
    if (!parts.header.isEmpty()) file += record("SECTION|2 HEADER|" + parts.header) + record("ENDSEC");
    const QPair<const char*, const QList<QByteArray>*> sections[] = {{"TABLES", &parts.tables},
                                                                     {"BLOCKS", &parts.blocks},
                                                                     {"ENTITIES", &parts.entities},
                                                                     {"OBJECTS", &parts.objects}};
    for (const auto& [name, content] : sections)
        if (!content->isEmpty())
            file += record(QByteArray("SECTION|2 ") + name) + records(*content) + record("ENDSEC");
    return file + record("EOF");
}

/// The same file in the binary form, as far as these drawings use it.
inline QByteArray binary(const QByteArray& text) {
    QByteArray file("Drawing Binary DXF\r\n\x1a\0", 22);
    const QList<QByteArray> lines = text.split('\n');
    const auto put = [&](auto value) {
        value = qToLittleEndian(value);
        file.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    for (qsizetype n = 0; n + 1 < lines.size(); n += 2) {
        const int code = lines[n].toInt();
        put(qint16(code));
        if ((code >= 10 && code < 60) || (code >= 210 && code < 240)) {
            const double value = lines[n + 1].toDouble();
            quint64 bits;
            memcpy(&bits, &value, sizeof bits);
            put(bits);
        } else if (code >= 60 && code < 80) {
            put(qint16(lines[n + 1].toInt()));
        } else if (code >= 90 && code < 100) {
            put(qint32(lines[n + 1].toInt()));
        } else {
            file += lines[n + 1] + '\0';
        }
    }
    return file;
}

/// Numbers as the drawing commands of a proxy entity have them.
template <typename... Numbers>
inline QByteArray packed(Numbers... numbers) {
    QByteArray bytes;
    QDataStream stream(&bytes, QDataStream::WriteOnly);
    stream.setByteOrder(QDataStream::LittleEndian);
    (stream << ... << numbers);
    return bytes;
}

/// An entity of an unknown kind with such commands, in two pieces, and with data of its own behind them.
inline QByteArray proxy(const QList<QPair<int, QByteArray>>& commands) {
    QByteArray list;
    for (const auto& [command, data] : commands) list += packed(int(data.size()) + 8, command) + data;
    list.prepend(packed(int(list.size()) + 8, int(commands.size())));
    return "DOOR|92 " + QByteArray::number(list.size()) + "|310 " + list.left(10).toHex() + "|310 " +
           list.mid(10).toHex() + "|93 8|310 FF";
}

/// An open file with these bytes, gone when the test ends.
class Opened {
public:
    explicit Opened(const QByteArray& bytes) {
        const QString path = m_folder.filePath("drawing.dxf");
        QFile file(path);
        if (!file.open(QFile::WriteOnly) || file.write(bytes) != bytes.size()) qFatal("can't write");
        file.close();
        const drawing::Format* format = drawing::formatOf(path, ".DXF");
        if (!format) qFatal("no reader");
        m_document = format->open(path, m_stop);
    }
    drawing::Document* operator->() const { return m_document.get(); }

    [[nodiscard]] QImage picture(int page, const QRectF& part, QSize size,
                                 const drawing::Look& look = {}) const {
        QImage image(size, QImage::Format_RGB32);
        image.fill(look.background);
        m_document->draw(page, part, look, image, m_stop);
        return image;
    }

private:
    QTemporaryDir m_folder;
    drawing::Stop m_stop;
    std::unique_ptr<drawing::Document> m_document;
};

}  // namespace dxf_file
