#pragma once

#include "register/doc_record.h"
#include "transmittals/outbound/records.h"
#include "transmittals/send/outgoing.h"

/// The switches of the attachment tool bar. They stay as they are from one transmittal to the next.
struct AttachOptions {
    bool zip = false, vzp2 = false, redlines = false, noTransmittalDocument = false;
    bool dontOverwrite = false;  ///< the person is asked before a document is written anew
};

/// The transmittal or mail that is being edited. An entry is stored as soon as it is added or removed; all
/// other changes wait for SaveTransMittal(). Failures go to the caller unless a function says otherwise.
class OutboundTransmittal {
public:
    [[nodiscard]] const TransHeader& header() const { return m_header; }
    [[nodiscard]] const QString& id() const { return m_header.Transid; }
    /// In the order of their numbers and sheets.
    [[nodiscard]] const QList<TransEntry>& entries() const { return m_entries; }
    /// As the person has left them, except that documents go in a package as they were prepared.
    [[nodiscard]] AttachOptions options() const;

    /// Everything has gone out: it is locked against editing.
    [[nodiscard]] bool isActioned() const { return m_actioned; }
    [[nodiscard]] bool allEntriesActioned() const;
    /// It has a recipient, and a message or a document.
    [[nodiscard]] bool canBeSent() const;
    [[nodiscard]] bool hasUnsavedChanges() const;
    [[nodiscard]] Outgoing outgoing(bool defaultProfile) const;

    // --- the whole transmittal

    void subClearMailForm();
    /// An empty transmittal with a number.
    void subCreateNewTransmittal();
    void subReplyToMail(const QString& sender, const QString& subject, const QString& message);
    /// A stored transmittal that brings one document to these recipients: a new one, unless the person goes
    /// on with one that hasn't been sent yet. False when there is none to be sent.
    [[nodiscard]] bool startDistribution(const DocRecord& document, const QStringList& recipients);
    /// Loads a stored transmittal. False, and nothing has changed, when there is none.
    [[nodiscard]] bool ShowTransid(const QString& id);

    enum class Confirmation { Shown, None };
    /// Reports its own failure. An actioned transmittal is left as it is, which counts as success, except
    /// while the distribution window is open.
    [[nodiscard]] bool SaveTransMittal(Confirmation confirmation = Confirmation::Shown);
    /// Reads anew what colleagues have stored meanwhile, before it is sent. Names the documents that they
    /// have added or taken out, and the texts that they have changed: false when the person then cancels.
    [[nodiscard]] bool takeOverOthersChanges();
    /// Enters that documents have gone out, and to whom, and locks the transmittal once all that are stored
    /// have. A mail without documents is locked when it has reached anybody. Reports its own failure.
    void enterSent(const SendResult& result);
    /// Offers to save what has changed. False when that failed, or the question was dismissed.
    [[nodiscard]] bool subAskSaveTransmittal();
    /// Deletes it, once the person has agreed. Texts and documents stay as a draft.
    void askAndDelete();
    /// Keeps texts and documents as an unsent draft without a number. What is stored stays.
    void detach();

    // --- the header

    /// Draws a number unless it has one.
    void SetTransID();
    void setId(const QString& id) { m_header.Transid = id; }
    void setTo(const QString& to) { m_header.FAO = to; }
    void setSubject(const QString& subject) { m_header.Comments1 = subject; }
    void setMessage(const QString& message) { m_header.Comments2 = message; }
    /// Adds those that the To line doesn't have yet.
    void addRecipients(const QStringList& names);
    void subStampDateAndAuthor();
    void setActioned(bool actioned) { m_actioned = actioned; }

    // --- the entries, by their index

    /// A document that is there already stays as it is. Draws a number when there is none yet.
    void subAddDocToTransmittal(const DocRecord& document) { addDocuments({document}); }
    void addDocuments(const QList<DocRecord>& documents);
    void removeEntry(int index);
    // More than can be stored is refused, and the person is told. Less than one copy is one.
    void setCopies(int index, const QString& typed);
    void setComment(int index, const QString& comment);
    void subSetActioned(const DocKey& document, bool actioned = true);
    void SetAllSendMethods(const QString& method);
    [[nodiscard]] bool isOnPaper(int index) const;
    /// Records that an entry on paper was handed over, and saves. Reports its own failure.
    [[nodiscard]] bool handOver(int index);

    // --- the options, some of which set the compression of every entry

    void setZip(bool on);
    void setVzp2(bool on);
    void setRedlines(bool on);
    void setNoTransmittalDocument(bool on) { m_options.noTransmittalDocument = on; }
    void subSetLockDoc(bool on) { m_options.dontOverwrite = on; }

private:
    /// Where somebody else has changed the same meanwhile, the person decides.
    [[nodiscard]] bool mayReplaceOthersChanges(const std::optional<TransHeader>& now, ReadTransmittal& read);
    [[nodiscard]] bool takeOverDocuments();
    /// Colleagues' changes that came too late for what has gone out are told, and not taken over.
    void keepAsSent(const TransHeader& now);
    void setCompression(const QString& word);

    TransHeader m_header;
    QList<TransEntry> m_entries;
    bool m_actioned = false;
    AttachOptions m_options;
    // As last loaded or written.
    std::optional<TransHeader> m_storedHeader;
    QList<TransEntry> m_storedEntries;
};

/// The ways in which something can go to a kind of recipient; none for an unknown kind.
[[nodiscard]] QStringList LoadSendMethodList(const QString& recipientKind);
