#pragma once

#include <QByteArray>

#include "platform/report/document.h"

namespace report {

class Pages;

enum class Format { Html, Rtf, Pdf };

/// The format of a word such as "HTML", "HTM", "RTF" or "PDF", in any letter case.
[[nodiscard]] std::optional<Format> formatNamed(QStringView word);

[[nodiscard]] QByteArray toPdf(const Pages& pages);
/// One file that holds its pictures too.
[[nodiscard]] QByteArray toHtml(const Document& document);
[[nodiscard]] QByteArray toRtf(const Document& document);
[[nodiscard]] QByteArray written(const Document& document, Format format);

/// Whole or not at all: on a Failure an older file is as it was.
void save(const Document& document, const QString& path, Format format);

}  // namespace report
