#include "reader/svg_styles.h"

#include <QRegularExpression>
#include <algorithm>

#include "reader/svg_colours.h"

namespace {

const QString className = QStringLiteral("class"), idName = QStringLiteral("id");

/// The place behind what begins with a bracket.
qsizetype endOf(const QString& sheet, qsizetype open) {
    int depth = 0;
    for (qsizetype at = open; at < sheet.size(); ++at) {
        if (sheet[at] == '{') ++depth;
        if (sheet[at] == '}' && --depth == 0) return at;
    }
    return sheet.size();
}

/// Whether rules for certain devices are for people who look at a drawing on paper or a light screen.
bool isForUs(const QString& media) {
    static const QRegularExpression form(
        QStringLiteral(
            "^@media\\s+(?:.*,\\s*)?(?:only\\s+)?(?:all|screen|\\(prefers-color-scheme:\\s*light\\))"
            "\\s*(?:,|$)"),
        QRegularExpression::CaseInsensitiveOption);
    return form.match(media).hasMatch();
}

/// Whether they change nothing of what these people see first.
bool isForOthers(const QString& rules) {
    static const QRegularExpression form(
        QStringLiteral("^@(?:media\\s+(?:only\\s+)?(?:print|\\(prefers-color-scheme:\\s*dark\\))\\s*$|"
                       "font-face|page|(?:-\\w+-)?keyframes)"),
        QRegularExpression::CaseInsensitiveOption);
    return form.match(rules).hasMatch();
}

}  // namespace

void SvgStyles::read(QString sheet) {
    static const QRegularExpression remarks(QStringLiteral("/\\*.*?\\*/|<!--|-->"),
                                            QRegularExpression::DotMatchesEverythingOption),
        ends(QStringLiteral("[{;]"));
    sheet.remove(remarks);
    for (qsizetype at = 0; at < sheet.size();) {
        const qsizetype end = sheet.indexOf(ends, at);
        if (end < 0) return;
        const QString head = sheet.mid(at, end - at).trimmed();
        if (sheet[end] == ';') {
            if (head.startsWith(QLatin1String("@import"))) m_leftOut.append(QStringLiteral("linked styles"));
            at = end + 1;
            continue;
        }
        const qsizetype close = endOf(sheet, end);
        const QString content = sheet.mid(end + 1, close - end - 1);
        if (!head.startsWith('@') && !content.contains('{'))
            addRule(head, content);
        else if (isForUs(head) && !content.contains(QLatin1String("@media")))
            read(content);
        else if (!isForOthers(head))
            m_leftOut.append(QStringLiteral("some styles"));
        at = close + 1;
    }
}

void SvgStyles::addRule(const QString& selectors, const QString& style) {
    m_declarations.append(declared(style));
    for (const QString& selector : svg::partsOf(selectors, ',')) {
        std::optional<Rule> rule = ruleFor(selector.trimmed());
        if (!rule) {
            // What only holds while somebody points at something isn't missing.
            static const QRegularExpression moving(
                QStringLiteral(":(hover|active|focus|visited|link|root|:?selection)"));
            if (!selector.contains(moving)) m_leftOut.append(QStringLiteral("some styles"));
            continue;
        }
        rule->declarations = m_declarations.size() - 1;
        const Part& last = rule->parts.back();
        QString mark = last.name;
        for (const Condition& one : last.conditions)
            if (one.kind == '~' && one.attribute == className) mark = '.' + one.value;
        m_byMark[mark].push_back(m_rules.size());
        m_rules.push_back(std::move(*rule));
    }
}

