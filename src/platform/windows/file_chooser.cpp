#include "platform/windows/file_chooser.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QFileSystemModel>
#include <QGridLayout>
#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QSignalBlocker>
#include <QTreeView>
#include <QUrl>
#include <limits>

#include "platform/files/files.h"
#include "platform/wait/busy.h"

namespace {

/// "Text Files|*.TXT|All Files|*.*" as the toolkit writes it. Every file fits "*.*", with a dot or without.
QStringList toolkitFilters(const QString& filter) {
    const QStringList parts = filter.split(QLatin1Char('|'));
    QStringList filters;
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
        QStringList patterns = parts.at(i + 1).trimmed().split(QLatin1Char(';'), Qt::SkipEmptyParts);
        patterns.replaceInStrings(QStringLiteral("*.*"), QStringLiteral("*"));
        filters.append(QStringLiteral("%1 (%2)").arg(parts.at(i).trimmed(), patterns.join(QLatin1Char(' '))));
    }
    return filters;
}

QList<QUrl> drives() {
    QList<QUrl> places;
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        const QString folder = files::driveFolder(QLatin1Char(letter));
        if (!folder.isEmpty() && QFileInfo(folder).isDir()) places.append(QUrl::fromLocalFile(folder));
    }
    return places;
}

/// The files that a text names in a folder where some have quotes in their names: one, or several in quotes
/// of their own. None where the toolkit makes no mistake.
QStringList filesNamed(const QDir& folder, const QString& text) {
    const auto all = QDir::Files | QDir::Hidden | QDir::System;
    const QLatin1Char quote('"');
    const QStringList quoting = text.contains(quote) ? folder.entryList({"*\"*"}, all) : QStringList();
    if (quoting.contains(text)) return {folder.filePath(text)};
    if (quoting.isEmpty() || text.size() < 3 || !text.startsWith(quote) || !text.endsWith(quote)) return {};
    constexpr qsizetype most = 64;  // in the longest name that a file can have
    const QString between = QStringLiteral("\" \"");
    QStringList parts = text.mid(1, text.size() - 2).split(between), files;
    while (!parts.isEmpty()) {
        // What looks like several names may be one.
        qsizetype count = std::min(parts.size(), most);
        while (count > 1 && !quoting.contains(parts.mid(0, count).join(between))) --count;
        files.append(folder.filePath(parts.mid(0, count).join(between)));
        parts.remove(0, count);
    }
    return files;
}

/// People type a path as the program shows it everywhere.
bool isDrivePath(const QString& typed) {
    return typed.mid(1, 2) == QLatin1String(":\\");
}

}  // namespace

FileChooser::FileChooser(const ask::FileChoice& choice, QWidget* owner) : QFileDialog(owner, choice.title) {
    using Kind = ask::FileChoice::Kind;
    setAcceptMode(choice.kind == Kind::Save ? AcceptSave : AcceptOpen);
    setFileMode(choice.kind == Kind::Folder        ? Directory
                : choice.kind == Kind::OpenSeveral ? ExistingFiles
                : choice.kind == Kind::Save        ? AnyFile
                                                   : ExistingFile);
    setOption(ShowDirsOnly, choice.kind == Kind::Folder);
    setOption(HideNameFilterDetails);
    setViewMode(Detail);
    if (!choice.filter.isEmpty()) setNameFilters(toolkitFilters(choice.filter));
    setDefaultSuffix(QString(choice.extension).remove(QLatin1Char('.')).remove(QLatin1Char('*')));
    if (choice.kind == Kind::Save && !choice.extension.isEmpty())
        connect(this, &QFileDialog::filterSelected, this, [this](const QString& filter) {
            // A name that is typed without an extension gets that of the kind of file that is chosen.
            const QRegularExpression extension(QStringLiteral(R"(\(\*\.(\w+))"));
            const QStringList offered = nameFilters().filter(filter);
            const QString found = extension.match(offered.value(0)).captured(1);
            if (!found.isEmpty()) setDefaultSuffix(found);
        });
    if (!choice.folder.isEmpty() && files::folderExists(choice.folder))
        setDirectory(files::native(choice.folder));
    else if (directory() == QDir::current())  // nothing has been chosen yet
        setDirectory(QDir::home());
    auto* const name = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
    if (name)
        name->setMaxLength(std::numeric_limits<int>::max());  // it holds the names of all that is chosen
    if (name) connect(name, &QLineEdit::textChanged, this, &FileChooser::chooseAsNamed);
    // A whole path opens its own folder.
    if (!choice.file.isEmpty())
        selectFile(choice.file.contains(QLatin1Char('\\')) ? files::native(choice.file) : choice.file);
    setSidebarUrls(drives() << QUrl::fromLocalFile(QDir::homePath()));
    // Where the toolkit shows a list of its own, its columns would cut off sizes and dates.
    if (const auto* list = findChild<QTreeView*>("treeView"))
        for (int column = 0; column < list->header()->count(); ++column)
            list->header()->setSectionResizeMode(
                column, column == 0 ? QHeaderView::Stretch : QHeaderView::ResizeToContents);
    if (const auto* buttons = findChild<QDialogButtonBox*>(); name && buttons && choice.kind != Kind::Save)
        // The toolkit doesn't know such a path, and disables the button.
        connect(name, &QLineEdit::textChanged, this,
                [choose = buttons->button(QDialogButtonBox::Open),
                 onlyFolders = choice.kind == Kind::Folder](const QString& typed) {
                    if (!isDrivePath(typed)) return;
                    const QFileInfo there(files::native(typed));
                    choose->setEnabled(onlyFolders ? there.isDir() : there.exists());
                });
    connect(this, &QFileDialog::currentChanged, this, [this](const QString& path) {
        if (QFileInfo(path).isFile()) Q_EMIT browsed(files::system(path));
    });
}

