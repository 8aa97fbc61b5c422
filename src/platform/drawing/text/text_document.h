#pragma once

#include <QFile>

#include "platform/drawing/formats.h"

namespace drawing {

/// A text on sheets of paper. Of a large one only the sheets that are looked at are read, so that it opens at
/// once: they begin at even distances in the file and are as long as their lines need. The file is open only
/// while it is read: others may have to move it while somebody looks at it.
class TextDocument : public Document {
public:
    explicit TextDocument(const QString& name);
    /// A text that was made from a file.
    explicit TextDocument(const QStringList& paragraphs);

    [[nodiscard]] int pages() const override;
    [[nodiscard]] Page page(int number) override;
    void draw(int page, const QRectF& part, const Look& look, QImage& picture, const Stop& stop) override;

private:
    enum class Letters { Bytes, Utf16, Utf16Reversed };

    [[nodiscard]] bool large() const;
    /// Where a sheet begins that would begin at this place of the file: at the next line, if one is near.
    [[nodiscard]] qint64 sheetStart(QFile& file, qint64 at) const;
    [[nodiscard]] QString decoded(const QByteArray& bytes) const;
    /// The lines of a sheet.
    [[nodiscard]] QStringList lines(int page);

    QString m_name;
    qint64 m_size = 0;  ///< when it was opened: a log may grow meanwhile
    Letters m_letters = Letters::Bytes;
    qint64 m_start = 0;   ///< behind the mark that says how the letters are written
    QStringList m_lines;  ///< of the whole text, if it isn't large, or of the sheet read last
    int m_page = -1;      ///< that sheet
};

[[nodiscard]] Format textFormat();
/// Messages that mail programs have kept.
[[nodiscard]] Format mailFormat();

}  // namespace drawing
