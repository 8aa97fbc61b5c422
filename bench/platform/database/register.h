#pragma once

#include <sqlite3.h>

#include <QTemporaryDir>

#include "platform/database/connection.h"

/// Half a million register rows twice: in a database of ours, and in one as the bare library would have it.
/// Made once for all benchmarks.
class Register {
public:
    static constexpr int rows = 500'000;
    static Register& get();

    [[nodiscard]] const QString& path() const { return m_path; }
    [[nodiscard]] sqlite3* bare() const { return m_bare; }
    /// Columns that hold texts of 100 characters, all empty at first.
    [[nodiscard]] static QStringList texts();
    [[nodiscard]] static QString number(int row) {
        return QStringLiteral("P-%1-%2").arg(row % 977, 3, 10, QChar('0')).arg(row, 6, 10, QChar('0'));
    }

private:
    Register();
    ~Register();

    QTemporaryDir m_folder;
    QString m_path;
    sqlite3* m_bare = nullptr;
};

/// A statement of the bare library.
class Bare {
public:
    Bare(sqlite3* database, const QByteArray& text);
    ~Bare() { sqlite3_finalize(m_statement); }
    Bare(const Bare&) = delete;
    Bare& operator=(const Bare&) = delete;

    void bind(int at, const QString& text);
    bool step();
    void reset() { sqlite3_reset(m_statement); }
    [[nodiscard]] QString text(int column) const {
        return QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(m_statement, column)),
                                 sqlite3_column_bytes(m_statement, column));
    }
    [[nodiscard]] sqlite3_stmt* get() const { return m_statement; }

private:
    sqlite3_stmt* m_statement = nullptr;
};
