#pragma once

#include <memory>

namespace life {

/// Bad luck with disks and databases.
namespace trouble {

/// From now on databases are opened in such a way that their statements and commits can fail, too.
void reachDatabases();
void leaveDatabases();

/// For as long as this lives, one write fails: a statement, a commit, or a file that is copied, moved or
/// deleted. If it lasts, so does everything that is written after it.
class Ahead {
public:
    Ahead(int writesBefore, bool lasts);
    ~Ahead();
    Ahead(const Ahead&) = delete;
    Ahead& operator=(const Ahead&) = delete;

private:
    std::shared_ptr<void> m_files;
};

/// What a person does beside the program always succeeds.
class Calm {
public:
    Calm();
    ~Calm();
    Calm(const Calm&) = delete;
    Calm& operator=(const Calm&) = delete;

private:
    bool m_before, m_counted;
};

}  // namespace trouble

}  // namespace life
