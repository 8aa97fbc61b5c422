#include "platform/database/driver.h"

using namespace database;

std::unique_ptr<Driver> database::serverDriver() {
    throw Error(errors::providerNotFound,
                QStringLiteral("This version can't reach databases of the server kind yet"));
}
