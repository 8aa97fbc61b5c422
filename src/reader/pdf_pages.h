#pragma once

#include <QByteArray>
#include <QString>
#include <memory>

class QPDF;

/// What the library that draws the pages of a PDF document doesn't say of them.
class PdfPages {
public:
    explicit PdfPages(const QString& file);
    ~PdfPages();

    /// How long a unit of a page is on paper.
    [[nodiscard]] double pointsOfUnit(int page) const;
    /// Whether a page shows something that can't be unpacked as it was packed. Finding out may take as long
    /// as drawing the page.
    [[nodiscard]] bool isDamaged(int page) const;
    /// Whether a page has colours with the profile of others, as grey scans often have that of a screen: the
    /// library draws no such picture. Or signs for which it draws letters.
    [[nodiscard]] bool isDrawnWrong(int page) const;
    [[nodiscard]] bool hasLayers() const;
    /// The name of a font that the document lacks, where no other can take its place: some letters of the
    /// page are then others, or missing. Empty when there is none.
    [[nodiscard]] QString missingFont(int page) const;

private:
    QString m_file;
    std::unique_ptr<QPDF> m_document;  ///< null when it is damaged as a whole
};

/// A PDF document without such profiles, whose colours are then what they are called, and with the signs.
[[nodiscard]] QByteArray corrected(const QByteArray& content);
