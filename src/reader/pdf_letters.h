#pragma once

#include <map>
#include <qpdf/QPDFObjectHandle.hh>
#include <set>

#include "reader/unpacking.h"

/// Whether this is the font of signs that Windows has, and the document lacks. The library would draw letters
/// for them: W for ohm, and m for a millionth.
[[nodiscard]] bool isSymbolOfWindows(QPDFObjectHandle font);
/// Has the signs drawn with the font that the library always has.
void replaceSymbolOfWindows(QPDFObjectHandle font);

/// Looks for letters that can't be drawn: the document lacks their font, and what takes its place hasn't
/// them.
class LackingLetters {
public:
    /// A page, or anything on one.
    void read(QPDFObjectHandle shown);
    /// Of which such letters were read; null when there is none.
    [[nodiscard]] QPDFObjectHandle font() const;

private:
    struct Doubtful {
        QPDFObjectHandle font;
        std::set<char> codes;  ///< of the letters that can be seen
    };

    Patience m_patience{0.2};  // for each page of a set that is printed
    std::map<std::string, Doubtful> m_doubtful;
};
