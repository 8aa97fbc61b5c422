// What the office sends to a client or gives to a consultation, and what comes back.

#include <QDir>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QUrl>

#include "docfiles/packages.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "lifecycle/batch/plot.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/own_settings.h"
#include "platform/zip/zip.h"
#include "program/life/deliveries.h"
#include "program/life/plots.h"
#include "program/life/plotter.h"
#include "program/life/trouble.h"
#include "register/distribution.h"
#include "register/doc_key_list.h"
#include "register/document_marks.h"
#include "register/messages.h"
#include "register/read.h"
#include "register/state.h"
#include "transmittals/inbox.h"
#include "transmittals/mail/mail.h"
#include "transmittals/outbound/adding.h"
#include "transmittals/outbound/copy_out.h"
#include "transmittals/outbound/sent_search.h"
#include "transmittals/send/run.h"

namespace life {

namespace {

/// Where the client keeps what he has got, and a folder that the members of a consultation share.
const QString client = "C:\\Outside\\Client", consultation = "C:\\Outside\\Consultation";

/// Mails lie there until they are fetched.
QString post() {
    return Office::outside() + "\\Post";
}

QStringList inFolder(const QString& folder) {
    return files::folderExists(folder) ? files::list(folder) : QStringList();
}

QStringList drawingsAmong(const QStringList& files) {
    static const QRegularExpression drawing("\\.(TXT|DWG)$", QRegularExpression::CaseInsensitiveOption);
    return files.filter(drawing);
}

bool isPdf(const QString& name) {
    return name.endsWith(".PDF", Qt::CaseInsensitive);
}

/// Takes the attachments out of a mail. Gives their paths.
QStringList fetch(const QByteArray& mail) {
    static const QRegularExpression attachment(
        "filename(\\*=UTF-8''|=\")([^\"\r\n]+)\"?\r\n\r\n([A-Za-z0-9+/=\r\n]*)");
    QStringList paths;
    auto found = attachment.globalMatch(QString::fromLatin1(mail));
    while (found.hasNext()) {
        const auto one = found.next();
        const QByteArray name = one.captured(2).toLatin1();
        const bool isEncoded = one.captured(1).startsWith('*');
        QString path =
            client + '\\' + (isEncoded ? QUrl::fromPercentEncoding(name) : QString::fromLatin1(name));
        // Two numbers may make one name.
        while (paths.contains(path)) path = RemoveExtension(path) + " (1)" + GetExtension(path);
        paths += path;
        files::write(paths.last(), QByteArray::fromBase64(one.captured(3).toLatin1()));
    }
    return paths;
}

bool isArchive(const QString& name) {
    return isPackage(name) || name.endsWith(".ZIP", Qt::CaseInsensitive);
}

/// All files of a package, or a single one, in an empty folder.
QStringList unpacked(const QString& sent, const QString& folder) {
    QDir(files::native(folder)).removeRecursively();
    files::createFolder(folder);
    zips::Unpacking watched;
    if (isArchive(sent)) return zips::unpack(sent, folder, {}, watched);
    files::copy(sent, folder + '\\' + GetFileNameOfPath(sent));
    return {folder + '\\' + GetFileNameOfPath(sent)};
}

/// The files that came together, by their names.
using Enclosed = QMap<QString, QByteArray>;

/// What the client finds in his post.
QList<Enclosed> fetchPost() {
    const trouble::Calm calm;
    files::createFolder(client);
    QList<Enclosed> all;
    for (const QString& name : inFolder(post())) {
        for (const QString& path : fetch(files::read(post() + '\\' + name))) {
            // It may be a document itself.
            if (isArchive(path)) all += {{GetFileNameOfPath(path), files::read(path)}};
            QStringList there;
            const bool isWhole = quietly([&] { there = unpacked(path, Office::outside() + "\\Read"); });
            if (!isWhole && isArchive(path)) continue;  // as a stranger has sent it
            Enclosed& enclosed = all.emplaceBack();
            for (const QString& file : std::as_const(there))
                enclosed[isPdf(file) ? RemoveExtension(GetFileNameOfPath(file)) + ".PDF"
                                     : GetFileNameOfPath(file)] = files::read(file);
        }
        files::remove(post() + '\\' + name);
    }
    return all;
}

/// Whether the side file of a package tells of this file. What else has its name lies beside a document.
bool isDocument(const QString& name, const Enclosed& enclosed) {
    const QByteArrayList lines = enclosed.value(RemoveExtension(name) + ".V_I").replace('\r', "").split('\n');
    const qsizetype at = lines.indexOf("EXT");
    return at >= 0 && values::same(QString::fromUtf8(lines.value(at + 1)), GetExtension(name));
}

/// The client looks at the .PDF beside a drawing, which a package brings along.
void lookAtPlots(Step& step, const QList<Enclosed>& received, const QList<Plotted>& sent) {
    for (const Enclosed& enclosed : received) {
        const QString first = enclosed.firstKey();
        const auto isShown = [&](const Plotted& one) {
            return enclosed.first() == one.plot || enclosed.first() == one.drawing;
        };
        if (enclosed.size() == 1 && isPdf(first) && std::ranges::none_of(sent, isShown))
            step.sentMisleading += "The client gets " + first + ", which shows no drawing that was sent";
        for (const auto& [name, drawing] : enclosed.asKeyValueRange()) {
            const QString base = RemoveExtension(name);
            const auto isIt = [&](const Plotted& one) {
                return one.drawing == drawing && name.endsWith(one.type, Qt::CaseInsensitive);
            };
            const auto hasPlot = [&](const Plotted& one) {
                return !isIt(one) || one.plot == asPlotted(drawing);
            };
            if (!isDocument(name, enclosed) || std::ranges::none_of(sent, isIt)) continue;
            const QByteArray plot = enclosed.value(base + ".PDF");
            // Somebody has read that the one at the office couldn't be taken away.
            const auto isOurs = [&](const Plotted& one) { return isIt(one) && one.plot == plot; };
            if (Plotted{drawing, plot}.isMisleading() && std::ranges::none_of(sent, isOurs))
                step.sentMisleading += "The client gets " + name + " with a .PDF that doesn't show it";
            if (plot.isEmpty() && std::ranges::all_of(sent, hasPlot))
                step.misled += "The client gets " + name + " without its .PDF";
        }
    }
}

/// What people have drawn on the documents of a transmittal, by where these go.
using Markups = QMap<QString, QSet<QByteArray>>;

Markups markupsOn(const OutboundTransmittal& transmittal) {
    const trouble::Calm calm;
    Markups markups;
    QSet<QByteArray> registered;  // somebody may have taken one in as a document, which is sent as such
    for (const DocRecord& document : documentsOf(transmittal.outgoing(true))) {
        if (files::exists(document.DWGFILE)) registered += files::read(document.DWGFILE);
        for (const QString& extension : markupExtsBeside(document.FILEDESC, document.EXT))
            markups[sendingOf(GetDocKey(document), "CLIENT")] +=
                files::read(document.FILEDESC + '.' + extension);
    }
    for (QSet<QByteArray>& drawn : markups) drawn -= registered;
    return markups;
}

/// They are for colleagues, unless the sender wants them to go along.
void lookForMarkups(Step& step, const QList<Enclosed>& received, const Markups& markups, bool areWanted) {
    for (const auto& [sending, drawn] : markups.asKeyValueRange())
        for (const QByteArray& markup : drawn) {
            const bool isThere = std::ranges::any_of(received, [&](const Enclosed& enclosed) {
                return std::ranges::find(enclosed, markup) != enclosed.end();
            });
            if (isThere && !areWanted) step.misled += "Nobody wanted to send the markup on " + sending;
            if (!isThere && areWanted && step.sent.contains(sending))
                step.misled += "The markup is missing on " + sending;
        }
}

/// A transmittal on its way, as the outbound page and the distribution window send it.
class Sending : SendingPage, RunObserver {
public:
    Sending(OutboundTransmittal& transmittal, Step& step) : m_transmittal(transmittal), m_step(step) {}

