#pragma once

#include <QSet>

#include "transmittals/remote/transfer.h"
#include "transmittals/windows/centre_page.h"

class ChoiceBox;
class FieldPanel;
class Grid;
class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;
class ToolBar;

/// The list of documents that go to a portable data set ("From" the host) or come back ("To" it).
class RemotePage : public CentrePage {
public:
    explicit RemotePage(FrmTrans& centre);

    void entered(Id from) override;
    void showState() override;

    /// Lists a document of the host and selects it.
    void startWith(const DocKey& document, bool blnIncludeFolderDocs);
    /// Lists below the selected row what lies in the same folders ("ADDFOLD"), or what it refers to
    /// ("ADDREFS").
    void subAddStructureDocs(const QString& r_strStructureType);

private:
    [[nodiscard]] QWidget* choicePanel();
    [[nodiscard]] QWidget* dataSetPanel();
    void addTools();
    void runTool(const QString& key);

    [[nodiscard]] DocKey documentAt(int row) const;
    [[nodiscard]] bool fnRW_IsDocListed(const DocKey& document) const;
    /// Without a row it goes to the end.
    void subRW_AddDocRow(const DocRecord& document, const QColor& colour = {}, int row = -1);
    void addDocuments(const QList<DocKey>& documents, const QColor& colour = {}, int row = -1);
    void subRW_RemoveSelectedRow();

    void switchDirection();
    void showDataSet();
    void subRW_LoadSessions();
    void showSession();
    /// What is on the portable data set isn't to go there, nor to be looked for on another one.
    void takeSessionOffList();
    void clearList();
    void transfer();

    ChoiceBox *m_dataSets, *m_sessions;
    QPushButton* m_direction;
    QLabel* m_way;  ///< ends the sentence that the direction button begins
    QCheckBox* m_delete;
    ToolBar* m_tools;
    Grid* m_list;
    FieldPanel* m_choices = nullptr;
    QLineEdit *m_host = nullptr, *m_computer = nullptr, *m_data = nullptr, *m_login = nullptr,
              *m_kind = nullptr, *m_central = nullptr;

    DataSetRecord m_dataSet;
    QSet<QString> m_listed;
    bool m_back = false;
    bool m_listsSession = false;
    bool m_sessionMade = false;  ///< a copy-out has run since the sessions were loaded
};

/// Shows the centre with a document on the remote-working list, and returns when the centre is left.
void subCreateRW(const DocKey& document, bool blnIncludeFolderDocs);
