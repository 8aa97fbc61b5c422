#pragma once

#include <QHash>
#include <QRectF>
#include <QSet>
#include <QXmlStreamReader>

#include "reader/svg_styles.h"

/// What has to be known of an SVG file before its elements are copied: they may use what comes later.
class SvgDefinitions {
public:
    explicit SvgDefinitions(const QByteArray& file);

    [[nodiscard]] const SvgStyles& styles() const { return m_styles; }
    [[nodiscard]] bool isSymbol(const QString& name) const { return m_symbols.contains(name); }
    /// A symbol's own attributes.
    [[nodiscard]] QXmlStreamAttributes symbol(const QString& name) const { return m_symbols.value(name); }
    /// Whether a mask is one by what it leaves free, whatever its colours are.
    [[nodiscard]] bool isAlphaMask(const QString& name) const { return m_alphaMasks.contains(name); }
    /// Whether what others are clipped or masked with is measured in shares of them.
    [[nodiscard]] bool clipsByShare(const QString& name) const { return m_shares.contains(name); }

    /// Whether an area or a line can be filled with what has a name.
    [[nodiscard]] bool isFilling(const QString& name) const;
    /// A property of an element whose look is settled.
    [[nodiscard]] static QString property(const QXmlStreamAttributes& element, const QString& name);
    /// The name in a property like url(#name), if there is such an element of a kind.
    [[nodiscard]] QString reference(const QXmlStreamAttributes& element, const QString& name,
                                    const char* kind) const;

    /// A style in which some properties are others. Each may be there only once.
    [[nodiscard]] static QString changed(const QString& style, const QString& others);

private:
    QHash<QString, QXmlStreamAttributes> m_symbols;
    QHash<QString, QString> m_kinds;  ///< of elements that have a name
    QSet<QString> m_alphaMasks, m_shares;
    SvgStyles m_styles;
};
