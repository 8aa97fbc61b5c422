#include "startup/run_value.h"

#include "platform/ask/ask.h"

QString GetRunValue(const QString& line, const QString& key) {
    const QString opening = "[" + key + "=";
    const qsizetype begin = line.indexOf(opening);
    if (begin < 0) return {};
    const qsizetype end = line.indexOf(']', begin);
    if (end >= 0) return line.mid(begin + opening.size(), end - begin - opening.size());
    // The line may go on with a password, which is for nobody's eyes.
    ask::message("Error Finding Runvalue " + line.section("[PASSWORD=", 0, 0) + "\r\nThe group " + key +
                 " has no end");
    return {};
}
