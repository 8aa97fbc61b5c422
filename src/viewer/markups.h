#pragma once

#include "platform/drawing/markup/markup_file.h"

/// The markups that people draw on documents lie beside the document's file, each person's under his own
/// extension. Who may see markups sees everybody's: the desktop's mark for them counts everybody's too.

/// Both need an extension of one's own. Nobody draws what he may not see.
[[nodiscard]] bool maySeeMarkups();
[[nodiscard]] bool mayDrawMarkups();

/// The file that the person who is logged on keeps for a document.
/// Whether a document's side file of this extension holds the user's own markups. Whoever may only look at a
/// document may draw these, and touches no other file of it.
[[nodiscard]] bool isOwnMarkup(const QString& extension);
[[nodiscard]] drawing::MarkupFile ownMarkups(const QString& document);

struct SeenMarkups {
    QList<drawing::Markup> markups{};
    QStringList problems{};  ///< files that can't be shown, and why
};
/// Those that other people keep for a document.
[[nodiscard]] SeenMarkups otherMarkups(const QString& document);

/// Whether a document's next revision is being drawn. That has the markups of when it was begun, and no later
/// ones.
[[nodiscard]] bool isBeingRevised(const QString& document);

/// How a new markup of this person looks on a page: his colour, width and layer.
[[nodiscard]] drawing::Markup newMarkup(const drawing::Page& page);
