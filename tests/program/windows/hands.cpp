#include "program/windows/hands.h"

#include "register/trays.h"
#include "register/trustees.h"

static const QString wanted = qEnvironmentVariable("HANDS");

/// Commands may have emptied them.
void Hands::fillTrays() {
    for (int tray = 0; tray <= recentTray; ++tray) {
        const QString table = '[' + deskTable(tray) + ']', first = documents.value(tray, documents.first());
        desktopDb().execute("DELETE FROM " + table);
        for (const QString& number : documents)
            if (number == first || (m_manyRows && number > first))
                desktopDb().execute(
                    "INSERT INTO " + table +
                        " ([DWGNO],[SHEETNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],[ACCESS]) "
                        "VALUES (?,'01','MAIN',?,-1,-1,-1)",
                    {number, number.startsWith("SC") ? "SCHOOL" : "BRIDGE"});
    }
}

/// What has been pressed and typed so far may have changed it beyond recognition.
void Hands::openNewOffice() {
    person.reset();
    site.reset();
    site.emplace(false);
    fillTrays();
    site->allowEverything();
    execute("UPDATE [NEWMAIN] SET [DSIZE] = 'Frame'");  // it must be filled in
    execute("UPDATE [DSIZETBL] SET [Filename] = 'FRAME.DWG'");
    execute("UPDATE [NEWMAIN] SET [ISSUE] = 'ISSUED', [PARTNO] = 'BOLT' WHERE [DWGNO] = 'SC-100-A'");
    EquipmentRecord fan{
        .ITEM = "2", .DESC = "Fan", .BLMA = "BR-2", .INSP = true, .DWGNO = "BR-300-A", .SHEETNO = "01"};
    fan.schedule(1) = {"PM", 26, {2026, 3, 1}, {2025, 8, 31}};
    addMaintItem(fan);
    SetDocTrustee("MANAGER", "P", "BR-300-A", "01", TrusteeRights::all());
    files::write("C:\\Outside.TXT", "From outside");
    person.emplace();
    person->fileToChoose = files::native("C:\\Outside.TXT");
    if (m_manyRows) {
        files::write("C:\\Outside 2.TXT", "From outside, too");
        person->fileToChoose = '"' + person->fileToChoose + '"';
        person->moreFiles = " \"" + files::native("C:\\Outside 2.TXT") + '"';
    }
    person->logOn("MANAGER");
    person->backToDesk();
    m_before.emplace(site->data);
    m_mails = 0;
}

/// With the document selected, unless the way leads through other trays.
bool Hands::open(const Way& way) {
    person->backToDesk();
    if (!way.contains("Parts") && !selectDocument(way.first())) {
        fillTrays();
        person->click(person->look(), "Reload Desktop");
        (void)person->told();
        if (!selectDocument(way.first())) fault("The document can't be selected");
    }
    return person->go(way.mid(1));
}

bool Hands::selectDocument(const QString& tray) {
    person->click(person->look(), tray);
    if (!person->click(person->look(), "Documents: ")) return false;
    (void)person->told();
    return person->look().document.contains(documents.at(trays.indexOf(tray)));
}

void Hands::enter(const Way& way) {
    const QString path = way.join(" > ");
    if (!path.startsWith(wanted) && !wanted.startsWith(path)) return;
    // What has opened for an earlier document does so for this one.
    const QString command = "opens|" + way.mid(1).join('|');
    if (way.size() > 1 && way.first() != trays.first() && m_known.contains(command)) return;
    if (!open(way)) return;
    const Typist::Sight seen = person->look();
    if (!seen.isDesk() && seen.kind != u"menu" && !person->wasAsked) m_known += command;
    if (seen.kind == u"menu") {
        static const QRegularExpression takesAway(
            "Exit|^Detail$|Select|selections|Delete|Remove|Recycle|Line$|Publish");
        for (const QString& entry : seen.names("menu") + seen.names("entry"))
            if (!takesAway.match(entry).hasMatch()) enter(way + QStringList(entry));
    } else if (seen.kind == u"window" && (!seen.isDesk() || !m_menus.contains(way.value(1)))) {
        const QStringList fields = newFieldsOf(seen);
        if (!fields.isEmpty()) m_pages += {way, fields};
        if (!fields.isEmpty()) tell(path + ": " + fields.join(", ").left(2000));
        followAll(way, seen);
    }
}

