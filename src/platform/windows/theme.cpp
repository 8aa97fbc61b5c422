#include "platform/windows/theme.h"

#include <QApplication>
#include <QDir>
#include <QFontDatabase>
#include <QIcon>
#include <QPalette>
#include <QSettings>
#include <QToolTip>

#include "platform/windows/pictures.h"
#include "platform/windows/style.h"

#ifdef VELLUMARK_DBUS
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#endif

namespace {

bool darkNow = false;

#ifdef VELLUMARK_DBUS
/// What a desktop tells every program that asks; nothing where it doesn't.
QVariant desktopSetting(const QString& group, const QString& name) {
    auto question =
        QDBusMessage::createMethodCall("org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                                       "org.freedesktop.portal.Settings", "Read");
    question << group << name;
    question.setAutoStartService(false);
    const auto answer = QDBusConnection::sessionBus().call(question, QDBus::Block, 300);
    if (answer.type() != QDBusMessage::ReplyMessage || answer.arguments().isEmpty()) return {};
    QVariant setting = answer.arguments().constFirst();
    while (setting.canConvert<QDBusVariant>()) setting = setting.value<QDBusVariant>().variant();
    return setting;
}
#endif

/// What the desktop asks for, if it says so anywhere.
bool systemIsDark() {
#if defined(Q_OS_WIN)
    const QSettings personal(
        "HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize",
        QSettings::NativeFormat);
    return personal.value("AppsUseLightTheme", 1).toInt() == 0;
#else
#ifdef VELLUMARK_DBUS
    const int scheme = desktopSetting("org.freedesktop.appearance", "color-scheme").toInt();
    if (scheme != 0) return scheme == 1;
#endif
    const QPalette given;
    return given.color(QPalette::WindowText).lightness() > given.color(QPalette::Window).lightness();
#endif
}

QPalette palette(bool dark) {
    struct Tones {
        QRgb window, base, alternate, text, button, faint, highlight, link, tip;
    };
    const Tones tones =
        dark
            ? Tones{0x2b2f34, 0x1f2226, 0x262a2f, 0xe8eaed, 0x3a3f46, 0x9aa1aa, 0x2f6fb0, 0x7db7f0, 0x3a3f46}
            : Tones{0xf1f3f5, 0xffffff, 0xf6f8fa, 0x1d2126, 0xfafbfc, 0x69727d, 0x2a6cb0, 0x1f5f9f, 0xffffff};
    QPalette made;
    made.setColor(QPalette::Window, tones.window);
    made.setColor(QPalette::WindowText, tones.text);
    made.setColor(QPalette::Base, tones.base);
    made.setColor(QPalette::AlternateBase, tones.alternate);
    made.setColor(QPalette::Text, tones.text);
    made.setColor(QPalette::PlaceholderText, tones.faint);
    made.setColor(QPalette::Button, tones.button);
    made.setColor(QPalette::ButtonText, tones.text);
    made.setColor(QPalette::BrightText, Qt::white);
    made.setColor(QPalette::Highlight, tones.highlight);
    made.setColor(QPalette::HighlightedText, Qt::white);
    made.setColor(QPalette::Link, tones.link);
    made.setColor(QPalette::LinkVisited, tones.link);
    made.setColor(QPalette::ToolTipBase, tones.tip);
    made.setColor(QPalette::ToolTipText, tones.text);
    const QColor window(tones.window);
    made.setColor(QPalette::Light, dark ? window.lighter(140) : QColor(Qt::white));
    made.setColor(QPalette::Midlight, dark ? window.lighter(120) : window.lighter(103));
    made.setColor(QPalette::Mid, window.darker(dark ? 130 : 125));
    made.setColor(QPalette::Dark, window.darker(160));
    made.setColor(QPalette::Shadow, window.darker(dark ? 250 : 300));
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        made.setColor(QPalette::Disabled, role, QColor(dark ? 0x7d848d : 0x9aa1a9));
    made.setColor(QPalette::Disabled, QPalette::Highlight, QColor(dark ? 0x4a5058 : 0xc9ced4));
    made.setColor(QPalette::Disabled, QPalette::Base, tones.window);
    return made;
}

#ifndef Q_OS_WIN
/// In points: what the person has set for his desktop, or else our own.
double textSize() {
    const QFont given = QApplication::font();
    const bool isToolkits = given.family() == u"Sans Serif" && given.pointSize() == 9;
    if (!isToolkits && given.pointSizeF() > 0) return given.pointSizeF();
#ifdef VELLUMARK_DBUS
    // "Cantarell 11"
    const QString named = desktopSetting("org.gnome.desktop.interface", "font-name").toString();
    if (const double size = named.section(' ', -1).toDouble(); size > 0) return size;
#endif
    return 10;
}
#endif

/// The desktop's own font on Windows; elsewhere the first of the packaged ones that is there, in the size
/// that the person has set.
void setFont() {
#ifndef Q_OS_WIN
    const QStringList there = QFontDatabase::families();
    for (const auto* family : {"Inter", "Open Sans", "Noto Sans", "DejaVu Sans"}) {
        if (!there.contains(QLatin1String(family))) continue;
        QFont font{QString::fromLatin1(family)};
        font.setPointSizeF(textSize());
        return QApplication::setFont(font);
    }
#endif
}

void setIcons(bool dark) {
    QStringList places = QIcon::themeSearchPaths();
    for (const QString& place : {QStringLiteral("/usr/share/icons"),
                                 QCoreApplication::applicationDirPath() + QStringLiteral("/icons")})
        if (!places.contains(place)) places.append(place);
    QIcon::setThemeSearchPaths(places);
    QIcon::setFallbackThemeName(QStringLiteral("breeze"));
    QIcon::setThemeName(dark ? QStringLiteral("breeze-dark") : QStringLiteral("breeze"));
    QApplication::setWindowIcon(pictures::icon("VELLUMARK"));
}

}  // namespace

void Theme::apply(Shade wanted) {
    const QByteArray forced = qgetenv("VELLUMARK_THEME").toLower();
    if (forced == "dark") wanted = Shade::Dark;
    if (forced == "light") wanted = Shade::Light;
    darkNow = wanted == Shade::Dark || (wanted == Shade::System && systemIsDark());

    setIcons(darkNow);
    setFont();
    QApplication::setStyle(new Style(darkNow));
    QApplication::setPalette(palette(darkNow));
    QToolTip::setPalette(palette(darkNow));
}

bool Theme::isDark() {
    return darkNow;
}

QColor Theme::cell(const QColor& chosen) {
    if (!darkNow || !chosen.isValid()) return chosen;
    float hue, saturation, lightness;
    chosen.getHslF(&hue, &saturation, &lightness);
    // White becomes the dark theme's paper. A colour is as far from the one as it was from the other: a
    // breath of it stays a breath, and strong ones can still be told apart.
    const float strength = saturation * (1 - std::abs(2 * lightness - 1));
    const float tone = 0.13F + (1 - lightness) * 0.45F + strength * 0.12F;
    const float room = 1 - std::abs(2 * tone - 1);
    return QColor::fromHslF(std::max(hue, 0.F), std::min(1.F, strength * 0.6F / room), tone);
}
