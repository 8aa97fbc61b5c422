#include "foundation/windows/frm_question.h"

#include <QLabel>
#include <QVBoxLayout>

#include "foundation/windows/dialog_page.h"
#include "foundation/windows/filtered_text.h"
#include "platform/ask/ask.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/theme.h"

namespace {

class FrmQuestion : public Form {
public:
    FrmQuestion()
        : Form("frmQuestion"),
          m_banner(new Banner({}, "QUESTION")),
          m_message(new QLabel),
          m_answer(new FilteredText),
          m_tooLong(new QLabel) {
        setBorder(Border::Fixed);
        setTitleButtons(false, false, false);
        m_message->setObjectName("lblMessage");
        m_message->setTextFormat(Qt::PlainText);
        m_message->setWordWrap(true);
        m_message->setBuddy(m_answer);
        m_answer->setObjectName("txtAnswer");
        m_answer->setTabChangesFocus(true);
        m_answer->setFixedSize(440, 84);
        auto* content = new QWidget;
        auto* rows = new QVBoxLayout(content);
        rows->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
        rows->setSpacing(Theme::gap);
        rows->addWidget(m_message);
        rows->addWidget(m_answer);
        m_tooLong->setObjectName("lblTooLong");
        rows->addWidget(m_tooLong);

        m_ok = new QPushButton("OK");
        m_ok->setObjectName("btnOK");
        m_cancel = new QPushButton;
        m_cancel->setObjectName("btnCancel");
        setCentralWidget(dialogPage(m_banner, content, {m_ok, m_cancel}));
        setDefaultButton(m_ok);
        setCancelButton(m_cancel);
        connect(m_cancel, &QPushButton::clicked, this, [this] { unload(); });
    }

    [[nodiscard]] std::optional<QString> answerTo(const Question& question, QWidget* owner) {
        setWindowTitle(ask::productName);
        m_banner->setTitle(question.title);
        m_message->setText(question.message);
        m_answer->setAccessibleName(question.message);
        m_answer->setPlainText(question.answer);
        m_answer->selectAll();
        m_answer->filtered = question.filtered;
        m_answer->allowed = question.allowed;
        m_cancel->setText(question.withoutAnswer);
        const auto fits = [this, limit = question.limit] {
            const qsizetype tooMany = limit <= 0 ? 0 : m_answer->toPlainText().size() - limit + 1;
            m_ok->setEnabled(tooMany <= 0);
            m_tooLong->setText(
                tooMany <= 0 ? QString() : QString("Too long: please take out %1 characters").arg(tooMany));
        };
        connect(m_answer, &QPlainTextEdit::textChanged, this, fits);
        fits();

        std::optional<QString> answer;
        connect(m_ok, &QPushButton::clicked, this, [&] {
            answer = m_answer->toPlainText();
            unload();
        });
        CentreForm(*this);
        setTopmost(true);
        showModal(owner);
        return answer;
    }

private:
    Banner* m_banner;
    QLabel* m_message;
    FilteredText* m_answer;
    QLabel* m_tooLong;
    QPushButton *m_ok, *m_cancel;
};

}  // namespace

std::optional<QString> AskQuestion(QWidget* owner, const Question& question) {
    return Form::of<FrmQuestion>().answerTo(question, owner);
}
