#include "platform/xml/xml.h"

#include <gtest/gtest.h>

#include "platform/files/files.h"
#include "support/failure_of.h"
#include "support/test_drives.h"

TEST(Xml, ComesBackAsItWasSaved) {
    const TestDrives drives;
    QDomDocument document;
    QDomElement root = document.createElement("Root");
    document.appendChild(root);
    const QString text = QString::fromUtf8("a <b> & \"c\" €\n d");
    root.appendChild(document.createTextNode(text + QChar(1)));
    root.setAttribute("Kind", text);
    xml::save(document, "C:\\A.XML");
    const QDomElement loaded = xml::load("C:\\A.XML").documentElement();
    EXPECT_EQ(loaded.text(), text);
    EXPECT_EQ(loaded.attribute("Kind"), text);
}

TEST(Xml, OfOtherProgramsIsReadButNeverLeadsOutside) {
    EXPECT_EQ(
        xml::parse("<?xml version=\"1.0\" encoding=\"windows-1252\"?><a>\x80</a>").documentElement().text(),
        QString::fromUtf8("€"));
    const QByteArray unfit[] = {
        "",
        "<a>",
        "<a></b>",
        "<!DOCTYPE a [<!ENTITY x SYSTEM \"file:///etc/passwd\">]><a>&x;</a>",
        "<!DOCTYPE a [<!ENTITY a \"aaaaaaaaaa\"><!ENTITY b \"&a;&a;&a;&a;&a;&a;&a;&a;&a;&a;\">"
        "<!ENTITY c \"&b;&b;&b;&b;&b;&b;&b;&b;&b;&b;\"><!ENTITY d "
        "\"&c;&c;&c;&c;&c;&c;&c;&c;&c;&c;\">]><a>&d;</a>",
        "<!DOCTYPE a [<!ATTLIST a b CDATA \"long\">]><a/>",  // each element would get it
        QByteArray("<a>").repeated(60'000) + QByteArray("</a>").repeated(60'000),
        "<x:a>" + QByteArray("<a>").repeated(300) + QByteArray("</a>").repeated(300) + "</x:a>"};
    for (const QByteArray& content : unfit)
        EXPECT_EQ(failureOf([&] { (void)xml::parse(content); }), failures::invalidArgument)
            << content.left(100).constData();
}