/// Those of a list come together: another page may have one of the same name with other fields.
QStringList Hands::newFieldsOf(const Typist::Sight& seen) {
    QMap<QString, QStringList> groups;
    for (const Typist::Thing& thing : seen.things)
        if (thing.isField() && thing.kind != u"button" && !thing.name.startsWith("Documents: ") &&
            !thing.name.startsWith("Search: "))
            groups[thing.kind == u"cell" ? thing.name.section(": ", 0, 0) : thing.name] += thing.name;
    QStringList fields;
    for (const QStringList& group : std::as_const(groups))
        if (isNew(seen.window + '|' + group.join('|'))) fields += group;
    return fields;
}

/// Tabs, and buttons with a row of each list chosen.
void Hands::followAll(const Way& way, const Typist::Sight& seen) {
    static const QRegularExpression leaves(
        "Exit|Close|Cancel|Leave|Abandon|Delete|Remove|Recycle|Archive|Public|Print|Clear|Toggle");
    QStringList rows = seen.lists();
    rows.removeAll("Documents: ");
    if (seen.find("To")) rows += "To = CLIENT";  // else nothing is sent
    QList<Way> next;
    const QString page = seen.isDesk() ? way.first() : seen.window;
    for (const QString& tab : seen.names("tab"))
        if (!trays.contains(tab) && isNew(page + "|tab " + tab)) next += way + QStringList(tab);
    for (const QString& button : seen.names("button"))
        if (!leaves.match(button).hasMatch() && isNew(seen.window + "|button " + button))
            next += way + rows + QStringList(button);
    for (const Way& one : std::as_const(next)) enter(one);
}

void Hands::findPages() {
    openNewOffice();
    m_menus = person->look().names("menu");
    for (const QString& tray : trays) {
        enter({tray});
        for (const QString& menu : std::as_const(m_menus)) enter({tray, menu});
    }
    openNewOffice();
}

/// What the status bar says is still missing.
void Hands::fillIn() {
    static const QRegularExpression panelEnds(",| \\| ");
    for (int step = 0; step < 12; ++step) {
        const Typist::Sight seen = person->look();
        const QString missing = seen.status.section("Still to be filled in: ", 1).section(panelEnds, 0, 0);
        if (missing.isEmpty()) return;
        for (const Typist::Thing& thing : seen.things)
            if (thing.name.endsWith(": " + missing)) person->click(seen, thing.name);
        if (person->look().kind == u"popup")
            person->press("Down");
        else
            person->type("Plan");
        person->press("Return");
        (void)person->told();
    }
}

/// A word that begins as another field's value does, or with an accent, and ends in signs that separate texts
/// somewhere.
QString Hands::wordFor(const QString& field) {
    static const QStringList ends = {"'S", "|X", ";Y", ",Z", "%_", "~V", "=[W]", "\"Q\"", "&AMP;", "{\\"};
    QString begin = "É";
    for (auto one = m_shown.begin(); one != m_shown.end(); ++one)
        if (one.key() != field && !one->isEmpty() && one->front().isLetter()) begin = one->left(2).toUpper();
    ++m_count;
    return begin + marker + QString::number(m_count) + ends[m_count % ends.size()];
}

