#include "platform/formula/formula.h"

#include <muParser.h>

#include "platform/values/failure.h"

namespace {

// The library is built with narrow or wide characters; its language is ASCII in both.
mu::string_type toLibrary(const QString& text) {
    const QByteArray ascii = text.toLatin1();
    return {ascii.begin(), ascii.end()};
}

QString fromLibrary(const mu::string_type& text) {
    QString result;
    for (const auto character : text) result += QLatin1Char(static_cast<char>(character));
    return result;
}

}  // namespace

Formula::Formula(const QString& expression) : m_parser(std::make_unique<mu::Parser>()) {
    try {
        m_parser->SetExpr(toLibrary(expression));
        for (const auto& variable : m_parser->GetUsedVar()) m_names.append(fromLibrary(variable.first));
        m_values.resize(size_t(m_names.size()));
        for (qsizetype i = 0; i < m_names.size(); ++i)
            m_parser->DefineVar(toLibrary(m_names[i]), &m_values[size_t(i)]);
        m_parser->Eval();
    } catch (const mu::ParserError& error) {
        throw Failure(fromLibrary(error.GetMsg()), failures::invalidArgument);
    }
    // "2,5" would be a list of two results, and count as 5.
    if (m_parser->GetNumResults() != 1) throw Failure("Unexpected comma", failures::invalidArgument);
}

Formula::~Formula() = default;

double Formula::value() const {
    try {
        return m_parser->Eval();
    } catch (const mu::ParserError& error) {
        throw Failure(fromLibrary(error.GetMsg()), failures::invalidArgument);
    }
}
