#include "newdataset/drawing/sheet.h"

using Align = Draughtsman::Align;
using Ink = Draughtsman::Ink;

namespace {

constexpr double left = 25, width = 160, body = 2.55;

void letterhead(Draughtsman& draw, const TitleBlock& title) {
    draw.solid({{left, 28}, {left, 19}, {left + 7, 15}, {left + 7, 28}}, {28, 78, 140});
    draw.solid({{left + 8, 28}, {left + 8, 20}, {left + 13, 23}, {left + 13, 28}}, {150, 178, 208});
    draw.pen(Draughtsman::thin);
    draw.text({left + 17, 22.5}, 4.2, title.office, Align::Left, 0, true);
    draw.pen(Draughtsman::thin, Ink::Grey);
    draw.text({left + 17, 27.5}, 2, QStringLiteral("Civil, structural and building engineers"));
    draw.text({left + width, 22.5}, 2, QStringLiteral("4 Ropewalk, Ostermere"), Align::Right);
    draw.pen(Draughtsman::thin, Ink::Blue);
    draw.line(left, 32, left + width, 32);
}

void footer(Draughtsman& draw, const TitleBlock& title, int page) {
    draw.pen(Draughtsman::fine, Ink::Grey);
    draw.line(left, 280, left + width, 280);
    draw.text({left, 284.5}, 1.9, title.number + QStringLiteral("   Revision ") + title.revision);
    draw.text({left + width, 284.5}, 1.9, QStringLiteral("Page %1").arg(page + 1), Align::Right);
}

const QString sentences[] = {
    QStringLiteral(
        "The work on site has gone well this month, and the contractor keeps to the agreed dates."),
    QStringLiteral(
        "We have looked at the borings again and propose to found the eastern wing half a metre deeper."),
    QStringLiteral(
        "Please let us have your remarks within ten working days, so that the next issue can include them."),
    QStringLiteral(
        "The attached drawings replace the ones of the same number; kindly destroy the earlier prints."),
    QStringLiteral("The cost of the change has been estimated and stays within the sum set aside for it."),
    QStringLiteral("We shall visit the site on Thursday morning and would be glad if you could join us."),
    QStringLiteral(
        "The supplier has confirmed the delivery of the steelwork for the last week of the month."),
    QStringLiteral("Neighbours have been told about the road closure, and the signs are in place."),
    QStringLiteral("Two cores from the old wall showed sound masonry; it can stay as it is."),
    QStringLiteral("The drains were tested from end to end and are tight."),
};

QString paragraph(Dice& dice, int count) {
    QStringList said;
    for (int first = dice.pick(0, 9), n = 0; n < count; ++n) said.append(sentences[(first + n * 3) % 10]);
    return said.join(QLatin1Char(' '));
}

struct Clause {
    const char* heading;
    const char* text[4];
};

const Clause clauses[] = {
    {"General",
     {"This specification applies to all work under the contract. Where a drawing says otherwise, the "
      "drawing holds.",
      "Samples of every visible material are to be handed in for approval at least three weeks before they "
      "are ordered.",
      "Work that is to be covered up is to be shown to the engineer first, with two days' notice.",
      "The contractor keeps a daily record of people, plant, weather and work done."}},
    {"Earthworks",
     {"Topsoil is to be stripped to its full depth and kept in heaps no higher than two metres.",
      "Foundations are to be dug to the levels shown. The last 100 mm are taken out just before the blinding "
      "is laid.",
      "Fill is to be placed in layers of 200 mm and each layer rolled until no further settlement can be "
      "seen.",
      "Water is to be kept out of all excavations until the work in them is finished."}},
    {"Concrete",
     {"Structural concrete is strength class C30/37 with a largest stone of 20 mm and a water content of at "
      "most 0.50.",
      "Three cubes are to be made from every 20 m³ and at least from each day's work; one is crushed after 7 "
      "days, two after 28.",
      "Shuttering stays for three days at the sides and fourteen days below slabs and beams.",
      "Fresh concrete is to be kept damp for seven days and protected from frost and strong sun."}},
    {"Reinforcement",
     {"Bars are grade B500B, free from loose rust, oil and paint, and are bent cold.",
      "Cover is 35 mm, and 50 mm where concrete is cast against the ground. Spacers are of concrete.",
      "Laps are forty diameters long unless the schedule gives another length, and never all in one section.",
      "The engineer inspects the fixed reinforcement before each pour."}},
    {"Brickwork",
     {"Bricks are laid in English bond with joints of 10 mm in lime mortar, and struck flush.",
      "No course is laid on frozen work, nor while the air is below 3 °C.",
      "Walls are raised evenly, no part more than 1.2 m above another.",
      "Openings left for pipes are made good with whole and cut bricks, not with mortar."}},
    {"Steelwork",
     {"Steel is grade S355. Members are marked with the number shown on the drawings.",
      "Holes are drilled or punched, never burnt. Bolts show at least one full thread beyond the nut.",
      "Surfaces are blasted to bare metal and given two coats in the works and one on site.",
      "The frame is lined and levelled before any bolt is finally tightened."}},
    {"Timber and joinery",
     {"Structural timber is strength class C24, with at most 18 per cent moisture when it is fixed.",
      "Cut ends are treated on site before they are built in.",
      "Doors are hung on three hinges and leave a gap of 3 mm at the sides.",
      "Visible surfaces are sanded and given a first coat before delivery."}},
    {"Services",
     {"Pipes and cables run parallel to the walls and never diagonally through a room.",
      "Hot pipes are lagged with 30 mm; cold ones are wrapped against condensation.",
      "Every valve and switch gets an engraved label that agrees with the drawings.",
      "All systems are tested before they are covered up, and the results are handed over in writing."}},
};

}  // namespace