std::optional<SvgStyles::Rule> SvgStyles::ruleFor(const QString& selector) {
    static const QRegularExpression piece(QStringLiteral(
        "\\G(?:(?<way>\\s*[>+]\\s*|\\s+)|(?<name>\\*|[\\w-]+)|\\.(?<class>[\\w-]+)|#(?<id>[\\w-]+)|"
        ":not\\((?<other>[^()\\s]+)\\)|"
        "\\[\\s*(?<attribute>[\\w:-]+)\\s*(?:(?<kind>[~|^$*]?)=\\s*"
        "(?:\"(?<quoted>[^\"]*)\"|'(?<single>[^']*)'|(?<bare>[\\w-]+))\\s*)?\\])"));
    constexpr int ofId = 1'000'000, ofCondition = 1000, ofName = 1;
    Rule rule;
    rule.parts.emplace_back();
    qsizetype at = 0;
    while (at < selector.size()) {
        const QRegularExpressionMatch match = piece.match(selector, at);
        if (!match.hasMatch()) return {};
        at = match.capturedEnd();
        Part& part = rule.parts.back();
        if (match.hasCaptured(u"way")) {
            const QString way = match.captured(u"way").trimmed();
            rule.parts.emplace_back().way = way.isEmpty() ? QChar(' ') : way[0];
        } else if (match.hasCaptured(u"other")) {
            std::optional<Rule> other = ruleFor(match.captured(u"other"));
            if (!other) return {};
            part.others.push_back(std::move(other->parts.front()));
            rule.weight += other->weight;
        } else if (match.hasCaptured(u"name")) {
            if (match.captured(u"name") == QLatin1String("*")) continue;
            part.name = match.captured(u"name");
            rule.weight += ofName;
        } else if (match.hasCaptured(u"id")) {
            part.conditions.append({idName, '=', match.captured(u"id")});
            rule.weight += ofId;
        } else {
            rule.weight += ofCondition;
            if (match.hasCaptured(u"class")) {
                part.conditions.append({className, '~', match.captured(u"class")});
                continue;
            }
            const QString kind = match.captured(u"kind"),
                          value =
                              match.captured(u"quoted") + match.captured(u"single") + match.captured(u"bare");
            const bool any = !match.hasCaptured(u"kind");
            part.conditions.append({match.captured(u"attribute"),
                                    any              ? QChar()
                                    : kind.isEmpty() ? QChar('=')
                                                     : kind[0],
                                    value});
        }
    }
    return rule;
}

bool SvgStyles::fits(const Part& part, const Element& element) {
    if (!part.name.isEmpty() && part.name != element.name) return false;
    if (std::ranges::any_of(part.others, [&](const Part& other) { return fits(other, element); }))
        return false;
    return std::ranges::all_of(part.conditions, [&](const Condition& one) {
        if (!element.attributes.hasAttribute(one.attribute)) return false;
        const QString value = element.attributes.value(one.attribute).toString();
        switch (one.kind.unicode()) {
            case '=':
                return value == one.value;
            case '~':
                return value.simplified().split(' ').contains(one.value);
            case '|':
                return value == one.value || value.startsWith(one.value + '-');
            case '^':
                return !one.value.isEmpty() && value.startsWith(one.value);
            case '$':
                return !one.value.isEmpty() && value.endsWith(one.value);
            case '*':
                return !one.value.isEmpty() && value.contains(one.value);
            default:
                return true;
        }
    });
}

bool SvgStyles::fits(const Rule& rule, size_t parts, const Element& element, std::span<const Element> path) {
    const Part& part = rule.parts[parts - 1];
    if (!fits(part, element)) return false;
    if (parts == 1) return true;
    if (part.way == '+')
        return !element.nameBefore.isEmpty() &&
               fits(rule, parts - 1, {element.nameBefore, element.attributesBefore}, path);
    for (size_t outer = path.size() - 1; outer > 0; --outer) {
        if (fits(rule, parts - 1, path[outer - 1], path.first(outer))) return true;
        if (part.way == '>') break;
    }
    return false;
}

QList<SvgStyles::Declaration> SvgStyles::declarations(const std::vector<Element>& path) const {
    if (m_rules.empty()) return {};
    const Element& element = path.back();
    QStringList marks{{}, element.name};
    const QString classes = element.attributes.value(className).toString();
    for (const QString& one : classes.simplified().split(' ', Qt::SkipEmptyParts)) marks.append('.' + one);
    marks.removeDuplicates();
    std::vector<std::pair<int, size_t>> fitting;
    for (const QString& mark : marks)
        if (const auto found = m_byMark.constFind(mark); found != m_byMark.cend())
            for (const size_t number : *found)
                if (const Rule& rule = m_rules[number]; fits(rule, rule.parts.size(), element, path))
                    fitting.emplace_back(rule.weight, number);
    std::ranges::sort(fitting);
    QList<Declaration> all;
    for (const auto& [weight, number] : fitting) all += m_declarations[m_rules[number].declarations];
    return all;
}

QList<SvgStyles::Declaration> SvgStyles::declared(const QString& style) {
    static const QRegularExpression important(QStringLiteral("\\s*!\\s*important\\s*$"),
                                              QRegularExpression::CaseInsensitiveOption);
    QList<Declaration> all;
    for (const QString& one : svg::partsOf(style, ';')) {
        const qsizetype colon = one.indexOf(':');
        if (colon <= 0) continue;
        QString value = one.mid(colon + 1).trimmed();
        const qsizetype whole = value.size();
        value.remove(important);
        if (!value.isEmpty()) all.append({one.left(colon).trimmed(), value, value.size() < whole});
    }
    return all;
}
