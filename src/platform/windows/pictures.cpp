#include "platform/windows/pictures.h"

#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QSvgRenderer>

namespace {

/// Our key, and the theme's name of the picture.
struct Named {
    const char* key;
    const char* theme;
};

constexpr Named known[] = {
    // Commands
    {"NEW", "document-new"},
    {"OPEN", "document-open"},
    {"SAVE", "document-save"},
    {"PRINT", "document-print"},
    {"PRINTSET", "configure"},
    {"PREVIEW", "document-print-preview"},
    {"VIEW", "document-preview"},
    {"EDIT", "document-edit"},
    {"DELETE", "edit-delete"},
    {"BIN", "edit-delete"},
    {"COPY", "edit-copy"},
    {"ADD", "list-add"},
    {"REMOVE", "list-remove"},
    {"SEARCH", "edit-find"},
    {"SEARCHREPLACE", "edit-find"},
    {"SEARCHADD", "list-add"},
    {"SEARCHCLEAR", "edit-clear-all"},
    {"POWERSEARCH", "quickopen"},
    {"CLEAR", "edit-clear-all"},
    {"CLEARSEARCH", "edit-clear-all"},
    {"CLEARDESK", "edit-table-delete-row"},
    {"REMATTACH", "edit-table-delete-row"},
    {"UPDATE", "view-refresh"},
    {"UNDO", "edit-undo"},
    {"REDO", "edit-redo"},
    {"SELECTALL", "edit-select-all"},
    {"SELECTNONE", "edit-select-none"},
    {"PROPERTIES", "document-properties"},
    {"EXPLORE", "document-open-folder"},
    {"IMPORT", "document-import"},
    {"EXPORT", "document-export"},
    {"COPYTOFOLD", "document-export"},
    {"MOVEPROJECT", "edit-move"},
    {"ARCHIVE", "archive-insert"},
    {"COPYTOFOLDER", "folder-sync"},
    {"ADDSINGLE", "document-new-from-template"},
    {"ADDSELECTED", "document-multiple"},
    {"ADDDESKTOP", "edit-select-all"},
    {"ADDOTHER", "list-add"},
    {"SENDTODESKTOP", "document-import"},
    {"SENDDESKLIST", "document-import"},
    {"GO", "media-playback-start"},
    {"STOP", "process-stop"},
    {"ABORT", "dialog-cancel"},
    {"CROSS", "dialog-close"},
    {"ACCEPT", "dialog-ok-apply"},
    {"CHECK", "checkmark"},
    {"SIGNOFF", "approved"},
    {"REJECT", "dialog-cancel"},
    {"RESUBMIT", "document-revert"},
    {"HELP", "help-contents"},
    {"QUESTION", "question"},
    {"SETTINGS", "configure"},
    {"REPORTS", "office-report"},
    {"NOTEPAD", "document-edit"},
    {"UP", "arrow-up"},
    {"DOWN", "arrow-down"},
    {"LEFT", "arrow-left"},
    {"RIGHT", "arrow-right"},
    {"FIRST", "go-first"},
    {"PREVIOUS", "go-previous"},
    {"NEXT", "go-next"},
    {"LAST", "go-last"},
    {"THINLINES", "edit-line-width"},
    {"MARKUPS", "draw-freehand"},
    {"DRAWMARKUPS", "draw-brush"},
    {"MARKSELECT", "edit-select"},
    {"MARKLINE", "draw-line"},
    {"MARKARROW", "draw-arrow"},
    {"MARKTEXT", "draw-text"},
    {"CONTINUOUS", "view-pages-continuous"},
    {"VIEWPAN", "transform-move"},
    {"VIEWROTATE", "object-rotate-right"},
    {"FULLSCREEN", "view-fullscreen"},
    {"MULTIVIEW", "view-split-left-right"},
    {"EXTERNAL", "document-open-remote"},
    {"BANDW", "color-mode-black-white"},
    {"MEASURE", "measure"},

    // Mail, transmittals, workflow
    {"SEND", "mail-send"},
    {"SENDMESSAGES", "mail-send"},
    {"MAILSEND", "mail-send"},
    {"SENDENTRY", "mail-send"},
    {"MAILREPLY", "mail-reply-sender"},
    {"MAILIN", "mail-receive"},
    {"SMALLMAIL", "mail-message"},
    {"YESMAIL", "mail-unread-new"},
    {"NOMAIL", "mail-read"},
    {"URGENT", "mail-mark-important"},
    {"CLIP", "mail-attachment"},
    {"TRANSMIT", "document-send"},
    {"VIEWXMIT", "document-preview"},
    {"CHK_NOXMIT", "document-close"},
    {"CHK_REDLINE", "draw-freehand"},
    {"CHK_ZIP", "archive-insert"},
    {"CHK_VZP2", "package"},
    {"DEFAULTPROFILE", "im-user-offline"},
    {"LOCKDOC", "object-locked"},
    {"WORKFLOW", "view-task"},
    {"WORKFLOWDOCS", "view-process-tree"},
    {"WFIN", "mail-task"},
    {"WFOUT", "task-complete"},
    {"SUPPRESSCHASING", "notifications-disabled"},
    {"SAPSUB", "mail-receive"},

    // People and rights
    {"PERSON", "user-identity"},
    {"SMALLPERSON", "user-identity"},
    {"GROUP", "group"},
    {"ADDUSER", "list-add-user"},
    {"ADDPERSON", "list-add-user"},
    {"ADDONE", "list-add-user"},
    {"NEWPERSON", "contact-new"},
    {"REMPERSON", "list-remove-user"},
    {"ADDGROUP", "user-group-new"},
    {"LOCK", "object-locked"},
    {"LOCKED", "object-locked"},
    {"UNLOCK", "object-unlocked"},
    {"SECURITY", "security-high"},
    {"READ", "view-visible"},
    {"WRITE", "document-edit"},
    {"WRITEME", "document-edit-sign"},

    // Where things are
    {"ONLINE", "network-connect"},
    {"OFFLINE", "network-disconnect"},
    {"CD", "media-optical"},
    {"SCAN", "document-scan"},
    {"DBMAIN", "server-database"},
    {"DBARCH", "archive-insert"},
    {"DBSCAN", "document-scan"},
    {"DATABANK", "server-database"},
    {"FOLD", "folder"},
    {"OPENFOLD", "folder-open"},
    {"FOLDER", "folder-new"},
    {"HOLD", "folder-documents"},
    {"PROJECTS", "folder"},
    {"SMALLREGISTER", "view-catalog"},
    {"REGISTER", "document-save-as"},

    // Documents, parts and items
    {"DOCS", "document-multiple"},
    {"REDLINE", "draw-freehand"},
    {"OLDVERS", "document-open-recent"},
    {"CLOCK", "clock"},
    {"SMALLCLOCK", "clock"},
    {"SMALLSEARCH", "edit-find"},
    {"SMALLSEARCHES", "folder-favorites"},
    {"SHOWREFS", "link"},
    {"PARTSLIST", "view-list-details"},
    {"PARTSELECT", "dialog-ok-apply"},
    {"PARTSEARCH", "edit-find"},
    {"NEWPART", "list-add"},
    {"PARTEXPAND", "expand-all"},
    {"SIZECOL", "zoom-fit-width"},
    {"TOTAL", "gnumeric-autosum"},
    {"ITEM", "view-calendar-tasks"},
    {"ITEMINSP", "view-task"},
    {"ITEMADD", "list-add"},
    {"ITEMNEW", "document-new"},
    {"ITEMEDIT", "document-edit"},
    {"ITEMREMOVE", "list-remove"},
    {"ITEMSELECT", "document-multiple"},
    {"ADDONEITEM", "document-import"},
    {"ADDALLITEMS", "document-multiple"},
    {"MAINT", "tools"},
    {"MAINTOVER", "emblem-warning"},
    {"SELECT", "checkbox"},
    {"NOSEL", "edit-none"},
    {"SELECTED", "emblem-checked"},
    {"TIP", "help-hint"},
    {"WARNING", "dialog-warning"},
};

const Named* find(const QString& key) {
    static const QHash<QString, const Named*> table = [] {
        QHash<QString, const Named*> made;
        for (const Named& one : known) made.insert(QLatin1String(one.key), &one);
        return made;
    }();
    return table.value(key.toUpper());
}

QString drawing(const QString& key) {
    return QStringLiteral(":/pictures/%1.svg").arg(key.toLower());
}

/// A drawing of ours. Its lines have the colour of the theme's text whenever it is painted, and are one pixel
/// wide at every size, as the theme's are.
class Drawing : public QIconEngine {
public:
    explicit Drawing(const QString& path) : m_path(path) {
        QFile file(path);
        if (file.open(QIODevice::ReadOnly)) m_source = file.readAll();
    }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
        const auto group = mode == QIcon::Disabled ? QPalette::Disabled : QPalette::Active;
        const auto role = mode == QIcon::Selected ? QPalette::HighlightedText : QPalette::WindowText;
        const QByteArray text = QGuiApplication::palette().color(group, role).name().toLatin1();
        const QByteArray width = QByteArray::number(drawnFor / std::max(rect.width(), 1));
        QByteArray toned = m_source;
        toned.replace("currentColor", text + "\" stroke-width=\"" + width);
        QSvgRenderer(toned).render(painter, rect);
    }

    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State state, qreal scale) override {
        QPixmap made(size);
        made.fill(Qt::transparent);
        QPainter painter(&made);
        painter.scale(scale, scale);
        paint(&painter, QRect(QPoint(), size / scale), mode, state);
        return made;
    }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        return scaledPixmap(size, mode, state, 1);
    }

    QIconEngine* clone() const override { return new Drawing(m_path); }

private:
    static constexpr double drawnFor = 16;
    QString m_path;
    QByteArray m_source;
};

}  // namespace

QIcon pictures::icon(const QString& key) {
    if (QFile::exists(drawing(key))) return QIcon(new Drawing(drawing(key)));
    const Named* named = find(key);
    return named ? QIcon::fromTheme(QLatin1String(named->theme)) : QIcon();
}

QStringList pictures::keys() {
    QStringList all;
    for (const Named& one : known) all.append(QLatin1String(one.key));
    for (const QString& file : QDir(QStringLiteral(":/pictures")).entryList())
        all.append(file.section(QLatin1Char('.'), 0, 0).toUpper());
    return all;
}

PictureList::PictureList(const QStringList& keys) {
    for (const QString& key : keys) add(key, pictures::icon(key));
}

bool PictureList::add(const QString& key, const QIcon& icon) {
    if (m_numbers.contains(key.toUpper())) return false;
    m_keys.append(key);
    m_icons.append(icon);
    m_numbers.insert(key.toUpper(), count());
    return true;
}
