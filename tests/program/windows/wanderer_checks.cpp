// What must hold after each step in the windows.

#include "config/doc_value.h"
#include "config/state.h"
#include "platform/values/values.h"
#include "program/windows/secret_document.h"
#include "program/windows/wanderer.h"
#include "register/doc_fields.h"
#include "register/read.h"

namespace {

/// In all registers.
QList<DocRecord> storedAs(const QString& number, const QString& sheet) {
    QList<DocRecord> stored;
    for (const char* source : {"MAIN", "ARCH", "SCAN"})
        if (const auto document = findDocument(number, sheet, source)) stored += *document;
    return stored;
}

}  // namespace

/// Who can write to the share may have changed all that the windows show.
void Wanderer::fault(const QString& rule, const QString& text) {
    static const QStringList always = {"no window stays disabled", "the program answers soon",
                                       "the program goes on", "nothing changes that isn't the office's",
                                       "what is private stays so"};
    if (!m_result.fault.isEmpty() || (m_office.others == life::Among::Spies && !always.contains(rule)))
        return;
    m_result.rule = rule;
    m_result.fault = text;
}

/// Once the window has gone without an objection, what it showed is stored.
void Wanderer::lookForAccepted(const Sight& now) {
    static const QRegularExpression success("saved|created|registered",
                                            QRegularExpression::CaseInsensitiveOption);
    if (now.kind != u"window") {
        if (!now.text.contains(success)) m_accepted.clear();
        return;
    }
    if (!now.isDesk() || !now.others.isEmpty()) return m_accepted.clear();  // it has handed on to another
    for (const QString& text : std::exchange(m_accepted, {}))
        if (const Word word = m_words.value(text);
            now.window != word.window && !word.window.isEmpty() && !word.isStored)
            fault("what was accepted is stored",
                  text + " isn't, which was typed into " + word.field + " of " + word.window);
}

void Wanderer::look(const Sight& now) {
    for (const QString& place : now.secrets)
        if (!isNumberOfAttached(place)) fault("nobody sees what is kept from him", place);
    lookForAccepted(now);
    if (!now.locked.isEmpty())
        fault("no window stays disabled",
              now.locked.join(", ") + " takes no input, and nothing is in its way");
    if (m_isAlone && now.kind == u"box" && now.text.contains("somebody", Qt::CaseInsensitive))
        fault("nobody is told of others who weren't there", now.text);
    // The document that he has just selected may have gone; he was told so.
    static const QRegularExpression selecting("^(Documents: .*|Up|Down)$");
    if (now.kind == u"box" && !m_result.acts.isEmpty() && m_result.acts.last().what.contains(selecting))
        m_hasGone = true;
    const bool isSame = now.kind == u"box" && now.text == m_box;
    // It waits while colleagues work.
    if (m_result.acts.isEmpty() || m_result.acts.last().kind != Act::Kind::Colleague)
        m_sameBox = isSame ? m_sameBox + 1 : 0;
    m_box = now.kind == u"box" ? now.text : QString();
    if (m_sameBox > 4) fault("no box comes twice", now.text);
    if (now.isDesk() && now.others.isEmpty()) {
        m_about.clear();
        m_concerned = {m_selected};
        m_drops = false;
    }
    QString all = now.text + now.window;
    for (const Thing& thing : now.things)
        if (!now.isDesk()) all += '\n' + thing.name + '\n' + thing.value;
    for (const QString& ticked : m_office.ticked()) m_concerned += ticked;
    for (const DocRecord& document : m_office.state().documents)
        if (all.contains(document.DWGNO, Qt::CaseInsensitive)) m_concerned += document.DWGNO;
    if (now.isDesk()) return lookAtDesk(now);
    if (now.kind != u"window") return;
    const bool isNew = !m_about.contains(now.window);
    if (isNew) m_about[now.window] = m_selected;
    for (const Thing& thing : now.things) {
        if (!thing.name.endsWith(": Document No.") || thing.value.isEmpty()) continue;
        m_about[now.window] = thing.value;
        const QString sheet = thing.name.section(": ", 0, 0);
        const Thing* number = now.find(sheet + ": Sheet");
        const QList<DocRecord> stored = storedAs(thing.value, number ? number->value : "01");
        // A document that isn't registered yet may have the number of a scan.
        const bool isStored = !stored.isEmpty() && !now.window.endsWith("Create New Document");
        if (isNew && isStored) lookAtFields(now, sheet, stored);
    }
}

