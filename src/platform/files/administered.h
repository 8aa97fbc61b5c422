#pragma once

#include <QString>
#include <QTemporaryDir>
#include <memory>

namespace files {

/// A file in a folder where everybody may write, held open: one that was put in its place after it was looked
/// at is never the one that is used.
class Administered {
public:
    explicit Administered(const QString& path);
    ~Administered();
    Administered(const Administered&) = delete;
    Administered& operator=(const Administered&) = delete;

    /// Whether it can only come from an administrator: it belongs to one, and nobody else may write to it. A
    /// link never does, since it says nothing of who made it.
    explicit operator bool() const { return m_isAdministrators; }
    /// Leads to this very file for as long as it is held; empty if it isn't an administrator's.
    [[nodiscard]] QString path() const;
    /// The same to start it. It may find what lies beside it only if nobody else can put anything there.
    [[nodiscard]] QString program();

private:
#ifdef Q_OS_WIN
    void* m_handle = nullptr;
    QString m_path;
#else
    int m_handle = -1;
    std::unique_ptr<QTemporaryDir> m_copy;
#endif
    bool m_isAdministrators = false;
};

/// Whether only administrators can have put something there, also where a link leads elsewhere, perhaps by
/// way of another one.
[[nodiscard]] bool isAdministeredPlace(const QString& path);

/// What an administrator has to do for that, with the machine's own words.
[[nodiscard]] QString howToAdminister(const QString& path);

}  // namespace files