    /// Whether all of it has gone, and is entered.
    bool run(const QString& format, const QString& compression) {
        if (!m_transmittal.takeOverOthersChanges()) return false;
        auto distribution = prepareDistribution(m_transmittal.outgoing(true), *this);
        if (!distribution) return false;
        const Outgoing& outgoing = distribution->transmittal;
        for (const DistributionRow& row : distribution->rows)
            if (outgoing.vzp2 && !row.attach.isEmpty() && row.compression != u"VZP2")
                m_step.misled += "It goes in one package, and the list says " + row.compression;
        if (!outgoing.vzp2)
            for (DistributionRow& row : distribution->rows) {
                row.sendFormat = format;
                row.compression = compression;
            }
        const RunOptions options{.documentsPerRecipient = int(outgoing.entries.size()),
                                 .transId = outgoing.id,
                                 .singleMails = outgoing.vzp2 || m_step.chance.oneIn(3),
                                 .wholeSet = outgoing.redlines,
                                 .onePackage = outgoing.vzp2};
        subProcessMailEntries(distribution->rows, options, distribution->sheets, *this);
        const bool isEntered = enterMissing(m_deliveries, outgoing.id);
        QList<DocKey> documents;
        for (const SentMessage& delivery : std::as_const(m_deliveries)) documents += delivery.document;
        const bool all = m_deliveries.size() == distribution->rows.size();
        const QScopedValueRollback open(glb_blnAutoDistOpen, true);
        m_transmittal.enterSent({documents, !documents.isEmpty(), all, outgoing.to, outgoing.to});
        return all && isEntered;
    }

private:
    void showTransId(const QString& id) override { m_transmittal.setId(id); }
    bool saveForSending() override { return m_transmittal.SaveTransMittal(); }
    void enterSent(const SendResult&) override {}
    void subSetHelpText(const QString&) override {}
    void subSetProgress(int, int) override { m_step.think(); }
    void delivered(const SentMessage& delivery) override { m_deliveries += delivery; }

