#pragma once

#include <QHash>
#include <QSet>
#include <optional>

#include "transmittals/send/outgoing.h"

/// Transmittal documents: the sheet that tells one recipient what is being sent, made from the site's
/// template in BORDERS and kept in TRANSMIT.

enum class SheetKind { None, Html, Word };
/// By the ending of the template's name in the server settings.
[[nodiscard]] SheetKind configuredSheetKind();

/// Where the document of a transmittal's recipient lies, who is counted from 1.
[[nodiscard]] QString transmittalDocumentPath(const QString& transId, int recipient);

/// What one recipient's document says beside the transmittal's own values.
struct XmtHeader {
    QString TransID;  ///< the transmittal's id, "-" and the recipient's number
    QString By, To, Customer, Subject, Message;
    QDateTime Date;
};

/// Fills an HTML template: placeholders such as [D^:TITLE] are replaced, and its first table row is repeated
/// for the headings and for each document. The result is in the template's own encoding.
[[nodiscard]] QByteArray fillHtmlTemplate(const QByteArray& pattern, const Outgoing& transmittal,
                                          const XmtHeader& header, const QList<DocRecord>& documents);

/// The name in a text's first marker "[Field:name]"; nothing without one.
[[nodiscard]] std::optional<QString> ReturnFieldType(const QString& text);

/// The values of a Word template's variables that had to be asked for, by name.
using AskedValues = QHash<QString, QString>;
/// Fills a Word template's variables. One that is neither known nor answered already is asked for.
[[nodiscard]] QByteArray fnFillXmtTemplate(const QByteArray& pattern, const XmtHeader& header,
                                           const QList<DocRecord>& documents, AskedValues& asked);

/// Writes the documents of one send, which does so before the distribution is checked and again with what
/// really goes out. "Don't overwrite" protects the Word documents that were there before the send.
class SheetWriter {
public:
    explicit SheetWriter(const Outgoing& transmittal) : m_transmittal(transmittal) {}

    /// What the next documents say of the transmittal itself: people may change it for one recipient.
    void setTexts(const QString& subject, const QString& message) {
        m_transmittal.subject = subject;
        m_transmittal.message = message;
    }

    /// Gives the document's path: empty when there is no template, nothing after a failure, which has been
    /// reported. Without a Word template it is an HTML document.
    [[nodiscard]] std::optional<QString> write(const XmtHeader& header, const QList<DocRecord>& documents);

private:
    [[nodiscard]] std::optional<QString> fnCreateHTML(const XmtHeader& header,
                                                      const QList<DocRecord>& documents);
    [[nodiscard]] std::optional<QString> fnCreateXmtDoc(const XmtHeader& header,
                                                        const QList<DocRecord>& documents);
    [[nodiscard]] QString make(const QString& templateName, const XmtHeader& header,
                               const std::function<QByteArray(const QByteArray&)>& fill);

    Outgoing m_transmittal;
    QSet<QString> m_written;
    QHash<QString, QString> m_keptFor;    ///< the recipient of each that stays as it was
    QHash<QString, AskedValues> m_asked;  ///< by recipient: his place may be given to another
};
