#include "docfiles/windows/frm_numbering.h"

#include <QLabel>
#include <QVBoxLayout>

#include "config/doc_value.h"
#include "docfiles/state.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/windows/dialog_page.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/form.h"
#include "platform/windows/theme.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/visible_projects.h"

namespace {

class FrmNumbering : public Form {
public:
    FrmNumbering()
        : Form("frmNumbering"),
          m_banner(new Banner({}, "NEW")),
          m_project(new ChoiceBox("lstProject", ChoiceBox::Typing::ListOnly)),
          m_register(new ChoiceBox("lstRegister", ChoiceBox::Typing::ListOnly)),
          m_verdict(new QLabel),
          m_ok(new QPushButton("&OK")) {
        setWindowTitle("Vellumark Document Registers");
        setBorder(Border::Fixed);
        auto* fields = new FieldPanel(2);
        fields->add(m_project, "&Project", true);
        fields->add(m_register, "Re&gister", true);
        m_number = fields->add<QLineEdit>("txtNumber", "&Number", true);
        m_sheet = fields->add<QLineEdit>("txtSheet", "&Sheet");
        m_revision = fields->add<QLineEdit>("txtRevision", "&Revision");
        m_verdict->setObjectName("lblVerdict");
        m_verdict->setTextFormat(Qt::PlainText);
        m_verdict->setMinimumWidth(420);

        auto* content = new QWidget;
        auto* rows = new QVBoxLayout(content);
        rows->setContentsMargins(Theme::margin, Theme::gap, Theme::margin, Theme::gap);
        rows->addWidget(fields);
        rows->addWidget(m_verdict);
        m_ok->setObjectName("btnOk");
        auto* cancel = new QPushButton("&Cancel");
        cancel->setObjectName("btnCancel");
        setCentralWidget(dialogPage(m_banner, content, {m_ok, cancel}));
        setDefaultButton(m_ok);
        setCancelButton(cancel);

        connect(m_project, &ChoiceBox::chosen, this, &FrmNumbering::takeProject);
        connect(m_register, &ChoiceBox::chosen, this, &FrmNumbering::propose);
        for (QLineEdit* box : {m_number, m_sheet, m_revision})
            connect(box, &QLineEdit::textChanged, this, &FrmNumbering::showNumber);
        connect(m_ok, &QPushButton::clicked, this, &FrmNumbering::accept);
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
    }

    [[nodiscard]] std::optional<ChosenNumber> run(QWidget* owner, const DocRecord& record, NumberFor kind) {
        m_banner->setTitle(kind == NumberFor::Part     ? "Number of the new part"
                           : kind == NumberFor::Detail ? "Number of the detail drawing"
                                                       : "Number of the new document");
        m_register->setItems(LoadRegisterList(Entries::Enabled));
        m_project->setItems(LoadProjectList(Entries::Enabled));
        // People mostly go on in the project that they are looking at, or editing in another program.
        for (const DocRecord* known :
             {&record, &std::as_const(glb_CurrentDoc), &std::as_const(glb_RecoverDoc)})
            if (m_project->text().isEmpty()) m_project->setText(fnSafeTrim(known->PROJECT));
        if (m_project->text().isEmpty()) m_project->setCurrentIndex(0);
        m_givenRegister = fnSafeTrim(record.DRAWINGREGISTER);
        takeProject();
        m_project->setFocus();

        std::optional<ChosenNumber> result;
        m_result = &result;
        CentreForm(*this);
        showModal(owner);
        return result;
    }

private:
    [[nodiscard]] ChosenNumber chosen() const {
        const QString number = numberAsTyped(m_number->text());
        return {m_project->text(),
                m_register->text(),
                number,
                inOneLine(m_sheet->text()),
                inOneLine(m_revision->text()),
                number == m_proposed};
    }

    void takeProject() {
        const auto project = m_project->text().isEmpty() ? std::nullopt : GetProjectInfo(m_project->text());
        m_register->setText(m_givenRegister);
        if (m_register->text().isEmpty() && project) m_register->setText(project->REGISTER.trimmed());
        if (m_register->text().isEmpty()) m_register->setCurrentIndex(0);
        propose();
    }

    /// What the person has typed stays.
    void propose() {
        attempt("Numbering:", [&] {
            const ChosenNumber next = proposeNumber(m_project->text(), m_register->text());
            m_proposed = next.number;
            if (!m_number->isModified()) m_number->setText(next.number);
            if (!m_sheet->isModified()) m_sheet->setText(next.sheet);
            if (!m_revision->isModified()) m_revision->setText(next.revision);
        });
    }

    void showNumber() {
        const ChosenNumber now = chosen();
        m_verdict->setText(now.number.isEmpty() ? QString()
                                                : "Will be " + now.whole() + " Sht. " + now.sheet);
    }

    void accept() {
        QString objection;
        const ChosenNumber before = chosen();
        const auto check = [&] {
            objection = objectionTo(before);
            if (objection.isEmpty() || !before.proposed) return;
            propose();  // somebody else may have got it since it was shown
            if (m_number->text() != before.number) objection = objectionTo(chosen());
        };
        if (!attempt("Numbering:", check)) return;
        if (!objection.isEmpty()) {
            ask::message(objection, ask::Icon::Exclamation);
            m_number->setFocus();
            m_number->selectAll();  // the focus comes by itself when the box has gone
            return;
        }
        if (const QString now = m_number->text(); before.proposed && now != before.number)
            ask::message(before.number + " has been taken meanwhile. The new number is " + now + '.',
                         ask::Icon::Information);
        *m_result = chosen();
        unload();
    }

    Banner* m_banner;
    ChoiceBox *m_project, *m_register;
    QLineEdit *m_number = nullptr, *m_sheet = nullptr, *m_revision = nullptr;
    QLabel* m_verdict;
    QPushButton* m_ok;
    QString m_givenRegister, m_proposed;
    std::optional<ChosenNumber>* m_result = nullptr;
};

}  // namespace

std::optional<ChosenNumber> NumberingForm::ask(const DocRecord& record, NumberFor kind) {
    QWidget* owner = Form::front();
    return Form::of<FrmNumbering>().run(owner, record, kind);
}
