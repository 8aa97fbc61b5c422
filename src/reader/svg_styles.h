#pragma once

#include <QHash>
#include <QList>
#include <QXmlStreamAttributes>
#include <optional>
#include <span>
#include <vector>

/// The rules of a drawing's style sheets.
class SvgStyles {
public:
    struct Element {
        QString name;
        QXmlStreamAttributes attributes;
        /// The element before it in the same one, if there is any.
        QString nameBefore = {};
        QXmlStreamAttributes attributesBefore = {};
    };
    struct Declaration {
        QString property, value;
        bool important = false;
    };

    void read(QString sheet);
    /// What the rules say of the last of some elements, each of which is within the one before. What counts
    /// more comes later.
    [[nodiscard]] QList<Declaration> declarations(const std::vector<Element>& path) const;
    /// What people may not see as the file means it.
    [[nodiscard]] const QStringList& leftOut() const { return m_leftOut; }

    [[nodiscard]] static QList<Declaration> declared(const QString& style);

private:
    struct Condition {
        QString attribute;
        QChar kind;  ///< how the value is compared; none if any value will do
        QString value;
    };
    /// What an element has to be.
    struct Part {
        QString name;
        QList<Condition> conditions;
        std::vector<Part> others;  ///< that it must not be
        QChar way = ' ';  ///< from the part before: ' ' somewhere in it, '>' directly in it, '+' next to it
    };
    struct Rule {
        std::vector<Part> parts;
        int weight = 0;
        qsizetype declarations = 0;
    };

    void addRule(const QString& selectors, const QString& style);
    [[nodiscard]] static std::optional<Rule> ruleFor(const QString& selector);
    [[nodiscard]] static bool fits(const Part& part, const Element& element);
    /// Whether the first parts of a rule fit an element, which lies in all but the last of some others.
    [[nodiscard]] static bool fits(const Rule& rule, size_t parts, const Element& element,
                                   std::span<const Element> path);

    std::vector<Rule> m_rules;                     ///< in the order of the file
    QHash<QString, std::vector<size_t>> m_byMark;  ///< rules by what the last part has to have
    QList<QList<Declaration>> m_declarations;
    QStringList m_leftOut;
};
