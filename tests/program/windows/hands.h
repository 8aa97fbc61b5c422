#pragma once

#include "program/windows/office_site.h"
#include "program/windows/typist.h"
#include "support/shared_state.h"

/// Finds the fields of all windows, and types into them.
class Hands : public testing::Test {
protected:
    /// How the first field is left, and what becomes of the second one.
    enum class By { Tab, Enter, TabThenEscape };
    /// The steps from the desktop to a window, or to one of its pages.
    using Way = QStringList;

    static inline const QString marker = "ZQ";  ///< in each word that is typed, and in no other text
    /// One that isn't issued, an issued one with a part, and one that is being changed. Each lies in its own
    /// tray.
    static inline const QStringList documents{"BR-300-A", "SC-100-A", "BR-200-B"},
        trays{"Tray 1", "Tray 2", "Tray 3"};

    void typeEverywhere(By by);
    void openNewOffice();
    void findPages();
    [[nodiscard]] bool openAgain(const Way& way);
    [[nodiscard]] bool isNew(const QString& what) {
        const qsizetype before = m_known.size();
        m_known += what;
        return m_known.size() > before;
    }
    static void tell(const QString& what) {
        if (qEnvironmentVariableIsSet("HANDS")) std::cerr << qPrintable(what) << '\n';
    }
    void fault(const QString& what) { ADD_FAILURE() << qPrintable(m_deed) << "\n    " << qPrintable(what); }

    std::optional<OfficeSite> site;
    std::optional<Typist> person;
    QList<std::pair<Way, QStringList>> m_pages;  ///< with the fields that no page before has
    QString m_deed;                              ///< what is being done
    bool m_manyRows = false;                     ///< lists are to have more than one row

private:
    void fillTrays();
    void enter(const Way& way);
    QStringList newFieldsOf(const Typist::Sight& seen);
    void followAll(const Way& way, const Typist::Sight& seen);
    [[nodiscard]] bool selectDocument(const QString& tray);
    [[nodiscard]] bool open(const Way& way);
    void fillIn();
    [[nodiscard]] QString wordFor(const QString& field);
    void typeIn(const QString& field);
    [[nodiscard]] bool fillTwoFields(const QString& field, By by);
    void typeAndLeave(const Way& way, const QStringList& fields, const QString& key);
    void tryOut(const Way& way, const QString& field, By by);
    void checkShown(const Typist::Sight& now, const QString& pressed);
    void checkStored();
    void execute(const QString& statement, const database::Values& values = {}) {
        site->data.databases.connection("CRVDB").execute(statement, values);
    }

    QStringList m_menus;
    QSet<QString> m_known;  ///< what has been seen or pressed on the way
    /// Typed so far, with window and field; some are stored later.
    QHash<QString, std::pair<QString, QString>> m_words;
    QHash<QString, QString> m_columns;  ///< which field of a window is stored there
    std::optional<SharedState> m_before;
    int m_count = 0, m_mails = 0;

    QString m_window;                         ///< in which it is done
    QMap<QString, QString> m_shown, m_typed;  ///< by the names of the fields
    QStringList m_answers;                    ///< what the program has said to it
};
