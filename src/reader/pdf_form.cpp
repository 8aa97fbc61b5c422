#include "reader/pdf_form.h"

#include <QFile>
#include <QPainter>
#include <QRegularExpression>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFAnnotationObjectHelper.hh>
#include <qpdf/QPDFEmbeddedFileDocumentHelper.hh>
#include <qpdf/QPDFFormFieldObjectHelper.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <set>

#include "reader/pdf_layers.h"
#include "reader/pdf_remarks.h"
#include "reader/pdf_writing.h"

namespace {

using Object = QPDFObjectHandle;

bool isTrue(Object value) {
    return value.isBool() && value.getBoolValue();
}

int whole(Object value) {
    return value.isInteger() ? value.getIntValueAsInt() : 0;
}

Object entry(Object dictionary, const char* key) {
    return dictionary.isDictionary() ? dictionary.getKey(key) : Object::newNull();
}

QRectF rectangle(Object array) {
    const Object::Rectangle box = array.getArrayAsRectangle();
    return {QPointF(box.llx, box.lly), QPointF(box.urx, box.ury)};
}

/// A list may show other words for what it stores.
QString shown(Object value, Object options) {
    const QString stored = value.isString() ? QString::fromStdString(value.getUTF8Value()) : QString();
    if (!options.isArray()) return stored;
    for (Object& option : options.getArrayAsVector())
        if (option.isArray() && option.getArrayNItems() == 2 &&
            shown(option.getArrayItem(0), Object::newNull()) == stored)
            return shown(option.getArrayItem(1), Object::newNull());
    return stored;
}

QString textOf(QPDFFormFieldObjectHelper& field) {
    Object value = field.getValue();
    if (field.isCheckbox() || field.isRadioButton()) {
        Object state = field.getObjectHandle().getKey("/AS");
        if (!state.isName() && field.isCheckbox()) state = value;
        return state.isName() && state.getName() != "/Off" ? "X" : "";
    }
    if (field.isText() && field.getFlags() & ff_tx_password) return {};
    QStringList lines;
    for (const Object& one : value.isArray() ? value.getArrayAsVector() : std::vector{value})
        lines.append(shown(one, field.getInheritableFieldValue("/Opt")));
    return lines.join('\n').replace("\r\n", "\n").replace('\r', '\n');
}

/// Where something on a page is, in letters of which size, and turned by how much of its own.
PdfForm::Value placed(Object widget, QPDFPageObjectHelper& page, const std::string& letters, Object ownTurn) {
    static const QRegularExpression fontSize(QStringLiteral(R"(([0-9.]+)\s+Tf)"));
    const QRectF media = rectangle(page.getMediaBox()), cropped = rectangle(page.getCropBox()) & media;
    const int turned = whole(page.getAttribute("/Rotate", false));
    const QTransform upright = QTransform::fromScale(1, -1) * QTransform().rotate(turned);
    const QPointF corner = upright.mapRect(cropped.isEmpty() ? media : cropped).topLeft();

    PdfForm::Value value;
    value.place = upright.mapRect(rectangle(widget.getKey("/Rect"))).translated(-corner);
    value.turned = turned % 360 - whole(ownTurn) % 360;
    value.size = fontSize.match(QString::fromStdString(letters)).captured(1).toDouble();
    return value;
}

PdfForm::Value valueOf(QPDFFormFieldObjectHelper& field, QPDFPageObjectHelper& page) {
    Object widget = field.getObjectHandle(), looks = widget.getKey("/MK");
    PdfForm::Value value = placed(widget, page, field.getDefaultAppearance(), entry(looks, "/R"));
    value.text = textOf(field);
    const int side = field.getFieldType() == "/Btn" ? 1 : field.getQuadding();
    value.flags = side == 1 ? Qt::AlignHCenter : side == 2 ? Qt::AlignRight : Qt::AlignLeft;
    value.flags |=
        field.isText() && field.getFlags() & ff_tx_multiline ? int(Qt::TextWordWrap) : int(Qt::AlignVCenter);
    value.framed = entry(looks, "/BC").isArray() && entry(looks, "/BC").getArrayNItems() > 0;
    return value;
}

/// What somebody has written or stamped on a page.
PdfForm::Value noteOf(Object remark, QPDFPageObjectHelper& page) {
    Object letters = remark.getKey("/DA"), text = remark.getKey("/Contents"), stamp = remark.getKey("/Name");
    PdfForm::Value note =
        placed(remark, page, letters.isString() ? letters.getStringValue() : "", remark.getKey("/Rotate"));
    if (stamp.isName())
        note.text = QString::fromStdString(stamp.getName()).mid(1);
    else if (text.isString())
        note.text = QString::fromStdString(text.getUTF8Value()).replace('\r', '\n');
    note.flags = Qt::TextWordWrap;
    note.framed = true;
    return note;
}

/// Whether somebody has made a mark on the page. What a program says of its own letters is none.
bool isMark(Object remark) {
    static const std::set<std::string> marks{"/Text",      "/Highlight", "/Underline", "/Squiggly",
                                             "/StrikeOut", "/Square",    "/Circle",    "/Line",
                                             "/Polygon",   "/PolyLine",  "/Ink",       "/Caret"};
    Object kind = remark.getKey("/Subtype"), author = remark.getKey("/T");
    return kind.isName() && marks.contains(kind.getName()) &&
           !(author.isString() && author.getUTF8Value().ends_with("SHX Text"));
}

/// Whether he has written more to it than is to be seen there: readers that let people click on it show that
/// beside the page. Measures stand there already.
bool hasHiddenWords(Object mark) {
    Object words = mark.getKey("/Contents"), intent = mark.getKey("/IT");
    return words.isString() && !QString::fromStdString(words.getUTF8Value()).trimmed().isEmpty() &&
           !(intent.isName() && intent.getName().ends_with("Dimension")) &&
           mark.getKey("/StateModel").isNull();
}

/// A portfolio's drawings are such files: its page only says so.
QString attachedFiles(QPDF& document) {
    try {
        const auto files = QPDFEmbeddedFileDocumentHelper(document).getEmbeddedFiles().size();
        if (files == 0) return {};
        return files == 1 ? QStringLiteral("Not shown: 1 attached file.")
                          : QStringLiteral("Not shown: %1 attached files.").arg(files);
    } catch (const std::exception&) {
        return "Not shown: attached files (their list is damaged).";
    }
}

bool mentionsForm(const QString& name) {
    QFile file(name);
    const uchar* bytes = file.open(QFile::ReadOnly) ? file.map(0, file.size()) : nullptr;
    return bytes && QByteArrayView(bytes, file.size()).contains("/AcroForm");
}

}  // namespace

