#include "platform/drawing/dxf/records.h"

#include <QtEndian>
#include <charconv>
#include <cstring>
#include <utility>

#include "platform/drawing/shared_file.h"
#include "platform/values/failure.h"

namespace drawing::dxf {

namespace {

constexpr std::size_t block = 1u << 20, largestRecord = 256u << 20;
constexpr qint64 binaryMark = 22;
constexpr int remark = 999;

enum class Type { Text, Real, Int16, Int32, Int64, Byte, Chunk };

/// How a binary file stores the values of a code.
Type typeOf(int code) {
    struct Range {
        int last;
        Type type;
    };
    static constexpr Range ranges[] = {
        {9, Type::Text},    {59, Type::Real},    {79, Type::Int16},  {99, Type::Int32},  {109, Type::Text},
        {149, Type::Real},  {159, Type::Text},   {169, Type::Int64}, {179, Type::Int16}, {209, Type::Text},
        {239, Type::Real},  {269, Type::Text},   {289, Type::Int16}, {299, Type::Byte},  {309, Type::Text},
        {319, Type::Chunk}, {369, Type::Text},   {389, Type::Int16}, {399, Type::Text},  {409, Type::Int16},
        {419, Type::Text},  {429, Type::Int32},  {439, Type::Text},  {459, Type::Int32}, {469, Type::Real},
        {1003, Type::Text}, {1004, Type::Chunk}, {1009, Type::Text}, {1059, Type::Real}, {1070, Type::Int16},
        {1071, Type::Int32}};
    for (const Range& range : ranges)
        if (code <= range.last) return range.type;
    return Type::Text;
}

std::string_view trimmed(std::string_view text) {
    while (!text.empty() && (text.front() == ' ' || text.front() == '\t')) text.remove_prefix(1);
    while (!text.empty() && (text.back() == ' ' || text.back() == '\t')) text.remove_suffix(1);
    return text;
}

bool isName(std::string_view text) {
    const auto letter = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
    text = trimmed(text);
    return !text.empty() && (letter(text.front()) || text.starts_with("3D"));
}

}  // namespace

QByteArray key(std::string_view name) {
    return QByteArray(name.data(), qsizetype(name.size())).trimmed().toLower();
}

Records::Records(const QString& file, const Stop& stop) : m_file(file), m_stop(stop) {
    openShared(m_file, QFile::Unbuffered);
    const QByteArray start = m_file.peek(binaryMark + 2);
    if (start.mid(7, 15) == QByteArray(" Binary DXF\r\n\x1a\0", 15)) {
        // Older files use one byte for a code: the first record is then 0, "SECTION".
        m_codeBytes = start.endsWith('S') ? 1 : 2;
        m_file.seek(binaryMark);
    } else if (start.startsWith("\xEF\xBB\xBF")) {
        m_file.seek(3);  // editors mark a text in UTF-8 so
    }
}

bool Records::next() {
    m_values.clear();
    m_name = {};
    Value value{};
    if (std::exchange(m_damaged, false) && !findRecord()) return false;
    // What stands before the first name of a file belongs to nothing.
    do {
        m_start = m_at;
        if (read(value) != Step::Read) return false;
    } while (value.code != 0);
    const Value name = value;
    for (;;) {
        const std::size_t length = m_at - m_start;
        const Step step = read(value);
        // After a stray number, values are taken for codes and codes for names.
        m_damaged = step == Step::Bad ||
                    (step == Step::Read && value.code == 0 && m_codeBytes == 0 && !isName(text(value)));
        m_cutOff = step == Step::NeedMore;
        if (m_damaged || m_cutOff) {
            m_at = m_start + length;
            break;
        }
        if (value.code == 0) {
            m_at = m_start + length;  // it is read again as the next record's name
            break;
        }
        if (value.code != remark) m_values.push_back(value);
    }
    m_name = trimmed(text(name));
    return true;
}

bool Records::findRecord() {
    for (;;) {
        m_start = m_at;
        Value value{};
        const Step step = read(value);
        if (step == Step::NeedMore) return false;
        m_at = m_start;
        if (step == Step::Read && value.code == 0 && isName(text(value))) return true;
        const auto* end = static_cast<const char*>(std::memchr(m_buffer.data() + m_at, '\n', m_end - m_at));
        m_at = end ? std::size_t(end - m_buffer.data()) + 1 : m_end;
    }
}

Records::Step Records::read(Value& value) {
    for (;;) {
        const Step step = m_codeBytes > 0 ? readBinary(value) : readText(value);
        if (step != Step::NeedMore || !fetch()) return step;
    }
}

Records::Step Records::readText(Value& value) {
    const char* at = m_buffer.data() + m_at;
    const char* const end = m_buffer.data() + m_end;
    while (at < end && (*at == ' ' || *at == '\t')) ++at;
    const bool negative = at < end && *at == '-';
    if (negative) ++at;
    int code = 0;
    const char* const digits = at;
    while (at < end && *at >= '0' && *at <= '9' && at - digits < 6) code = code * 10 + (*at++ - '0');
    const bool any = at > digits;
    while (at < end && (*at == ' ' || *at == '\r')) ++at;
    if (at == end) return Step::NeedMore;
    if (*at != '\n' || !any) return Step::Bad;
    ++at;
    const char* stop =
        at < end ? static_cast<const char*>(std::memchr(at, '\n', std::size_t(end - at))) : nullptr;
    const char* after = stop ? stop + 1 : end;
    if (!stop) {
        if (!m_all || at == end) return Step::NeedMore;
        stop = end;
    }
    m_at = std::size_t(after - m_buffer.data());
    if (stop > at && stop[-1] == '\r') --stop;
    value = {negative ? -code : code, quint32(at - m_buffer.data() - std::ptrdiff_t(m_start)),
             quint32(stop - at)};
    return Step::Read;
}

Records::Step Records::readBinary(Value& value) {
    std::size_t at = m_at;
    const auto left = [&] { return m_end - at; };
    const auto* bytes = reinterpret_cast<const uchar*>(m_buffer.data());
    if (left() < 3) return Step::NeedMore;
    int code = bytes[at];
    at += 1;
    if (m_codeBytes == 2 || code == 255) {
        if (m_codeBytes == 2) --at;
        code = qFromLittleEndian<qint16>(bytes + at);
        at += 2;
    }
    std::size_t length = 0, skipped = 0;
    switch (typeOf(code)) {
        case Type::Text: {
            const void* end = left() ? std::memchr(bytes + at, 0, left()) : nullptr;
            if (!end) return Step::NeedMore;
            length = std::size_t(static_cast<const uchar*>(end) - (bytes + at));
            skipped = 1;
            break;
        }
        case Type::Real:
        case Type::Int64:
            length = 8;
            break;
        case Type::Int32:
            length = 4;
            break;
        case Type::Int16:
            length = 2;
            break;
        case Type::Byte:
            length = 1;
            break;
        case Type::Chunk:
            if (left() < 1) return Step::NeedMore;
            length = bytes[at++];
            break;
    }
    if (left() < length + skipped) return Step::NeedMore;
    value = {code, quint32(at - m_start), quint32(length)};
    m_at = at + length + skipped;
    return Step::Read;
}

bool Records::fetch() {
    if (m_all) return false;
    if (m_stop.asked()) throw Failure(QStringLiteral("Reading the drawing was stopped."));
    if (m_start > 0) {
        std::memmove(m_buffer.data(), m_buffer.data() + m_start, m_end - m_start);
        m_at -= m_start;
        m_end -= m_start;
        m_start = 0;
    }
    if (m_buffer.size() < m_end + block) {
        if (m_end > largestRecord)
            throw Failure(QStringLiteral("The drawing is damaged: a part of it is larger than can be read."));
        m_buffer.resize(qMax(m_end * 2, m_end + block));
    }
    const qint64 got = m_file.read(m_buffer.data() + m_end, block);
    if (got < 0)
        throw Failure(QStringLiteral("The drawing can't be read: ") + m_file.errorString(), failures::device);
    m_end += std::size_t(got);
    // Another round lets a last line without an end be taken as it is.
    m_all = got == 0;
    return true;
}

const Records::Value* Records::find(int code) const {
    for (const Value& value : m_values) {
        if (value.code == code) return &value;
        if (value.code == 101) break;  // an object inside this one, with codes of its own
    }
    return nullptr;
}

double Records::real(int code, double otherwise) const {
    const Value* value = find(code);
    return value ? real(*value) : otherwise;
}

int Records::whole(int code, int otherwise) const {
    const Value* value = find(code);
    return value ? whole(*value) : otherwise;
}

std::string_view Records::text(int code) const {
    const Value* value = find(code);
    return value ? text(*value) : std::string_view();
}

std::string_view Records::text(const Value& value) const {
    return {m_buffer.data() + m_start + value.at, value.length};
}

QByteArray Records::bytes(const Value& value) const {
    const QByteArray raw(text(value).data(), qsizetype(value.length));
    return m_codeBytes > 0 ? raw : QByteArray::fromHex(raw);
}

quint64 Records::handle(int code) const {
    quint64 number = 0;
    for (const Value& value : m_values)
        if (value.code == code) number = handle(value);
    return number;
}

quint64 Records::handle() const {
    constexpr std::size_t near = 4;
    for (std::size_t n = 0; n < qMin(near, m_values.size()); ++n)
        if (m_values[n].code == 5) return handle(m_values[n]);
    return 0;
}

quint64 Records::handle(const Value& value) const {
    const std::string_view digits = trimmed(text(value));
    quint64 number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number, 16);
    return number;
}

