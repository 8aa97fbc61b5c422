#include "desktop/tray_loader.h"

#include <QElapsedTimer>

#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/state.h"
#include "foundation/db_access.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "register/trays.h"
#include "startup/result_security.h"

namespace {

constexpr qsizetype atOnce = 1000;
constexpr int betweenEvents = 50;  ///< milliseconds: windows are alive, and not painted more than is seen

/// Shows how far a load is, in the desktop window or, before that is up, in the please-wait window.
class Progress {
public:
    Progress() { say("Loading Desktop"); }
    ~Progress() {
        if (m_line)
            m_line->progress(0, {});
        else
            Displaymes({});
    }
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;

    void begin(qsizetype documents) {
        m_documents = documents;
        say(QString("Loading %1 documents to your desktop").arg(documents));
        show(0);
    }
    void show(qsizetype done) {
        if (!m_line) return ShowWaitProgress(int(done), int(m_documents));
        const int share = int(100 * done / m_documents);
        m_line->progress(share, QString(done > 0 ? " %1%" : "%1%").arg(share));
    }
    void end(const QString& message) {
        if (m_line) m_line->show(message);
    }

private:
    void say(const QString& message) {
        if (m_line)
            m_line->show(message);
        else
            Displaymes(message, "LOAD");
    }

    StatusLine* m_line = statusLine();
    qsizetype m_documents = 0;
};

/// What is set while a list loads.
class Loading {
public:
    Loading() {
        glb_blnBusy = true;
        glbInterrupt = false;
        m_pointer.emplace();
    }
    ~Loading() { glb_blnBusy = false; }
    Loading(const Loading&) = delete;
    Loading& operator=(const Loading&) = delete;

    ask::Answer ask(const ask::Message& question) {
        m_pointer.reset();
        const ask::Answer answer = ask::message(question);
        m_pointer.emplace();
        return answer;
    }

private:
    std::optional<waits::Busy> m_pointer;
};

struct Entry {
    DocKey document;
    bool ticked = false;
    bool operator==(const Entry&) const = default;
};

QList<Entry> readTray(int desk) {
    QList<Entry> entries;
    attempt("LoadDesktop:", [&] {
        auto row = desktopDb().read("SELECT [DWGNO],[SHEETNO],[DBSOURCE],[SELECTED] FROM [" +
                                    deskTable(desk) + "] WHERE [DISPLAY] <> 0 ORDER BY [DWGNO],[SHEETNO]");
        while (row.next()) {
            const Entry entry{{fnSafeTrim(row.text(0)), row.text(1).trimmed(), row.text(2).trimmed()},
                              row.boolean(3)};
            if (!entry.document.DWGNO.isEmpty() && (entries.isEmpty() || entries.last() != entry))
                entries.append(entry);
        }
    });
    return entries;
}

/// Those that the person may know of; all, if that can't be told now.
QList<Entry> knownAmong(const QList<Entry>& entries) {
    QList<DocKey> documents;
    documents.reserve(entries.size());
    for (const Entry& entry : entries) documents.append(entry.document);
    QList<bool> known;
    if (!quietly([&] { known = mayKnowOf(documents); })) return entries;
    QList<Entry> some;
    for (qsizetype i = 0; i < entries.size(); ++i)
        if (known[i]) some.append(entries[i]);
    return some;
}

/// What the person wants of a tray; nothing when he cancels. He isn't asked about documents that he won't
/// see.
std::optional<QList<Entry>> wanted(const QList<Entry>& entries, Loading& loading) {
    const int most = glb_UserDeskSettings.Truncate;
    if (std::exchange(glb_blnWholeList, false) || entries.size() <= most) return entries;
    const QList<Entry> documents = knownAmong(entries);
    if (documents.size() <= most) return documents;
    const auto answer = loading.ask(
        {.text = QString("There are  %1 documents about to load to your\r\n desktop. Truncate to %2 ?")
                     .arg(documents.size())
                     .arg(most),
         .icon = ask::Icon::Question,
         .buttons = ask::Buttons::YesNoCancel,
         .title = "Large Number of Drawings to Load"});
    if (answer == ask::Answer::Cancel) return {};
    return answer == ask::Answer::Yes ? documents.first(most) : documents;
}

bool stops(Loading& loading) {
    if (!glbInterrupt) return false;
    glbInterrupt = loading.ask({.text = "Are you sure you wish to interrupt the load",
                                .icon = ask::Icon::Question,
                                .buttons = ask::Buttons::YesNo}) == ask::Answer::Yes;
    return glbInterrupt;
}

QList<ListedDocument> listed(const QList<Entry>& entries) {
    QList<ListedDocument> documents;
    documents.reserve(entries.size());
    for (const Entry& entry : entries) documents.append({.document = entry.document, .ticked = entry.ticked});
    return documents;
}

DeskTicks ticksOf(const QList<Entry>& entries) {
    QList<DocKey> ticked;
    for (const Entry& entry : entries)
        if (entry.ticked) ticked.append(entry.document);
    return DeskTicks(ticked);
}

/// What stands below the documents of the tray may lie there itself.
QList<ListedDocument> withTicks(QList<ListedDocument> documents, const DeskTicks& ticks) {
    for (ListedDocument& document : documents)
        if (document.level > 0) document.ticked = ticks.has(document.document);
    return documents;
}

QList<DocKey> missingAmong(const QList<ListedDocument>& documents) {
    QList<DocKey> missing;
    for (const ListedDocument& document : documents)
        if (document.state == ListedDocument::Missing) missing.append(document.document);
    return missing;
}

}  // namespace

bool LoadDesktop(int desk, const DeskColumns& columns, const Outlines& outlines, const Subitems& subitems,
                 const std::function<void(const QList<TrayRow>&)>& add) {
    Loading loading;
    Progress progress;
    const QList<Entry> entries = readTray(desk);
    const auto some = wanted(entries, loading);
    if (!some) {
        progress.end({});
        return false;
    }
    const qsizetype count = some->size();

    const DeskTicks ticks = ticksOf(entries);
    DeskRows rows(columns);
    QElapsedTimer sinceEvents;
    sinceEvents.start();
    if (count > 0) progress.begin(count);
    for (qsizetype done = 0; done < count && !stops(loading);) {
        QList<ListedDocument> documents = listed(some->mid(done, atOnce));
        rows.ReadRdbForGrid(documents);
        removeFromDesk(desk, missingAmong(documents));
        done += documents.size();
        add(rows.BuildDeskRowText(withTicks(outlines.opened(std::move(documents), subitems, rows), ticks)));
        if (sinceEvents.elapsed() < betweenEvents) continue;
        progress.show(done);
        waits::yield();
        sinceEvents.start();
    }
    progress.end("Finished loading desktop");
    return true;
}