FileChooser::~FileChooser() {
    for (const Guest& guest : std::as_const(m_guests)) {
        if (!guest.panel) continue;
        guest.panel->hide();
        guest.panel->setParent(guest.home);
    }
}

QGridLayout* FileChooser::makeRoom(QWidget* panel) {
    setOption(DontUseNativeDialog);
    m_guests.append(Guest{panel, panel->parentWidget()});
    return qobject_cast<QGridLayout*>(layout());
}

void FileChooser::addFields(QWidget* panel) {
    QGridLayout* grid = makeRoom(panel);
    grid->addWidget(panel, grid->rowCount(), 0, 1, 3);
    panel->show();
}

/// The toolkit takes the quotes in "2" pipe" for those around several names, and a stranger may have put the
/// name of another file between them.
void FileChooser::chooseAsNamed(const QString& typed) {
    auto* const field = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
    auto* const files = findChild<QFileSystemModel*>();
    auto* const list = findChild<QAbstractItemView*>(QStringLiteral("listView"));
    const QStringList named = filesNamed(directory(), typed);
    if (named.isEmpty() || !files || !list) return;
    QItemSelection wanted;
    for (const QString& path : named)
        if (const QModelIndex file = files->index(path); file.isValid()) wanted.select(file, file);
    const QSignalBlocker asItStands(field);
    list->selectionModel()->select(wanted, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    field->setText(typed);
}

/// The toolkit takes what is selected, which may be a folder on the way to what is typed, or only those of
/// several names that exist.
bool FileChooser::isSelectedAsTyped(const QString& typed, qsizetype selected) const {
    if (QDir::fromNativeSeparators(typed).contains(QLatin1Char('/'))) return false;
    return fileMode() != ExistingFiles || !filesNamed(directory(), typed).isEmpty() ||
           selected == typed.count(QStringLiteral("\" \"")) + 1;
}

void FileChooser::accept() {
    auto* name = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
    auto* list = findChild<QAbstractItemView*>(QStringLiteral("listView"));
    // A file that is chosen in the list may be called like a path.
    if (name && isDrivePath(name->text()) && !QFileInfo::exists(directory().filePath(name->text())))
        name->setText(files::native(name->text()));
    else if (name && list && !isSelectedAsTyped(name->text(), list->selectionModel()->selectedRows().size()))
        list->clearSelection();
    QFileDialog::accept();
}

QStringList FileChooser::run() {
    if (!m_guests.isEmpty()) resize(sizeHint().expandedTo(QSize(960, 620)));
    const waits::Idle pointer;
    if (exec() != Accepted) return {};
    QStringList paths;
    for (const QString& path : selectedFiles()) paths.append(files::system(path));
    return paths;
}
