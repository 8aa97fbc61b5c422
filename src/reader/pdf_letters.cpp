#include "reader/pdf_letters.h"

#include <QBuffer>
#include <QImage>
#include <QPdfDocument>
#include <QPdfSelection>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageObjectHelper.hh>

#include "reader/pdf_writing.h"

namespace {

using Object = QPDFObjectHandle;

/// Collects the codes of the letters that can be seen, for each font. Scans have invisible texts, to be
/// found.
class SeenLetters : public Object::ParserCallbacks {
public:
    explicit SeenLetters(const Patience& patience) : m_patience(patience) {}

    void handleObject(Object object, size_t, size_t) override {
        if (!object.isOperator()) return m_operands.push_back(object);
        if (m_patience.ended()) terminateParsing();
        const std::string name = object.getOperatorValue();
        std::vector<Object> operands = std::exchange(m_operands, {});
        if (name == "q") {
            m_outer.push_back(m_state);
        } else if (name == "Q" && !m_outer.empty()) {
            m_state = m_outer.back();
            m_outer.pop_back();
        } else if (operands.empty()) {
            return;
        } else if (name == "Tf" && operands[0].isName()) {
            m_state.font = operands[0].getName();
        } else if (name == "Tr" && operands[0].isInteger()) {
            constexpr int invisible = 3, cutsOut = 4;  // which may be added
            m_state.seen = operands[0].getIntValueAsInt() % cutsOut != invisible;
        } else if (m_state.seen && (name == "Tj" || name == "TJ" || name == "'" || name == "\"")) {
            add(operands.back());
        }
    }
    void handleEOF() override {}

    std::map<std::string, std::set<char>> codes;

private:
    void add(Object text) {
        if (text.isArray())
            for (const Object& part : text.getArrayAsVector()) add(part);
        if (!text.isString()) return;
        const std::string letters = text.getStringValue();
        codes[m_state.font].insert(letters.begin(), letters.end());
    }

    struct State {
        std::string font;
        bool seen = true;
    };
    const Patience& m_patience;
    State m_state;
    std::vector<State> m_outer;
    std::vector<Object> m_operands;
};

bool hasFile(Object font) {
    Object about = font.getKey("/FontDescriptor");
    return about.isDictionary() &&
           (about.hasKey("/FontFile") || about.hasKey("/FontFile2") || about.hasKey("/FontFile3"));
}

/// Only these ways to number letters reach beyond those that are always there.
bool mayLackLetters(Object font) {
    if (!font.isDictionary() || hasFile(font) || isSymbolOfWindows(font)) return false;
    Object kind = font.getKey("/Subtype"), name = font.getKey("/BaseFont"),
           encoding = font.getKey("/Encoding");
    return (kind.isNameAndEquals("/Type1") || kind.isNameAndEquals("/TrueType")) &&
           (encoding.isDictionary() || encoding.isNameAndEquals("/MacRomanEncoding")) &&
           !name.isNameAndEquals("/Symbol") && !name.isNameAndEquals("/ZapfDingbats");
}

/// Gives look(document) for a page that has nothing but these codes, in a font of that name and encoding.
template <typename Look>
auto ofSample(const std::string& name, Object font, const std::set<char>& codes, const Look& look) {
    Object encoding = font.getKey("/Encoding"), about = font.getKey("/FontDescriptor");
    std::string letters = encoding.unparseResolved(), flags = "32";
    if (encoding.isDictionary())
        letters = "<</BaseEncoding " + encoding.getKey("/BaseEncoding").unparseResolved() + "/Differences " +
                  encoding.getKey("/Differences").unparseResolved() + ">>";
    if (about.isDictionary() && about.getKey("/Flags").isInteger())
        flags = about.getKey("/Flags").unparseResolved();
    QPDF sample;
    sample.emptyPDF();
    Object page = Object::parse("<</Type/Page/MediaBox[0 0 40 40]/Resources<</Font<</F<</Type/Font/Subtype" +
                                font.getKey("/Subtype").unparseResolved() + "/BaseFont" + name +
                                "/Encoding " + letters + "/FontDescriptor<</Type/FontDescriptor/FontName" +
                                name + "/Flags " + flags + ">>>>>>>>>>");
    page.replaceKey("/Contents",
                    sample.newStream("BT /F 20 Tf 10 10 Td " +
                                     Object::newString({codes.begin(), codes.end()}).unparse() + " Tj ET"));
    sample.addPage(page, true);
    QByteArray content = written(sample);
    QBuffer buffer(&content);
    buffer.open(QIODevice::ReadOnly);
    QPdfDocument document;
    document.load(&buffer);
    return look(document);
}

/// What the library that draws the pages takes the codes for.
QString lettersOf(Object font, const std::set<char>& codes) {
    return ofSample("/Helvetica", font, codes,
                    [](QPdfDocument& document) { return document.getAllText(0).text(); });
}

/// Whether a letter leaves any dot. A font of this computer may take the place of the one that is lacking.
bool isDrawn(Object font, char code) {
    return ofSample(font.getKey("/BaseFont").unparseResolved(), font, {code}, [](QPdfDocument& document) {
        const QImage page = document.render(0, {40, 40});
        for (int x = 0; x < page.width(); ++x)
            for (int y = 0; y < page.height(); ++y)
                if (page.pixel(x, y) != page.pixel(0, 0)) return true;
        return false;
    });
}

/// Those of western Europe are always there, and a blank leaves no dot.
bool isAtHand(QChar letter) {
    return letter <= QChar(0xFF) || letter.isSpace() || !letter.isPrint();
}

}  // namespace

