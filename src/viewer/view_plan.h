#pragma once

#include "register/doc_record.h"

/// What a view shows for a document or a file: the file to open or, without a path, why there is nothing to
/// see.
struct ViewPlan {
    QString path{}, extension{};
    QString title{}, reason{};
    QString note{};          ///< shown under the page
    bool isEarlier = false;  ///< the document has changed since: nobody is to be given it
};

/// Asks for the right to view documents, and for that of this document's trustees.
[[nodiscard]] ViewPlan planView(const DocRecord& document);
/// The site may have a page of its own for a file that isn't there. Of a file that nothing here can draw, the
/// .PDF beside it is shown; without one it is named with the program that opens it.
[[nodiscard]] ViewPlan planView(const QString& path, const QString& extension);
/// The site's own page for a file that turned out to be unreadable; without a path when it has none.
[[nodiscard]] ViewPlan planForDamagedFile();
/// Whether a file is one of these two pages.
[[nodiscard]] bool isStandInPage(const QString& path);
