#include "platform/windows/form.h"

#include <QAbstractButton>
#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QCloseEvent>
#include <QComboBox>
#include <QLayout>
#include <QLineEdit>
#include <QScopeGuard>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include "platform/wait/busy.h"
#include "platform/wait/depth.h"
#include "platform/windows/form_input.h"
#include "platform/windows/twips.h"

using namespace std::chrono_literals;

namespace {

QList<Form*> forms;
QPointer<Form> lastActive;
std::function<std::optional<QPoint>()> centrePoint;
/// What the frame adds to a window's size; known once a first window has one.
QSize frame;
/// By the names of the windows that keep theirs.
QHash<QString, QSize> keptSizes;

QList<QRect> screens() {
    QList<QRect> free;
    for (const QScreen* screen : QGuiApplication::screens()) free.append(screen->availableGeometry());
    return free;
}

}  // namespace

Form::Form(const QString& name, bool* openFlag) : m_openFlag(openFlag) {
    setObjectName(name);
    setContextMenuPolicy(Qt::NoContextMenu);
    FormInput::watch();
}

Form::~Form() {
    leave();
}

QList<Form*> Form::all() {
    return forms;
}

Form* Form::find(const QString& name) {
    for (Form* form : std::as_const(forms))
        if (form->objectName().compare(name, Qt::CaseInsensitive) == 0) return form;
    return nullptr;
}

QWidget* Form::front() {
    QWidget* active =
        QApplication::activeModalWidget() ? QApplication::activeModalWidget() : QApplication::activeWindow();
    const auto* form = qobject_cast<Form*>(active);
    if (active && !(form && form->isBlocked())) return active;
    const bool waits = std::any_of(forms.cbegin(), forms.cend(), [form](const Form* one) {
        return one->m_owner == form && one->isVisible();
    });
    for (auto one = forms.rbegin(); one != forms.rend(); ++one) {
        // A window that is only busy stays in front of those that were there before it.
        if (*one == form && !waits) break;
        if ((*one)->isVisible() && !(*one)->isBlocked()) return *one;
    }
    return active;
}

void Form::enter(Form* form) {
    forms.append(form);
    form->m_loaded = true;
    form->m_loadedAt = waits::depth();
    // It may outlast the wait or the pop-up menu that it was opened from; its commands then begin further
    // out.
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::awake, form,
            [form] { form->m_loadedAt = std::min(form->m_loadedAt, waits::depth()); });
    if (form->m_openFlag) *form->m_openFlag = true;
    auto failed = qScopeGuard([form] {
        form->leave();
        form->deleteLater();
    });
    form->load();
    failed.dismiss();
}

void Form::leave() {
    if (!m_loaded) return;
    m_loaded = false;
    if (m_openFlag) *m_openFlag = false;
    forms.removeOne(this);
    waits::wakeUp();  // what waits for it goes on before the next click
}

void Form::unloadAll(const QStringList& names) {
    for (const QString& name : names)
        if (Form* form = find(name)) form->unload();
    // Where the program ends, their own time to go would never come, and what they keep would be lost.
    QList<QPointer<Form>> unloaded;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* form = qobject_cast<Form*>(window); form && !form->m_loaded && form->isOver())
            unloaded.append(form);
    for (const QPointer<Form>& form : unloaded) delete form;
}

bool Form::unload(CloseReason reason) {
    if (!m_loaded) return true;
    if (m_unloading) return false;  // the question whether to close is still open
    m_unloading = true;
    const auto over = qScopeGuard([this] { m_unloading = false; });
    for (Form* other : all())
        if (forms.contains(other) && other->m_owner == this && !other->unload(CloseReason::Owner))
            return false;
    if (!queryUnload(reason)) return false;

    if (m_keepsSize && m_shown) keptSizes[objectName()] = size();
    unloaded();
    leave();
    // The object lives on for the code that is in it, but nothing more of it may start.
    for (QTimer* timer : findChildren<QTimer*>()) timer->stop();
    const bool wasActive = isActiveWindow();
    hide();
    if (wasActive && m_owner && m_owner->isVisible()) m_owner->activateWindow();
    destroyWhenOver();
    return true;
}

