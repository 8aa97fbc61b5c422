#pragma once

#include "foundation/provided.h"
#include "foundation/user.h"
#include "lifecycle/placed_items.h"
#include "program/life/chance.h"
#include "program/life/state.h"
#include "startup/data_sets.h"
#include "submissions/providers.h"
#include "support/both_kinds.h"
#include "support/portable_data_set.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/outbound/outbound_transmittal.h"
#include "workflow/gates.h"
#include "workflow/unsigned.h"

namespace life {

/// A computer that people take along, with a data set and a clock of its own.
struct Laptop {
    QString name;
    PortableDataSet data;
    int clockIsOffBy = 0;   ///< seconds
    bool isSpoilt = false;  ///< its databases say what a stranger wanted
};

class Office;

/// Somebody has taken a laptop away, and works there on its own data set.
class AtLaptop {
public:
    AtLaptop(Office& office, const Laptop& laptop);
    ~AtLaptop();
    AtLaptop(const AtLaptop&) = delete;
    AtLaptop& operator=(const AtLaptop&) = delete;

private:
    static void use(const DataSet& set, const QString& kind);

    Office& m_office;
    DataSetChoice m_before;
    const QString m_provider, m_kind;
};

/// The pages on which somebody sends and receives. They stay as they are from one transmittal to the next.
struct Pages {
    OutboundTransmittal outbound;
    Delivery inbound;
};

/// Some people who keep their drawings in four registers, on files or on a server, and the laptops that they
/// take along. The seed decides how the site is set up.
class Office {
public:
    /// Unless it is said, the seed also decides where the tables lie, and whether the site has bad luck.
    explicit Office(quint64 seed, const QDateTime& begins = QDateTime::currentDateTime(),
                    std::optional<bool> onServer = {}, bool onShare = false);
    ~Office();
    Office(const Office&) = delete;
    Office& operator=(const Office&) = delete;

    [[nodiscard]] static QStringList people();
    /// Each works at a computer of his own, so an edit session of one leaves the others alone. Some have two.
    void logOn(const QString& person);
    /// Whose computer he works at.
    [[nodiscard]] QString computerOf(const QString& person) const {
        return m_sharesComputer && person == u"ENGINEER" ? QString("LEADER") : person;
    }
    bool atSecondComputer = false;
    void letTimePass(int seconds);

    /// Adds a line to a file, as a person does who works on it. Whatever becomes of the file, that line must
    /// stay.
    void write(const QString& path);
    /// What others have written meanwhile, in processes of their own, has lines of its own.
    void countOn() { m_lines += 100; }
    /// A file that somebody outside has sent or made, and where such files reach this person.
    [[nodiscard]] QString fileFromOutside(const QString& name);
    /// Makes the .PDF beside a drawing, as it is now. Some programs put the layout's name behind its own.
    void plot(const QString& drawing, const QString& layout = {});
    [[nodiscard]] static QString outside();

    /// Of who is logged on.
    [[nodiscard]] Pages& pages() { return m_pages[glb_strUserName]; }

    /// The workstation's list has one data set of each name; two laptops may use the same.
    [[nodiscard]] DataSetRecord dataSetOf(const Laptop& laptop) const;

    [[nodiscard]] State state() const;
    [[nodiscard]] TestDataSet& data() { return m_data; }
    [[nodiscard]] bool hasBadLuck() const { return m_hasBadLuck; }
    [[nodiscard]] bool isOnShare() const { return m_isOnShare; }  ///< where others may put links
    [[nodiscard]] QString described() const;                      ///< how this one differs from others

    std::vector<std::unique_ptr<Laptop>> laptops;
    QList<std::function<void()>> traces;  ///< what somebody has prepared on the share, each with its end

private:
    friend class AtLaptop;
    static void save(const QString& path, const QByteArray& content);
    void moveToShare();
    void addLaptop(int number, const QString& dataSet, int clockIsOffBy);
    void setUp(Chance& chance, quint64 seed);

    struct Gates : workflow::Gates {
        void showWorkflow(const QString&) override {}
    } m_gates;
    const Provided<WorkflowGates> m_provided{m_gates};
    workflow::Unsigned m_notes;
    const Provided<UnsignedNotes> m_providedNotes{m_notes};
    ForTransmittals m_applications;
    const Provided<Applications> m_providedApplications{m_applications};
    ForLifeCycle m_publishing;
    const Provided<Publishing> m_providedPublishing{m_publishing};
    struct Items : PlacedItems {
        void move(const DocKey& from, const DocKey& to) override;
    } m_items;
    const Provided<PlacedItems> m_providedItems{m_items};
    mutable TestDataSet m_data;
    std::optional<MovedToServer> m_server;
    QDateTime m_now;
    int m_clockIsOffBy = 0;  ///< where people work now
    int m_lines = 0;
    bool m_hasBadLuck = false, m_sharesComputer = false, m_isOnShare = false;
    const QString m_startedIn = QDir::currentPath();
    QStringList m_described;
    std::map<QString, Pages> m_pages;
};

namespace registers {
inline const QString letters = "LETTERS", numbers = "NUMBERS", padded = "PADDED", listed = "LISTED";
inline const QStringList all = {letters, numbers, padded, listed};
}  // namespace registers

inline const QString medium = "C:\\Disc";
/// On which new drawings may begin.
inline const QString blankSheet = "A1";

}  // namespace life
