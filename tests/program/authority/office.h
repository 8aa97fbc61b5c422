#pragma once

#include "foundation/provided.h"
#include "platform/ask/ask.h"
#include "program/authority/public_site.h"
#include "program/authority/story.h"
#include "program/life/chance.h"
#include "submissions/providers.h"
#include "support/data_set.h"

namespace authority {

/// Reads what he is told, and agrees.
class Officer : public ask::Person {
public:
    Officer() { ask::answeredBy(this); }
    ~Officer() override { ask::answeredBy(nullptr); }
    ask::Answer message(const ask::Message& message) override;
    std::optional<QString> input(const ask::Input& input) override { return input.value; }
    QStringList files(const ask::FileChoice&) override { return {}; }

    [[nodiscard]] bool wasTold(const QString& text) const { return !told.filter(text).isEmpty(); }

    QStringList told;
};

/// The authority, and what its people know by heart: which paper belongs to which application, and what they
/// have published.
class Office {
public:
    explicit Office(quint64 seed);
    ~Office();
    Office(const Office&) = delete;
    Office& operator=(const Office&) = delete;

    /// What doesn't hold any more; empty when all is as it should be.
    [[nodiscard]] QString fault() const;

    void logOn(const QString& person);

    using Fits = std::function<bool(const Document&)>;
    /// One that whoever is logged on may know of.
    [[nodiscard]] std::optional<Document> pick(const Fits& fits);
    [[nodiscard]] QList<Document> all(const Fits& fits) const;
    /// The revision of an application's form, or of a submission's overview, that is in force.
    [[nodiscard]] static std::optional<Document> holderOf(const QString& application,
                                                          const QList<Document>& documents = registered());

    [[nodiscard]] static bool isClosed(const QString& application) {
        const auto holder = holderOf(application);
        return holder && holder->isArchived();
    }

    /// A file of this paper, as it reaches somebody. All applicants call their site plans alike.
    [[nodiscard]] QString fileOf(const Paper& paper);
    /// A paper that is registered from now on.
    void keep(const Paper& paper);
    void say(const QString& text) { told += text; }
    void blame(const QString& text) {
        if (blamed.isEmpty()) blamed = text;
    }

    life::Chance chance{0};
    Officer officer;
    PublicSite site;
    QStringList told;
    QString blamed;

    QMap<QString, QString> references;  ///< by application, once it has one
    QSet<QString> kept;                 ///< the texts of all papers that must lie somewhere
    QSet<QString> everKept;             ///< the same, and what has been recycled
    QMap<QString, QString> published;   ///< by their texts, with their references
    QSet<QString> takenOff;             ///< the texts of what was taken off the web site by itself
    /// The drawings that only the manager may know of, each from that revision on.
    QMap<QString, int> restricted;
    /// From which revision on drawings have no reference of their own any more.
    QMap<QString, int> withoutReference;
    QMultiMap<QString, QString> examples;  ///< drawings of others that lie in an application's folder, too
    QMap<QString, QString> consulted;      ///< the folders in which others look at applications

private:
    [[nodiscard]] QString faultOfRegister(const QList<Document>& documents) const;
    [[nodiscard]] QString faultOfFolders(const QList<Document>& documents) const;
    [[nodiscard]] QString faultOfSite() const;

    TestDataSet m_data;
    int m_files = 0;
    ForLifeCycle m_publishing;
    const Provided<Publishing> m_providedPublishing{m_publishing};
    ForDeletion m_deletion;
    const Provided<WebSite> m_providedDeletion{m_deletion};
    ForTransmittals m_applications;
    const Provided<Applications> m_providedApplications{m_applications};
};

struct Deed {
    const char* name;
    int weight;
    void (*play)(Office&);
};
[[nodiscard]] QList<Deed> deedsOfApplicants();
[[nodiscard]] QList<Deed> deedsOfAdding();
[[nodiscard]] QList<Deed> deedsOnPapers();
[[nodiscard]] QList<Deed> deedsOnWebSite();

/// Registers a file as a document with this record's number and description. Nothing when it isn't, which is
/// a fault.
[[nodiscard]] std::optional<DocRecord> registerFile(Office& office, const Paper& paper, DocRecord record);

/// Takes a file that comes in an ordinary delivery for a document that it has to do with. False when the
/// solution isn't offered.
[[nodiscard]] bool receiveAs(Office& office, const QString& file, const DocRecord& document,
                             const QString& solution);

}  // namespace authority