bool Form::isOver() const {
    return waits::depth() <= m_loadedAt;
}

/// A window may be closed while a command of its own waits, for a program or an answer. It lasts until
/// everything that began after it was loaded is over.
void Form::destroyWhenOver() {
    if (isOver())
        deleteLater();
    else
        QTimer::singleShot(50ms, this, &Form::destroyWhenOver);
}

/// Who has entered something is asked before it is lost, unless code closes the window: one beside the
/// desktop goes when that is left, and all go at the end of the session.
bool Form::queryUnload(CloseReason reason) {
    return !(m_closeRemoved && reason == CloseReason::OtherProgram);
}

void Form::own(QWidget* owner) {
    m_owner = owner ? qobject_cast<Form*>(owner->window()) : nullptr;
    if (!m_owner) return;
    winId();
    m_owner->winId();
    windowHandle()->setTransientParent(m_owner->windowHandle());
}

void Form::showOwned(QWidget* owner) {
    own(owner);
    show();
    bringToFront();
}

waits::End Form::showAndWait(QWidget* owner, Place place) {
    const Blocked blocked(owner);
    if (place == Place::Front) {
        showOwned(owner);
    } else {
        own(owner);
        setAttribute(Qt::WA_ShowWithoutActivating);
        show();
        lower();
        QApplication::alert(this);
    }
    const QPointer<Form> self(this);
    return waits::forPerson(
        [&] { return !self || !self->m_loaded || (self->m_openFlag && !*self->m_openFlag); });
}

waits::End Form::showModal(QWidget* owner) {
    const QPointer<Form> self(this);
    const waits::Idle pointer;
    setWindowModality(Qt::ApplicationModal);
    const auto over = qScopeGuard([self] {
        if (self) self->setWindowModality(Qt::NonModal);
    });
    showOwned(owner);
    return waits::until([&] { return !self || !self->m_loaded || !self->isVisible(); });
}

void Form::bringToFront() {
    if (isMinimized()) showNormal();
    raise();
    activateWindow();
    FormInput::expectKeysIn(*this);
}

void Form::setTopmost(bool topmost) {
    // Through the window itself: the widget would hide it and build it anew.
    winId();
    windowHandle()->setFlag(Qt::WindowStaysOnTopHint, topmost);
    overrideWindowFlags(windowFlags().setFlag(Qt::WindowStaysOnTopHint, topmost));
}

Form::Blocked::Blocked(QWidget* window) : m_form(window ? qobject_cast<Form*>(window->window()) : nullptr) {
    if (!m_form) return;
    ++m_form->m_blocks;
    // A button held down now must not click when it is let go.
    for (QAbstractButton* button : m_form->findChildren<QAbstractButton*>())
        if (button->isDown()) button->setDown(false);
}

Form::Blocked::~Blocked() {
    if (m_form) --m_form->m_blocks;
}

void Form::setBorder(Border border) {
    const Qt::WindowFlags kept = windowFlags() & ~(Qt::WindowType_Mask | Qt::FramelessWindowHint);
    if (border == Border::None) {
        setWindowFlags(kept | Qt::Tool | Qt::FramelessWindowHint);
    } else if (border == Border::Fixed) {
        setWindowFlags(kept | Qt::Dialog);
        layout()->setSizeConstraint(QLayout::SetFixedSize);
    } else {
        setWindowFlags(kept | Qt::Window);
    }
}

void Form::setTitleButtons(bool minimise, bool maximise, bool close) {
    Qt::WindowFlags flags = windowFlags() | Qt::CustomizeWindowHint | Qt::WindowTitleHint;
    flags.setFlag(Qt::WindowSystemMenuHint, minimise || maximise || close);
    flags.setFlag(Qt::WindowMinimizeButtonHint, minimise);
    flags.setFlag(Qt::WindowMaximizeButtonHint, maximise);
    flags.setFlag(Qt::WindowCloseButtonHint, close);
    setWindowFlags(flags);
    m_closeRemoved = !close;
}