std::vector<QPointF> Records::points(int code) const {
    std::vector<QPointF> all;
    for (const Value& value : m_values) {
        if (value.code == code) all.emplace_back(real(value), 0);
        if (value.code == code + 10 && !all.empty()) all.back().setY(real(value));
    }
    return all;
}

double Records::real(const Value& value) const {
    const std::string_view raw = text(value);
    if (m_codeBytes > 0) {
        const Type type = typeOf(value.code);
        if (type != Type::Real) return type == Type::Text ? 0 : whole(value);
        return qFromLittleEndian<double>(raw.data());
    }
    std::string_view digits = trimmed(raw);
    if (digits.starts_with('+')) digits.remove_prefix(1);
    double number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
}

int Records::whole(const Value& value) const {
    const std::string_view raw = text(value);
    if (m_codeBytes > 0) switch (typeOf(value.code)) {
            case Type::Int16:
                return qFromLittleEndian<qint16>(raw.data());
            case Type::Int32:
                return qFromLittleEndian<qint32>(raw.data());
            case Type::Int64:
                return int(qFromLittleEndian<qint64>(raw.data()));
            case Type::Byte:
                return uchar(raw.front());
            default:
                return 0;
        }
    std::string_view digits = trimmed(raw);
    if (digits.starts_with('+')) digits.remove_prefix(1);
    int number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
}

}  // namespace drawing::dxf
