#include "platform/windows/boxes.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QInputDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>

#include "platform/wait/busy.h"
#include "platform/windows/file_chooser.h"
#include "platform/windows/form.h"

namespace {

using ask::Answer;
using ask::Buttons;

struct Choice {
    Answer answer;
    const char* caption;
};

QList<Choice> choices(Buttons buttons) {
    constexpr Choice ok{Answer::Ok, "OK"}, cancel{Answer::Cancel, "Cancel"};
    constexpr Choice yes{Answer::Yes, "&Yes"}, no{Answer::No, "&No"};
    constexpr Choice abort{Answer::Abort, "&Abort"}, retry{Answer::Retry, "&Retry"};
    constexpr Choice ignore{Answer::Ignore, "&Ignore"};
    switch (buttons) {
        case Buttons::Ok:
            return {ok};
        case Buttons::OkCancel:
            return {ok, cancel};
        case Buttons::AbortRetryIgnore:
            return {abort, retry, ignore};
        case Buttons::YesNoCancel:
            return {yes, no, cancel};
        case Buttons::YesNo:
            return {yes, no};
        case Buttons::RetryCancel:
            return {retry, cancel};
    }
    return {ok};
}

/// What closing a box without choosing means.
Answer dismissal(Buttons buttons) {
    if (buttons == Buttons::Ok) return Answer::Ok;
    if (buttons == Buttons::YesNo) return Answer::No;
    return buttons == Buttons::AbortRetryIgnore ? Answer::Abort : Answer::Cancel;
}

QMessageBox::Icon icon(ask::Icon icon) {
    switch (icon) {
        case ask::Icon::Critical:
            return QMessageBox::Critical;
        case ask::Icon::Question:
            return QMessageBox::Question;
        case ask::Icon::Exclamation:
            return QMessageBox::Warning;
        case ask::Icon::Information:
            return QMessageBox::Information;
        case ask::Icon::None:
            break;
    }
    return QMessageBox::NoIcon;
}

/// Knows whether it was left by Escape or its close box; the toolkit makes a press of a button of that.
class MessageBox : public QMessageBox {
public:
    using QMessageBox::QMessageBox;
    bool dismissed = false;

protected:
    void keyPressEvent(QKeyEvent* event) override {
        dismissed = event->matches(QKeySequence::Cancel);
        QMessageBox::keyPressEvent(event);
    }
    void closeEvent(QCloseEvent* event) override {
        dismissed |= !clickedButton();
        QMessageBox::closeEvent(event);
    }
};

/// Whoever goes on typing when a question comes up must not have answered it with a letter of his text, nor
/// with the blank behind a word, which would press the button that has the focus.
class BareLetters : public QObject {
protected:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() != QEvent::KeyPress) return false;
        const auto& key = static_cast<const QKeyEvent&>(*event);
        const bool commands = key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier);
        if (commands || key.text().isEmpty() || !key.text().front().isPrint()) return false;
        if (key.key() != Qt::Key_Space) m_lastLetter.start();
        if (qobject_cast<QMessageBox*>(receiver)) return true;
        constexpr int goesOnTyping = 1000;
        const auto* widget = qobject_cast<QWidget*>(receiver);
        return key.key() == Qt::Key_Space && widget && qobject_cast<QMessageBox*>(widget->window()) &&
               m_lastLetter.isValid() && m_lastLetter.elapsed() < goesOnTyping;
    }

private:
    QElapsedTimer m_lastLetter;
};

/// Whether a box of this text would be higher than the screen, as for a long list.
bool isTooLong(const QString& text, QSize most) {
    constexpr qsizetype quicklyMeasured = 20'000;
    if (text.size() > quicklyMeasured) return true;
    const int wrapped = Qt::TextWordWrap | Qt::TextWrapAnywhere;
    return QFontMetrics(QApplication::font()).boundingRect({{}, most}, wrapped, text).height() >
           most.height();
}

/// Shows such a text in a field that scrolls.
void letScroll(QMessageBox& box, const QString& text, QSize size) {
    QStringList lines = text.split('\n');
    constexpr qsizetype readable = 2000;  // whatever a stranger has put into a name
    constexpr qsizetype mostLines = 10'000;
    if (lines.size() > mostLines) {
        lines.resize(mostLines);
        lines += "...";
    }
    for (QString& line : lines)
        if (line.size() > readable) line = line.left(readable) + "...";
    auto* const field = new QPlainTextEdit(lines.join('\n'), &box);
    field->setObjectName("txtMessage");
    field->setAccessibleName(box.windowTitle());
    field->setReadOnly(true);
    field->setTabChangesFocus(true);
    field->setFixedSize(size);
    auto* const label = box.findChild<QLabel*>("qt_msgbox_label");
    delete box.layout()->replaceWidget(label, field);
    label->hide();
}

}  // namespace

Boxes::Boxes() : m_letters(std::make_unique<BareLetters>()) {
    qApp->installEventFilter(m_letters.get());
}

Answer Boxes::message(const ask::Message& message) {
    const waits::Idle pointer;
    const QSize screen = QGuiApplication::primaryScreen()->availableSize();
    const QSize most(screen.width() / 2, screen.height() * 3 / 5);
    const bool scrolls = isTooLong(message.text, most);
    MessageBox box(icon(message.icon), message.title, scrolls ? QString() : message.text,
                   QMessageBox::NoButton, Form::front());
    box.setTextFormat(Qt::PlainText);
    box.setTextInteractionFlags(Qt::TextSelectableByMouse);
    // A box is as wide as its text, and a short one would cut the title.
    constexpr int titleButtons = 110;
    const int least = box.fontMetrics().horizontalAdvance(message.title) + titleButtons;
    // A label's minimum width takes the place of what its text needs.
    if (auto* text = box.findChild<QLabel*>("qt_msgbox_label"); text && text->sizeHint().width() < least)
        text->setMinimumWidth(least);
    if (scrolls) letScroll(box, message.text, most);

    const QList<Choice> offered = choices(message.buttons);
    QList<QAbstractButton*> made;
    for (const Choice& choice : offered) {
        // One role for all keeps them in the order given.
        QPushButton* button = box.addButton(QLatin1String(choice.caption), QMessageBox::AcceptRole);
        made.append(button);
        if (made.size() == message.defaultButton) box.setDefaultButton(button);
        if (choice.answer == dismissal(message.buttons)) box.setEscapeButton(button);
    }
    box.exec();
    // No is a decision too, and some questions act on it.
    if (box.dismissed && message.buttons == Buttons::YesNo) return Answer::Cancel;
    const auto pressed = made.indexOf(box.clickedButton());
    return pressed < 0 ? dismissal(message.buttons) : offered.at(pressed).answer;
}

std::optional<QString> Boxes::input(const ask::Input& input) {
    const waits::Idle pointer;
    QInputDialog box(Form::front());
    box.setWindowTitle(input.title);
    box.setLabelText(QString(input.text).replace('&', "&&"));  // it leads to the field
    box.setTextValue(input.value);
    if (auto* field = box.findChild<QLineEdit*>()) field->setMinimumWidth(400);
    for (QLabel* label : box.findChildren<QLabel*>()) {
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
    }
    if (box.exec() != QDialog::Accepted) return std::nullopt;
    return box.textValue();
}

QStringList Boxes::files(const ask::FileChoice& choice) {
    return FileChooser(choice, Form::front()).run();
}
