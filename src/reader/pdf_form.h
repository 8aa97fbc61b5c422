#pragma once

#include <QHash>
#include <QRectF>
#include <QString>

class QPainter;
class QPDFAnnotationObjectHelper;
class QPDFObjectHandle;
class QPDFPageObjectHelper;

/// The fields of a PDF form, and remarks on its pages that don't say how they look. The library that draws
/// pages passes over them, values and signatures included; but it draws stamps, and a field that says how it
/// looks is nothing else.
class PdfForm {
public:
    explicit PdfForm(const QString& file);

    /// The document with stamps in place of such fields; empty when it has none.
    [[nodiscard]] const QByteArray& stamped() const { return m_stamped; }
    /// Writes the values of the other fields. The painter counts points from the page's upper left corner.
    void paint(QPainter& painter, int page) const;
    /// See drawing::Page.
    [[nodiscard]] QStringList leftOut(int page) const;
    [[nodiscard]] const QString& attached() const { return m_attached; }
    /// Whether something is to be seen in prints alone.
    [[nodiscard]] bool hasMoreInPrint() const { return m_hasMoreInPrint; }
    [[nodiscard]] bool hasRemarks() const { return m_hasWords || m_hasStamps; }
    [[nodiscard]] bool isOnlyStamped() const { return m_hasStamps && !m_hasWords; }

    struct Value {
        QString text;
        QRectF place;     ///< on the page as it is shown
        int turned = 0;   ///< clockwise, in degrees
        double size = 0;  ///< 0 for as large as fits
        int flags = 0;    ///< of alignment and wrapping
        bool framed = false;
    };

private:
    void read(const QString& file, bool mend);
    // These answer whether the document has changed by it.
    [[nodiscard]] bool readOne(QPDFAnnotationObjectHelper& one, QPDFPageObjectHelper& page, int number,
                               bool outdated);
    [[nodiscard]] bool readRemark(QPDFObjectHandle remark, QPDFPageObjectHelper& page, int number);
    void noteRemark(QPDFObjectHandle remark, bool isHidden, int number);

    QByteArray m_stamped;
    QHash<int, QList<Value>> m_values;
    QHash<int, int> m_hiddenWords;  ///< how many remarks on a page say more than is to be seen
    QString m_leftOut, m_attached;
    bool m_hasWords = false, m_hasStamps = false, m_hasMoreInPrint = false;
};