/// What it shows of the selected document.
void Wanderer::lookAtDesk(const Sight& now) {
    const QStringList row = now.document.split('\t').mid(5);
    if (row.size() < m_office.columns.size() || now.pages.contains("Parts/")) return;
    const QString shown = row[m_office.columns.indexOf("DWGNO")];
    const QList<DocRecord> stored = storedAs(shown, row[m_office.columns.indexOf("SHEETNO")]);
    if (stored.isEmpty()) {  // a part or an item
        if (m_office.keepsItems) m_selected = row[0];
        return;
    }
    if (std::exchange(m_selected, shown) != shown || m_hasGone) m_isStale = m_hasGone;
    m_hasGone = false;
    m_concerned += m_selected;
    const Thing* number = now.find("Information: Document No.");
    if (number && !number->value.isEmpty() && number->value != m_selected)
        fault("the details are those of the selected document",
              "The row is of " + m_selected + ", and the details are of " + number->value);
    if (m_isStale) return;
    const auto isThisRow = [&](const DocRecord& document) {
        for (qsizetype column = 0; column < m_office.columns.size(); ++column)
            if (const DocText text = docText(m_office.columns[column]);
                text && row[column] != text(document).simplified())
                return false;
        return true;
    };
    if (std::ranges::none_of(stored, isThisRow))
        fault("a window shows what is stored", "The row says " + row.join('|') + ", and the register " +
                                                   stored[0].TITLE + '|' + stored[0].ISSUE + '|' +
                                                   stored[0].PROJECT);
    lookAtFields(now, "Information", stored);
}

/// Of a document, in whatever window.
void Wanderer::lookAtFields(const Sight& now, const QString& sheet, const QList<DocRecord>& stored) {
    for (const FieldDef& field : glb_FieldDefs) {
        const DocField* member = docField(field.FieldName);
        if (!member || !std::holds_alternative<QString DocRecord::*>(member->member)) continue;
        for (const Thing& shown : now.things)
            if (shown.name == sheet + ": " + field.FieldLabel &&
                std::ranges::none_of(stored, [&](const DocRecord& one) {
                    return values::same(member->value(one).toString().simplified(), shown.value.simplified());
                }))
                fault("a window shows what is stored",
                      shown.name + " of " + stored[0].DWGNO + " in " + now.window + " says \"" + shown.value +
                          "\", and the register \"" + member->value(stored[0]).toString() + '"');
    }
}

QByteArray Wanderer::lastWrites() const {
    QByteArray all;
    QDirIterator files(files::native("C:\\Vellumark\\Central"), QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QFileInfo file(files.next());
        all += file.filePath().toUtf8() + QByteArray::number(file.size()) +
               QByteArray::number(file.lastModified().toMSecsSinceEpoch());
    }
    return all;
}

void Wanderer::lookAtRegister() {
    if (m_office.others == life::Among::Spies) {
        if (const QString text = m_office.fault({}, true); !text.isEmpty())
            fault(text.section(':', 0, 0), text.section('\n', 1));
        return;
    }
    QByteArray writes = lastWrites();
    if (writes == m_lastWrites && !singleDatabase()) return;
    m_lastWrites = std::move(writes);
    SharedState now = m_office.shared();
    const QList<SharedState::Change> changes = now.since(*m_before);
    m_before = std::move(now);
    const bool byColleague = !m_result.acts.isEmpty() && m_result.acts.last().kind == Act::Kind::Colleague;
    for (const SharedState::Change& change : changes) {
        for (const QString& column : change.changed()) lookAtWord(change, column);
        if (const QString why = byColleague ? QString() : m_office.forbidden(change); !why.isEmpty())
            fault("nobody does what he may not", change.text() + "\n" + why);
    }
    const QStringList concerned(m_concerned.begin(), m_concerned.end());
    if (m_office.fault(concerned, m_drops).isEmpty()) return;
    (void)m_person->look();  // an edit may have ended just now, and be on its way in
    QString text = m_office.fault(concerned, m_drops);
    if (text.isEmpty()) return;
    for (const SharedState::Change& change : changes.mid(0, 10)) text += "\n    " + change.text();
    fault(text.section(':', 0, 0), text.section('\n', 1));
}

void Wanderer::lookAtWord(const SharedState::Change& change, const QString& name) {
    const QString found = wordTyped.match(change.field(name)).captured();
    if (found.isEmpty() || !m_words.contains(found) || std::exchange(m_words[found].isStored, true)) return;
    const Word& word = m_words[found];
    const QString column = change.where + '.' + name, item = change.field("ITEM"),
                  drawing = change.field("DWGNO"), number = drawing.isEmpty() ? item : drawing;
    tell("    " + column + " of " + number + " = " + change.field(name));
    if (!number.isEmpty() && !change.isNew() && number != word.document && item != word.document)
        fault("a text is stored for the document for which it was typed",
              column + " of " + number + " holds " + found + ", which was typed for " + word.document);
    static const QRegularExpression row(" of row \\d+");
    const QString field = QString(word.field).remove(row);
    QString& owner = m_columns[word.window + '|' + column];
    if (owner.isEmpty()) owner = field;
    if (owner != field && name != u"DWGNO")  // that is made of the number and the revision
        fault("a text is stored in its field",
              column + " holds what was typed in " + field + ", not in " + owner);
}