PdfForm::PdfForm(const QString& file) {
    // Mending a damaged file takes long.
    for (const bool mend : {false, true}) try {
            read(file, mend);
            return;
        } catch (const std::exception&) {
            m_values.clear();
            m_hiddenWords.clear();
        }
    if (mentionsForm(file))
        m_leftOut = "Not shown: the form's values and signatures (they can't be read).";
    else
        m_attached = "Not shown: remarks and a form's values, if there are any (the file is damaged).";
}

void PdfForm::read(const QString& file, bool mend) {
    // Read from the disk piece by piece, a manual with thousands of links would take several times as long.
    QFile content(file);
    const uchar* bytes = content.open(QFile::ReadOnly) ? content.map(0, content.size()) : nullptr;
    QPDF document;
    document.setSuppressWarnings(true);
    document.setAttemptRecovery(mend);
    if (bytes)
        document.processMemoryFile("", reinterpret_cast<const char*>(bytes), size_t(content.size()));
    else
        document.processFile(file.toUtf8().constData());
    m_attached = attachedFiles(document);
    Object form = document.getRoot().getKey("/AcroForm");
    if (form.isDictionary() && isTrue(document.getRoot().getKey("/NeedsRendering")))
        m_leftOut = "Not shown: the form, which has no fixed pages.";
    // Programs that fill a form without drawing it ask for that: what the fields show is then out of date.
    const bool outdated = isTrue(entry(form, "/NeedAppearances"));
    bool changed = false;
    int number = 0;
    for (QPDFPageObjectHelper& page : QPDFPageDocumentHelper(document).getAllPages()) {
        for (QPDFAnnotationObjectHelper& one : page.getAnnotations())
            if (!one.getObjectHandle().getKey("/Subtype").isNameAndEquals("/Link"))
                changed |= readOne(one, page, number, outdated);
        ++number;
    }
    if (changed) m_stamped = written(document);
}