    OutboundTransmittal& m_transmittal;
    Step& m_step;
    QList<SentMessage> m_deliveries;
};

/// What is ticked on the tray, what they refer to, or what lies in their folders.
void addFurther(OutboundTransmittal& transmittal, QList<DocRecord>& documents, Step& step) {
    Silence silence;
    const QScopedValueRollback<qint16> tray(glb_IntCurrentDesktop, jobTray);
    const int kind = step.chance.below(4);
    kind == 3 ? subAddSelectedDocs(transmittal, silence) : subAddRelatedDocs(transmittal, RelatedDocs(kind));
    for (const TransEntry& entry : transmittal.entries())
        if (const DocRecord* document = step.before.find(entry.document);
            document && !documents.contains(*document)) {
            step.isAbout(*document);
            documents += *document;
        }
}

/// Puts one or two documents on a transmittal. A comment says what each of them is, whatever its number leads
/// to later. A change may be dropped and made again.
QList<DocRecord> add(OutboundTransmittal& transmittal, Step& step) {
    QList<DocRecord> documents;
    for (int number = step.chance.oneIn(2) ? 2 : 1; number > 0; --number)
        if (const auto document = step.pickAny([](const DocRecord& one) { return !isOffline(one); });
            document && !documents.contains(*document))
            documents += *document;
    transmittal.addDocuments(documents);
    if (step.chance.oneIn(4)) addFurther(transmittal, documents, step);
    for (int at = 0; at < transmittal.entries().size(); ++at)
        for (const DocRecord& document : documents)
            if (document.TMPOS.isEmpty() && !isPrivate(document.DWGFILE) &&
                GetDocKey(document) == transmittal.entries()[at].document && files::exists(document.DWGFILE))
                transmittal.setComment(at, files::read(document.DWGFILE).split('\n').first());
    return documents;
}

QList<DocRecord> write(OutboundTransmittal& transmittal, Step& step) {
    transmittal.subCreateNewTransmittal();
    return add(transmittal, step);
}

/// Who reads his mail in the system.
const QString colleague = "ENGINEER";

void address(OutboundTransmittal& transmittal, Step& step) {
    transmittal.setTo(step.chance.oneIn(3) ? "CLIENT;" + colleague : "CLIENT");
    transmittal.setSubject(step.words("For your comments").left(255));  // as the window takes it
}

/// Colleagues may change that until he sends them.
QSet<QString> keptFromSender(const OutboundTransmittal& transmittal) {
    const trouble::Calm calm;
    QSet<QString> kept;
    for (const DocRecord& document : documentsOf(transmittal.outgoing(true)))
        if (!objectionTo(Operation::View, document).isEmpty())
            kept += sendingOf(GetDocKey(document), "CLIENT");
    return kept;
}

/// Sends it as it stands now.
Outcome send(Step& step, OutboundTransmittal& transmittal) {
    {
        const trouble::Calm calm;
        const own_settings::Writing byHand;
        files::writeLines(mailProfilesFile(), {"[Profiles]", "Default=Post", "[Post]", "Folder=" + post()});
    }
    if (step.chance.oneIn(3)) transmittal.setVzp2(true);
    if (step.chance.oneIn(3)) transmittal.setRedlines(!transmittal.options().redlines);
    step.think();

    // Somebody may store another one while it is on its way.
    QMap<QString, QByteArrayList> contents;
    QList<Plotted> plotted;
    const auto noteContents = [&] {
        for (const TransEntry& entry : transmittal.entries())
            for (const QString& source : {entry.document.DBSOURCE, QString("ARCH")})  // it may go there now
                quietly([&] {  // a colleague may move it just now
                    const auto document = findDocument(entry.document.DWGNO, entry.document.SHEETNO, source);
                    if (!document || !files::exists(document->DWGFILE)) return;
                    plotted += plottedAt(*document);
                    QByteArrayList& known = contents[sendingOf(GetDocKey(*document), "CLIENT")];
                    known += plotted.last().drawing;
                    if (!plotted.last().plot.isEmpty()) known += plotted.last().plot;
                });
    };
    noteContents();
    QSet<QString> kept = keptFromSender(transmittal);
    QStringList earlier;
    for (const QString& person : Office::people())
        for (const VmMail& message : messagesFor(person)) earlier += message.ID;
    const bool withMarkups = transmittal.outgoing(true).redlines, isOnePackage = transmittal.options().vzp2;
    const bool asPdf = step.chance.oneIn(3);
    if (withMarkups) step.say("with markups");
    if (asPdf) step.say("as .PDF");
    const QStringList ways = {withMarkups ? "INTERNAL" : "ORIGINAL", "VMPACKAGE"};
    Markups markups = markupsOn(transmittal);
    const bool isSent = Sending(transmittal, step)
                            .run(asPdf ? "PDF" : "ORIGINAL", asPdf ? "ORIGINAL" : step.chance.among(ways));
    noteContents();
    const QList<Enclosed> received = fetchPost();
    lookAtPlots(step, received, plotted);
    // An answer that was left unsent goes to who had written, by e-mail or as a message.
    const QString to = transmittal.header().FAO, usual = "CLIENT";
    for (const auto& [sending, some] : contents.asKeyValueRange())
        for (const Enclosed& enclosed : received)
            if (std::ranges::any_of(enclosed, [&](const QByteArray& one) { return some.contains(one); }))
                step.sent += to.contains(usual) ? sending : sending.chopped(usual.size()) + to;
    for (const QString& person : Office::people())
        for (const VmMail& message : messagesFor(person))
            if (!earlier.contains(message.ID) && message.Subject == "Transmittal :" + transmittal.id())
                for (const DocKey& document : ParseDocList(message.Attachment))
                    step.sent += sendingOf(document, person);
    // Who shares this computer may have set up his own mail since, and have fetched what was sent.
    step.marksAsSent |= !files::readLines(mailProfilesFile()).contains("Folder=" + post());
    const Markups markupsNow = markupsOn(transmittal);
    for (const QString& sending : markups.keys()) markups[sending].intersect(markupsNow[sending]);
    if (!asPdf || isOnePackage) lookForMarkups(step, received, markups, withMarkups);
    kept.intersect(keptFromSender(transmittal)).intersect(step.sent);
    // A change that nobody has drawn on yet is like the drawing that it was made from.
    const auto looksLikeAnother = [&](const QString& sending) {
        return std::ranges::any_of(contents.keys(), [&](const QString& other) {
            return !kept.contains(other) &&
                   std::ranges::any_of(contents[sending], [&](const QByteArray& content) {
                       return contents[other].contains(content);
                   });
        });
    };
    for (const QString& sending : std::as_const(kept))
        if (!looksLikeAnother(sending))
            step.misled += glb_strUserName + " may not look at it, and has sent " + sending;
    for (const TransEntry& entry : transmittal.entries()) {
        const QString sending = sendingOf(entry.document, "CLIENT");
        const QByteArray line = entry.Comment.toUtf8(), content = contents[sending].join();
        // Whoever sends us drawings may use a number again that we have dropped, and so may the next sheet.
        const auto document =
            findDocument(entry.document.DWGNO, entry.document.SHEETNO, entry.document.DBSOURCE);
        const bool isOneOfSeveral = std::ranges::any_of(step.before.documents, [&](const DocRecord& other) {
            return other.DWGNO == entry.document.DWGNO && other.SHEETNO != entry.document.SHEETNO;
        });
        const bool isOurs = document && document->TITLE.startsWith(titleOfNew) && !isOneOfSeveral;
        if (isOurs && step.sent.contains(sending) && !content.contains(line)) step.mistaken[sending] = line;
    }
    return outcomeOf(isSent);
}

Outcome send(Step& step) {
    OutboundTransmittal& transmittal = step.office.pages().outbound;
    const QList<DocRecord> documents = write(transmittal, step);
    if (documents.isEmpty()) return Outcome::NotOffered;
    step.changesLinks = step.goesInParts = true;
    for (const DocRecord& document : documents) step.say("sends " + named(document));
    address(transmittal, step);
    return send(step, transmittal);
}

/// To those on its distribution list who haven't got it yet.
Outcome sendToWaiting(Step& step) {
    const auto waiting = [](const DocRecord& document) {
        QStringList names;
        for (const DistributionItem& entry : LoadDistributionList(GetDocKey(document)))
            if (const bool isRead = entry.Name == u"CLIENT" || entry.Name == colleague;
                isRead && !entry.Actioned && !names.contains(entry.Name))
                names += entry.Name;
        return names;
    };
    const auto document = step.pickAny([&](const DocRecord& one) {
        return isInRegister(one, u"MAIN") && !isOffline(one) && !waiting(one).isEmpty();
    });
    if (!document) return Outcome::NotOffered;
    const QStringList names = waiting(*document);
    step.changesLinks = step.goesInParts = true;
    step.say("sends " + named(*document) + " to " + names.join(" and ") + ", who wait for it");
    OutboundTransmittal& transmittal = step.office.pages().outbound;
    return transmittal.startDistribution(*document, names) ? send(step, transmittal) : Outcome::Refused;
}

/// It is to go another day, perhaps by somebody else.
Outcome saveForLater(Step& step) {
    OutboundTransmittal& transmittal = step.office.pages().outbound;
    const QList<DocRecord> documents = write(transmittal, step);
    if (documents.isEmpty()) return Outcome::NotOffered;
    for (const DocRecord& document : documents) step.say("puts " + named(document) + " on a transmittal");
    address(transmittal, step);
    return outcomeOf(transmittal.SaveTransMittal());
}

Outcome goOnWithSaved(Step& step) {
    QList<TransHeader> saved = SearchTrans({});
    saved.removeIf([](const TransHeader& one) { return one.Commited || one.FAO.startsWith('['); });
    const TransHeader* one = step.chance.among(saved, [](const TransHeader& each) { return each.Transid; });
    OutboundTransmittal& transmittal = step.office.pages().outbound;
    if (!one || !transmittal.ShowTransid(one->Transid)) return Outcome::NotOffered;
    step.goesInParts = true;
    step.say("goes on with transmittal " + one->Transid);
    for (const TransEntry& entry : transmittal.entries())
        if (const DocRecord* document = step.before.find(entry.document)) step.isAbout(*document);
    if (step.chance.oneIn(8)) {
        step.say("deletes it");
        transmittal.askAndDelete();
        return outcomeOf(transmittal.id().isEmpty());
    }
    // Whoever removes what has gone out already is told that its record goes, too.
    if (step.chance.oneIn(4) && !transmittal.entries().isEmpty() && !transmittal.entries().first().Commited) {
        step.say("takes " + transmittal.entries().first().document.DWGNO + " off it");
        transmittal.removeEntry(0);
    }
    if (step.chance.oneIn(4))
        for (const DocRecord& document : add(transmittal, step)) step.say("adds " + named(document));
    if (step.chance.oneIn(4)) return outcomeOf(transmittal.SaveTransMittal());
    step.changesLinks = true;
    step.say("sends it");
    return send(step, transmittal);
}

/// From a colleague, or about a note that waits for his signature.
Outcome readMessage(Step& step) {
    const QList<VmMail> messages = LoadVmMailList(glb_strUserName);
    const VmMail* one = step.chance.among(messages, [](const VmMail& each) { return each.ID; });
    const auto message = one ? readVmMail(one->ID) : std::nullopt;
    if (!message) return Outcome::NotOffered;
    step.say("reads the message " + message->ID + " of " + message->From);
    markVmMailRead(message->ID);
    if (step.chance.oneIn(3)) {
        step.say("deletes it");
        deleteVmMail(message->ID);
        return Outcome::Done;
    }
    step.say("answers it");
    OutboundTransmittal& transmittal = step.office.pages().outbound;
    transmittal.subReplyToMail(message->From, message->Subject, message->Message);
    return send(step, transmittal);
}

/// The client fetches prints, and it is noted that he has them.
Outcome handOver(Step& step) {
    OutboundTransmittal& transmittal = step.office.pages().outbound;
    const QList<DocRecord> documents = write(transmittal, step);
    if (documents.isEmpty()) return Outcome::NotOffered;
    step.changesLinks = step.goesInParts = true;
    for (const DocRecord& document : documents) step.say("hands " + named(document) + " over on paper");
    transmittal.setTo("CLIENT");
    transmittal.SetAllSendMethods("PAPER");
    if (!transmittal.SaveTransMittal()) return Outcome::Refused;
    step.think();
    bool all = true;
    for (int at = 0; at < transmittal.entries().size(); ++at) {
        const auto handedOver = qScopeGuard([&] {  // also when the server is lost right afterwards
            const TransEntry& entry = transmittal.entries()[at];
            if (entry.Commited) step.sent += sendingOf(entry.document, "CLIENT");
        });
        all &= transmittal.handOver(at);
    }
    return outcomeOf(all);
}

/// On the office's plotter, whose script names the drawing for as long as that takes.
BatchOutcome plotOnPlotter(Step& step, const DocRecord& document, PrintEngine& printer) {
    using namespace plotter;
    static const QRegularExpression usual("^[\\w\\\\:. -]+$");
    const auto read = [](const QString& file) {
        const trouble::Calm calm;
        return files::exists(file) ? files::read(file) : QByteArray();
    };
    const QByteArray before = read(document.DWGFILE);
    const BatchOutcome outcome = plotDocument(document, {.utility = name, .attention = "CLIENT;"}, printer);
    const QByteArray printed = read(paper);
    if (outcome.done && printed != before && printed != read(document.DWGFILE))
        step.misled += "The plotter has drawn \"" + printed + "\" in the place of " + named(document);
    if (step.hasBadLuck) return outcome;
    if (!read(script()).contains("<INFILE>"))
        step.misled += "The plotter's script still says " + read(script());
    const bool isDeclined = !step.answers.told.filter("Do you trust this document").isEmpty();
    if (!outcome.done && !isDeclined && !before.isEmpty() && document.DWGFILE.contains(usual) &&
        objectionTo(Operation::View, document).isEmpty())
        step.misled += named(document) + " can't be plotted: " + outcome.reason;
    return outcome;
}

/// Prints that somebody is given.
Outcome plot(Step& step) {
    struct Paper : PrintEngine {
        explicit Paper(Step& with) : step(with) {}
        int open(const QString&, bool) override { return 1; }
        void print(int, const QString&) override { step.think(); }
        void finish() override {}
        Step& step;
    } paper(step);
    const auto document = step.pickAny([](const DocRecord& one) { return !isOffline(one); });
    if (!document) return Outcome::NotOffered;
    step.changesLinks = step.goesInParts = true;
    step.say("prints " + named(*document) + " for the client");
    // Whoever gets no copy goes on waiting for one.
    const bool onPlotter = step.chance.oneIn(2);
    QStringList names = {"CLIENT"};
    if (!onPlotter && step.chance.oneIn(2)) names += "READER";
    const int copies = 1 + step.chance.below(2);
    const BatchOutcome outcome =
        onPlotter
            ? plotOnPlotter(step, *document, paper)
            : plotDocument(*document,
                           {.utility = internalPlot, .attention = attentionText(names), .copies = copies},
                           paper);
    if (!outcome.done) return Outcome::Refused;
    for (const QString& name : names.first(std::min<qsizetype>(copies, names.size())))
        step.sent += sendingOf(GetDocKey(*document), name);
    const bool isEntered = step.answers.told.filter("updating the distribution").isEmpty();
    return outcomeOf(isEntered);
}

/// Beside the drawing, which stays as it is.
void writeOnPlot(const QString& drawing) {
    files::write(RemoveExtension(drawing) + ".PDF", withRemarks(asPlotted(files::read(drawing))));
}

/// The client has written something into the documents. Gives the package or the files that he returns.
QStringList answerTo(const QString& sent, Step& step) {
    const trouble::Calm calm;
    const QString folder = Office::outside() + "\\Answer";
    const QStringList all = unpacked(sent, folder), documents = drawingsAmong(all);
    if (documents.isEmpty() && all.size() == 1 && isPdf(all.first())) {  // he has got no other
        const QByteArray content = files::read(all.first());
        if (drawingIn(content) == content)
            step.office.write(all.first());  // the document is one
        else
            files::write(all.first(), withRemarks(content));
        return all;
    }
    for (const QString& document : documents) {
        if (step.chance.oneIn(3)) {
            writeOnPlot(document);
            continue;
        }
        step.office.write(document);
        if (files::exists(RemoveExtension(document) + ".PDF")) step.office.plot(document);
    }
    if (!isArchive(sent) || step.chance.oneIn(2)) return documents;
    const QString package =
        Office::outside() + '\\' + (isPackage(sent) ? "Answer.VZP" : GetFileNameOfPath(sent));
    QStringList members;
    for (const QString& name : files::list(folder)) members += folder + '\\' + name;
    zips::pack(members, package, {});
    return {package};
}

/// Where files aren't named after their documents, only usual numbers and sheets can be told from the name
/// under which they are sent.
bool isKnownByName(const DocRecord& document) {
    static const QRegularExpression unusual("[/.+]|Sht\\. \\D");
    return document.TITLE.startsWith(titleOfNew) &&
           (document.FILEDESC.contains('_') || !sheetName(document).contains(unusual));
}

/// What we have sent is known when it comes back.
void compareWithSent(Step& step, const Delivery& delivery) {
    const auto firstLine = [](const QByteArray& content) { return drawingIn(content).split('\n').first(); };
    const auto sheetWithoutZero = [](const DocRecord& document) {
        return sheetOf(document).replace(" Sht. 0", " Sht. ");
    };
    QSet<QByteArray> recycled;  // perhaps copies of what is still there
    for (const auto& [path, content] : step.before.files.asKeyValueRange())
        if (path.contains("/Recycle/")) recycled.insert(firstLine(content));
    for (const ImportFileRecord& row : delivery.rows()) {
        if (!files::exists(row.file())) continue;
        const QByteArray line = firstLine(files::read(row.file()));
        if (recycled.contains(line)) continue;
        const QString back =
            sheetWithoutZero({.DWGNO = row.DWGNO, .REVDESCRIPTION = row.REVD, .SHEETNO = row.SHEETNO});
        // The same plot may lie beside several documents.
        if (isPdf(row.SHORTFILE) && std::ranges::any_of(step.before.documents, [&](const DocRecord& one) {
                return sheetWithoutZero(one) == back && plottedAt(one).plot.contains(line.mid(1));
            }))
            continue;
        QList<DocRecord> sent = step.before.documents;
        sent.removeIf([&](const DocRecord& document) {
            // An earlier answer may have become a sheet of its own. That the right one was sent may not have
            // been written down.
            const bool wasSent = !step.before.rowsOf("DISTRIBUTION", GetDocKey(document)).isEmpty();
            return (!wasSent && sheetWithoutZero(document) != back) ||
                   firstLine(step.before.files.value(files::native(document.DWGFILE))) != line;
        });
        if (!sent.isEmpty() && std::ranges::all_of(sent, [&](const DocRecord& document) {
                return isKnownByName(document) && sheetWithoutZero(document) != back;
            }))
            step.misled +=
                row.SHORTFILE + " comes back as " + back + ", and was sent as " + named(sent.first());
    }
}

Outcome receiveAnswer(Step& step) {
    const QString sent = step.chance.among(inFolder(client));
    if (sent.isEmpty() || !glb_blnSecCreateDoc) return Outcome::NotOffered;
    const QStringList answer = answerTo(client + '\\' + sent, step);
    if (answer.isEmpty()) return Outcome::NotOffered;
    step.receives = step.goesInParts = true;
    step.say("gets " + sent + " back");
    Delivery& delivery = step.office.pages().inbound;
    if (!delivery.fnCreateInboundTransmittal("CLIENT")) return Outcome::Refused;
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    isPackage(answer.first()) ? delivery.receivePackage(answer.first()) : delivery.receive(answer);
    compareWithSent(step, delivery);
    return importReceived(step, delivery);
}

Outcome copyToConsultation(Step& step) {
    OutboundTransmittal& transmittal = step.office.pages().outbound;
    const QList<DocRecord> documents = write(transmittal, step);
    if (documents.isEmpty()) return Outcome::NotOffered;
    step.goesInParts = true;
    for (const DocRecord& document : documents) step.say("copies " + named(document) + " to a consultation");
    transmittal.setTo("[PARLEY_FOLDER=" + consultation + ']');
    Silence silence;
    subCopyFilesToFolder(transmittal, silence);
    return outcomeOf(std::ranges::any_of(transmittal.entries(), &TransEntry::Commited));
}

/// What a client has got is to be looked at by others, too.
Outcome copySentToConsultation(Step& step) {
    QList<TransHeader> sent = SearchTrans({});
    sent.removeIf([](const TransHeader& one) { return !one.Commited; });
    const TransHeader* one = step.chance.among(sent, [](const TransHeader& each) { return each.Transid; });
    OutboundTransmittal& transmittal = step.office.pages().outbound;
    if (!one || !transmittal.ShowTransid(one->Transid)) return Outcome::NotOffered;
    step.goesInParts = true;
    step.say("copies transmittal " + one->Transid + " to a consultation");
    step.answers.chosenFile = consultation;
    step.answers.typed = QString();  // in no folder below
    subSetCopyToFolder(transmittal);
    step.think();
    Silence silence;
    subCopyFilesToFolder(transmittal, silence);
    return outcomeOf(std::ranges::any_of(transmittal.entries(), &TransEntry::Commited));
}

/// Everybody has drawn his remarks there.
Outcome comeBackFromConsultation(Step& step) {
    const QStringList all = inFolder(consultation), drawings = drawingsAmong(all);
    QStringList documents = drawings + all.filter(QRegularExpression("\\.PDF$"));
    documents.removeIf([&](const QString& one) {  // the print of another one
        return isPdf(one) && !drawings.filter(RemoveExtension(one) + '.').isEmpty();
    });
    const QString file = step.chance.among(documents), base = consultation + '\\' + RemoveExtension(file);
    if (file.isEmpty() || !glb_blnSecCreateDoc) return Outcome::NotOffered;
    if (isPdf(file)) {
        step.office.write(consultation + '\\' + file);
        if (step.chance.oneIn(2)) step.office.write(base + step.chance.among({".XCM", ".RTF"}));
    } else {
        step.office.write(base + ".XCM");
        if (step.chance.oneIn(2)) writeOnPlot(consultation + '\\' + file);
    }
    step.receives = step.goesInParts = true;
    step.say("gets " + file + " back from the consultation");
    Silence silence;
    Delivery delivery(&silence);
    delivery.receiveConsultation(consultation);
    return importReceived(step, delivery);
}

}  // namespace

QList<Deed> deedsOnTransmittals() {
    return {{"send", 4, send},
            {"send to who waits", 4, sendToWaiting},
            {"save a transmittal", 4, saveForLater},
            {"go on with a transmittal", 6, goOnWithSaved},
            {"read a message", 3, readMessage},
            {"hand over", 2, handOver},
            {"plot", 2, plot},
            {"receive an answer", 4, receiveAnswer},
            {"copy to a consultation", 2, copyToConsultation},
            {"copy what was sent to a consultation", 2, copySentToConsultation},
            {"come back from a consultation", 2, comeBackFromConsultation}};
}

}  // namespace life
