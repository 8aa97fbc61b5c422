#pragma once

#include <QMap>

#include "newdataset/data_set.h"
#include "newdataset/drawing/dice.h"
#include "newdataset/sample/draw_file.h"
#include "register/doc_record.h"

/// What the sample knows about a project.
struct Project {
    QString name, code, folder, customer, client;
};

/// One step in a document's life: a revision that was begun and, as a rule, issued.
struct Step {
    QString legend, reason;
    QDate date;
    QString by;
};

/// A document of the sample in one of its revisions, with what its file shows.
struct Planned {
    DocRecord record;
    Drawing drawing;
    QList<Step> steps;  ///< up to this revision, oldest first
    bool current = true;
};

/// The documents of setup/sample/documents.rows, each with the revisions that a few years of work gave it.
/// The same day always gives the same ones.
class Plan {
public:
    Plan(const DataSet& set, const QMap<QString, Project>& projects, const QMap<QString, QString>& people);

    /// All documents, or those of one project.
    [[nodiscard]] QList<Planned> documents(const QString& project = {});

private:
    struct Series;
    struct Fate;
    void add(const Series& series, const QString& item, int number, bool scanned);
    [[nodiscard]] Fate fate(const Series& series, int number, Dice& dice, bool scanned) const;
    [[nodiscard]] Planned planned(const Series& series, const QString& title, const QString& stem,
                                  const Fate& fate, int step, int sheet) const;
    [[nodiscard]] TitleBlock titleBlock(const Planned& document, const Series& series) const;

    const DataSet& m_set;
    const QMap<QString, Project>& m_projects;
    const QMap<QString, QString>& m_people;  ///< user names and full names
    QList<Planned> m_documents;
};
