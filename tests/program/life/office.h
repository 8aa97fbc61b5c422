#pragma once

#include "program/life/chance.h"
#include "program/life/state.h"
#include "support/both_kinds.h"
#include "support/portable_data_set.h"

namespace life {

/// A computer that people take along, with a data set and a clock of its own.
struct Laptop {
    PortableDataSet data;
    int clockIsOffBy = 0;  ///< seconds
};

/// Some people who keep their drawings in four registers, on files or on a server, and the laptops that they
/// take along. The seed decides how the site is set up.
class Office {
public:
    explicit Office(quint64 seed);
    ~Office();
    Office(const Office&) = delete;
    Office& operator=(const Office&) = delete;

    [[nodiscard]] static QStringList people();
    /// Each works at a computer of his own, so an edit session of one leaves the others alone.
    void logOn(const QString& person);
    void letTimePass(int seconds);

    /// Adds a line to a file, as a person does who works on it. Whatever becomes of the file, that line must
    /// stay.
    void write(const QString& path, int clockIsOffBy = 0);
    /// A file that somebody outside has sent or made.
    [[nodiscard]] QString fileFromOutside(const QString& name);

    [[nodiscard]] State state() const;
    [[nodiscard]] QString described() const;  ///< how this one differs from others

    std::vector<std::unique_ptr<Laptop>> laptops;

private:
    void setUp(Chance& chance);
    void setUpWorkflow() const;

    TestDataSet m_data;
    std::optional<MovedToServer> m_server;
    QDateTime m_now;
    int m_lines = 0;
    QStringList m_described;
};

namespace registers {
inline const QString letters = "LETTERS", numbers = "NUMBERS", padded = "PADDED", listed = "LISTED";
inline const QStringList all = {letters, numbers, padded, listed};
}  // namespace registers

inline const QString outside = "C:\\Outside", medium = "C:\\Disc";

}  // namespace life
