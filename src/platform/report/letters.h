#pragma once

#include <QFont>
#include <QFontMetricsF>
#include <QTextLayout>
#include <array>
#include <map>
#include <memory>

#include "platform/report/document.h"

namespace report {

/// Letters of one size, measured in twips: a text breaks at the same places on the screen, on paper and in a
/// PDF, whatever the resolution.
class Letters {
public:
    Letters(const QString& name, double points, bool bold, bool underline);

    [[nodiscard]] const QFont& font() const { return m_font; }
    [[nodiscard]] double lineHeight() const { return m_lineHeight; }
    /// Of the longest line of a text.
    [[nodiscard]] double width(QStringView text) const;
    [[nodiscard]] double widestWord(QStringView text) const;

    /// How many lines the text has when none is wider than this.
    [[nodiscard]] int lineCount(const QString& text, double width) const;
    /// The text in its lines, each lineHeight() below the one before.
    void lay(QTextLayout& layout, const QString& text, double width, Align align) const;

private:
    [[nodiscard]] double lineWidth(QStringView line) const;

    QFont m_font;
    QFontMetricsF m_metrics;
    double m_lineHeight;
    std::array<double, 128> m_advances{};
};

/// Every size and weight that a document uses, made once.
class LetterCase {
public:
    explicit LetterCase(const QString& fontName) : m_fontName(fontName) {}
    const Letters& get(double points, bool bold = false, bool underline = false);

private:
    QString m_fontName;
    std::map<std::tuple<int, bool, bool>, std::unique_ptr<Letters>> m_letters;
};

}  // namespace report
