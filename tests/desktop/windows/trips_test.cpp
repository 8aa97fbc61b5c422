#include "support/both_kinds.h"
#include "support/desktop.h"
#include "support/trips_made.h"

namespace {

/// The desktop of an office whose database server and share lie at the other end of a long line.
class FarFromServer : public DesktopTest {
protected:
    MovedToServer server{data};
};

TEST_F(FarFromServer, ShowsTheDesktopInFewTrips) {
    TripsMade trips;
    openDesktop();
    EXPECT_LE(trips.toServer(), 18) << trips;
}

}  // namespace
