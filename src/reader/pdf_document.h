#pragma once

#include <QBuffer>
#include <QPdfDocument>
#include <QSet>
#include <optional>

#include "platform/drawing/document.h"
#include "reader/pdf_form.h"
#include "reader/pdf_pages.h"

/// A PDF document, in its own units: points, if a page doesn't say otherwise.
class PdfDocument : public drawing::Document {
public:
    explicit PdfDocument(const QString& file);
    [[nodiscard]] int pages() const override;
    [[nodiscard]] drawing::Page page(int number) override;
    void draw(int page, const QRectF& part, const drawing::Look& look, QImage& picture,
              const drawing::Stop& stop) override;

private:
    void readInstead(const QByteArray& copy);
    [[nodiscard]] QByteArray content() const;
    void takeLayersOfPrints();
    void correct(int page);

    QString m_file;
    PdfPages m_pages;
    std::optional<PdfForm> m_form;
    QBuffer m_copy;  ///< is read in place of the file, if it has a form, wrong colours, lacking signs or
                     ///< layers for prints
    QPdfDocument m_document;
    QSet<int> m_drawn;
    QHash<int, bool> m_damaged;          ///< known once a page was drawn
    QHash<int, QString> m_missingFonts;  ///< as well
    bool m_corrected = false, m_isPrinted = false;
};
