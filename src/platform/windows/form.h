#pragma once

#include <QMainWindow>
#include <QPointer>
#include <QPushButton>
#include <functional>
#include <memory>

#include "platform/wait/wait.h"
#include "platform/windows/menus.h"
#include "platform/windows/status_bar.h"

/// Why a window is asked to close: its close box, code, the end of the session, another program (such as a
/// task manager), or the window that owns it closing.
enum class CloseReason { User, Code, SessionEnd, OtherProgram, Owner };

/// The base of every window. There is one instance of each, loaded when it is first touched:
///     Form::of<FrmTrustee>().showAndWait(this);
/// and gone once it is unloaded; the next touch loads a new one. Build the controls in the constructor and do
/// the rest in load(), where the window may already be touched by name.
class Form : public QMainWindow {
    Q_OBJECT

public:
    /// Fixed: a dialog as large as its contents. None: a bare strip that the task bar does not list.
    enum class Border { Sizable, Fixed, None };

    /// The flag is true while the window is loaded.
    explicit Form(const QString& name, bool* openFlag = nullptr);
    ~Form() override;

    template <class Window>
    static Window& of() {
        auto& instance = slot<Window>();
        if (!loaded<Window>()) {
            auto made = std::make_unique<Window>();
            instance = made.get();
            enter(made.release());
        }
        return *instance;
    }
    /// The instance if there is one; never loads.
    template <class Window>
    static Window* loaded() {
        const auto& instance = slot<Window>();
        return instance && instance->isLoaded() ? instance.data() : nullptr;
    }
    /// Every loaded window, the first loaded first.
    [[nodiscard]] static QList<Form*> all();
    [[nodiscard]] static Form* find(const QString& name);
    /// The window that the user is meant to deal with: the active one, or the last loaded that takes input.
    [[nodiscard]] static QWidget* front();
    /// Unloads the windows of these names that are loaded, in this order. Nothing is left of them, nor of
    /// those that were unloaded before.
    static void unloadAll(const QStringList& names);

    /// Asks queryUnload(), then unloads. False when the window, or one that it owns, refused.
    bool unload(CloseReason reason = CloseReason::Code);
    [[nodiscard]] bool isLoaded() const { return m_loaded; }

    // Showing. The owner's window can't be used until this one is unloaded, whatever ends the wait.
    void showOwned(QWidget* owner);      ///< in front of its owner, which stays usable
    enum class Place { Front, Behind };  ///< behind other programs' windows, it takes no keys
    waits::End showAndWait(QWidget* owner, Place place = Place::Front);  ///< only the owner is blocked
    waits::End showModal(QWidget* owner = {});  ///< every window is blocked; hiding the window ends it too
    void bringToFront();
    void setTopmost(bool topmost);

    /// A blocked window looks as ever but takes no input. Blocks add up; each is a scope:
    ///     const Form::Blocked blocked(this);
    class Blocked {
    public:
        explicit Blocked(QWidget* window);
        ~Blocked();
        Blocked(const Blocked&) = delete;
        Blocked& operator=(const Blocked&) = delete;

    private:
        QPointer<Form> m_form;
    };
    [[nodiscard]] bool isBlocked() const { return m_blocks > 0; }

    // The frame; to be set before the window is shown.
    void setBorder(Border border);
    void setTitleButtons(bool minimise, bool maximise, bool close = true);
    /// The user can't close the window, nor can another program unless queryUnload() is overridden and
    /// agrees.
    void removeCloseItem();

    // Place and size of the whole window, frame included, in twips.
    [[nodiscard]] QRect place() const;
    /// The place the window has, or would return to, when neither minimised nor maximised.
    [[nodiscard]] QRect normalPlace() const;
    void setPlace(const QRect& twips);
    void setSizeInTwips(int width, int height);
    /// For the end of the constructor: the window opens with the size that people gave it last, until the
    /// program ends.
    void keepSize();

    /// Enter presses the one, Escape the other, wherever the focus is.
    void setDefaultButton(QPushButton* button);
    void setCancelButton(QPushButton* button) { m_cancel = button; }

    Menus& menus();

protected:
    virtual void load() {}
    /// False keeps the window open.
    [[nodiscard]] virtual bool queryUnload(CloseReason reason);
    virtual void unloaded() {}
    /// The window became the active one after another window of the program, or for the first time; coming
    /// back from a message box or another program does not count.
    virtual void activated() {}

    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    /// Tab goes through the controls as they are laid out, whenever they were made.
    bool focusNextPrevChild(bool next) override;
    QMenu* createPopupMenu() override { return nullptr; }

private:
    template <class Window>
    static QPointer<Window>& slot() {
        static QPointer<Window> instance;
        return instance;
    }
    static void enter(Form* form);
    void own(QWidget* owner);
    void giveFirstFocus();
    void leave();
    [[nodiscard]] bool isOver() const;
    void destroyWhenOver();

    bool* m_openFlag;
    bool m_loaded = false, m_unloading = false, m_closeRemoved = false, m_centred = false, m_shown = false;
    bool m_keepsSize = false;
    int m_blocks = 0;
    int m_loadedAt = 0;  ///< how many loops of events were running inside one another
    QSize m_whole;       ///< wanted with the frame, as long as that isn't known
    QPointer<Form> m_owner;
    QPointer<QPushButton> m_default, m_cancel;
    Menus* m_menus = nullptr;

    friend void CentreForm(Form& form);
};

/// Moves the window so that its centre lies on the desktop window's centre point, on the screen as a whole.
void CentreForm(Form& form);
/// Where that point is, in twips; until this is set, or while it gives nothing, it is the middle of the
/// screen.
void setCentrePoint(std::function<std::optional<QPoint>()> point);
