#pragma once

#include "foundation/provided.h"
#include "parts/catalogue.h"
#include "parts/lists.h"
#include "parts/part_properties.h"
#include "parts/services.h"
#include "support/printing.h"

inline void addParts(const QStringList& partNos) {
    for (const QString& partNo : partNos)
        WritePartRec({.PartNo = partNo, .DESC = "Part " + partNo, .Group = "Steel"});
}

inline void addRows(const DocKey& sheet, const QList<PartsListRow>& rows) {
    for (const PartsListRow& row : rows) (void)UpdatePartsListRow(sheet, row, ListAction::New);
}

/// "label part quantity" for each row, in a fixed order.
inline QString shown(const QList<PartsListRow>& rows) {
    QStringList texts;
    for (const PartsListRow& row : rows)
        texts.append(row.label + ' ' + row.partNo + ' ' + QString::number(row.quantity));
    texts.sort();
    return texts.join(", ");
}

inline QString listOf(const DocKey& sheet) {
    return shown(GetPartsListRows(sheet));
}

/// Somebody who fills in every part that he is shown, and saves it.
struct PartWriter : PartPropertiesWindow {
    void show(const PartRec& part) override {
        seen.append(part.PartNo);
        PartRec filled = part;
        filled.DESC = "Filled in";
        filled.Group = "Steel";
        if (saves) (void)subSavePartProperties(filled);
    }

    bool saves = true;
    QStringList seen;
    Provided<PartPropertiesWindow> provided{*this};
};

/// Somebody who ticks these rows of the lists that he is shown, and otherwise cancels.
struct Ticker : TickedList {
    std::optional<QList<qsizetype>> choose(const Question& question) override {
        asked.append(question);
        if (meanwhile) meanwhile();
        return answers.isEmpty() ? std::nullopt : answers.takeFirst();
    }

    QList<std::optional<QList<qsizetype>>> answers;
    QList<Question> asked;
    std::function<void()> meanwhile;
    Provided<TickedList> provided{*this};
};
