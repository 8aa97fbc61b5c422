#include "transmittals/windows/send/distribution_grid.h"

#include "config/applications.h"
#include "foundation/report.h"
#include "foundation/windows/frm_question.h"
#include "platform/values/values.h"
#include "transmittals/mail/mail.h"
#include "transmittals/windows/select_email.h"

DistributionGrid::DistributionGrid() : Grid("AutoDistGrid") {
    setAccessibleName("Distribution");
    setFormatText(
        "<Action|<Ref|<Title|<Attachments|<Compression|<To|<MailType|<Email "
        "Address|<Message|<SendFormat|<Row|<Complete");
    setColumnType(Action, Grid::Type::Boolean);
    int column = 0;
    for (const char* key : {"ACTION", "MAILREF", "TITLE", "ATTACH", "COMPRESSION", "TO", "EMAILTYPE",
                            "EMAILADDRESS", "MESSAGE", "SENDFORMAT", "ROW", "COMPLETE"})
        setColumnKey(column++, key);
    setColumnHidden(Row, true);
    setEditable(true);
    connect(this, &Grid::beforeEdit, this, &DistributionGrid::offerChoices);
    connect(this, &Grid::startEdit, this, [this](int, int edited) {
        if (edited == EmailAddress)
            QMetaObject::invokeMethod(this, &Grid::openComboList, Qt::QueuedConnection);
    });
    connect(this, &Grid::afterEdit, this, [this](int row, int edited) {
        if (edited == EmailType) m_typedOver.remove(firstRowOfRecipient(row));
        chooseAddress(row, edited);
        readdress(row, edited);
        shareWithRecipient(row, edited);
        showWaitingRows();
    });
}

void DistributionGrid::setDistribution(const Distribution& distribution) {
    m_transmittal = distribution.transmittal;
    m_documents = int(m_transmittal.entries.size());
    for (const DistributionRow& row : distribution.rows)
        addRow(QStringList{"-1", row.reference, row.title, row.attach, row.compression, row.to, row.mailType,
                           row.address, row.message, row.sendFormat});
    fitColumns();
    // Long texts must not push the Complete column out of sight.
    for (const int column : {Title, Message}) setColumnWidth(column, std::min(columnWidth(column), 160));
}

/// An e-mail with documents goes by the number of its transmittal.
bool DistributionGrid::usesReference(int row) const {
    return m_documents == 0 || !values::same(text(row, EmailType), u"EMAIL");
}

int DistributionGrid::firstRowOfRecipient(int row) const {
    return row - (row - firstRow()) % std::max(m_documents, 1);
}

void DistributionGrid::offerChoices(int row, int column, bool& refuse) {
    // The ticks only show what is waiting and what has gone.
    refuse = column == Action || column == Complete || (column == MailRef && !usesReference(row)) ||
             (m_transmittal.vzp2 && (column == Compression || column == SendFormat));
    if (column == To) m_nameBefore = text(row, column);
    if (column == EmailAddress) m_addressBefore = text(row, column);
    if (column == Compression) setComboList(LoadCompressUtilityList());
    if (column == EmailAddress) setComboList({QString(), text(row, column), "[ADDRESS BOOK]", "[MANUAL]"});
    if (column == EmailType) setComboList("EMAIL|PAPER");
    if (column == SendFormat) {
        // The .PDF that a drawing has beside it needs no utility.
        QStringList formats = LoadUtilityList() << "PDF"
                                                << "ORIGINAL";
        formats.removeDuplicates();
        setComboList(formats);
    }
}

void DistributionGrid::chooseAddress(int row, int column) {
    if (column != EmailAddress) return;
    QString address = text(row, column);
    if (address == u"[ADDRESS BOOK]") {
        const PickedAddress picked = SelectEmail(this).value_or(PickedAddress{});
        address = picked.address;
        nameInstead(row, picked.name);
        m_typedOver.remove(firstRowOfRecipient(row));
    } else if (address == u"[MANUAL]") {
        address = AskQuestion(this, {.message = "Enter recipients email address",
                                     .title = "Vellumark Ravozoro",
                                     .filtered = true,
                                     .allowed = "'"})  // as in the address of sean.o'hara
                      .value_or(QString());
        if (address.isEmpty()) return;
    } else if (address == m_addressBefore) {
        return;
    }
    setText(row, column, address);
    const int recipient = firstRowOfRecipient(row);
    const bool isPutBack = m_typedOver.contains(recipient) && m_typedOver[recipient].address == address;
    if (!m_typedOver.contains(recipient))
        m_typedOver.insert(recipient, {m_addressBefore, text(row, EmailType)});
    if (isPutBack)
        setText(row, EmailType, m_typedOver.take(recipient).mailType);
    else if (!address.isEmpty())  // whoever names one wants an e-mail to go there
        setText(row, EmailType, "EMAIL");
    shareWithRecipient(row, EmailType);
    fitColumns(column, column);
}

