#pragma once

#include <QWidget>

#include "register/trustees.h"

class ChoiceBox;
class FieldPanel;
class Grid;
class ShownText;

/// The trustees of one thing, with their rights as tick boxes. Every change is stored at once.
class TrusteePage : public QWidget {
public:
    /// The fields, above the grid, say what the trustees belong to; the text below it, what an empty list
    /// means.
    TrusteePage(const QString& bannerTitle, FieldPanel* fields, const QString& gridName,
                const QString& whileEmpty);

    /// False when there is nothing yet that could have trustees, or the user may not change them; he has then
    /// been told.
    [[nodiscard]] virtual bool ready() const = 0;
    /// What the trustees belong to, as a question names it.
    [[nodiscard]] virtual QString subject() const = 0;
    virtual void removeAll() = 0;

    void addPeople();
    void addGroup();
    void removeCurrent();

protected:
    [[nodiscard]] virtual QList<Trustee> stored() const = 0;
    virtual void store(const Trustee& trustee) = 0;
    virtual void remove(const QString& name) = 0;

    void load();

private:
    void add(const QStringList& names, bool isGroup);
    void storeRow(int row);

    Grid* m_grid;
};

class DocumentTrustees : public TrusteePage {
public:
    DocumentTrustees();
    void show(const QString& number, const QString& sheet);

    [[nodiscard]] bool ready() const override { return true; }
    [[nodiscard]] QString subject() const override;
    void removeAll() override;

protected:
    [[nodiscard]] QList<Trustee> stored() const override;
    void store(const Trustee& trustee) override;
    void remove(const QString& name) override;

private:
    ShownText *m_number, *m_sheet;
};

class ProjectTrustees : public TrusteePage {
public:
    ProjectTrustees();
    /// Offers the projects there are now, none of them chosen.
    void showProjects();

    [[nodiscard]] bool ready() const override;
    [[nodiscard]] QString subject() const override;
    void removeAll() override;

protected:
    [[nodiscard]] QList<Trustee> stored() const override;
    void store(const Trustee& trustee) override;
    void remove(const QString& name) override;

private:
    ChoiceBox* m_projects;
};
