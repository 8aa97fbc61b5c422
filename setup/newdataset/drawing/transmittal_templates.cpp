#include "newdataset/drawing/transmittal_templates.h"

#include <QList>

#include "platform/zip/entries.h"

namespace {

struct Fact {
    QByteArray label;
    QByteArrayList variables;
};
const QList<Fact> facts = {
    {"Transmittal", {"VM-TRANSID"}}, {"Date", {"VM-DATE"}},
    {"From", {"VM-FROM"}},           {"To", {"VM-TO"}},
    {"Company", {"VM-COMPANY"}},     {"Address", {"VM-ADDR1", "VM-ADDR2", "VM-POSTCODE"}},
    {"Subject", {"VM-TITLE"}}};

struct Column {
    QByteArray heading, variable;
    int width;  ///< in twips
};
const QList<Column> columns = {{"Number", "VMTABLE-DWGNO", 2200},
                               {"Sheet", "VMTABLE-SHEETNO", 950},
                               {"Rev", "VMTABLE-REVD", 700},
                               {"Title", "VMTABLE-TITLE", 5750}};

const QByteArray title = "Document Transmittal",
                 request = "Please confirm receipt, and withdraw earlier revisions.";

QByteArray docxRun(const QByteArray& content, const QByteArray& look = {}) {
    return "<w:r><w:rPr><w:rFonts w:ascii=\"Arial\" w:hAnsi=\"Arial\"/>" + look + "</w:rPr>" + content +
           "</w:r>";
}
QByteArray docxText(const QByteArray& text, const QByteArray& look = {}) {
    return docxRun("<w:t xml:space=\"preserve\">" + text + "</w:t>", look);
}
QByteArray docxField(const QByteArray& variable) {
    const auto mark = [](const QByteArray& type) {
        return docxRun("<w:fldChar w:fldCharType=\"" + type + "\"/>");
    };
    return mark("begin") +
           docxRun("<w:instrText xml:space=\"preserve\"> DOCVARIABLE  " + variable +
                   "  \\* MERGEFORMAT </w:instrText>") +
           mark("separate") + docxText(variable) + mark("end");
}
QByteArray docxParagraph(const QByteArray& runs) {
    return "<w:p><w:pPr><w:tabs><w:tab w:val=\"left\" w:pos=\"1700\"/></w:tabs><w:spacing "
           "w:after=\"80\"/></w:pPr>" +
           runs + "</w:p>";
}

QByteArray docxTable() {
    QByteArray grid, headings, lists;
    for (const Column& column : columns) {
        const QByteArray width = QByteArray::number(column.width);
        const QByteArray cell = "<w:tc><w:tcPr><w:tcW w:w=\"" + width +
                                "\" w:type=\"dxa\"/><w:tcBorders>"
                                "<w:bottom w:val=\"single\" w:sz=\"4\"/></w:tcBorders></w:tcPr>";
        grid += "<w:gridCol w:w=\"" + width + "\"/>";
        headings += cell + docxParagraph(docxText(column.heading, "<w:b/>")) + "</w:tc>";
        lists += cell + docxParagraph(docxField(column.variable)) + "</w:tc>";
    }
    return "<w:tbl><w:tblPr><w:tblLayout w:type=\"fixed\"/></w:tblPr><w:tblGrid>" + grid +
           "</w:tblGrid><w:tr>" + headings + "</w:tr><w:tr>" + lists + "</w:tr></w:tbl>";
}

QByteArray rtfField(const QByteArray& variable) {
    return "{\\field{\\*\\fldinst { DOCVARIABLE  " + variable + "  \\\\* MERGEFORMAT }}{\\fldrslt {" +
           variable + "}}}";
}

QByteArray rtfTable() {
    QByteArray row = "\\trowd", headings, lists;
    int edge = 0;
    for (const Column& column : columns) {
        row += "\\clbrdrb\\brdrs\\brdrw10\\cellx" + QByteArray::number(edge += column.width);
        headings += "\\pard\\intbl{\\b " + column.heading + "}\\cell";
        lists += "\\pard\\intbl" + rtfField(column.variable) + "\\cell";
    }
    return row + headings + "\\row\r\n" + row + lists + "\\row\r\n";
}

}  // namespace

