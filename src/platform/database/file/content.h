#pragma once

#include <QIODevice>

#include "platform/database/file/held_place.h"

struct sqlite3;
struct sqlite3_file;

namespace database::file {

/// The bytes of a database file, read through the engine. While a file is open, this program must not open
/// and close it in any other way: that would end all locks that the engine has on it, and changes could be
/// lost.
class Content : public QIODevice {
public:
    /// A Failure when the file can't be opened.
    explicit Content(const QString& path);
    ~Content() override;

    [[nodiscard]] qint64 size() const override;

protected:
    qint64 readData(char* data, qint64 most) override;
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    HeldPlace m_held;
    sqlite3* m_database = nullptr;
    sqlite3_file* m_file = nullptr;
};

}  // namespace database::file
