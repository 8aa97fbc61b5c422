#if __has_include(<xcb/xcb.h>)

#include <gtest/gtest.h>
#include <xcb/xcb.h>

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QLineEdit>
#include <QTest>
#include <QVBoxLayout>

#include "platform/windows/form_input.h"

static void tellOfKey(QEvent::Type type, quint32 time) {
    xcb_key_press_event_t key{};
    key.response_type = type == QEvent::KeyPress ? XCB_KEY_PRESS : XCB_KEY_RELEASE;
    key.time = time;
    qintptr result = 0;
    QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &key, &result);
}

/// The program looks for input after a long command, and finds all of this.
TEST(ComposedLetters, KeepTheirPlaceAmongTheKeysThatWait) {
    FormInput::watch();
    QWidget window;
    auto* const column = new QVBoxLayout(&window);
    auto *const title = new QLineEdit, *const place = new QLineEdit;
    for (QLineEdit* field : {title, place}) column->addWidget(field);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    title->setFocus();

    std::vector<std::unique_ptr<QKeyEvent>> waiting;
    quint32 time = 1'000'000'000;  // later than what other tests have typed
    for (const QChar letter : QString("Camión\tSur"))
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            tellOfKey(type, time += 40);
            if (letter == u'ó' && type == QEvent::KeyPress) {
                QInputMethodEvent composed;
                composed.setCommitString(letter);
                QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composed);
                continue;
            }
            waiting.push_back(std::make_unique<QKeyEvent>(
                type, letter == '\t' ? Qt::Key_Tab : Qt::Key_unknown, Qt::NoModifier, letter));
            waiting.back()->setTimestamp(time);
        }
    for (const auto& key : waiting) {
        QSpontaneKeyEvent::setSpontaneous(key.get());
        qApp->notify(window.windowHandle(), key.get());
    }
    EXPECT_EQ(title->text(), "Camión");
    EXPECT_EQ(place->text(), "Sur");
    for (int event = 0; event < 2; ++event)
        tellOfKey(QEvent::KeyRelease, 0);  // the next test has its own clock
}

#endif
