#pragma once

#include <QString>

struct sqlite3;

namespace database::file {

/// A database's folder, held open as long as the database is. The engine finds its journals there alone:
/// whoever may write to a share could turn a link on the way meanwhile, and have it take a journal of a
/// person's own, or leave one beside the settings there.
class HeldPlace {
public:
    explicit HeldPlace(const QString& path);
#ifndef Q_OS_WIN
    ~HeldPlace();
#endif
    HeldPlace(const HeldPlace&) = delete;
    HeldPlace& operator=(const HeldPlace&) = delete;

    /// By what name the engine is to open the database.
    [[nodiscard]] const QByteArray& name() const {
        return m_name;
    }

private:
#ifndef Q_OS_WIN
    int m_folder = -1;
#endif
    QByteArray m_name;
};

/// Whether a name is one of these, which leads there without any link.
[[nodiscard]] bool isHeld(const char* name);

/// Where an open database really lies.
[[nodiscard]] QString placeOf(sqlite3* database);

}  // namespace database::file