bool PdfForm::readOne(QPDFAnnotationObjectHelper& one, QPDFPageObjectHelper& page, int number,
                      bool outdated) {
    m_hasMoreInPrint = m_hasMoreInPrint || isOnlyPrinted(one.getFlags());
    if (one.getFlags() & (an_hidden | an_no_view)) return false;
    Object object = one.getObjectHandle();
    const bool isField = one.getSubtype() == "/Widget",
               hasLook = !entry(one.getAppearanceDictionary(), "/N").isNull(),
               isHidden = isOnHiddenLayer(object, page.getObjectHandle().getOwningQPDF()->getRoot());
    if (!isField) noteRemark(object, isHidden, number);
    if (isHidden) {  // perhaps on the screen alone
        object.replaceKey("/F", Object::newInteger(an_no_view | (one.getFlags() & an_print)));
        return true;
    }
    if (!isField) return !hasLook && readRemark(object, page, number);
    // Tools that take pages out of a form, or put them together with others, leave the form itself behind.
    QPDFFormFieldObjectHelper field(object);
    if (!hasLook || (outdated && (field.isText() || field.isChoice()))) {
        m_values[number].append(valueOf(field, page));
        return false;
    }
    object.replaceKey("/Subtype", Object::newName("/Stamp"));
    return true;
}

void PdfForm::noteRemark(Object remark, bool isHidden, int number) {
    const bool hasMark = isMark(remark);
    if (hasMark && !isHidden && hasHiddenWords(remark)) ++m_hiddenWords[number];
    const std::string kind = remark.getKey("/Subtype").getName();
    m_hasWords |= hasMark || kind == "/FreeText" || kind == "/FileAttachment";
    m_hasStamps |= kind == "/Stamp";
    if (kind == "/3D" || kind == "/RichMedia") m_leftOut = "Not shown: models that can be turned, or films.";
}

bool PdfForm::readRemark(Object remark, QPDFPageObjectHelper& page, int number) {
    Object kind = remark.getKey("/Subtype");
    if (kind.isNameAndEquals("/FreeText") || kind.isNameAndEquals("/Stamp"))
        m_values[number].append(noteOf(remark, page));
    if (kind.isNameAndEquals("/Caret") || kind.isNameAndEquals("/FileAttachment"))
        m_leftOut = "Not shown: signs on the pages for inserted words or attached files.";
    return becomesStrokes(remark);
}

QStringList PdfForm::leftOut(int page) const {
    const int notes = m_hiddenWords.value(page);
    return {m_leftOut, notes == 0   ? QString()
                       : notes == 1 ? QStringLiteral("Not shown: the text of 1 note.")
                                    : QStringLiteral("Not shown: the texts of %1 notes.").arg(notes)};
}

void PdfForm::paint(QPainter& painter, int page) const {
    if (!m_values.contains(page)) return;
    constexpr int measured = 100;
    constexpr double margin = 2, usual = 12, smallest = 3, smaller = 0.9;
    QFont font(QStringList{"Arial", "Liberation Sans", "DejaVu Sans"});
    font.setPixelSize(measured);
    font.setHintingPreference(QFont::PreferNoHinting);
    painter.setFont(font);
    painter.setPen(QPen(Qt::black, 1));
    for (const Value& value : m_values.value(page)) {
        if (value.place.isEmpty()) continue;
        if (value.framed) painter.drawRect(value.place);
        const QSizeF room = (value.turned % 180 ? value.place.size().transposed() : value.place.size()) -
                            QSizeF(2 * margin, 0);
        // Smaller letters rather than a value that is cut short.
        double size = value.size > 0 ? qMin(value.size, room.height()) : usual;
        const auto box = [&] {
            return QRectF(QPointF(-room.width(), -room.height()) / 2 * measured / size,
                          room * measured / size);
        };
        while (size > smallest &&
               !box().adjusted(-1, -1, 1, 1).contains(painter.boundingRect(box(), value.flags, value.text)) &&
               !value.text.isEmpty())
            size *= smaller;
        painter.save();
        painter.translate(value.place.center());
        painter.rotate(value.turned);
        painter.scale(size / measured, size / measured);
        painter.drawText(box(), value.flags | Qt::TextDontClip, value.text);
        painter.restore();
    }
}
