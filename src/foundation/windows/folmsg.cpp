#include "foundation/windows/folmsg.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QLabel>
#include <QProgressBar>
#include <QVBoxLayout>
#include <QWindow>

#include "foundation/windows/dialog_page.h"
#include "platform/ask/ask.h"
#include "platform/programs/program.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/theme.h"

namespace {

class Folmsg : public Form {
public:
    Folmsg()
        : Form("Folmsg"), m_message(new QLabel), m_activity(new QProgressBar), m_progress(new QProgressBar) {
        setWindowTitle(ask::productName);
        setBorder(Border::Fixed);
        setTitleButtons(false, false, false);
        // People go on typing where they were.
        setAttribute(Qt::WA_ShowWithoutActivating);
        setToolTip("Double-click to stop waiting");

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
        // Moves while the program is alive.
        m_activity->setObjectName("msganim");
        m_activity->setRange(0, 0);
        m_activity->setTextVisible(false);
        m_activity->setFixedHeight(6);
        rows->addWidget(m_activity);
        rows->addWidget(m_progress);
        setCentralWidget(dialogPage(new Banner("Vellumark - Please Wait", "CLOCK"), content, {}));
    }

    void say(const QString& message) {
        m_message->setText(message);
        if (!isVisible()) appear();
        repaint();
    }

    void progress(int value, int maximum) {
        m_activity->setVisible(maximum <= 0);
        m_progress->setVisible(maximum > 0);
        m_progress->setMaximum(maximum);
        m_progress->setValue(value);
        m_progress->repaint();
    }

protected:
    void mouseDoubleClickEvent(QMouseEvent*) override { programs::stopWaiting(); }

private:
    /// In front of where the user works, and painted before the work goes on.
    void appear() {
        if (const QWidget* const front = Form::front()) {
            winId();
            windowHandle()->setTransientParent(front->window()->windowHandle());
        }
        CentreForm(*this);
        show();
        QElapsedTimer since;
        since.start();
        while (!windowHandle()->isExposed() && since.elapsed() < 500)
            QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents, 20);
    }

    QLabel* m_message;
    QProgressBar* m_activity;
    QProgressBar* m_progress;
};

}  // namespace

void PleaseWaitForm::show(const QString& message, const QString&) {
    Form::of<Folmsg>().say(message);
}

void PleaseWaitForm::progress(int value, int maximum) {
    if (auto* const open = Form::loaded<Folmsg>()) open->progress(value, maximum);
}

void PleaseWaitForm::close() {
    if (auto* const open = Form::loaded<Folmsg>()) open->unload();
}
