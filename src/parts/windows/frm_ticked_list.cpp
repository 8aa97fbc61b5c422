#include "parts/windows/frm_ticked_list.h"

#include <QCheckBox>
#include <QLabel>
#include <QVBoxLayout>

#include "foundation/windows/dialog_page.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/theme.h"

namespace {

class FrmTickedList : public Form {
public:
    FrmTickedList()
        : Form("frmTickedList"),
          m_banner(new Banner({}, "QUESTION")),
          m_text(new QLabel),
          m_list(new Grid("gridTicked")),
          m_all(new QCheckBox("&All")),
          m_ok(new QPushButton("OK")) {
        setWindowTitle(ask::productName);
        setTitleButtons(false, false, false);
        m_text->setWordWrap(true);
        m_list->setEditable(true);
        m_all->setChecked(true);
        auto* content = new QWidget;
        auto* rows = new QVBoxLayout(content);
        rows->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
        rows->setSpacing(Theme::gap);
        rows->addWidget(m_text);
        rows->addWidget(m_list, 1);
        rows->addWidget(m_all);
        m_ok->setObjectName("btnOK");
        auto* cancel = new QPushButton("Cancel");
        cancel->setObjectName("btnCancel");
        setCentralWidget(dialogPage(m_banner, content, {m_ok, cancel}));
        setDefaultButton(m_ok);
        setCancelButton(cancel);
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
        connect(m_list, &Grid::beforeEdit, this, [](int, int column, bool& refuse) { refuse = column > 0; });
        connect(m_all, &QCheckBox::clicked, this, &FrmTickedList::tickAll);
        resize(460, 420);
    }

    [[nodiscard]] std::optional<QList<qsizetype>> choose(const TickedList::Question& question) {
        m_banner->setTitle(question.title);
        m_text->setText(question.text);
        m_list->setAccessibleName(question.title);
        m_list->setFormatText("^|" + question.headings);
        m_list->setColumnType(0, Grid::Type::Boolean);
        for (const QStringList& row : question.rows) m_list->addRow(QStringList(values::text(true)) + row);
        m_list->fitColumns();
        m_list->setStretchColumn(m_list->columnCount() - 1);
        std::optional<QList<qsizetype>> ticked;
        connect(m_ok, &QPushButton::clicked, this, [&] {
            ticked.emplace();
            for (int row = m_list->firstRow(); row < m_list->rowCount(); ++row)
                if (m_list->isTicked(row, 0)) ticked->append(row - m_list->firstRow());
            unload();
        });
        CentreForm(*this);
        showModal();
        return ticked;
    }

private:
    void tickAll(bool on) {
        for (int row = m_list->firstRow(); row < m_list->rowCount(); ++row)
            m_list->setTick(row, 0, on ? GridTick::Ticked : GridTick::Unticked);
    }

    Banner* m_banner;
    QLabel* m_text;
    Grid* m_list;
    QCheckBox* m_all;
    QPushButton* m_ok;
};

}  // namespace

std::optional<QList<qsizetype>> TickedListWindow::choose(const Question& question) {
    return Form::of<FrmTickedList>().choose(question);
}
