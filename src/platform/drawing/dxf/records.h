#pragma once

#include <QFile>
#include <string_view>
#include <vector>

#include "platform/drawing/document.h"

namespace drawing::dxf {

/// Names are alike in any letter case: this is one to compare.
[[nodiscard]] QByteArray key(std::string_view name);

/// A drawing file, record by record: an entity, a layer, a mark between sections. A record is a name and the
/// values below it, each with a code that says what it means. The file is read block by block, so that it may
/// be changed or cut off by others meanwhile; values are only looked at when somebody asks for them.
class Records {
public:
    struct Value {
        int code;
        quint32 at, length;
    };

    Records(const QString& file, const Stop& stop);

    /// Goes to the next record; false at the end of the file.
    [[nodiscard]] bool next();
    /// Whether the file ended in the middle of the present record.
    [[nodiscard]] bool cutOff() const { return m_cutOff; }
    /// Whether the present record ends at a line that has no place there. Reading goes on at the next record.
    [[nodiscard]] bool damaged() const { return m_damaged; }

    [[nodiscard]] std::string_view name() const { return m_name; }
    [[nodiscard]] const std::vector<Value>& values() const { return m_values; }

    // The first value of a code.
    [[nodiscard]] bool has(int code) const { return find(code) != nullptr; }
    [[nodiscard]] double real(int code, double otherwise = 0) const;
    [[nodiscard]] int whole(int code, int otherwise = 0) const;
    [[nodiscard]] std::string_view text(int code) const;
    [[nodiscard]] QPointF point(int code) const { return {real(code), real(code + 10)}; }
    /// The number by which a record is known to others; 0 for none. That of the last value of a code.
    [[nodiscard]] quint64 handle(int code) const;
    /// The present record's own.
    [[nodiscard]] quint64 handle() const;
    /// All of a code.
    [[nodiscard]] std::vector<QPointF> points(int code) const;

    [[nodiscard]] double real(const Value& value) const;
    [[nodiscard]] int whole(const Value& value) const;
    [[nodiscard]] quint64 handle(const Value& value) const;
    [[nodiscard]] std::string_view text(const Value& value) const;
    [[nodiscard]] QByteArray bytes(const Value& value) const;

private:
    enum class Step { Read, NeedMore, Bad };

    [[nodiscard]] const Value* find(int code) const;
    /// NeedMore only at the end of the file.
    [[nodiscard]] Step read(Value& value);
    /// Passes over lines until a record begins; false when none does.
    [[nodiscard]] bool findRecord();
    [[nodiscard]] Step readText(Value& value);
    [[nodiscard]] Step readBinary(Value& value);
    /// Fetches the next block behind what is still needed; false when there is none.
    [[nodiscard]] bool fetch();

    QFile m_file;
    const Stop& m_stop;
    std::vector<char> m_buffer;
    std::vector<Value> m_values;  ///< their places count from the start of the record
    std::string_view m_name;
    std::size_t m_start = 0, m_at = 0, m_end = 0;
    int m_codeBytes = 0;  ///< of a binary file: 1 or 2; 0 where the file is text
    bool m_all = false, m_cutOff = false, m_damaged = false;
};

}  // namespace drawing::dxf