/// The records name whoever gets it. A group's address is nobody's in particular.
void DistributionGrid::nameInstead(int row, const QString& name) {
    const QString before = text(row, To);
    if (name.isEmpty() || isGroup(KnownPeople().find(name))) return;
    m_nameBefore = before;
    setText(row, To, name);
    readdress(row, To);
    shareWithRecipient(row, To);
}

/// Whoever is named instead of a recipient gets it in his own way, not at the other one's address.
void DistributionGrid::readdress(int row, int column) {
    const QString name = text(row, To).trimmed();
    if (column != To || values::same(name, m_nameBefore.trimmed())) return;
    Recipient recipient;
    attempt("AutoDistGrid_AfterEdit:", [&] {
        const KnownPeople people;
        recipient = people.find(name);
        if (name.isEmpty() || isGroup(recipient)) return;
        lookUpStranger(recipient);
        takePreferences(row, people.find(m_nameBefore.trimmed()), recipient);
    });
    if (name.isEmpty() || isGroup(recipient)) {
        ask::message(name.isEmpty() ? "To leave " + m_nameBefore.trimmed() +
                                          " out, close this window, and take the name out of the "
                                          "transmittal's To line."
                                    : name + " is a group. Here each recipient is one person.",
                     ask::Icon::Exclamation);
        setText(row, To, m_nameBefore);
        setRefused();
        return;
    }
    m_typedOver.remove(firstRowOfRecipient(row));
    setText(row, EmailType, recipient.mailType);
    setText(row, EmailAddress, recipient.address);
    m_addressBefore = recipient.address;
    shareWithRecipient(row, EmailType);
    shareWithRecipient(row, EmailAddress);
}

void DistributionGrid::takePreferences(int row, const Recipient& before, const Recipient& now) {
    if (m_documents == 0) return;
    const QList<DistributionRow> planned =
        distributionRows(m_transmittal, {before, now}, documentsOf(m_transmittal));
    int shown = firstRowOfRecipient(row);
    for (int at = 0; at < m_documents; ++at, ++shown) {
        const DistributionRow &his = planned[at], &own = planned[m_documents + at];
        if (text(shown, SendFormat) == his.sendFormat) setText(shown, SendFormat, own.sendFormat);
        if (text(shown, Compression) == his.compression) setText(shown, Compression, own.compression);
    }
}

/// A recipient gets one message, made from the first row. An edit of another row must not go unheeded, with
/// the documents sent to the address that it replaced.
void DistributionGrid::shareWithRecipient(int row, int column) {
    if (!QList<int>{MailRef, Title, To, EmailType, EmailAddress, Message}.contains(column)) return;
    const int first = firstRowOfRecipient(row);
    const QString edited = text(row, column);
    for (int other = first; other < first + std::max(m_documents, 1); ++other) setText(other, column, edited);
}

DistributionRow DistributionGrid::rowAt(int row) const {
    const auto cell = [&](Column column) { return text(row, column); };
    return {cell(MailRef),   cell(Title),        cell(Attach),  cell(Compression), cell(To),
            cell(EmailType), cell(EmailAddress), cell(Message), cell(SendFormat)};
}

QList<DistributionRow> DistributionGrid::rows() const {
    QList<DistributionRow> shown;
    for (int row = firstRow(); row <= lastRow(); ++row) shown += rowAt(row);
    return shown;
}

/// Delivered, and not changed since.
QSet<int> DistributionGrid::doneRows() const {
    QSet<int> done;
    for (auto sent = m_sentAs.begin(); sent != m_sentAs.end(); ++sent)
        if (*sent == rowAt(firstRow() + sent.key())) done += sent.key();
    return done;
}

void DistributionGrid::showWaitingRows() {
    const QSet<int> done = doneRows();
    for (const int row : m_sentAs.keys())
        setTick(firstRow() + row, Action, done.contains(row) ? GridTick::Unticked : GridTick::Ticked);
}

void DistributionGrid::markSent(int row) {
    const int shown = firstRow() + row;
    m_sentAs[row] = rowAt(shown);
    setTick(shown, Action, GridTick::Unticked);
    setTick(shown, Complete, GridTick::Ticked);
}
