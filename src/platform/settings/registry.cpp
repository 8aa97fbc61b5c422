#include "platform/settings/registry.h"

#ifndef Q_OS_WIN

#include <QJsonDocument>
#include <QJsonObject>

#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "platform/files/own_settings.h"
#include "platform/settings/folder.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"

// One file holds an object for each key: {"HKEY_CURRENT_USER\\Software\\Maker": {"Name": "text"}}.

namespace {

QString file() {
    return settings::folder() + "\\Registry.json";
}

QString path(const QString& key) {
    return key.split('\\', Qt::SkipEmptyParts).join('\\');
}

QJsonObject read() {
    if (!files::exists(file())) return {};
    const QJsonDocument document = QJsonDocument::fromJson(files::read(file()));
    if (!document.isObject()) throw Failure("Damaged settings: " + file(), failures::device);
    return document.object();
}

/// The name as it is already written there; a new one stays as it is.
QString known(const QJsonObject& object, const QString& name) {
    if (object.contains(name)) return name;
    for (auto entry = object.begin(); entry != object.end(); ++entry)
        if (values::same(entry.key(), name)) return entry.key();
    return name;
}

template <typename Change>
void change(const Change& change) {
    const files::Lock lock(file());
    const own_settings::Writing own;
    QJsonObject all = read();
    change(all);
    files::write(file(), QJsonDocument(all).toJson());
}

void set(const QString& key, const QString& name, const QJsonValue& value) {
    change([&](QJsonObject& all) {
        const QString place = known(all, path(key));
        QJsonObject entries = all[place].toObject();
        entries[known(entries, name)] = value;
        all[place] = entries;
    });
}

}  // namespace

QVariant settings::value(const QString& key, const QString& name) {
    const QJsonObject all = read(), entries = all[known(all, path(key))].toObject();
    const QJsonValue value = entries[known(entries, name)];
    if (value.isDouble()) return value.toInt();
    return value.isString() ? QVariant(value.toString()) : QVariant();
}

void settings::setValue(const QString& key, const QString& name, const QString& text) {
    set(key, name, text);
}

void settings::setValue(const QString& key, const QString& name, qint32 number) {
    set(key, name, number);
}

void settings::removeValue(const QString& key, const QString& name) {
    change([&](QJsonObject& all) {
        const QString place = known(all, path(key));
        QJsonObject entries = all[place].toObject();
        entries.remove(known(entries, name));
        if (all.contains(place)) all[place] = entries;
    });
}

bool settings::hasKey(const QString& key) {
    const QJsonObject all = read();
    return all.contains(known(all, path(key))) || !keysBelow(key).isEmpty();
}

void settings::createKey(const QString& key) {
    change([&](QJsonObject& all) {
        const QString place = known(all, path(key));
        if (!all.contains(place)) all[place] = QJsonObject();
    });
}

void settings::removeKey(const QString& key) {
    change([&](QJsonObject& all) {
        all.remove(known(all, path(key)));
        const QStringList others = all.keys();
        for (const QString& other : others)
            if (other.startsWith(path(key) + '\\', Qt::CaseInsensitive)) all.remove(other);
    });
}

QStringList settings::names(const QString& key) {
    const QJsonObject all = read();
    return all[known(all, path(key))].toObject().keys();
}

QStringList settings::keysBelow(const QString& key) {
    const QString start = path(key) + '\\';
    QStringList result;
    const QStringList all = read().keys();
    for (const QString& other : all) {
        if (!other.startsWith(start, Qt::CaseInsensitive)) continue;
        const QString name = other.mid(start.size()).section('\\', 0, 0);
        if (!result.contains(name, Qt::CaseInsensitive)) result += name;
    }
    return result;
}

#endif