QByteArray templates::htmlTransmittal() {
    return QByteArray(R"(<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="windows-1252">
<title>Transmittal [D^:MAINTRANSID]</title>
<style>
body { font: 10pt Arial, sans-serif; margin: 2em auto; max-width: 50em; }
dl { display: grid; grid-template-columns: 8em auto; gap: .3em; }
dt { font-weight: bold; }
dd { margin: 0; }
table { border-collapse: collapse; width: 100%; }
td { border-bottom: 1px solid #999; padding: .3em .6em .3em 0; }
</style>
</head>
<body>
<h1>Document Transmittal</h1>
<dl>
<dt>Transmittal</dt><dd>[D^:MAINTRANSID]</dd>
<dt>Date</dt><dd>[D^:MAINDATE]</dd>
<dt>From</dt><dd>[D^:MAINFROM]</dd>
<dt>To</dt><dd>[D^:MAINFAO]</dd>
<dt>Company</dt><dd>[D^:MAINTO]</dd>
<dt>Subject</dt><dd>[D^:MAINTITLE]</dd>
</dl>
<p>[D^:MAINCOMMENT]</p>
<table>
<TR><td>[D^:DWGNO]</td><td>[D^:SHEETNO]</td><td>[D^:REVD]</td><td>[D^:TITLE]</td><td>[D^:ISSUE]</td></TR>
</table>
<p>Please confirm receipt, and withdraw earlier revisions.</p>
</body>
</html>)")
        .replace('\n', "\r\n");
}

QByteArray templates::docxTransmittal() {
    QByteArray body = docxParagraph(docxText(title, "<w:b/><w:sz w:val=\"36\"/>"));
    for (const Fact& fact : facts) {
        QByteArrayList fields;
        for (const QByteArray& variable : fact.variables) fields += docxField(variable);
        body +=
            docxParagraph(docxText(fact.label, "<w:b/>") + docxRun("<w:tab/>") + fields.join(docxText(", ")));
    }
    body += docxParagraph({}) + docxTable() + docxParagraph({}) + docxParagraph(docxText(request));

    const QByteArray xml = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\r\n";
    const QByteArray schemas = "http://schemas.openxmlformats.org/";
    return zips::archiveOf(
        {{"[Content_Types].xml",
          xml + "<Types xmlns=\"" + schemas +
              "package/2006/content-types\">"
              "<Default Extension=\"rels\" "
              "ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
              "<Override PartName=\"/word/document.xml\" "
              "ContentType=\"application/vnd.openxmlformats-officedocument."
              "wordprocessingml.document.main+xml\"/></Types>"},
         {"_rels/.rels", xml + "<Relationships xmlns=\"" + schemas +
                             "package/2006/relationships\"><Relationship Id=\"rId1\" "
                             "Target=\"word/document.xml\" Type=\"" +
                             schemas +
                             "officeDocument/2006/relationships/officeDocument\"/></Relationships>"},
         {"word/document.xml",
          xml + "<w:document xmlns:w=\"" + schemas + "wordprocessingml/2006/main\"><w:body>" + body +
              "<w:sectPr><w:pgSz w:w=\"11906\" w:h=\"16838\"/><w:pgMar w:top=\"1134\" w:right=\"1134\" "
              "w:bottom=\"1134\" w:left=\"1134\"/></w:sectPr></w:body></w:document>"}});
}

QByteArray templates::rtfTransmittal() {
    QByteArray rtf =
        "{\\rtf1\\ansi\\ansicpg1252\\deff0{\\fonttbl{\\f0\\fswiss Arial;}}"
        "\\paperw11906\\paperh16838\\margl1134\\margr1134\r\n\\pard\\tx1700\\sa80\\fs20{\\b\\fs36 " +
        title + "}\\par\r\n";
    for (const Fact& fact : facts) {
        QByteArrayList fields;
        for (const QByteArray& variable : fact.variables) fields += rtfField(variable);
        rtf += "{\\b " + fact.label + "}\\tab " + fields.join(", ") + "\\par\r\n";
    }
    return rtf + "\\par\r\n" + rtfTable() + "\\pard\\par " + request + "\\par}\r\n";
}
