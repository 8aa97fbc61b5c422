#pragma once

#include "register/doc_record.h"

/// What the desktop tells about the current document beside its fields.
struct SelectionMarks {
    bool redline = false;   ///< somebody has drawn markup on it
    bool workflow = false;  ///< its changes go through a workflow
    bool online = false;    ///< its file can be reached
    QString message{};      ///< why it must not, or can't, be edited; empty when nothing stands against it
};
[[nodiscard]] SelectionMarks marksOf(const DocRecord& document);

/// Whether the program that started this one has no use for such a file. Its row is grey.
[[nodiscard]] bool isForeign(const DocRecord& document);
