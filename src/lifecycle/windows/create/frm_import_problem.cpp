#include "lifecycle/windows/create/frm_import_problem.h"

#include <QLabel>
#include <QVBoxLayout>
#include <algorithm>

#include "foundation/windows/dialog_page.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/form.h"
#include "platform/windows/theme.h"

namespace {

QLabel* textBox(const QString& name) {
    auto* box = new QLabel;
    box->setObjectName(name);
    box->setTextFormat(Qt::PlainText);
    box->setWordWrap(true);
    box->setFrameShape(QFrame::StyledPanel);
    box->setMargin(Theme::gap);
    box->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    box->setTextInteractionFlags(Qt::TextSelectableByMouse);
    return box;
}

class FrmImportProblem : public Form {
public:
    FrmImportProblem()
        : Form("frmImportProblem"),
          m_document(textBox("lblImportDoc")),
          m_problem(textBox("lblProblem")),
          m_solutions(new ChoiceBox("lstResolution", ChoiceBox::Typing::ListOnly)) {
        setWindowTitle("Vellumark - Import Conflict");
        setTitleButtons(false, false);
        m_solutions->setAccessibleName("Resolve the Problem by");
        auto* introduction = new QLabel(
            "There is a potential import conflict with the file you have selected, and one already within "
            "Vellumark. Choose how you would like to resolve this problem.");
        introduction->setWordWrap(true);

        auto* content = new QWidget;
        auto* rows = new QVBoxLayout(content);
        rows->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
        rows->addWidget(introduction);
        const std::pair<QString, QWidget*> parts[] = {{"Attempted to Import", m_document},
                                                      {"The Problem", m_problem},
                                                      {"&Resolve the Problem by", m_solutions}};
        for (const auto& [tag, control] : parts) {
            auto* heading = new QLabel(tag);
            heading->setBuddy(control);
            rows->addSpacing(Theme::gap);
            rows->addWidget(heading);
            rows->addWidget(control, control == m_solutions ? 0 : 1);
        }
        auto* apply = new QPushButton("&Apply");
        apply->setObjectName("btnApply");
        apply->setEnabled(false);
        auto* cancel = new QPushButton("&Cancel");
        cancel->setObjectName("btnCancel");
        setCentralWidget(dialogPage(new Banner("Import Conflict", "WARNING"), content, {apply, cancel}));
        setDefaultButton(apply);
        setCancelButton(cancel);

        connect(m_solutions, &QComboBox::currentIndexChanged, apply,
                [apply](int at) { apply->setEnabled(at >= 0); });
        connect(apply, &QPushButton::clicked, this, [this] {
            *m_chosen = m_solutions->text();
            unload();
        });
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
    }

    [[nodiscard]] QString choose(QWidget* owner, const ImportStatus& conflict) {
        showWhole(m_document, conflict.description);
        showWhole(m_problem, conflict.status);
        resize(QSize(usualWidth, 420).expandedTo(minimumSizeHint() + QSize(0, 2 * Theme::margin)));
        m_solutions->setItems(conflict.solutions);
        m_solutions->setCurrentIndex(-1);
        m_solutions->setFocus();
        QString chosen;
        m_chosen = &chosen;
        CentreForm(*this);
        showModal(owner);
        return chosen;
    }

private:
    /// The whole text: what it warns of stands at its end.
    static void showWhole(QLabel* box, const QString& text) {
        constexpr int highest = 500;  // of which a screen has room
        box->setText(QString(text).remove('\r'));
        box->setMinimumHeight(std::clamp(box->heightForWidth(usualWidth - 2 * Theme::margin), 0, highest));
    }

    static constexpr int usualWidth = 500;
    QLabel *m_document, *m_problem;
    ChoiceBox* m_solutions;
    QString* m_chosen = nullptr;
};

}  // namespace

QString ChooseImportSolution(QWidget* owner, const ImportStatus& conflict) {
    return Form::of<FrmImportProblem>().choose(owner, conflict);
}
