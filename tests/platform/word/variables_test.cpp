#include "platform/word/variables.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>

#include "platform/values/failure.h"
#include "platform/zip/entries.h"
#include "support/printing.h"

namespace {

QString valueOf(const QString& name) {
    if (name == u"E") return "e\v";  // as text that was copied from a letter may have it
    return name == u"A" ? "<é&{\\}\r\nx" : name.toLower();
}

QByteArray part(const QByteArray& content) {
    return "<w:d xmlns:w=\"w\">\r\n<w:t>ü</w:t>" + content + "<w:t xml:space=\"preserve\"> </w:t></w:d>";
}

TEST(WordVariables, DocxFieldsBecomeTextAndAllElseStays) {
    const QByteArray begin = "<w:fldChar w:fldCharType=\"begin\"/>",
                     separate = "<w:fldChar w:fldCharType=\"separate\"/>",
                     end = "<w:fldChar w:fldCharType=\"end\"/>", text = "<w:t xml:space=\"preserve\">";
    const auto code = [](const QByteArray& words) { return "<w:instrText>" + words + "</w:instrText>"; };
    const QByteArray page = begin + code("PAGE") + separate + "<w:t>1</w:t>" + end;
    const std::pair<QByteArray, QByteArray> cases[] = {
        {begin + code(" DOCVAR") + code("IABLE  A  \\* MERGEFORMAT ") + separate +
             "<w:r><w:b/><w:t>o</w:t></w:r><w:t>ld</w:t>" + end,
         "<w:r><w:b/>" + text + "&lt;é&amp;{\\}</w:t><w:br/>" + text + "x</w:t></w:r>"},
        {page + begin + code("DOCVARIABLE B") + end, page + text + "b</w:t>"},
        {"<w:fldSimple w:instr=\" DOCVARIABLE &quot;C D&quot; \"><w:r><w:t>old</w:t></w:r></w:fldSimple>",
         "<w:r>" + text + "c d</w:t></w:r>"},
        {"<w:fldSimple w:instr=\"DOCVARIABLE E\"/>", "<w:r>" + text + "e</w:t></w:r>"}};
    for (const auto& [field, filled] : cases) {
        const auto members = zips::membersOf(word::fill(zips::archiveOf({{"word/document.xml", part(field)},
                                                                         {"word/footer2.xml", part(field)},
                                                                         {"word/media/a", field}}),
                                                        valueOf));
        ASSERT_EQ(members.size(), 3);
        EXPECT_EQ(members[0].content.toStdString(), part(filled).toStdString());
        EXPECT_EQ(members[1].content, members[0].content);
        EXPECT_EQ(members[2].content, field);
    }
}

TEST(WordVariables, RtfFieldsBecomeTextAndAllElseStays) {
    const QByteArray start = R"({\rtf1 \{{\pict\bin2 }}}{\field{\*\fldinst PAGE}{\fldrslt 1}})";
    const QByteArray field =
        R"({\field{\*\fldinst {\i  DOCVAR}{IABLE  A  \\* MERGEFORMAT }{\*\datafield 00}}{\fldrslt {\b old}}})";
    EXPECT_EQ(word::fill(start + field + "}", valueOf).toStdString(),
              (start + R"({\b\uc1 <\u233\'3f&\{\\\}\par x}})").toStdString());
}

TEST(WordVariables, WhatIsNoWholeDocumentIsRefused) {
    const QByteArray docx = zips::archiveOf({{"word/document.xml", part({})}});
    for (const QByteArray& document :
         QByteArrayList{"\xD0\xCF\x11\xE0 old", "text", "{\\rtf1 {\\field", docx.left(60),
                        zips::archiveOf({{"a", "b"}}), zips::archiveOf({{"word/document.xml", "<w:"}})})
        EXPECT_THROW(std::ignore = word::fill(document, valueOf), Failure) << document.toStdString();
}

}  // namespace

TEST(WordVariables, AnRtfTemplateTakesNoLongTime) {
    constexpr int deep = 50'000;
    const QByteArray rtf =
        "{\\rtf1 " + QByteArray("{\\field ").repeated(deep) + QByteArray("}").repeated(deep) + "}";
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(word::fillRtf(rtf, [](const QString&) { return QString(); }), rtf);
    EXPECT_LT(time.elapsed(), 20'000);
    // Each brace would take some hundred bytes of memory.
    const QByteArray braces = "{\\rtf1 " + QByteArray("{}").repeated(500'000) + "}";
    EXPECT_THROW(std::ignore = word::fillRtf(braces, [](const QString&) { return QString(); }), Failure);
}
