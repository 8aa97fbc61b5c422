#pragma once

#include <QStringDecoder>
#include <optional>

#include "platform/drawing/dxf/content.h"
#include "platform/drawing/dxf/dimension_style.h"
#include "platform/drawing/dxf/records.h"

namespace drawing::dxf {

/// What entities name: layers, line types, text styles; and how the file is to be read as a whole. Names are
/// alike in any letter case, and a name that is used before it is told, or never told, has its usual look.
class Tables {
public:
    struct TextStyle {
        int face = 0;
        double width = 1, slant = 0;
        double height = 0;  ///< of dimensions, whatever their scale; 0 when it is their own
    };

    struct PointMark {
        int mode = 0;
        double size = 0;
    };

    explicit Tables(Shared& shared);

    void readHeader(const Records& record);
    void readLayer(const Records& record);
    void readLineType(const Records& record);
    void readTextStyle(const Records& record);
    void readDimensionStyle(const Records& record);
    void readBlock(const Records& record);
    /// Finds the signs of the line types, once all text styles are known.
    void settleSigns();

    /// A shape that is one of several lines side by side, or what closes or fills them. How these look stands
    /// near the end of the file.
    struct MultiLinePart {
        enum Place { Round = -2, Start = -2, End = -1, Fill = -5 };  ///< else the number of the line

        Content* content;
        std::size_t shape;
        QByteArray style;
        int place;
    };
    void addMultiLinePart(const MultiLinePart& part) { m_multiLineParts.push_back(part); }
    void readMultiLineStyle(const Records& record);
    void settleMultiLines();

    [[nodiscard]] int layer(std::string_view name);
    [[nodiscard]] int dashes(std::string_view name);
    [[nodiscard]] const TextStyle& textStyle(std::string_view name) const;
    [[nodiscard]] const PointMark& pointMark() const { return m_pointMark; }
    /// People have large drawings show no hatches, and solids as outlines: what lies below them is to be
    /// read.
    [[nodiscard]] bool fillsAreas() const { return m_fillsAreas; }
    /// People have a drawing show those that are kept for lists, too, or none at all.
    [[nodiscard]] bool showsAttribute(bool forLists) const {
        return m_attributes != Attributes::None && (m_attributes == Attributes::All || !forLists);
    }
    /// The style that an entity names, with what the entity changes of it.
    [[nodiscard]] DimensionStyle dimensionStyle(const Records& entity) const;
    /// The name of a text style or a block.
    [[nodiscard]] std::string name(const DimensionStyle::Named& record) const;
    /// Layers and line types by their places in their tables.
    [[nodiscard]] const std::vector<int>& listedLayers() const { return m_listedLayers; }
    [[nodiscard]] const std::vector<int>& listedDashes() const { return m_listedDashes; }
    /// A similar face to the one that is asked for.
    [[nodiscard]] int face(const QString& family, bool bold = false, bool italic = false);
    [[nodiscard]] int layerOfHandle(std::string_view handle) const;

    /// How wide a text is that is a further column of another one, by its handle; 0 for others.
    [[nodiscard]] double columnWidth(quint64 text) const { return m_columnWidths.value(text); }
    void setColumnWidth(quint64 text, double width) { m_columnWidths.insert(text, width); }

    /// Whether a text has letters that can't be read, or for which this computer has no face.
    [[nodiscard]] bool lacksLetters(const Lettering& lettering) const;
    [[nodiscard]] QString decoded(std::string_view bytes);
    [[nodiscard]] Shared& shared() { return m_shared; }

    /// Drawing units in an inch; 0 when the file doesn't tell.
    [[nodiscard]] double perInch() const { return m_perInch; }
    /// Drawing units in a millimetre of hatches that are only named. Drawings in inches measure them in
    /// inches.
    [[nodiscard]] double perPatternMillimetre() const;

    [[nodiscard]] static quint32 colour(int number);
    [[nodiscard]] static quint32 trueColour(int value) { return 0xFF000000u | quint32(value); }
    /// By the number that the file has for it.
    [[nodiscard]] static int opacity(int value);
    /// The true colour holds, unless it only repeats that colour 7 is white or black.
    [[nodiscard]] static quint32 colour(int number, std::optional<int> exact);

private:
    /// A sign in a line type, as it was read.
    struct RawSign {
        int dashes = 0;
        std::size_t dash = 0;
        int kind = 0, number = 0;
        QByteArray style;
        QString text;
        QPointF at;
        double size = 0, turn = 0;
    };
    [[nodiscard]] std::optional<Sign> signOf(const RawSign& raw);

    Shared& m_shared;
    QHash<QByteArray, int> m_layers, m_dashes, m_faces;
    QHash<QByteArray, TextStyle> m_textStyles;
    QHash<QByteArray, DimensionStyle> m_dimensionStyles;
    /// What styles start from, and what is used without a style.
    DimensionStyle m_formatsDimensions, m_dimensions;
    bool m_olderDimensions = false;
    QByteArray m_currentDimensions;             ///< the style that the header repeats
    QHash<QByteArray, std::string> m_names;     ///< of text styles and blocks, by their handles
    QHash<QByteArray, QByteArray> m_faceFiles;  ///< of text styles, by their handles
    std::vector<RawSign> m_signs;
    struct MultiLineStyle {
        int flags = 0;
        quint32 fill = Style::byLayer;
        std::vector<Style> lines;  ///< with what they change of the whole's look
    };
    QHash<QByteArray, MultiLineStyle> m_multiLineStyles;
    std::vector<MultiLinePart> m_multiLineParts;
    std::vector<int> m_listedLayers, m_listedDashes;
    QByteArray m_lastLayer;
    int m_lastLayerNumber = 0;
    QByteArray m_codePage;
    QHash<quint64, double> m_columnWidths;
    bool m_utf8 = false;
    bool m_fillsAreas = true;
    PointMark m_pointMark;
    enum class Attributes { None, Usual, All } m_attributes = Attributes::Usual;
    double m_perInch = 0, m_lineScale = 1;
    std::optional<bool> m_metric;  ///< as the file tells it
};

}  // namespace drawing::dxf
