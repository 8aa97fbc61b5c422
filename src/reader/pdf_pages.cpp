#include "reader/pdf_pages.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <functional>
#include <qpdf/Pl_Discard.hh>
#include <qpdf/QPDF.hh>
#include <set>

#include "reader/pdf_letters.h"
#include "reader/pdf_writing.h"
#include "reader/unpacking.h"

namespace {

using Object = QPDFObjectHandle;

constexpr int deepest = 100;

Object entry(Object dictionary, const char* key) {
    return dictionary.isDictionary() ? dictionary.getKey(key) : Object::newNull();
}

int whole(Object value) {
    return value.isInteger() ? value.getIntValueAsInt() : 0;
}

/// Thousands of pages aren't read for one of them.
Object pageBelow(Object node, int number, int depth = 0) {
    Object kids = entry(node, "/Kids");
    if (!kids.isArray() || depth > deepest) return node;
    const int count = kids.getArrayNItems();
    if (whole(node.getKey("/Count")) == count)  // they are pages, and no groups of pages
        return pageBelow(kids.getArrayItem(number), 0, depth + 1);
    for (int n = 0; n < count; ++n) {
        Object kid = kids.getArrayItem(n);
        const int pages = entry(kid, "/Kids").isArray() ? whole(kid.getKey("/Count")) : 1;
        if (number < pages) return pageBelow(kid, number, depth + 1);
        number -= pages;
    }
    return Object::newNull();
}

Object pageOf(QPDF& document, int number) {
    return pageBelow(entry(document.getRoot(), "/Pages"), number);
}

std::unique_ptr<QPDF> opened(const QString& file, bool mend) {
    auto document = std::make_unique<QPDF>();
    document->setSuppressWarnings(true);
    document->setAttemptRecovery(mend);
    document->processFile(file.toUtf8().constData());
    return document;
}

/// Goes through all that a page shows, until something is what is looked for.
class Search {
public:
    explicit Search(std::function<bool(Object&)> isIt) : m_isIt(std::move(isIt)) {}

    [[nodiscard]] bool finds(Object page) {
        if (look(page, 0)) return true;
        for (int depth = 0; depth < deepest && page.isDictionary(); ++depth, page = page.getKey("/Parent"))
            if (look(page.getKey("/Resources"), 0)) return true;
        return false;
    }

private:
    [[nodiscard]] bool look(Object object, int depth) {
        if (depth > deepest) return false;
        if (object.isIndirect() && !m_seen.insert(object.getObjGen()).second) return false;
        if (m_isIt(object)) return true;
        if (object.isArray())
            for (const Object& one : object.getArrayAsVector())
                if (look(one, depth + 1)) return true;
        Object entries = object.isStream() ? object.getDict() : object;
        if (!entries.isDictionary()) return false;
        // What leads to other pages, or isn't for the eye.
        static const std::set<std::string> others = {"/Parent", "/P",        "/Popup",     "/A",        "/AA",
                                                     "/Dest",   "/Metadata", "/PieceInfo", "/ToUnicode"};
        for (const std::string& key : entries.getKeys())
            if (!others.contains(key) && look(entries.getKey(key), depth + 1)) return true;
        return false;
    }