void Form::removeCloseItem() {
    const Qt::WindowFlags flags = windowFlags();
    const bool chosen = flags.testFlag(Qt::CustomizeWindowHint);
    setTitleButtons(!chosen || flags.testFlag(Qt::WindowMinimizeButtonHint),
                    !chosen || flags.testFlag(Qt::WindowMaximizeButtonHint), false);
}

QRect Form::place() const {
    return twips::fromPixels(frameGeometry());
}

QRect Form::normalPlace() const {
    const QRect inside = normalGeometry().isValid() ? normalGeometry() : geometry();
    const QRect outside = frameGeometry();
    return twips::fromPixels({inside.topLeft() - (geometry().topLeft() - outside.topLeft()),
                              inside.size() + (outside.size() - size())});
}

void Form::setPlace(const QRect& place) {
    const QRect pixels = twips::onScreens(twips::toPixels(place), screens());
    m_centred = false;
    move(pixels.topLeft());
    resize(pixels.size() - frame);
    m_whole = pixels.size();
}

void Form::setSizeInTwips(int width, int height) {
    resize(QSize(twips::toPixels(width), twips::toPixels(height)) - frame);
}

void Form::keepSize() {
    m_keepsSize = true;
    if (const auto kept = keptSizes.constFind(objectName()); kept != keptSizes.cend()) resize(*kept);
}

Menus& Form::menus() {
    if (!m_menus) m_menus = new Menus(menuBar());
    return *m_menus;
}

bool Form::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate) {
        if (const QSize now = frameGeometry().size() - size(); now.height() > 0) {
            // The frame known before may have been that of another kind of window.
            if (!m_whole.isEmpty() && now != frame && !isMaximized()) resize(m_whole - now);
            m_whole = QSize();
            frame = now;
        }
        if (lastActive != this) {
            lastActive = this;
            activated();
        }
    }
    return QMainWindow::event(event);
}

void Form::closeEvent(QCloseEvent* event) {
    CloseReason reason = event->spontaneous() ? CloseReason::User : CloseReason::Code;
    // Without a Close item the request cannot come from the user's close box.
    if (event->spontaneous() && m_closeRemoved) reason = CloseReason::OtherProgram;
    const bool refused = !m_loaded ? false : (reason == CloseReason::User && isBlocked()) || !unload(reason);
    event->setAccepted(!refused);
}

void Form::showEvent(QShowEvent* event) {
    QMainWindow::showEvent(event);
    if (m_shown || event->spontaneous()) return;
    m_shown = true;
    if (m_centred) CentreForm(*this);
    giveFirstFocus();
    // Typing replaces the first value as it does the others.
    const auto* list = qobject_cast<QComboBox*>(focusWidget());
    auto* line = list ? list->lineEdit() : qobject_cast<QLineEdit*>(focusWidget());
    if (line && !line->isReadOnly()) line->selectAll();
}

void CentreForm(Form& form) {
    form.m_centred = true;
    if (!form.isVisible() && !form.testAttribute(Qt::WA_Resized)) {
        form.layout()->activate();
        form.resize(form.sizeHint());
        form.setAttribute(Qt::WA_Resized, false);
    }
    const QScreen* screen = form.screen();
    QPoint centre = screen->availableGeometry().center();
    if (const auto point = centrePoint ? centrePoint() : std::nullopt)
        centre = {twips::toPixels(point->x()), twips::toPixels(point->y())};
    const QSize whole = form.isVisible() ? form.frameGeometry().size() : form.size() + frame;
    const QRect wanted(centre - QPoint(whole.width() / 2, whole.height() / 2), whole);
    const QRect place = twips::onScreens(wanted, screens());
    form.move(place.topLeft());
    if (place.size() != whole) form.resize(place.size() - (whole - form.size()));
}

void setCentrePoint(std::function<std::optional<QPoint>()> point) {
    centrePoint = std::move(point);
}
