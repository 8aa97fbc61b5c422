#include "foundation/attempt_rest.h"

#include "foundation/report.h"
#include "platform/database/reach.h"

bool attemptRest(const QString& warning, const std::function<void()>& step) {
    return attempt(
        warning,
        [&] {
            try {
                step();
            } catch (const Failure& failure) {
                throw Failure(database::reasonOf(failure), failure.number());
            }
        },
        ask::Icon::Exclamation);
}
