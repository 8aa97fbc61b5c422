// A plug-in of the toolkit that is a test's eyes and hands in a program which knows nothing of it. It takes
// one request at a time from a local socket, as a line of JSON:
//
//     window     the title of the window that it is about; or
//     box        words in the message box or input box that it is about
//     list       the list or grid to look in, for a cell
//     click      the name of a place; or
//     cell       its row in that list, as it is shown, and its heading; "with" may say "twice"
//     type       a text for the control that has the focus
//     press      a key: "Ctrl+A"
//     read       the name of a control; with "until", once its text has these words
//     kind       the class of what is clicked or read, where its name is not enough
//
// A test that doesn't know what it will meet asks for the window that waits for the person, and for all that
// there is to press in it. What "type" and "press" say goes to that window, too:
//
//     look       the answer is what Things::seen() tells, with the other windows that take input under
//     "others",
//                and under "locked" those that take none though nothing is in their way
//     unseen     a word; that answer then has all places that show it under "found"
//     thing      the number of one of those to click; the answer is whether it could be
//     with       the other button, or "twice"
//     drop       what another program lets go of over that thing, by its types: {"text/plain": "A text"}
//     paste      the same from the clipboard, to what has the keys
//     close      by the window's close box
//     hurry      a list of such things, with what is typed there; "below" says by how many rows to go down.
//                All of it is there before the program looks for the first. The answer is whether all are in
//                sight together
//
// It answers {"content": ...} as soon as the request can be met, and {"failure": ...} when a box is in the
// way or its patience is at an end, or when the windows have stood still. It looks and acts only when the
// program has nothing left to do but wait, so the speed of the machine doesn't change the order in which
// things happen.

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QDropEvent>
#include <QGenericPlugin>
#include <QInputDialog>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLineEdit>
#include <QLocalSocket>
#include <QMessageBox>
#include <QMimeData>
#include <QPointer>
#include <QScopeGuard>
#include <QTest>
#include <QTimer>
#include <QWindow>
#include <functional>
#include <optional>

#include "../held_up.h"
#include "queued_input.h"
#include "things.h"

namespace {

constexpr std::chrono::seconds patience(60);

QWidgetList shownWindows() {
    QWidgetList windows = QApplication::topLevelWidgets();
    windows.removeIf([](const QWidget* window) { return !window->isVisible(); });
    return windows;
}

std::optional<QString> textOfBox(const QWidget* window) {
    if (const auto* box = qobject_cast<const QMessageBox*>(window)) return box->text();
    if (const auto* box = qobject_cast<const QInputDialog*>(window)) return box->labelText();
    return std::nullopt;
}

/// A window that waits for another looks as ever, but the program keeps its input from it. This sends it a
/// key without a meaning, and sees whether that arrives.
class InputProbe : public QObject {
public:
    static bool reaches(QWidget& window) {
        InputProbe probe;
        window.installEventFilter(&probe);
        QKeyEvent key(QEvent::ShortcutOverride, Qt::Key_unknown, Qt::NoModifier);
        QCoreApplication::sendEvent(&window, &key);
        return probe.m_arrived;
    }

private:
    bool eventFilter(QObject*, QEvent*) override { return m_arrived = true; }

