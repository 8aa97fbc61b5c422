#include "lifecycle/windows/create/file_choice.h"

#include <QCheckBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QScreen>
#include <QTimer>

#include "config/doc_value.h"
#include "config/pick_lists.h"
#include "docfiles/applications.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbering.h"
#include "docfiles/packages.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/values.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/file_chooser.h"
#include "viewer/windows/frm_display.h"

namespace {

void closeFileView() {
    if (auto* view = Form::loaded<FrmDisplay>()) view->unload();
}

void preview(const QString& path) {
    auto* view = Form::loaded<FrmDisplay>();
    if (view && !path.isEmpty() && files::exists(path) && !isPackage(path))
        quietly([&] { view->showFile(path); });
}

/// The file view stays in front, and would cover the names of the files.
void stepAside(QWidget& chooser) {
    const auto* view = Form::loaded<FrmDisplay>();
    if (!view || !view->frameGeometry().intersects(chooser.frameGeometry())) return;
    const QRect screen = chooser.screen()->availableGeometry(), taken = view->frameGeometry();
    const int free = std::max(taken.left() - screen.left(), screen.right() - taken.right());
    const int over = std::max(0, chooser.frameGeometry().width() - free);
    chooser.resize(chooser.width() - over, chooser.height());
    const int width = chooser.frameGeometry().width();
    const int beside = taken.center().x() < screen.center().x() ? taken.right() + 1 : taken.left() - width;
    chooser.move(std::max(screen.left(), std::min(beside, screen.right() + 1 - width)), chooser.y());
}

/// Its sender may have made a drawing a link to any file of whoever picks it. Where several can be chosen, or
/// one was given, that has been asked, or will be.
bool mayTake(const QString& chosen, const ask::FileChoice& choice) {
    return choice.kind != ask::FileChoice::Kind::Open || chosen.isEmpty() ||
           values::same(chosen, choice.file) || files::leadsInto(SplitPath(chosen).folder, chosen) ||
           mayTakeLinks({chosen});
}

/// The details are the caller's, and outlive the chooser.
QStringList choose(QWidget* owner, const ask::FileChoice& choice, FileView view, QWidget* details) {
    QCheckBox wanted("&View Selected");
    wanted.setObjectName("chkTemplate");
    FileChooser chooser(choice, owner);
    chooser.setObjectName("vmCmdlg");
    // Only its owner waits, so that the file view can be moved and zoomed meanwhile.
    if (owner) chooser.setWindowModality(Qt::WindowModal);
    chooser.addFields(&wanted);
    if (details) chooser.addFields(details);

    QString browsed = choice.file;
    QObject::connect(&chooser, &FileChooser::browsed, &chooser, [&](const QString& path) {
        browsed = path;
        preview(path);
    });
    QObject::connect(&wanted, &QCheckBox::toggled, &chooser, [&](bool on) {
        if (!on) return closeFileView();
        auto& window = Form::of<FrmDisplay>();
        window.setAttribute(Qt::WA_ShowWithoutActivating);
        window.setTopmost(true);
        window.show();
        preview(browsed);
        QTimer::singleShot(0, &chooser, [&] { stepAside(chooser); });
    });
    wanted.setChecked(view == FileView::On || FrmDisplay::isWanted());

    const QStringList chosen = chooser.run();
    closeFileView();
    if (view == FileView::AsLastTime) FrmDisplay::setWanted(wanted.isChecked());
    return mayTake(chosen.value(0), choice) ? chosen : QStringList();
}

class DetailsPanel : public FieldPanel {
public:
    explicit DetailsPanel(const ImportDetails& given)
        : FieldPanel(4), m_issue(new ChoiceBox("lstIssue", ChoiceBox::Typing::ListOnly)) {
        setObjectName("panelDocDetails");
        m_number = add<QLineEdit>("txtDwgNo", GetFieldLabel("DWGNO"));
        m_sheet = add<QLineEdit>("txtShtNo", GetFieldLabel("SHEETNO"));
        m_revision = add<QLineEdit>("txtRevD", GetFieldLabel("REVDESCRIPTION"));
        add(m_issue, GetFieldLabel("ISSUE"));
        m_title = add<QPlainTextEdit>("txtTitle", GetFieldLabel("TITLE"), true);
        m_title->setTabChangesFocus(true);
        m_title->setFixedHeight(3 * fontMetrics().lineSpacing());
        m_number->setMinimumWidth(180);
        auto* hint = new QLabel("When entering Doc No make sure the revision is used as a suffix.");
        hint->setAlignment(Qt::AlignCenter);
        add(hint, {}, true);

        m_number->setText(fnSafeTrim(given.DWGNO));
        m_sheet->setText(fnSafeTrim(given.SHEETNO));
        m_revision->setText(fnSafeTrim(given.REVDESCRIPTION));
        m_title->setPlainText(fnSafeTrim(given.TITLE));
        const QString passed = fnSafeTrim(given.ISSUE);
        // Whoever is asked again has chosen one already.
        const QString status = !given.file.isEmpty() && !given.invalid ? "ISSUED"
                               : passed.isEmpty()                      ? "REGISTERED"
                                                                       : passed;
        QStringList levels = LoadIssueList(IssueLevels::NonIssue) << "ISSUED" << status;
        levels.removeDuplicates();
        m_issue->setItems(levels);
        m_issue->setText(status);
    }

    [[nodiscard]] ImportDetails details(const QString& file) const {
        return {file,
                numberAsTyped(m_number->text()),
                inOneLine(m_sheet->text()),
                inOneLine(m_revision->text()),
                inOneLine(m_title->toPlainText()).simplified(),
                m_issue->text()};
    }

private:
    QLineEdit *m_number, *m_sheet, *m_revision;
    QPlainTextEdit* m_title;
    ChoiceBox* m_issue;
};

}  // namespace

QString documentFileFilter(const QString& application, const QString& extension) {
    const QString all = "All Files(*.*)|*.*";
    if (application.isEmpty() && extension.isEmpty()) return all;
    const QString pattern = '*' + (extension.isEmpty() ? ".*" : extension);
    return application + " Files (" + pattern + ") |" + pattern + '|' + all;
}

QStringList ChooseDocumentFiles(QWidget* owner, const ask::FileChoice& choice, FileView view) {
    return choose(owner, choice, view, nullptr);
}

std::optional<ImportDetails> PickImportFile(QWidget* owner, const ImportDetails& given) {
    const QString extension = GetExtension(given.file);
    const QString application = extension.isEmpty() ? QString() : GetAppNameForExt(extension);
    DetailsPanel panel(given);
    const ask::FileChoice choice{
        .title = "Import Document", .file = given.file, .filter = documentFileFilter(application, extension)};
    const QString file = choose(owner, choice, FileView::AsLastTime, &panel).value(0);
    if (file.isEmpty()) return {};

    ImportDetails picked = panel.details(file);
    const QString number = picked.DWGNO, legend = picked.REVDESCRIPTION;
    const bool longer = number.size() > legend.size();
    if (number.isEmpty() || (longer && number.endsWith(legend, Qt::CaseInsensitive))) return picked;
    if (Form::find("FrmProperties") || Form::find("frmNewDoc")) {
        if (longer) picked.DWGNO += '/' + legend;
    } else {
        ask::message("The Document number and revision don't match", ask::Icon::Exclamation);
        picked.invalid = true;
    }
    return picked;
}