bool drawings::letterPage(Draughtsman& draw, const TitleBlock& title, Dice& dice, int page) {
    letterhead(draw, title);
    draw.pen(Draughtsman::thin);
    draw.lines({left, 48}, body, 90,
               title.client + QStringLiteral("\nBuilding Department\n2 Market Square\nOstermere"), 2);
    draw.text({left + width, 48}, body, title.date.toString(QStringLiteral("d MMMM yyyy")), Align::Right);
    draw.text({left, 84}, 3, title.project + QStringLiteral(": ") + title.title, Align::Left, 0, true);
    draw.pen(Draughtsman::thin);
    double y = draw.lines({left, 95}, body, width, QStringLiteral("Dear Sir or Madam,"), 2) + 2.5;
    const int count = dice.pick(3, 5);
    for (int n = 0; n < count; ++n)
        y = draw.lines({left, y}, body, width, paragraph(dice, dice.pick(2, 4)), 2) + 2.5;
    y = draw.lines({left, y}, body, width, QStringLiteral("Yours faithfully,"), 2);
    // A signature.
    draw.pen(Draughtsman::thin, Ink::Blue);
    QPainterPath hand(QPointF(left + 2, y + 12));
    for (int n = 0; n < 7; ++n) {
        const double x = left + 2 + n * 4.6;
        hand.cubicTo(x + 1, y + dice.between(-2, 4), x + 3, y + dice.between(4, 8), x + 4.6,
                     y + dice.between(9, 13));
    }
    draw.noFill();
    draw.curve(hand);
    draw.pen(Draughtsman::thin);
    draw.text({left, y + 22}, body, title.drawn);
    draw.text({left, y + 27}, body, title.office);
    footer(draw, title, page);
    return false;
}

bool drawings::specificationPage(Draughtsman& draw, const TitleBlock& title, Dice& dice, int page) {
    letterhead(draw, title);
    draw.pen(Draughtsman::thin);
    double y = 46;
    if (page == 0) {
        y = draw.lines({left, y}, 5, width, title.title, 1.7) + 1;
        draw.pen(Draughtsman::thin, Ink::Grey);
        draw.text({left, y}, 3, title.project + QStringLiteral(", ") + title.client);
        y += 12;
    }
    constexpr int each = 3, all = int(std::size(clauses));
    const int first = page * each;
    for (int n = first; n < qMin(first + each, all); ++n) {
        draw.pen(Draughtsman::thin, Ink::Blue);
        draw.text({left, y}, 3.4,
                  QString::number(n + 1) + QStringLiteral("  ") + QString::fromUtf8(clauses[n].heading),
                  Align::Left, 0, true);
        y += 8;
        for (int line = 0; line < 4; ++line) {
            draw.pen(Draughtsman::thin, Ink::Grey);
            draw.text({left, y}, body, QStringLiteral("%1.%2").arg(n + 1).arg(line + 1));
            draw.pen(Draughtsman::thin);
            y = draw.lines({left + 12, y}, body, width - 12, QString::fromUtf8(clauses[n].text[line]), 2) + 2;
            if (dice.chance(25)) y += 1;
        }
        y += 5;
    }
    footer(draw, title, page);
    return first + each < all;
}

bool drawings::minutesPage(Draughtsman& draw, const TitleBlock& title, Dice& dice, int page) {
    letterhead(draw, title);
    draw.pen(Draughtsman::thin);
    draw.text({left, 46}, 5, title.title, Align::Left, 0, true);
    draw.pen(Draughtsman::thin, Ink::Grey);
    draw.text({left, 54}, 2.8,
              title.project + QStringLiteral(", ") + title.date.toString(QStringLiteral("d MMMM yyyy")));
    draw.pen(Draughtsman::thin);
    draw.text({left, 66}, body,
              QStringLiteral("Present: ") + title.drawn + QStringLiteral(", ") + title.checked +
                  QStringLiteral(", the contractor, the client"));
    double y = 78;
    const char* names[] = {"Engineer", "Contractor", "Client"};
    draw.solid(QPolygonF(QRectF(left, y - 5, width, 7)), {226, 233, 241});
    draw.text({left + 2, y}, body, QStringLiteral("No."), Align::Left, 0, true);
    draw.text({left + 14, y}, body, QStringLiteral("Matter"), Align::Left, 0, true);
    draw.text({left + width - 30, y}, body, QStringLiteral("Action"), Align::Left, 0, true);
    y += 7.5;
    const int items = dice.pick(7, 10);
    for (int n = 1; n <= items; ++n) {
        draw.text({left + 2, y}, body, QString::number(n));
        draw.text({left + width - 30, y}, body, QString::fromLatin1(dice.one(names)));
        y = draw.lines({left + 14, y}, body, width - 50, paragraph(dice, dice.pick(1, 2)), 2) + 1;
        draw.pen(Draughtsman::fine, Ink::Grey);
        draw.line(left, y - 3.5, left + width, y - 3.5);
        draw.pen(Draughtsman::thin);
        y += 2;
    }
    footer(draw, title, page);
    return false;
}