void Hands::typeIn(const QString& field) {
    const QString word = wordFor(field);
    person->type(word);
    const Typist::Sight now = person->backIn(m_window, m_answers);
    m_deed += (m_typed.isEmpty() ? " " : ", then ") + word + " in " + field;
    if (!now.typed) return;  // locked, a tick, or a list that is searched
    // The note on a document that is checked in is gone on with.
    const QString before = m_window.endsWith("Check-In") ? m_shown.value(field) : QString();
    // Some notes go into files of lines and commas, and take no signs that would separate values there.
    static const QRegularExpression separators("[,;'\"]");
    if (now.typed->isEmpty() ||
        (!(before + word).startsWith(*now.typed) && *now.typed != before + QString(word).remove(separators)))
        fault("It says \"" + *now.typed + '"');
    m_typed[field] = *now.typed;
    m_words[*now.typed] = {m_window, field};
}

/// False when there is nothing more to be done in the window.
bool Hands::fillTwoFields(const QString& field, By by) {
    typeIn(field);
    person->press(by == By::Enter ? "Return" : "Tab");
    const Typist::Sight now = person->backIn(m_window, m_answers);
    if (now.window != m_window || now.at == field) return true;
    typeIn(now.at);
    if (by != By::TabThenEscape) return true;
    person->press("Escape");
    if (!person->told({"No", "Cancel", "OK"}).isEmpty()) return false;
    const Typist::Sight after = person->look();
    // A cell has its old text again. Other fields leave Escape to the window, and what they show is stored.
    if (now.at.contains(": ") || after.typed != m_typed.value(now.at)) m_words.remove(m_typed.take(now.at));
    return after.window == m_window;
}

bool Hands::openAgain(const Way& way) {
    if (!open(way)) {
        openNewOffice();
        if (!open(way)) return fault("The way isn't found again"), false;
    }
    fillIn();
    if (!way.filter(" = ").isEmpty()) m_before.emplace(site->data);  // some of it is stored on the way
    return true;
}

void Hands::tryOut(const Way& way, const QString& field, By by) {
    m_deed = way.join(" > ") + ": " + field;
    if (!openAgain(way)) return;
    const Typist::Sight before = person->look();
    m_window = before.window;
    m_shown = before.values();
    m_deed = way.join(" > ") + ": " + field;
    m_typed.clear();
    m_answers.clear();
    if (before.at != field && !person->click(before, field)) {
        if (!before.isDesk()) fault("It isn't there any more");  // there another tab may have come in front
        return;
    }
    const Typist::Sight clicked = person->backIn(m_window, m_answers);
    // A click on a row may lead on to a field.
    const bool ledOn = clicked.at != field && clicked.at != before.at && !clicked.at.isEmpty();
    if (ledOn) m_shown = clicked.values();
    if (clicked.window != m_window || !fillTwoFields(ledOn ? clicked.at : field, by)) return;

    Typist::Sight now = person->backIn(m_window, m_answers);
    QString button;
    if (now.window == m_window) {
        button = now.mainButton();
        if (button.isEmpty()) {
            if (!before.mainButton().isEmpty() && by != By::TabThenEscape && now.pages == before.pages)
                fault("The main button is grey. " + now.status);
            return;
        }
        if (!person->click(now, button)) return;  // once
        const QStringList answers = person->told();
        m_answers += answers;
        if (!answers.filter("Please choose one from it").isEmpty() &&
            !SharedState(site->data).since(*m_before).isEmpty())
            fault("It was refused, and something is stored all the same");
        now = person->look();
    }
    if (now.window == m_window) {
        checkShown(now, button);
        if (now.status != before.status && !now.status.contains("saved")) m_answers += now.status;
    }
    // A search stores nothing, and some windows hand on to another one.
    if (button == u"Search" || (now.window != m_window && !now.isDesk())) m_typed.clear();
    checkStored();
}

void Hands::checkShown(const Typist::Sight& now, const QString& pressed) {
    const QMap<QString, QString> after = now.values();
    for (auto one = after.begin(); one != after.end(); ++one) {
        const QString was = m_shown.value(one.key(), *one);  // another page may have come to the front
        if (*one == was || one->trimmed() == m_typed.value(one.key()).trimmed()) continue;
        if (pressed == u"Search" && !one.key().startsWith("Search Criteria: ")) continue;  // what was found
        if (pressed == u"Send Messages" && one->startsWith(u'[')) continue;                // what has gone
        if (m_typed.contains(one.key()) && !one->contains(marker)) continue;  // a value of the field's kind
        fault('"' + one.key() + "\" was \"" + was + "\" and is \"" + *one + '"');
    }
}

