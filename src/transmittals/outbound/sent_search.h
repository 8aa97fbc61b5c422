#pragma once

#include "register/distribution.h"

/// What is looked for among the stored transmittals; a blank criterion takes all.
struct SentCriteria {
    QString id{}, to{};  ///< anywhere in the id, and in the To line
    QString company{};
    QString created{};   ///< a word of LoadDateDefaults()
    QString document{};  ///< the number of a document that was on it
};

/// In the order of their ids, without their messages. With a document there is one for each of its sheets,
/// and Commited is that sheet's. Failures go to the caller.
[[nodiscard]] QList<TransHeader> SearchTrans(const SentCriteria& criteria);
