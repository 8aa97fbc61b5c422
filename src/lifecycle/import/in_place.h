#pragma once

#include <QHash>

#include "lifecycle/import/solution.h"

/// Solutions that give a received file to a document which is registered already. They are carried out at
/// once; subApplyImportSolution says what they are told.

/// Takes the markups that came with the file, or are the file.
ImportPlan subImportMarkUpFiles(const DocRecord& incoming, const DocRecord& latest);

/// While there is one, the person says once for a whole delivery whether its sender's .PDFs show the drawings
/// of another one, who may work beside him.
class PlotsOfAll {
public:
    PlotsOfAll();
    ~PlotsOfAll();
    PlotsOfAll(const PlotsOfAll&) = delete;
    PlotsOfAll& operator=(const PlotsOfAll&) = delete;

private:
    QHash<QString, bool> m_wanted;
    QHash<QString, bool>* const m_before;
};

/// Takes the file in place of the document's own, which goes to Recycle if somebody may still need it.
ImportPlan subImportReplace(const DocRecord& incoming, const DocRecord& target, const QString& conflict,
                            const QStringList& typed, const QStringList& delivered);