    std::function<bool(Object&)> m_isIt;
    std::set<QPDFObjGen> m_seen;
};

Object filterOf(Object& stream) {
    Object filter = stream.getDict().getKey("/Filter");
    return filter.isArray() && filter.getArrayNItems() > 0 ? filter.getArrayItem(0) : filter;
}

/// The library that draws pages leaves out the scan of a long section.
bool isTooLong(Object& stream) {
    constexpr int most = 65'535;
    return filterOf(stream).isNameAndEquals("/CCITTFaxDecode") &&
           std::max(whole(stream.getDict().getKey("/Width")), whole(stream.getDict().getKey("/Height"))) >
               most;
}

bool canBeUnpacked(QPDF& document, Object& stream, const Patience& patience) {
    Object filter = filterOf(stream);
    if (filter.isNameAndEquals("/FlateDecode")) {
        Unpacking unpacking(patience);
        return stream.pipeStreamData(&unpacking, nullptr, 0, qpdf_dl_none) && !unpacking.failed();
    }
    Pl_Discard nowhere;
    (void)document.getWarnings();  // which forgets them
    return stream.pipeStreamData(&nowhere, nullptr, 0, qpdf_dl_generalized) && !document.anyWarnings();
}

/// A profile names its own colours, and the document says how many they are.
bool isWrongProfile(Object stream) {
    constexpr size_t nameAt = 16, nameSize = 4;
    if (!stream.isStream() || stream.getDict().hasKey("/Type")) return false;
    const int colours = whole(stream.getDict().getKey("/N"));
    const std::string_view expected = colours == 1 ? "GRAY" : colours == 4 ? "CMYK" : "";
    if (expected.empty()) return false;
    const auto bytes = stream.getStreamData();
    const std::string_view profile(reinterpret_cast<const char*>(bytes->getBuffer()), bytes->getSize());
    return profile.size() > nameAt + nameSize && profile.substr(nameAt, nameSize) != expected;
}

/// A font that isn't in the file, for a text that names its letters by their places in that font alone.
bool isMissingFont(Object font) {
    Object encoding = entry(font, "/Encoding"), inner = entry(font, "/DescendantFonts");
    const bool manyLetters = inner.isArray() && inner.getArrayNItems() > 0;
    if (manyLetters) inner = inner.getArrayItem(0);
    Object about = entry(manyLetters ? inner : font, "/FontDescriptor");
    if (!about.isDictionary() || about.hasKey("/FontFile") || about.hasKey("/FontFile2") ||
        about.hasKey("/FontFile3"))
        return false;
    if (manyLetters) {
        Object letters = entry(entry(inner, "/CIDSystemInfo"), "/Ordering");
        return encoding.isName() && encoding.getName().starts_with("/Identity") && letters.isString() &&
               letters.getStringValue() == "Identity";
    }
    constexpr int ofSigns = 4;
    Object kind = font.getKey("/Subtype"), name = font.getKey("/BaseFont");
    const bool isFont = kind.isNameAndEquals("/TrueType") || kind.isNameAndEquals("/Type1");
    return isFont && encoding.isNull() && !isSymbolOfWindows(font) &&
           whole(about.getKey("/Flags")) & ofSigns && !name.isNameAndEquals("/Symbol") &&
           !name.isNameAndEquals("/ZapfDingbats");  // which every reader has
}

}  // namespace

PdfPages::PdfPages(const QString& file) : m_file(file) {
    constexpr qint64 quicklyMended = 8 << 20;
    try {
        m_document = opened(file, QFileInfo(file).size() < quicklyMended);
    } catch (const std::exception&) {
    }
}

PdfPages::~PdfPages() = default;

double PdfPages::pointsOfUnit(int page) const {
    try {
        Object unit = m_document ? entry(pageOf(*m_document, page), "/UserUnit") : Object::newNull();
        return unit.isNumber() && unit.getNumericValue() > 0 ? unit.getNumericValue() : 1;
    } catch (const std::exception&) {
        return 1;
    }
}

bool PdfPages::isDamaged(int page) const {
    try {
        const auto document = opened(m_file, true);
        const Patience patience;
        return Search([&](Object& one) {
                   return one.isStream() &&
                          (isTooLong(one) || (!patience.ended() && !canBeUnpacked(*document, one, patience)));
               })
            .finds(pageOf(*document, page));
    } catch (const std::exception&) {
        return false;  // one library can draw what the other can't read
    }
}

bool PdfPages::isDrawnWrong(int page) const {
    try {
        return m_document && Search([](Object& one) {
                                 return isSymbolOfWindows(one) ||
                                        (one.isArray() && one.getArrayNItems() == 2 &&
                                         one.getArrayItem(0).isNameAndEquals("/ICCBased") &&
                                         isWrongProfile(one.getArrayItem(1)));
                             }).finds(pageOf(*m_document, page));
    } catch (const std::exception&) {
        return false;
    }
}

bool PdfPages::hasLayers() const {
    try {
        return m_document && m_document->getRoot().hasKey("/OCProperties");
    } catch (const std::exception&) {
        return false;
    }
}

QString PdfPages::missingFont(int page) const {
    try {
        Object font = Object::newNull();
        LackingLetters letters;
        const auto isMissing = [&](Object& one) {
            letters.read(one);
            if (isMissingFont(one)) font = one;
            return !font.isNull();
        };
        if (m_document && !Search(isMissing).finds(pageOf(*m_document, page))) font = letters.font();
        if (font.isNull()) return {};
        // A sender may have put whole sentences there.
        Object called = font.getKey("/BaseFont");
        static const QRegularExpression word("^[A-Za-z0-9+,-]{1,60}");
        const QString name = called.isName()
                                 ? word.match(QString::fromStdString(called.getName()).mid(1)).captured()
                                 : QString();
        return name.isEmpty() ? "?" : name;
    } catch (const std::exception&) {
        return {};
    }
}

QByteArray corrected(const QByteArray& content) {
    QPDF document;
    document.setSuppressWarnings(true);
    document.processMemoryFile("", content.constData(), size_t(content.size()));
    Search signs([](Object& one) {
        if (isSymbolOfWindows(one)) replaceSymbolOfWindows(one);
        return false;
    });
    for (Object& one : document.getAllObjects()) {
        (void)signs.finds(one);
        if (isWrongProfile(one)) one.replaceStreamData("", Object::newNull(), Object::newNull());
    }
    return written(document);
}
