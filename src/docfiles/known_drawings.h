#pragma once

#include <optional>

#include <QString>

#include "platform/database/connection.h"

/// A revision of one of our drawings.
struct KnownDrawing {
    QString number, sheet, legend;
};
/// Of a row of documents that begins with these columns.
inline const QString columnsOfKnown = QStringLiteral("[DWGNO],[SHEETNO],[REVDESCRIPTION]");
[[nodiscard]] KnownDrawing knownDrawing(const database::Reader& row);

/// Our drawing whose files are named by this number, without its revision, and sheet: numbers may have signs
/// that no file name can. What we send out as "J-100_01_B" is J/100/B here. Of its revisions it is one in
/// force or planned, if there is any.
[[nodiscard]] std::optional<KnownDrawing> drawingOfFiles(const QString& drawing, const QString& sheet);

/// A file's name is read many times before the file is listed. Meanwhile the server is asked for each drawing
/// once.
class AsksOnce {
public:
    AsksOnce();
    ~AsksOnce();
    AsksOnce(const AsksOnce&) = delete;
    AsksOnce& operator=(const AsksOnce&) = delete;

private:
    const bool m_isFirst;
};
