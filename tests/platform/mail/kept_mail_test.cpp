#include "platform/mail/kept_mail.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QElapsedTimer>
#include <QLocale>

#include "support/printing.h"

namespace {

QString read(QByteArray message) {
    QBuffer file(&message);
    file.open(QIODevice::ReadOnly);
    return mail::readable(file);
}

}  // namespace

TEST(KeptMail, IsShownAsPeopleReadIt) {
    const QByteArray plan = "JVBERi0xLjQK\r\n";
    EXPECT_EQ(
        read("Received: from there;\r\n Mon, 21 Dec 2026\r\n"
             "From: =?utf-8?B?S8O2aGxlciwgQW5uYQ==?= <anna@x.example>\r\nTo: office@x.example,\r\n "
             "ben@x.example\r\n"
             "SUBJECT: =?iso-8859-1?Q?Lift_sh=E4ft_=96_5_=80:?=\r\n =?utf-8?Q?_too_narrow_f=C3?=\r\n "
             "=?utf-8?Q?=BCr_5?=\r\n"
             "Content-Type: multipart/mixed;\r\n boundary=\"=_out\"\r\n\r\nfor old programs\r\n--=_out\r\n"
             "Content-Type: multipart/alternative; boundary=in\r\n\r\n--in\r\n"
             "Content-Type: text/plain; charset=utf-8\r\nContent-Transfer-Encoding: quoted-printable\r\n\r\n"
             "Gr=C3=BC=C3=9Fe,=\r\n Anna\r\n--in\r\nContent-Type: text/html\r\n\r\n<p>Gr&uuml;&szlig;e, "
             "Anna\r\n--in--\r\n"
             "--=_out\r\nContent-Type: application/pdf\r\nContent-Disposition: attachment;\r\n"
             " filename*0*=utf-8''Grundri%C3%9F;\r\n filename*1*=%20B.pdf\r\n\r\n" +
             plan +
             "--=_out\r\nContent-Type: text/plain; name=\"=?utf-8?Q?Ma=C3=9Fe?=.txt\"\r\n\r\n1 "
             "m\r\n--=_out--\r\n"),
        QString::fromUtf8(
            "From: Köhler, Anna <anna@x.example>\nTo: office@x.example, ben@x.example\n"
            "Subject: Lift shäft – 5 €: too narrow für 5\nAttachments: Grundriß B.pdf, Maße.txt\n\n"
            "Grüße, Anna\r\n\n"));
    EXPECT_EQ(read("From: a@x.example\nContent-Type: text/html; "
                   "charset=windows-1252\nContent-Transfer-Encoding: base64\n\n" +
                   QByteArray("<html><style>p {}</style><!-- <p>no</p> --><body><p>Gr&uuml;\xDF"
                              "e\r\n from<br>1 &lt; 2</p>"
                              "<a href='x'>here</a><script>if (a < b)")
                       .toBase64()),
              QString::fromUtf8("From: a@x.example\n\nGrüße from\n1 < 2\nhere\n"));
    EXPECT_EQ(read("Subject: Flat\nContent-Type: text/html; charset=gb2312\n\n<p>100\xA9\x4F, d < 5 mm</p>"),
              QString::fromUtf8("Subject: Flat\n\n100㎡, d < 5 mm\n"));
    EXPECT_EQ(read("Subject: Door\nContent-Type: text/html\n\n<p><span>Width</span> <s>900</s> 1010</p>"),
              "Subject: Door\n\nWidth [struck out: 900] 1010\n");
    EXPECT_EQ(read("Subject: Load\nContent-Type: text/html\n\n"
                   "10<sup>3</sup> kN on 12 m<sup>2</sup>, 600<sup><span>1</span></sup> mm"),
              "Subject: Load\n\n10^3 kN on 12 m2, 600^1 mm\n");
    EXPECT_EQ(
        read("Subject: Beam\nContent-Type: multipart/mixed; boundary=b\n\n--b\n"
             "Content-Type: multipart/alternative; boundary=c\n\n--c\n\n200 240 high\n--c\n"
             "Content-Type: multipart/related; boundary=d\n\n--d\nContent-Type: text/html\n\n"
             "<style>s { text-decoration: line-through }</style>"
             "<span STYLE='color: red; Text-Decoration: line-through'><s>2<span>0</span>0</s></span> 240 "
             "<span style='text-decoration: none'>high</span>"
             "<p style=\"text-decoration-line:line-through\">Steel<p>Oak</p>\n--d--\n--c--\n"
             "--b\n\nScanned for viruses\n--b--\n"),
        "Subject: Beam\n\n[struck out: 200] 240 high\n[struck out: Steel]\nOak\nScanned for viruses\n\n")
        << "plain text can't show what is struck out";
    const auto readBoth = [&](const QByteArray& text, const QByteArray& page) {
        return read("Subject: Beam\nContent-Type: multipart/alternative; boundary=b\n\n--b\n\n" + text +
                    "\n--b\nContent-Type: text/html\n\n" + page + "\n--b--\n");
    };
    EXPECT_EQ(readBoth("240 is right", "<p>200 is right"),
              "Subject: Beam\n\n240 is right\n\n\n[mail programs show:]\n200 is right \n")
        << "whoever has got it has read something else";
    EXPECT_EQ(readBoth("It is not right", "<p>It is <b style='display: none'>not<br></b>right"),
              "Subject: Beam\n\nIt is not right\n\n\n[mail programs show:]\nIt is right \n");
    EXPECT_EQ(read("Subject: Beam\nContent-Type: text/html\n\n"
                   "<div style=display:none>New<div>!</div> mail</div>"
                   "<table style='-webkit-backface-visibility: hidden'><tr><td style='display:none'>1<td>2"
                   "<b><span style='display:none'><i>3</i></b>4"),
              "Subject: Beam\n\n24\n");
    EXPECT_EQ(read("Subject: Beam\nContent-Type: text/html\n\n"
                   "<table><col style='display:none'><col><tr><td style='mso-bidi-font-family:Symbol'>240"),
              "Subject: Beam\n\n240\n")
        << "as spreadsheets write their hidden columns";
    EXPECT_EQ(readBoth("Play 10 mm",
                       "<p>Play 10 <span style='font-size:9pt;font-family:Symbol'><span "
                       "style='mso-char-type:symbol'>m&nbsp;</span></span>m"),
              "Subject: Beam\n\nPlay 10 mm\n\n\n[mail programs show:]\nPlay 10 μ m \n");
    EXPECT_EQ(read("Subject: Fuse\nContent-Type: text/html\n\n<font face=\"Symbol\">\xB3</font> 5 <font "
                   "face=Symbol>W<b style='font-family: Arial'>W"),
              "Subject: Fuse\n\n≥ 5 ΩW\n");
    EXPECT_EQ(
        readBoth("> 1. *SEE* [A-1]\nhere <https://x.example/a>\n[Our sign]",
                 "<blockquote><ol><li><b>See</b> [A-1] <a href='https://x.example/a'>here</a></ol><img>"),
        "Subject: Beam\n\n> 1. *SEE* [A-1]\nhere <https://x.example/a>\n[Our sign]\n\n");
    EXPECT_EQ(read("Subject: Pumps\nContent-Type: text/html\n\n<table><tr><th>Pos 1</th><td>20 pcs</td></tr>"
                   "<tr><td>Pos 2<td>30 pcs</table><ol><li>DN 50<li>10 bar</ol>"),
              "Subject: Pumps\n\nPos 1 20 pcs \nPos 2 30 pcs\nDN 50\n10 bar\n");
    EXPECT_EQ(
        read("Subject: Duct\nContent-Type: multipart/mixed; boundary=b\n\n--b\nContent-Type: text/html\n\n"
             "<p>Move it</p>\n--b\nContent-Type: text/plain\n\nScanned for viruses\n--b--\n"),
        "Subject: Duct\n\nMove it\nScanned for viruses\n\n")
        << "what a mail server adds isn't all";
    EXPECT_EQ(
        read("From: a@x.example\nContent-Type: application/pdf; name*=utf-8''A%0AFrom:%20b@x.example\n\n"),
        "From: a@x.example\nAttachments: A From: b@x.example\n\n")
        << "a name is no header";
    EXPECT_EQ(read("Pump 1: on\nPump 2: off\n"), "") << "this is any text";
    const QString shaft = QLocale::system().language() == QLocale::Turkish ? "Şaft" : "Þaft";
    EXPECT_EQ(read("Subject: \xDE"
                   "aft\n\n\xDE"
                   "aft\n"),
              "Subject: " + shaft + "\n\n" + shaft + "\n\n");
}