    bool m_arrived = false;
};

/// A list that has dropped down without taking the keys, which go on to the window that it belongs to.
QWidget* droppedList() {
    for (QWidget* window : shownWindows())
        if (window->windowType() == Qt::ToolTip && window->findChild<QAbstractItemView*>()) return window;
    return nullptr;
}

std::optional<Place> entryOfDroppedList(const QString& name) {
    QWidget* list = droppedList();
    if (!list) return std::nullopt;
    try {
        return placeIn(*list->findChild<QAbstractItemView*>(), name, "QWidget");
    } catch (const NotYet&) {
        return std::nullopt;
    }
}

std::unique_ptr<QMimeData> given(const QJsonObject& byTypes) {
    auto data = std::make_unique<QMimeData>();
    for (const QString& type : byTypes.keys()) data->setData(type, byTypes[type].toString().toUtf8());
    return data;
}

class RemoteControl : public QObject {
public:
    explicit RemoteControl(const QString& server) {
        connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
                &RemoteControl::takeTurn);
        connect(&m_socket, &QLocalSocket::readyRead, this, [this] {
            if (!m_socket.canReadLine()) return;
            m_request = QJsonDocument::fromJson(m_socket.readLine()).object();
            m_patience.start(patience);
        });
        // The program doesn't outlive its test, however that ends.
        connect(&m_socket, &QLocalSocket::errorOccurred, this, [] { std::_Exit(EXIT_FAILURE); });
        m_patience.setSingleShot(true);
        m_round.setSingleShot(true);
        QCoreApplication::instance()->installEventFilter(this);
        m_socket.connectToServer(server);
    }
    ~RemoteControl() override { m_socket.disconnect(this); }

private:
    /// One event of the mouse or the keyboard. Its handler may wait for a box, which further steps answer.
    struct Step {
        QPointer<QWidget> window;
        std::function<void()> send;
    };

    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (receiver != &m_round) m_stirred = true;
        if ((event->type() == QEvent::Show || event->type() == QEvent::WindowActivate) &&
            receiver->isWidgetType()) {
            auto* window = static_cast<QWidget*>(receiver);
            m_shown.removeAll(window);
            if (window->isWindow()) m_shown += window;
        }
        return false;
    }

    /// A loop that is about to block may still have events queued, such as a layout that will move a button.
    /// So a turn comes only after a round of the loop in which nothing has happened.
    void takeTurn() {
        if (std::exchange(m_stirred, false)) m_round.start();
        if (m_round.isActive()) return;
        if (!m_steps.isEmpty()) return take(m_steps.takeFirst());
        if (!m_request) return;
        try {
            answer({{"content", meet(*m_request)}});
        } catch (const NotYet& notYet) {
            QWidget* front = QApplication::activeModalWidget();
            const bool isBox = textOfBox(front).has_value();
            m_stirred = false;  // by the looking itself
            if (m_patience.isActive() && !isBox) return;
            QStringList lines{notYet.reason + ". On the screen:"};
            for (QWidget* window : isBox ? QWidgetList{front} : shownWindows()) lines += describe(*window);
            answer({{"failure", lines.join("\n  ")}});
        }
    }

    void take(const Step& step) {
        m_atWork += step.window;
        const auto over = qScopeGuard([this] {
            m_atWork.removeLast();
            m_round.start();
        });
        step.send();
    }

    void answer(QJsonObject answer) {
        constexpr int most = 2000;
        if (const int heldUp = m_heldUp.longest(); heldUp > most)
            answer = {{"failure", QString("The windows stood still for %1 ms").arg(heldUp)}};
        m_request.reset();
        m_socket.write(QJsonDocument(answer).toJson(QJsonDocument::Compact) + '\n');
        m_socket.flush();
        m_round.start();
    }

    QJsonValue meet(const QJsonObject& request) {
        const auto text = [&](const char* key) { return request[key].toString(); };
        QWidget& window = request.contains("box")      ? box(text("box"))
                          : request.contains("window") ? freeWindow(text("window"))
                                                       : frontWindow();
        if (request.contains("look")) {
            m_things.look(window);
            if (m_things.none() && window.windowType() != Qt::Popup)
                throw NotYet{"There is nothing to press"};
            QJsonObject seen = m_things.seen();
            const auto [free, locked] = otherWindows(window);
            seen["others"] = free;
            seen["locked"] = locked;
            if (request.contains("unseen")) seen["found"] = placesOf(text("unseen"), shownWindows());
            return seen;
        }
        if (request.contains("drop"))
            return drop(window, request["thing"].toInt(), request["drop"].toObject());
        if (request.contains("thing")) return clickThing(window, request["thing"].toInt(), text("with"));
        if (request.contains("hurry")) return hurry(window, request["hurry"].toArray());
        if (request.contains("close")) close(window);
        if (request.contains("paste")) {
            QGuiApplication::clipboard()->setMimeData(given(request["paste"].toObject()).release());
            press(window, QKeySequence("Ctrl+V")[0], {});
        }
        QWidget* area = QApplication::activePopupWidget() ? QApplication::activePopupWidget() : &window;
        if (request.contains("list")) area = placeIn(*area, text("list"), "QAbstractItemView").widget;
        const QString kind = request["kind"].toString("QWidget");

        if (request.contains("cell")) {
            const Place cell = cellIn(*area, request["cell"][0].toInt(), request["cell"][1].toString());
            click(window, cell, Qt::LeftButton, text("with"));
        }
        if (request.contains("click")) {
            const std::optional<Place> entry = entryOfDroppedList(text("click"));
            click(window, entry ? *entry : placeIn(*area, text("click"), kind));
        }
        if (request.contains("press")) press(window, QKeySequence(text("press"))[0], {});
        for (const QChar letter : text("type"))
            letter.unicode() < 0x80 ? press(window, Qt::Key(letter.toUpper().unicode()), letter)
                                    : compose(window, letter);
        if (!request.contains("read")) return {};
        const QJsonValue content = contentOf(*placeIn(*area, text("read"), kind).widget);
        if (!content.toString().contains(text("until")))
            throw NotYet{"It says \"" + content.toString() + '"'};
        return content;
    }

    static QWidget& box(const QString& words) {
        QWidget* front = QApplication::activeModalWidget();
        const auto text = textOfBox(front);
        if (!text || !text->contains(words)) throw NotYet{text ? "Another box has come" : "No box has come"};
        return *front;
    }

    QWidget& freeWindow(const QString& title) const {
        const QWidget* modal = QApplication::activeModalWidget();
        if (textOfBox(modal)) throw NotYet{"An unexpected box has come"};
        for (QWidget* window : shownWindows()) {
            if (window->windowTitle() != title || window->windowType() == Qt::Popup) continue;
            const QString why = whyNotFree(*window);
            if (!why.isEmpty()) throw NotYet{why};
            return *window;
        }
        throw NotYet{"There is no such window"};
    }

    [[nodiscard]] QString whyNotFree(QWidget& window) const {
        const QWidget* modal = QApplication::activeModalWidget();
        const QCursor* pointer = QApplication::overrideCursor();
        if (m_atWork.contains(&window) || (pointer && pointer->shape() == Qt::WaitCursor))
            return "The window is busy";
        if ((modal && modal != &window) || !window.isEnabled() || !InputProbe::reaches(window))
            return "The window takes no input";
        return {};
    }

    /// What a person would deal with next: what has dropped down, or the last window that takes input.
    [[nodiscard]] QWidget& frontWindow() const {
        if (QWidget* popup = QApplication::activePopupWidget()) return *popup;
        if (QWidget* list = droppedList()) return *list;
        QString why = "There is no window";
        for (auto window = m_shown.crbegin(); window != m_shown.crend(); ++window) {
            const bool isReal = *window && (*window)->isVisible() && (*window)->windowType() != Qt::ToolTip &&
                                (*window)->windowType() != Qt::SplashScreen;
            if (isReal && (why = whyNotFree(**window)).isEmpty()) return **window;
        }
        throw NotYet{why};
    }

    /// The titles of those beside this one that take input, and of those that don't though no box or window
    /// is in their way.
    [[nodiscard]] std::pair<QJsonArray, QJsonArray> otherWindows(const QWidget& front) const {
        QJsonArray free, locked;
        for (QWidget* window : shownWindows()) {
            if (window == &front || window->windowType() == Qt::Popup || window->windowType() == Qt::ToolTip)
                continue;
            if (whyNotFree(*window).isEmpty())
                free += window->windowTitle();
            else if (!QApplication::activeModalWidget() && !m_atWork.contains(window) && !window->isEnabled())
                locked += window->windowTitle();
        }
        return {free, locked};
    }

    /// There is no window manager to do this.
    void activate(QWidget& window) {
        if (QApplication::activePopupWidget() || &window == droppedList() ||
            QGuiApplication::focusWindow() == window.windowHandle())
            return;
        m_steps += {&window, [target = QPointer(&window)] {
                        if (target) target->activateWindow();
                    }};
    }

    void click(QWidget& window, const Place& place, Qt::MouseButton button = Qt::LeftButton,
               const QString& with = {}) {
        const QPoint point = ::pointOf(place);
        QList<QTest::MouseAction> actions{QTest::MouseMove, QTest::MousePress, QTest::MouseRelease};
        if (with == u"twice") actions += QTest::MouseDClick;
        activate(window);
        const QPointer<QWindow> target = place.widget->window()->windowHandle();
        for (const QTest::MouseAction action : std::as_const(actions))
            m_steps += {&window, [=] {
                            if (target) QTest::mouseEvent(action, target, button, {}, point);
                        }};
    }

    bool clickThing(QWidget& window, int number, const QString& how) {
        const std::optional<Place> place = m_things.at(number);
        if (!place) return false;
        try {
            click(window, *place, how == u"the other button" ? Qt::RightButton : Qt::LeftButton, how);
            return true;
        } catch (const NotYet&) {
            return false;  // out of sight
        }
    }

    [[nodiscard]] QPoint pointOf(const QJsonObject& deed) const {
        std::optional<Place> place = m_things.at(deed["thing"].toInt());
        const int below = deed["below"].toInt();
        if (place && below > 0) place->cell = place->cell.siblingAtRow(place->cell.row() + below);
        if (!place || (below > 0 && !place->cell.isValid())) throw NotYet{"It isn't there"};
        // Who types clicks into the field, not on its arrow.
        if (auto* choice = qobject_cast<QComboBox*>(place->widget); choice && choice->isEditable())
            place->widget = choice->lineEdit(), place->rect = choice->lineEdit()->rect();
        return ::pointOf(*place);
    }

    bool hurry(QWidget& window, const QJsonArray& deeds) try {
        QList<QPoint> points;
        for (const QJsonValue& deed : deeds) points += pointOf(deed.toObject());
        // A list that has scrolled to one of them may have moved another.
        for (qsizetype at = 0; at < points.size(); ++at)
            if (pointOf(deeds[at].toObject()) != points[at]) return false;
        activate(window);
        m_steps += {&window, [deeds, points, target = window.windowHandle()] {
                        QueuedInput input(target);
                        for (qsizetype at = 0; at < points.size(); ++at) {
                            input.click(points[at]);
                            for (const QChar letter : deeds[at]["type"].toString())
                                input.press(Qt::Key(letter.toUpper().unicode()), letter);
                        }
                        QCoreApplication::processEvents();
                    }};
        return true;
    } catch (const NotYet&) {
        return false;  // out of sight
    }

    /// The answer is whether there is anything to drop it on; what is there may not take it.
    bool drop(QWidget& window, int number, const QJsonObject& what) try {
        const std::optional<Place> place = m_things.at(number);
        if (!place) return false;
        const QPoint point = ::pointOf(*place);
        activate(window);
        m_steps += {&window, [=, target = QPointer(place->widget->window()->windowHandle())] {
                        const auto data = given(what);
                        const Qt::DropActions offered = Qt::CopyAction | Qt::MoveAction;
                        QDragEnterEvent enter(point, offered, data.get(), Qt::LeftButton, {});
                        QDragMoveEvent move(point, offered, data.get(), Qt::LeftButton, {});
                        QDropEvent drop(point, offered, data.get(), Qt::LeftButton, {});
                        QDragLeaveEvent leave;
                        for (QEvent* event : {(QEvent*)&enter, (QEvent*)&move})
                            if (target) QCoreApplication::sendEvent(target, event);
                        if (target)
                            QCoreApplication::sendEvent(target, move.isAccepted() ? (QEvent*)&drop : &leave);
                    }};
        return true;
    } catch (const NotYet&) {
        return false;  // out of sight
    }

    /// As the window manager asks for it: what the program closes by itself asks no questions.
    void close(QWidget& window) {
        m_steps += {&window, [target = QPointer(window.windowHandle())] {
                        if (!target) return;
                        QCloseEvent event;
                        QSpontaneKeyEvent::setSpontaneous(&event);
                        QCoreApplication::instance()->notify(target, &event);
                    }};
    }

    void press(QWidget& window, QKeyCombination key, const QString& text) {
        activate(window);
        const QWidget* takesKeys = &window == droppedList() ? window.parentWidget()->window() : &window;
        const QPointer<QWindow> target = takesKeys->windowHandle();
        for (const QTest::KeyAction action : {QTest::Press, QTest::Release})
            m_steps += {&window, [=] {
                            if (target)
                                QTest::sendKeyEvent(action, target, key.key(), text, key.keyboardModifiers());
                        }};
    }

    /// Where an accent is typed before its letter, the field gets both together, and no key.
    void compose(QWidget& window, QChar letter) {
        activate(window);
        m_steps += {&window, [letter] {
                        QInputMethodEvent composed;
                        composed.setCommitString(letter);
                        if (QObject* field = QGuiApplication::focusObject())
                            QCoreApplication::sendEvent(field, &composed);
                    }};
    }

    QLocalSocket m_socket;
    QTimer m_patience, m_round;
    bool m_stirred = false;
    std::optional<QJsonObject> m_request;
    QList<Step> m_steps;
    QList<QPointer<QWidget>> m_atWork;  ///< windows that haven't yet finished with a step
    QList<QPointer<QWidget>> m_shown;   ///< in the order in which they came to the front
    Things m_things;
    HeldUp m_heldUp;
};

}  // namespace

/// Loaded by the option "-plugin remotecontrol:SERVER", which the toolkit takes off the command line.
class RemoteControlPlugin : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "remote_control.json")

public:
    QObject* create(const QString&, const QString& server) override { return new RemoteControl(server); }
};

#include "remote_control.moc"
