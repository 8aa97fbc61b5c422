#pragma once

#include <QDate>
#include <QList>
#include <QSizeF>

#include "newdataset/drawing/dice.h"
#include "newdataset/drawing/draughtsman.h"

/// What a drawing's title block says.
struct TitleBlock {
    struct Revision {
        QString legend, what, by;
        QDate date;
    };
    QString number, sheet, revision, title, project, client, scale, drawn, checked, status, type, office;
    QDate date;
    int sheets = 1;
    double metre = 10;          ///< its length on the sheet as it is drawn
    QList<Revision> revisions;  ///< oldest first
};

/// A drawing sheet with its frame and title block. Whatever its real size, it is drawn at that of the largest
/// and made smaller as a whole.
namespace sheet {

inline constexpr QSizeF large(841, 594), page(210, 297);
/// Where the drawing itself goes.
inline const QRectF field(26, 16, 606, 562);

void frame(Draughtsman& draw, const TitleBlock& title);
void notes(Draughtsman& draw, const QStringList& notes);
/// The name of a view with its scale, below it.
void viewTitle(Draughtsman& draw, QPointF at, const QString& name, const QString& scale);
/// The same with the last part of the sheet's title and its scale.
void viewTitle(Draughtsman& draw, const TitleBlock& title);
/// A grid line's bubble.
void bubble(Draughtsman& draw, QPointF at, const QString& name);

}  // namespace sheet

/// The contents of the sheets. The same title and dice always give the same drawing.
namespace drawings {

void floorPlan(Draughtsman& draw, const TitleBlock& title, Dice& dice);
void section(Draughtsman& draw, const TitleBlock& title, Dice& dice);
void elevation(Draughtsman& draw, const TitleBlock& title, Dice& dice);
void sitePlan(Draughtsman& draw, const TitleBlock& title, Dice& dice);
void wallDetail(Draughtsman& draw, const TitleBlock& title, Dice& dice);
void steelDetail(Draughtsman& draw, const TitleBlock& title, Dice& dice);
void quaySection(Draughtsman& draw, const TitleBlock& title, Dice& dice);
void pipework(Draughtsman& draw, const TitleBlock& title, Dice& dice);
void schedule(Draughtsman& draw, const TitleBlock& title, Dice& dice);
/// A building site as somebody took it on a round.
void photograph(Draughtsman& draw, const TitleBlock& title, Dice& dice);
/// A coloured view of a building as people will see it.
void impression(Draughtsman& draw, const TitleBlock& title, Dice& dice);

/// Text pages: a page is drawn at a time; false when there was none left.
bool letterPage(Draughtsman& draw, const TitleBlock& title, Dice& dice, int page);
bool specificationPage(Draughtsman& draw, const TitleBlock& title, Dice& dice, int page);
bool minutesPage(Draughtsman& draw, const TitleBlock& title, Dice& dice, int page);

}  // namespace drawings
