#pragma once

#include <QFile>
#include <memory>

/// A file on its way to its place: written beside it, checked, then swapped in. Until keep() is called,
/// leaving the scope puts back what was there before. Paths are paths of the machine.
class Incoming {
public:
    enum class For { Folder, User };  ///< who may read it: whoever may use the folder, or this user alone
    explicit Incoming(const QString& target, For whom = For::Folder);
    /// Takes the place of a link, wherever that leads.
    [[nodiscard]] static std::unique_ptr<Incoming> insteadOfLink(const QString& link) {
        return std::unique_ptr<Incoming>(new Incoming(link, link));
    }
    ~Incoming();
    Incoming(const Incoming&) = delete;
    Incoming& operator=(const Incoming&) = delete;

    void write(const QByteArray& content);
    /// Takes over the content and the modification time of another file. That one may be write-protected,
    /// by whoever looks at it or because it came on a disc; people go on with the copy. No later time than
    /// the given one is taken over.
    void copyFrom(const QString& source, const QDateTime& latest = {});

    /// Where the new content lies until it is swapped in, and where it goes.
    [[nodiscard]] const QString& temporary() const { return m_temporary; }
    [[nodiscard]] const QString& target() const { return m_target; }

    /// Remembers the old content, for steps that may still fail after swapIn().
    void holdOld();
    void swapIn();
    void keep();

private:
    /// The old content, beside its place, to which it may come back.
    Incoming(const QString& beside, const QString& place)
        : m_whom(For::Folder), m_target(beside), m_place(place) {}
    void open();
    void close();

    For m_whom;
    QString m_target, m_place, m_temporary, m_old;
    QFile m_file;
    bool m_replaces = false, m_swapped = false, m_kept = false;
};
