#include "docfiles/windows/vmlink.h"

#include <QLabel>
#include <QVBoxLayout>

#include "foundation/text.h"
#include "foundation/windows/dialog_page.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/theme.h"
#include "register/read.h"

namespace {

class Vmlink : public Form {
public:
    Vmlink() : Form("Vmlink") {
        setWindowTitle("Vellumark - Link");
        setTitleButtons(false, false, false);
        auto* text = new QLabel(
            "Vellumark Found more than one possible linked document. Select one of the documents below to "
            "open.");
        text->setWordWrap(true);
        m_grid->setAccessibleName("Linked Documents");
        auto* content = new QWidget;
        auto* rows = new QVBoxLayout(content);
        rows->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
        rows->addWidget(text);
        rows->addWidget(m_grid, 1);
        auto* cancel = new QPushButton("Cancel");
        cancel->setObjectName("btnCancel");
        m_open->setObjectName("btnOpen");
        setCentralWidget(dialogPage(new Banner("Linked Documents", "OPEN"), content, {m_open, cancel}));
        setDefaultButton(m_open);
        setCancelButton(cancel);
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
        resize(620, 380);
    }

    [[nodiscard]] std::optional<DocKey> pick(const QList<DocRecord>& matches) {
        m_grid->setFormatText("Register|Number|Sheet|Title");
        QStringList rows;
        for (const DocRecord& match : matches)
            rows += QStringList{"MAIN", fnSafeTrim(match.DWGNO), fnSafeTrim(match.SHEETNO),
                                match.TITLE.simplified()}
                        .join('\t');
        m_grid->addRows(rows);
        m_grid->fitColumns();
        m_grid->setStretchColumn(3);
        m_grid->setCurrentRow(m_grid->firstRow());
        std::optional<DocKey> picked;
        const auto accept = [&] {
            const int row = m_grid->currentRow() - m_grid->firstRow();
            if (row < 0) return;
            picked = GetDocKey(matches[row]);
            unload();
        };
        connect(m_open, &QPushButton::clicked, this, accept);
        connect(m_grid, &Grid::cellDoubleClicked, this, accept);
        CentreForm(*this);
        showModal();
        return picked;
    }

private:
    Grid* m_grid = new Grid("Linkgrid");
    QPushButton* m_open = new QPushButton("Open");
};

}  // namespace

std::optional<DocKey> pickLinkedSheet(const QList<DocRecord>& matches) {
    return Form::of<Vmlink>().pick(matches);
}
