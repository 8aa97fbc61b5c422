#pragma once

#include <QHash>
#include <QSet>

#include "foundation/doc_key.h"
#include "platform/windows/form.h"
#include "viewer/file_settings.h"
#include "viewer/view_plan.h"

class DocumentView;
class Grid;
class MeasureTools;
class Panes;
class ProgressPanel;
class QLabel;

/// "Vadaz Evev": documents in a large window of their own, as tabs, to be marked up, measured and compared.
/// Each file comes back turned and calibrated as it was left.
class Vm2kView : public Form {
    Q_OBJECT

public:
    Vm2kView() : Vm2kView("Vm2kView") {}

    /// The first window or the second; it is loaded when it isn't yet.
    [[nodiscard]] static Vm2kView& numbered(bool second);
    /// Those of the two that are loaded.
    [[nodiscard]] static QList<Vm2kView*> allLoaded();

    /// Shows a document, in place of those that are open or beside them, and brings the window to the front.
    void showDocument(const DocRecord& document, bool clearFirst);
    /// The same for a file that is in no register.
    void showFile(const QString& path);
    /// Shows these documents alone, and their comparison as soon as all of them have been read. A few are
    /// read at a time, and the person can stop that.
    void compareDocuments(const QList<DocRecord>& documents);
    /// Document Info takes up a newer record of a document that is open here.
    void refreshDocument(const DocRecord& document);

    [[nodiscard]] DocumentView& view() const { return *m_view; }

protected:
    /// The name is also that of its settings.
    explicit Vm2kView(const QString& name);

    void load() override;
    [[nodiscard]] bool queryUnload(CloseReason reason) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void addMenus();
    void addPanels();
    void followView();
    void run(const QString& command);
    void subLoadViewCfg();
    void subSaveViewCfg();
    void subArrangeView();
    void showState();
    void tell(const QString& text);

    void showPlan(const ViewPlan& plan, const QString& name, bool clearFirst);
    void FileOpened(const QString& path);
    void FileClosing(const QString& path);
    void LoadFinished(const QString& path, const QString& failure);
    void keepRotation();
    /// Of the file that is shown or, in a comparison, of the first; null until it has been read.
    [[nodiscard]] clsRxViewSettings* currentSettings();
    [[nodiscard]] const DocRecord* documentOf(const QString& path) const;
    [[nodiscard]] static QString nameOf(const DocRecord& document);

    void openFolderDocuments();
    void compare();
    void compareWhenRead();
    void openNextCompared();
    void stopComparing();
    [[nodiscard]] bool isRead(const QString& path) const;
    /// Rich text; empty unless a comparison is shown.
    [[nodiscard]] QString legend() const;

    DocumentView* m_view;
    MeasureTools* m_measuring;
    QLabel *m_legend, *m_notice;
    Grid* m_info;
    Panes* m_panes;
    StatusBar* m_status;

    // By path in capitals.
    QHash<QString, DocRecord> m_ViewDocs;
    QHash<QString, clsRxViewSettings> m_settings;  ///< of the files that are open and have been read
    QSet<QString> m_unreadable;

    DocKey m_main;           ///< the document that was opened last
    QStringList m_notShown;  ///< documents that were to be added, and why they weren't
    QString m_comparedLegend;
    bool m_wantsComparison = false;
    QList<DocRecord> m_toCompare;  ///< those that wait to be opened for it
    ProgressPanel* m_progress;
};
