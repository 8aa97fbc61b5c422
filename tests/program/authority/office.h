#pragma once

#include "foundation/provided.h"
#include "platform/ask/ask.h"
#include "program/authority/public_site.h"
#include "program/authority/story.h"
#include "program/life/chance.h"
#include "startup/data_sets.h"
#include "submissions/providers.h"
#include "support/portable_data_set.h"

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
    /// One that whoever is logged on may know of. Amendments have folders of their own, and are only met with
    /// their application.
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
    /// What somebody makes of a paper, beside whatever others make of it.
    [[nodiscard]] Paper nextOf(Paper paper) const;
    /// A paper that is registered from now on.
    void keep(const Paper& paper);
    /// Somebody has gone on with a paper, which is the same document still. The public sees what it was.
    void goesOn(const Paper& before, const Paper& now);
    void publish(const Paper& paper, const QString& reference);
    /// Also what the document was before.
    void unpublish(const Paper& paper);
    /// What waits to be published isn't any more. What was to be taken off before that still is.
    void takeBackRequest(const Paper& paper);
    [[nodiscard]] bool staysOff(const Paper& paper) const;
    void setOff(const Paper& paper, bool isOff) { takenOff[paper.drawing()][paper.revision] = isOff; }
    void passNight();
    [[nodiscard]] DataSetRecord laptop() const;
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
    QSet<QString> withdrawnToday;       ///< the texts of what the web site still shows until the night
    QMap<QString, QStringList> before;  ///< the texts that a document had before, by the present one
    /// By drawing and revision: what was taken off the web site by itself, or published again since. The next
    /// revisions are as the last one was.
    QMap<QString, QMap<int, bool>> takenOff;
    /// The drawings that only the manager may know of, each from that revision on.
    QMap<QString, int> restricted;
    /// From which revision on drawings have no reference of their own any more.
    QMap<QString, int> withoutReference;
    QMultiMap<QString, QString> examples;  ///< drawings of others that lie in an application's folder, too
    QMap<QString, QString> consulted;      ///< the folders in which others look at applications
    QList<Paper> listed;                   ///< what has come and isn't registered yet
    QString listedIn;                      ///< the transmittal that lists it
    QString takenHome;                     ///< the session in which somebody has papers on his laptop
    QList<std::pair<Paper, Paper>> writtenAtHome;  ///< what he has made there of which papers

private:
    [[nodiscard]] QString faultOfRegister(const QList<Document>& documents) const;
    [[nodiscard]] QString faultOfFolders(const QList<Document>& documents) const;
    [[nodiscard]] QString faultOfSite() const;

    mutable TestDataSet m_data;
    const PortableDataSet m_laptop{m_data};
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
[[nodiscard]] QList<Deed> deedsOfChanging();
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
