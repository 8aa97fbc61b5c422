#pragma once

#include <QColor>
#include <QMap>
#include <QSizeF>

#include "reader/svg_definitions.h"

/// Works out how elements look from their attributes, styles and style sheets. The library that draws them
/// knows only lengths in pixels and few forms of colours.
class SvgLook {
public:
    /// What elements take over from the one that they are in.
    struct State {
        double fontSize = 16;
        double perFontSize = 1;  ///< units that a font size in the library's file counts
        double below = 0;  ///< how far the feet of letters are below the place of their text, in font sizes
        QSizeF viewport;   ///< what 100 % are
        QColor colour = Qt::black;
        QString face;            ///< of letters
        bool greek = false;      ///< letters stand for Greek ones, and for signs
        bool outlined = false;   ///< lines are drawn, also around letters
        bool struckOut = false;  ///< letters are
        /// Of areas and lines: how much of them their colours and their own property let through.
        double fill = 1, fillOpacity = 1, stroke = 1, strokeOpacity = 1;
    };

    explicit SvgLook(const SvgDefinitions& definitions) : m_definitions(definitions) {}

    /// The attributes of the last of some elements, each of which is within the one before. All that they say
    /// of its look is in its style, each property once.
    [[nodiscard]] QXmlStreamAttributes settled(const std::vector<SvgStyles::Element>& path, State& state);
    /// Whether there was a colour that isn't understood, and none to draw instead.
    [[nodiscard]] bool lacksColours() const { return m_lacksColours; }
    /// Whether there was a place or a size that isn't understood.
    [[nodiscard]] bool lacksLengths() const { return m_lacksLengths; }
    /// Whether there was a line that only SvgComposer can draw.
    [[nodiscard]] bool hasWideLines() const { return m_hasWideLines; }
    /// What there was besides that isn't drawn here.
    [[nodiscard]] const QStringList& lackingEffects() const { return m_lackingEffects; }

private:
    using Properties = QMap<QString, QString>;
    struct Paint {
        QString text;
        double alpha = 1;
    };

    [[nodiscard]] Properties declared(const std::vector<SvgStyles::Element>& path);
    void noteEffects(const QMap<QString, QString>& values);
    [[nodiscard]] bool isUnderstood(const QString& property, const QString& value) const;
    [[nodiscard]] std::optional<Paint> paint(const QString& value, const QColor& current) const;
    static void settleFont(Properties& all, State& state);
    void settleColours(Properties& all, State& state) const;
    static void settleLetters(const SvgStyles::Element& element, Properties& all, State& state);
    /// What moves and turns an element, from both its attributes and its style.
    [[nodiscard]] QString settledTransform(const SvgStyles::Element& element, Properties& all,
                                           const State& state);
    /// In pixels, or as it was if it is none.
    [[nodiscard]] QString inPixels(const QString& text, double whole, double fontSize);

    const SvgDefinitions& m_definitions;
    bool m_lacksColours = false, m_lacksLengths = false, m_hasWideLines = false;
    QStringList m_lackingEffects;
};
