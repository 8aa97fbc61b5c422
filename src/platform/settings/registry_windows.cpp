#include "platform/settings/registry.h"

#ifdef Q_OS_WIN

#include <QSettings>

namespace {

/// The key's own value has this name there.
QString entry(const QString& name) {
    return name.isEmpty() ? QStringLiteral("Default") : name;
}

}  // namespace

QVariant settings::value(const QString& key, const QString& name) {
    return QSettings(key, QSettings::NativeFormat).value(entry(name));
}

void settings::setValue(const QString& key, const QString& name, const QString& text) {
    QSettings(key, QSettings::NativeFormat).setValue(entry(name), text);
}

void settings::setValue(const QString& key, const QString& name, qint32 number) {
    QSettings(key, QSettings::NativeFormat).setValue(entry(name), number);
}

void settings::removeValue(const QString& key, const QString& name) {
    QSettings(key, QSettings::NativeFormat).remove(entry(name));
}

bool settings::hasKey(const QString& key) {
    return !names(key).isEmpty() || !keysBelow(key).isEmpty();
}

void settings::createKey(const QString& key) {
    // A key comes with its first value.
    QSettings(key, QSettings::NativeFormat).sync();
}

void settings::removeKey(const QString& key) {
    QSettings(key, QSettings::NativeFormat).remove({});
}

QStringList settings::names(const QString& key) {
    return QSettings(key, QSettings::NativeFormat).childKeys();
}

QStringList settings::keysBelow(const QString& key) {
    return QSettings(key, QSettings::NativeFormat).childGroups();
}

#endif
