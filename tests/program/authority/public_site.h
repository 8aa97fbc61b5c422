#pragma once

#include <QMap>
#include <QSet>

#include "program/authority/papers.h"

namespace authority {

/// The submission server, which does at night what it has been asked for, and what the public sees.
class PublicSite {
public:
    /// What everybody can read, by application: "SUB1/1|Site plan|0 under 26/1".
    [[nodiscard]] QSet<QString> shown() const;
    /// The same once all is done that it has been asked for.
    [[nodiscard]] QSet<QString> shownTomorrow() const;
    void update();

private:
    using Page = std::pair<QString, QString>;  ///< the document and its application's reference
    [[nodiscard]] QMap<Page, QString> updated() const;

    QMap<Page, QString> m_pages;
};
/// How both sets say that a paper is shown.
[[nodiscard]] QString shownUnder(const Paper& paper, const QString& reference);

}  // namespace authority