TEST(KeptMail, LosesNoEndWithoutAWord) {
    const QByteArray picture = "<img src='data:image/png;base64," + QByteArray(2'000'000, 'A') + "'>";
    EXPECT_EQ(
        read("Subject: Walls\nContent-Type: text/html\n\n<p>Remove all" + picture + " but that of axis 3"),
        "Subject: Walls\n\nRemove all but that of axis 3\n");
    for (const QByteArray& one : {"Subject: Log\n\n" + QByteArray("a line\n").repeated(200'000),
                                  "Subject: Parts\nContent-Type: multipart/mixed; boundary=b\n\n" +
                                      QByteArray("--b\n\n\n").repeated(2000) + "--b\n\nNo\n--b--\n"})
        EXPECT_TRUE(read(one).contains("[the rest is too long to be shown]"));
}

TEST(KeptMail, IsReadAtOnceWhateverItHolds) {
    QByteArray message = "From: a@x.example\nContent-Type: multipart/mixed; boundary=0\n\n";
    for (int part = 1; part < 900; ++part)
        message += "--" + QByteArray::number(part - 1) +
                   "\nContent-Type: multipart/mixed; boundary=" + QByteArray::number(part) + "\n\n";
    message += QByteArray("--\n").repeated(500'000);
    for (int name = 0; name < 5; ++name)
        message +=
            "--0\nContent-Disposition: attachment; filename=\"=?" + QByteArray(60'000, 'a') + "?x?=\"\n\n";
    const QByteArray page = "Subject: Page\nContent-Type: text/html\n\n";
    QElapsedTimer time;
    time.start();
    EXPECT_GT(read(message).size(), 300'000);
    read(page + "<p " + QByteArray("text-decoration: ").repeated(60'000) + ">");
    read(page + QByteArray("<i style=text-decoration:line-through>").repeated(25'000));
    EXPECT_LT(time.elapsed(), 10'000);
}