bool isSymbolOfWindows(Object font) {
    Object kind = font.isDictionary() ? font.getKey("/Subtype") : Object::newNull();
    if (!kind.isNameAndEquals("/TrueType") && !kind.isNameAndEquals("/Type1")) return false;
    const std::string name = font.getKey("/BaseFont").isName() ? font.getKey("/BaseFont").getName() : "",
                      family = name.substr(0, name.find(','));  // such as SymbolMT,Bold
    return (family == "/SymbolMT" || family == "/Symbol") && !hasFile(font) &&
           !(kind.isNameAndEquals("/Type1") && name == "/Symbol");
}

void replaceSymbolOfWindows(Object font) {
    font.replaceKey("/Subtype", Object::newName("/Type1"));
    font.replaceKey("/BaseFont", Object::newName("/Symbol"));
    if (font.getKey("/Encoding").isName()) font.removeKey("/Encoding");  // of letters
}

void LackingLetters::read(Object shown) {
    if (!shown.isDictionaryOfType("/Page") && !shown.isFormXObject()) return;
    QPDFPageObjectHelper page(shown);
    Object resources = page.getAttribute("/Resources", false);
    Object fonts = resources.isDictionary() ? resources.getKey("/Font") : Object::newNull();
    if (!fonts.isDictionary()) return;
    const std::set<std::string> names = fonts.getKeys();
    if (std::none_of(names.begin(), names.end(),
                     [&](auto& name) { return mayLackLetters(fonts.getKey(name)); }))
        return;
    SeenLetters seen(m_patience);
    try {
        page.parseContents(&seen);
    } catch (const std::exception&) {  // what comes before the damage counts
    }
    for (const auto& [name, codes] : seen.codes) {
        Object font = fonts.getKey(name);
        if (!mayLackLetters(font)) continue;
        Doubtful& doubtful = m_doubtful[font.unparse()];
        doubtful.font = font;
        doubtful.codes.insert(codes.begin(), codes.end());
        doubtful.codes.erase(0);  // which spoils the text behind it
    }
}

Object LackingLetters::font() const {
    const Patience patience;
    for (const auto& [key, one] : m_doubtful) {
        if (patience.ended()) break;
        Object font = one.font;
        const QString letters = lettersOf(font, one.codes);
        if (std::all_of(letters.begin(), letters.end(), isAtHand)) continue;
        if (letters.size() != qsizetype(one.codes.size())) return font;  // nobody can tell which is which
        auto letter = letters.begin();
        for (const char code : one.codes)
            if (!isAtHand(*letter++) && !isDrawn(font, code)) return font;
    }
    return Object::newNull();
}
