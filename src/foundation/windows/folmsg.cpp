#include "foundation/windows/folmsg.h"

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

#include "foundation/report.h"
#include "foundation/windows/dialog_page.h"
#include "platform/animation/avi.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/programs/program.h"
#include "platform/wait/depth.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/theme.h"

namespace {

class Folmsg : public Form {
public:
    Folmsg()
        : Form("Folmsg"),
          m_message(new QLabel),
          m_picture(new QLabel),
          m_activity(new QProgressBar),
          m_progress(new QProgressBar),
          m_stop(new QPushButton("Stop")) {
        setWindowTitle(ask::productName);
        setBorder(Border::Fixed);
        setTitleButtons(false, false, false);
        // People go on typing where they were.
        setAttribute(Qt::WA_ShowWithoutActivating);
        setToolTip("Double-click or press Escape to stop waiting");

        m_message->setObjectName("Message");
        m_message->setTextFormat(Qt::PlainText);
        m_message->setWordWrap(true);
        m_message->setAlignment(Qt::AlignCenter);
        m_message->setMinimumSize(400, 90);
        m_progress->setObjectName("ProgressBar");
        m_progress->setAccessibleName("Progress of Operation");
        m_progress->setTextVisible(false);
        m_progress->hide();
        auto* content = new QWidget;
        auto* rows = new QVBoxLayout(content);
        rows->setContentsMargins(2 * Theme::margin, Theme::margin, 2 * Theme::margin, Theme::margin);
        rows->addWidget(m_message, 1);
        m_picture->setObjectName("msganim");
        m_picture->setAlignment(Qt::AlignCenter);
        m_picture->hide();
        rows->addWidget(m_picture);
        connect(&m_clock, &QTimer::timeout, this, &Folmsg::showFrame);
        m_activity->setRange(0, 0);
        m_activity->setTextVisible(false);
        m_activity->setFixedHeight(6);
        rows->addWidget(m_activity);
        rows->addWidget(m_progress);
        m_stop->setObjectName("btnStop");
        m_stop->hide();
        connect(m_stop, &QPushButton::clicked, this, [this] { m_stopWanted = true; });
        setCentralWidget(dialogPage(new Banner("Vellumark - Please Wait", "CLOCK"), content, {m_stop}));
    }

    void say(const QString& message, const QString& animation) {
        m_message->setText(message);
        if (!animation.isEmpty()) play(animation);
        if (!isVisible()) appear();
        repaint();
    }

    void progress(int value, int maximum) {
        m_activity->setVisible(maximum <= 0 && m_animation.frames.isEmpty());
        m_progress->setVisible(maximum > 0);
        m_progress->setMaximum(maximum);
        m_progress->setValue(value);
        m_progress->repaint();
    }

    bool stopWanted() {
        m_stop->setVisible(!m_stopWanted);
        return m_stopWanted;
    }

protected:
    void mouseDoubleClickEvent(QMouseEvent*) override { stop(); }
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() != Qt::Key_Escape) return Form::keyPressEvent(event);
        stop();
    }

private:
    void stop() {
        if (m_stop->isVisible())
            m_stop->click();
        else
            programs::stopWaiting();
    }

    /// A site's own animation. Without one that can be read a bar moves while the program is alive.
    void play(const QString& file) {
        m_animation = {};
        if (files::exists(file))
            quietly([&] { m_animation = readAnimation(files::read(file, 4 * files::longestText)); });
        m_frame = 0;
        m_picture->setVisible(!m_animation.frames.isEmpty());
        m_activity->setVisible(m_animation.frames.isEmpty());
        m_clock.start(m_animation.interval);
        showFrame();
    }

    void showFrame() {
        if (m_animation.frames.isEmpty()) return m_clock.stop();
        m_picture->setPixmap(QPixmap::fromImage(m_animation.frames[m_frame]));
        m_frame = (m_frame + 1) % m_animation.frames.size();
    }

    /// In front of where the user works, and painted before the work goes on. What happens meanwhile, such as
    /// the end of another program, may take this window away again.
    void appear() {
        if (const QWidget* const front = Form::front()) {
            winId();
            windowHandle()->setTransientParent(front->window()->windowHandle());
        }
        CentreForm(*this);
        show();
        QElapsedTimer since;
        since.start();
        while (isVisible() && !windowHandle()->isExposed() && since.elapsed() < 500)
            waits::letEventsRun(QEventLoop::ExcludeUserInputEvents);
    }

    QLabel* m_message;
    QLabel* m_picture;
    Animation m_animation;
    qsizetype m_frame = 0;
    QTimer m_clock;
    QProgressBar* m_activity;
    QProgressBar* m_progress;
    QPushButton* m_stop;
    bool m_stopWanted = false;
};

}  // namespace

void PleaseWaitForm::show(const QString& message, const QString& animation) {
    Form::of<Folmsg>().say(message, animation);
}

void PleaseWaitForm::progress(int value, int maximum) {
    if (auto* const open = Form::loaded<Folmsg>()) open->progress(value, maximum);
}

void PleaseWaitForm::close() {
    if (auto* const open = Form::loaded<Folmsg>()) open->unload();
}

bool PleaseWaitForm::stopWanted() {
    auto* const open = Form::loaded<Folmsg>();
    return open && open->stopWanted();
}