/// Each word that is stored is whole, and a column holds the words of one field only.
void Hands::checkStored() {
    SharedState now(site->data);
    const QList<SharedState::Change> changes = now.since(*m_before);
    m_before = std::move(now);
    static const QRegularExpression nameOfStep("^\\w+:\\S");
    for (const QString& text : std::as_const(m_answers)) {
        tell("    \"" + text.simplified().left(150) + '"');
        if (nameOfStep.match(text).hasMatch()) fault("It was told in no sentence: " + text);
    }
    QStringList stored;
    const auto check = [&](const QString& column, const QString& value) {
        stored += value;
        if (!value.contains(marker, Qt::CaseInsensitive)) return;
        tell("    " + column + " = " + value.left(60));
        const auto word = m_words.constFind(value);
        if (word == m_words.cend()) return fault(column + " holds \"" + value + '"');
        const auto& [window, field] = *word;
        QString& owner = m_columns[window + '|' + column];
        if (owner.isEmpty()) owner = field;
        if (owner != field) fault(column + " holds what was typed in " + field + ", not in " + owner);
    };
    for (const SharedState::Change& change : changes)
        for (const QString& name : change.changed()) check(change.where + '.' + name, change.field(name));
    static const QRegularExpression words("\\S*" + marker + "\\S*");
    for (const MailServer::Received& mail : site->smtp.received().mid(m_mails)) {
        ++m_mails;
        for (const auto& word : words.globalMatch(mail.subject)) check("A mail's subject", word.captured());
        for (const auto& word : words.globalMatch(mail.text)) check("A mail's text", word.captured());
    }
    for (auto one = m_typed.begin(); one != m_typed.end(); ++one)
        if (!stored.contains(*one) && m_answers.isEmpty())
            fault('"' + *one + "\" isn't stored, and nothing was said");
}

/// Types into some fields, and drops all of it.
void Hands::typeAndLeave(const Way& way, const QStringList& fields, const QString& key) {
    m_deed = way.join(" > ") + ": left by " + (key.isEmpty() ? "its close box" : key);
    tell(m_deed);
    if (!openAgain(way)) return;
    m_answers.clear();
    Typist::Sight now = person->look();
    m_window = now.window;
    if (now.isDesk() || now.find("Abandon")) return;  // that drops the file, and keeps the notes on it
    QStringList words;
    for (const QString& field : fields.mid(0, 10)) {
        if (!person->click(now, field)) continue;
        words += marker + QString::number(++m_count);
        person->type(words.last());
        now = person->backIn(m_window, m_answers);
        if (now.window != m_window) return;
    }
    for (int step = 0; step < 3 && now.window == m_window; ++step) {
        key.isEmpty() ? person->useCloseBox() : person->press(key);
        m_answers += person->told();
        now = person->look();
    }
    for (const QString& text : std::as_const(m_answers)) tell("    \"" + text.simplified().left(150) + '"');
    if (!m_answers.filter("Saved").isEmpty()) return;  // it was asked about that
    for (const SharedState::Change& change : SharedState(site->data).since(*m_before))
        for (const QString& name : change.changed())
            // The comment on a transmittal's document is stored as soon as it is typed.
            if (words.contains(change.field(name)) && !change.where.endsWith("TRANSENTRIES"))
                fault(change.where + '.' + name + " holds \"" + change.field(name) + '"');
}

void Hands::typeEverywhere(By by) {
    findPages();
    for (const auto& [way, fields] : std::as_const(m_pages)) {
        for (const QString& field : fields) {
            tell(way.join(" > ") + ": " + field);
            tryOut(way, field, by);
        }
        if (by == By::TabThenEscape) typeAndLeave(way, fields, ++m_count % 2 ? "" : "Escape");
    }
}
