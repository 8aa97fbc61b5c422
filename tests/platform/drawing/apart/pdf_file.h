#pragma once

#include <QByteArray>
#include <QList>

/// A PDF document of the objects given: 1 is the catalogue.
inline QByteArray pdfOf(const QList<QByteArray>& objects, const QByteArray& trailer = {}) {
    QByteArray file = "%PDF-1.4\n", places = "0000000000 65535 f \n";
    for (qsizetype n = 0; n < objects.size(); ++n) {
        places += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
        file += QByteArray::number(n + 1) + " 0 obj\n" + objects[n] + "\nendobj\n";
    }
    const QByteArray count = QByteArray::number(objects.size() + 1), start = QByteArray::number(file.size());
    return file + "xref\n0 " + count + '\n' + places + "trailer\n<</Size " + count + "/Root 1 0 R" + trailer +
           ">>\nstartxref\n" + start + "\n%%EOF\n";
}

inline QByteArray pdfStream(const QByteArray& content, const QByteArray& entries = {}) {
    return "<<" + entries + "/Length " + QByteArray::number(content.size()) + ">>stream\n" + content +
           "\nendstream";
}

/// A page of 200 by 100 points that shows the content given; what it names are the further objects, from 5.
inline QByteArray pdfPage(const QByteArray& content, const QByteArray& resources = {},
                          const QList<QByteArray>& more = {}, const QByteArray& trailer = {}) {
    return pdfOf(
        QList<QByteArray>{
            "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R/Resources<<" + resources + ">>>>",
            pdfStream(content)} +
            more,
        trailer);
}

/// An empty page with annotations, such as a remark that somebody has written into it.
inline QByteArray pdfWith(const QByteArray& annotations) {
    return pdfOf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[" + annotations + "]>>"});
}
inline const QByteArray pdfRemark = "<</Type/Annot/Subtype/FreeText/Rect[9 9 50 50]/Contents(Too weak)>>";
