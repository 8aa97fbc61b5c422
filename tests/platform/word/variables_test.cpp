#include "platform/word/variables.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QHash>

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

/// One that takes two lines would otherwise move all below it beside something else.
TEST(WordVariables, DocxListsBesideEachOtherGetARowForEachLine) {
    const QHash<QString, QString> lists = {
        {"NO", "1\r2"}, {"TITLE", "Plan\r"}, {"TOWN", "York"}, {"LONG", "a\rb\rc"}};
    const auto field = [](const QByteArray& name) {
        return "<w:fldSimple w:instr=\"DOCVARIABLE " + name + "\"/>";
    };
    const auto text = [](const QByteArray& words) {
        return "<w:t xml:space=\"preserve\">" + words + "</w:t>";
    };
    const auto run = [&](const QByteArray& words) { return "<w:r>" + text(words) + "</w:r>"; };
    const auto both = [&](const QByteArray& one, const QByteArray& other) {
        return "<w:r>" + text(one) + "<w:br/>" + text(other) + "</w:r>";
    };
    const QByteArray label = "<w:t>Sent:</w:t>";
    const std::pair<QByteArray, QByteArray> cases[] = {
        {"<w:tr><w:trHeight w:val=\"6000\"/>" + field("NO") + "<w:c/>" + field("TITLE") + field("TOWN") +
             "</w:tr>" + field("NO"),
         "<w:tr>" + run("1") + "<w:c/>" + run("Plan") + run("York") + "</w:tr><w:tr>" + run("2") + "<w:c/>" +
             run("") + run("York") + "</w:tr>" + both("1", "2")},
        {"<w:tr>" + label + field("NO") + field("TITLE") + "</w:tr>",
         "<w:tr>" + label + both("1", "2") + both("Plan", "") + "</w:tr>"},
        {"<w:tr>" + field("NO") + field("LONG") + "</w:tr>", "<w:tr>" + both("1", "2") + "<w:r>" + text("a") +
                                                                 "<w:br/>" + text("b") + "<w:br/>" +
                                                                 text("c") + "</w:r></w:tr>"}};
    for (const auto& [row, filled] : cases) {
        const QByteArray document = zips::archiveOf({{"word/document.xml", part(row)}});
        const auto members =
            zips::membersOf(word::fill(document, [&](const QString& name) { return lists[name]; }));
        EXPECT_EQ(members[0].content.toStdString(), part(filled).toStdString());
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

TEST(WordVariables, RtfListsBesideEachOtherGetARowForEachLine) {
    const auto row = [](const QByteArray& number, const QByteArray& title, const QByteArray& height = {}) {
        return "\\trowd" + height + "\\cellx9\\intbl{" + number + "\\cell}{" + title + "}\\cell{\\trowd" +
               height + "\\cellx9\\row}";
    };
    const auto field = [](const QByteArray& name) {
        return "{\\field{\\*\\fldinst DOCVARIABLE " + name + "}{\\fldrslt old}}";
    };
    const auto text = [](const QByteArray& words) { return "{\\uc1 " + words + "}"; };
    const auto value = [](const QString& name) { return name == u"NO" ? "1\r2" : "Plan\r"; };
    const QByteArray head = "{\\rtf1 " + row("No.", "Title"), end = "\\pard Regards}";
    EXPECT_EQ(word::fill(head + row(field("NO"), field("TITLE"), "\\trrh6000") + end, value).toStdString(),
              (head + row(text("1"), text("Plan")) + row(text("2"), text("")) + end).toStdString());
    // After the first row, some programs write its properties behind the cells only.
    const auto later = [&](const QByteArray& number, const QByteArray& title) {
        return row(number, title).replace(0, 13, "\\pard");
    };
    EXPECT_EQ(word::fill(head + later(field("NO"), field("TITLE")) + end, value).toStdString(),
              (head + later(text("1"), text("Plan")) + later(text("2"), text("")) + end).toStdString());
    const QByteArray letterhead = "{\\rtf1 {\\header " + row("Harbour", "Office") + "\\pard}";
    EXPECT_EQ(word::fill(letterhead + later(field("NO"), field("TITLE")) + end, value).toStdString(),
              (letterhead + later(text("1"), text("Plan")) + later(text("2"), text("")) + end).toStdString());
    EXPECT_EQ(word::fill(head + row("Sent: " + field("NO"), field("TITLE")) + end, value).toStdString(),
              (head + row("Sent: " + text("1\\par 2"), text("Plan\\par ")) + end).toStdString());
}

}  // namespace

TEST(WordVariables, ATemplateTakesNoLongTime) {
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
    const QByteArray docx =
        zips::archiveOf({{"word/document.xml", part(QByteArray("<w:p/>").repeated(2'000'000))}});
    EXPECT_THROW(std::ignore = word::fill(docx, valueOf), Failure);
    QList<zips::Member> members{{"word/document.xml", part({})}};
    for (int n = 0; n < 5000; ++n) members += {QString::number(n).rightJustified(50, '0'), {}};
    EXPECT_THROW(std::ignore = word::fill(zips::archiveOf(members), valueOf), Failure);
}
