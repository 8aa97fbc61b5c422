#include "foundation/windows/frm_select_list.h"

#include <QLabel>
#include <QVBoxLayout>

#include "foundation/windows/dialog_page.h"
#include "platform/ask/ask.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/theme.h"

namespace {

class FrmSelectList : public Form {
public:
    FrmSelectList()
        : Form("frmSelectList"),
          m_list(new Grid("gridList")),
          m_help(new QLabel),
          m_ok(new QPushButton("OK")) {
        setWindowTitle(ask::productName);
        setTitleButtons(false, false, false);
        m_list->setAccessibleName("Please Select");
        m_help->setObjectName("HelpPanel");
        m_help->setTextFormat(Qt::PlainText);
        m_help->setWordWrap(true);
        auto* content = new QWidget;
        auto* rows = new QVBoxLayout(content);
        rows->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
        rows->addWidget(m_list, 1);
        rows->addWidget(m_help);
        m_ok->setObjectName("btnOK");
        auto* cancel = new QPushButton("Cancel");
        cancel->setObjectName("btnCancel");
        setCentralWidget(dialogPage(new Banner("Please Select", "SELECT"), content, {m_ok, cancel}));
        setDefaultButton(m_ok);
        setCancelButton(cancel);
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
        resize(420, 380);
    }

    [[nodiscard]] std::optional<QString> select(QWidget* owner, const QString& headings,
                                                const QStringList& rows, const QString& help) {
        m_list->setFormatText(headings);
        m_list->addRows(rows);
        m_list->fitColumns();
        m_list->setStretchColumn(m_list->columnCount() - 1);
        m_help->setText(help);
        m_help->setVisible(!help.isEmpty());
        std::optional<QString> result;
        const auto accept = [&] {
            if (m_list->currentRow() >= m_list->firstRow()) result = m_list->text(m_list->currentRow(), 0);
            unload();
        };
        connect(m_ok, &QPushButton::clicked, this, accept);
        connect(m_list, &Grid::cellDoubleClicked, this, accept);
        CentreForm(*this);
        showModal(owner);
        return result;
    }

private:
    Grid* m_list;
    QLabel* m_help;
    QPushButton* m_ok;
};

}  // namespace

std::optional<QString> SelectFromList(QWidget* owner, const QString& headings, const QStringList& rows,
                                      const QString& help, const QString& title) {
    auto& window = Form::of<FrmSelectList>();
    if (!title.isEmpty()) window.setWindowTitle(title);
    return window.select(owner, headings, rows, help);
}
