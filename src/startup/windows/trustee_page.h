#pragma once

#include <QWidget>
#include <functional>
#include <utility>

#include "register/doc_record.h"
#include "register/trustees.h"

class ChoiceBox;
class FieldPanel;
class Grid;
class QLabel;
class ShownText;

/// The trustees of one thing, with their rights as tick boxes. Every change is stored at once.
class TrusteePage : public QWidget {
public:
    /// The fields, above the grid, say what the trustees belong to; the text below it, what an empty list
    /// means.
    TrusteePage(const QString& bannerTitle, FieldPanel* fields, const QString& gridName,
                const QString& whileEmpty);

    /// False when there is nothing yet that could have trustees, or the user may not change them; he has then
    /// been told. Whoever has begun may finish: he may have taken his own right away, and still add himself.
    [[nodiscard]] bool ready() const;
    /// What the trustees belong to, as a question names it.
    [[nodiscard]] virtual QString subject() const = 0;
    void removeAll();

    void addPeople();
    void addGroup();
    void removeCurrent();

protected:
    /// Asks at every change, since a window may be open for long. When he may not, he has been told.
    [[nodiscard]] virtual bool mayChange() const = 0;
    /// Whether the site lets trustees of this kind keep others out.
    [[nodiscard]] virtual bool isSecured() const = 0;
    [[nodiscard]] virtual QList<Trustee> stored() const = 0;
    virtual void store(const Trustee& trustee) = 0;
    virtual void remove(const QString& name) = 0;
    /// What everybody finds all the same, for the question whether to keep others out.
    [[nodiscard]] virtual QString staysOpen() const { return {}; }

    void load();
    void say(const QString& whileEmpty);

private:
    /// Who is there keeps his rights.
    void add(QStringList names, bool isGroup);
    /// The first trustee keeps everybody else out, which the person has to want. He becomes one before that.
    [[nodiscard]] bool mayClose();
    /// The same for the last one, without whom it is open to others.
    [[nodiscard]] bool mayOpen() const;
    void storeRow(int row);
    /// Whether a trustee's rights are still those that the list shows. When they aren't, he is told.
    [[nodiscard]] bool isAsShown(const QString& trustee) const;
    /// Makes a change, or tells why it can't be made.
    bool change(const std::function<void()>& work);

    Grid* m_grid;
    QLabel* m_hint;
    const QString m_whileEmpty;
    QList<Trustee> m_shown;  ///< as the list has them
    /// What he has changed last, and who its trustees were then.
    std::pair<QString, QList<Trustee>> m_leftByUser;
};

class DocumentTrustees : public TrusteePage {
public:
    DocumentTrustees();
    void show(const DocKey& document);

    [[nodiscard]] QString subject() const override;

protected:
    [[nodiscard]] bool mayChange() const override;
    [[nodiscard]] bool isSecured() const override;
    [[nodiscard]] QList<Trustee> stored() const override;
    void store(const Trustee& trustee) override;
    void remove(const QString& name) override;
    [[nodiscard]] QString staysOpen() const override;

private:
    DocKey m_document;
    std::optional<DocRecord> m_read;  ///< when the window opened
    QString m_changes;                ///< that the trustees are those of, too
    ShownText *m_number, *m_sheet;
};

class ProjectTrustees : public TrusteePage {
public:
    ProjectTrustees();
    /// Offers the projects there are now, none of them chosen.
    void showProjects();

    [[nodiscard]] QString subject() const override;

protected:
    [[nodiscard]] bool mayChange() const override;
    [[nodiscard]] bool isSecured() const override;
    [[nodiscard]] QList<Trustee> stored() const override;
    void store(const Trustee& trustee) override;
    void remove(const QString& name) override;

private:
    ChoiceBox* m_projects;
};
