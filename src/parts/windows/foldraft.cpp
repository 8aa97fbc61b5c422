#include "parts/windows/foldraft.h"

#include <QLabel>
#include <QVBoxLayout>

#include "foundation/windows/dialog_page.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/form.h"
#include "platform/windows/theme.h"

namespace {

class Foldraft : public Form {
public:
    Foldraft()
        : Form("Foldraft"),
          m_sizes(new ChoiceBox("basedoclist", ChoiceBox::Typing::ListOnly, true)),
          m_ok(new QPushButton("OK")) {
        setWindowTitle("Vellumark - Select Draft Base doc");
        setBorder(Border::Fixed);
        setTitleButtons(false, false);
        auto* text = new QLabel(
            "When Solid Edge creates a draft file, it needs to know, which base document you would like to "
            "create it on. Select from the Vellumark defined options below then select OK");
        text->setWordWrap(true);
        text->setMinimumWidth(380);
        m_sizes->setAccessibleName("Base Document");
        auto* content = new QWidget;
        auto* rows = new QVBoxLayout(content);
        rows->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
        rows->addWidget(text);
        rows->addWidget(m_sizes);
        m_ok->setObjectName("btnOK");
        auto* cancel = new QPushButton("Cancel");
        setCentralWidget(dialogPage(new Banner("Solid Edge Sheet Template", "NEW"), content, {m_ok, cancel}));
        setDefaultButton(m_ok);
        setCancelButton(cancel);
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
        connect(m_sizes, &QComboBox::currentTextChanged, this,
                [this](const QString& size) { m_ok->setEnabled(!size.isEmpty()); });
    }

    [[nodiscard]] QString choose(const QStringList& sizes) {
        m_sizes->setItems(sizes);
        m_sizes->setText(sizes.size() == 1 ? sizes.first() : QString());
        m_ok->setEnabled(!m_sizes->text().isEmpty());
        QString chosen;
        connect(m_ok, &QPushButton::clicked, this, [&] {
            chosen = m_sizes->text();
            unload();
        });
        CentreForm(*this);
        showModal();
        return chosen;
    }

private:
    ChoiceBox* m_sizes;
    QPushButton* m_ok;
};

}  // namespace

QString chooseDraftBase(const QStringList& sizes) {
    return Form::of<Foldraft>().choose(sizes);
}
