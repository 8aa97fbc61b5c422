#include "docfiles/names/vocabulary.h"

#include <QMap>
#include <QRegularExpression>
#include <QStringList>

#include <algorithm>
#include <functional>

namespace vocabulary {

namespace {

struct Group {
    About about;
    QString words;  ///< spelled with all their accents; a blank within one is a minus here
};

const QList<Group>& groups() {
    static const QList<Group> all = {
        {About::Revision,
         "REV REVISION REVISIÓN REVISIONE REVISIE RÉV RÉVISION REVİZYON REVİZE REW REWIZJA "
         "WIJZ WIJZIGING"},
        {About::Version, "VER VERSION VERSIE VERSİYON WERSJA"},
        {About::Index, "IND INDEX INDICE"},
        {About::Issue, "ISS ISSUE"},
        {About::State,
         "AMENDED APPROVED CORRECTED FINAL ISSUED LATEST NEW REVISED SIGNED UPDATED "
         "AKTUELL GEÄNDERT KORRIGIERT NEU REVIDIERT"},
        {About::Draft,
         "DRAFT PRELIM PRELIMINARY PROVISIONAL WIP NOT-FOR-CONSTRUCTION "
         "SUPERSEDED REJECTED CANCELLED WITHDRAWN "
         "ENTWURF VORABZUG VORLÄUFIG NICHT-ZUR-AUSFÜHRUNG UNGÜLTIG ZURÜCKGEZOGEN "
         "PROVISOIRE ANNULÉ ANNULÉE TASLAK İPTAL"},
        {About::Purpose,
         "APPROVAL ASBUILT BUILT COMMENT CONSTRUCTION INFORMATION PERMIT PLANNING REVIEW TENDER LAYOUT MODEL "
         "AUSFÜHRUNG AUSSCHREIBUNG BESTAND FREIGABE GENEHMIGUNG "
         "APPROBATION CONSULTATION EXÉCUTION CONSTRUCCIÓN EJECUCIÓN ESECUTIVO UITVOERING BYGGHANDLING"},
        {About::Delivery,
         "ADDENDUM BULLETIN DELIVERY TRANSMITTAL WEEK LIEFERUNG PLANLIEFERUNG SENDUNG WOCHE "
         "BORDEREAU ENVOI LEVERING"},
        {About::Nameless, "SCAN SCANNED SCN DSC DSCN IMAGE IMG UNTITLED UNBENANNT"},
        {About::PutAway, "ARCHIVED OBSOLETE OLD"},
        {About::Remarks,
         "COMMENTS COMMENTED MARKED-UP MARKEDUP MARKUP MARKUPS MARK-UP MARK-UPS REDLINE REDLINES "
         "REMARKS ANMERKUNGEN"},
        {About::Checked,
         "APPROVED CHECKED REVIEWED SIGNED STAMPED FREIGEGEBEN GEPRÜFT UNTERSCHRIEBEN VISA VISÉ "
         "APPROUVÉ SIGNÉ FIRMADO FIRMATO SELLADO TIMBRATO"},
        {About::Paper,
         "CALC CALCS CALCULATION CALCULATIONS LETTER MEMO MINUTES PHOTO PHOTOS PHOTOGRAPH PHOTOGRAPHS "
         "BERECHNUNG BRIEF FOTO FOTOS PROTOKOLL CALCUL LETTRE"},
        {About::Drawing, "DRAWING DRG DWG PLAN ZEICHNUNG"},
        {About::Plan, "PLAN PLANS ELEVATION ELEVATIONS"},
        {About::Sheet, "SHEET SHT BLATT"},
        {About::Count, "OF VON VAN"},
        {About::CountApart, "DE DI SUR"},
        {About::Part,
         "BLOCK OPTION PHASE TOWER TYPE VARIANT WING ZONE ANNEX APPENDIX ATTACHMENT EXHIBIT "
         "ANHANG ANLAGE BAUTEIL TRAKT TYP VARIANTE ANNEXE BIJLAGE BLOK ETAP KULE TİP"},
        {About::MaybePart,
         "AXIS BEAM BUILDING COLUMN CORE DETAIL FRAME GRID HOUSE LOT PANEL PART PILE PUMP SECTION TRUSS UNIT "
         "ACHSE BAUTEIL GEBÄUDE HAUS LOS SCHNITT TEIL "
         "BÂTIMENT COUPE DOORSNEDE SECCIÓN SEZIONE"},
        {About::View, "ELEVATION ANSICHT FASSADE FAÇADE GEVEL"},
        {About::Language, "CY DE EN ES FI FR IT NL PL PT SV"},
        {About::Copy, "COPY KOPIE COPIE COPIA"},
    };
    return all;
}

/// "Ä" is also written "AE" or "A", and "É" "E".
QString spellings(const QString& word) {
    static const std::pair<QChar, const char*> forms[] = {
        {u'Ä', "(?:Ä|AE?)"}, {u'Ö', "(?:Ö|OE?)"}, {u'Ü', "(?:Ü|UE?)"}, {u'İ', "[İI]"}, {u'É', "[ÉE]"},
        {u'Ó', "[ÓO]"},      {u'Â', "[ÂA]"},      {u'Ç', "[ÇC]"},      {u'-', "[-_ ]"}};
    QString pattern = word;
    for (const auto& [letter, spelled] : forms) pattern.replace(letter, QString::fromUtf8(spelled));
    return pattern;
}

QString patternOf(About about) {
    const auto group = std::ranges::find(groups(), about, &Group::about);
    QStringList words = group->words.split(' ');
    std::ranges::sort(words, std::greater(), &QString::size);  // REVISION before REV
    for (QString& word : words) word = spellings(word);
    return "(?:" + words.join('|') + ')';
}

}  // namespace

const QString& anyOf(About about) {
    static const QMap<About, QString> patterns = [] {
        QMap<About, QString> all;
        for (const Group& group : groups()) all[group.about] = patternOf(group.about);
        return all;
    }();
    return *patterns.constFind(about);
}

const QString& callsOfIndex() {
    static const QString calls = anyOf(About::Index) + '|' + anyOf(About::Issue) + "(?![A-Z])";
    return calls;
}

const QString& callsOfRevisions() {
    static const QString calls = anyOf(About::Revision) + '|' + anyOf(About::Version) + '|' + callsOfIndex();
    return calls;
}

const QString& anyRevision() {
    static const QString revision =
        "(?:(?:" + callsOfRevisions() + R"()[-_ .]*[A-Z\d]{1,2}|[A-Z]|[PCTRV]\d\d?)(?![^-_ )\]]))";
    return revision;
}

bool isOne(const QString& word, About about) {
    return !word.isEmpty() && wordIn(word, about) == word;
}

QString wordIn(const QString& text, About about) {
    static const QMap<About, QRegularExpression> patterns = [] {
        QMap<About, QRegularExpression> all;
        for (const Group& group : groups())
            all[group.about] = QRegularExpression("(?<!\\pL)" + anyOf(group.about) + "(?!\\pL)",
                                                  QRegularExpression::CaseInsensitiveOption);
        return all;
    }();
    return patterns.constFind(about)->match(text).captured();
}

}  // namespace vocabulary
