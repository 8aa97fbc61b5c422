#include "viewer/markups.h"

#include <gtest/gtest.h>

#include "docfiles/file_moves.h"
#include "foundation/user.h"
#include "platform/drawing/document.h"
#include "platform/files/files.h"
#include "register/document_marks.h"
#include "register/read.h"
#include "support/data_set.h"

using drawing::Markup;

namespace {

class MarkupsTest : public testing::Test {
protected:
    MarkupsTest() {
        setExtension("ENGINEER", ".XEE");
        setExtension("READER", "..\\X");
        glb_strRedlineExt = "XCM";
        glb_blnSecViewMarkup = glb_blnSecCreateMarkup = true;
    }
    ~MarkupsTest() override { ClearUserProfile(); }

    void setExtension(const QString& person, const QString& extension) {
        data.databases.connection("CRVDB").execute("UPDATE [NAMESTBL] SET [RedlineExt] = ? WHERE [Name] = ?",
                                                   {extension, person});
    }
    QString beside(const QString& extension) const { return deck.FILEDESC.trimmed() + '.' + extension; }

    TestDataSet data;
    const DocRecord deck = *ReadRdb("BR-100-B", "01", "MAIN");
    const QString file = deck.DWGFILE.trimmed();
};

}  // namespace

TEST_F(MarkupsTest, AreSeenAndDrawnByThoseWhoMay) {
    const struct {
        bool view, create;
        const char* extension;
        bool sees, draws;
    } cases[] = {{true, true, "XCM", true, true},
                 {true, false, "001", true, false},
                 {false, true, "XCM", false, false},
                 {true, true, "", false, false},
                 {true, true, "X\\..\\Y", false, false}};
    files::write(beside("XEE"), drawing::written({{.id = "1", .author = "ENGINEER"}}));
    for (const auto& [view, create, extension, sees, draws] : cases) {
        SCOPED_TRACE(extension);
        glb_blnSecViewMarkup = view;
        glb_blnSecCreateMarkup = create;
        glb_strRedlineExt = extension;
        EXPECT_EQ(maySeeMarkups(), sees);
        EXPECT_EQ(mayDrawMarkups(), draws);
        EXPECT_EQ(otherMarkups(file).markups.size(), sees ? 1 : 0);
    }
}

TEST_F(MarkupsTest, OfEverybodyLieBesideTheDocument) {
    drawing::MarkupFile own = ownMarkups(file);
    const Markup mine = newMarkup({.size = {800, 600}});
    EXPECT_TRUE(own.make({.after = mine}));
    EXPECT_EQ(files::read(beside("XCM")), drawing::written({mine}));
    EXPECT_TRUE(fnDocHasRedline(deck));
    EXPECT_TRUE(otherMarkups(file).markups.isEmpty());

    files::write(beside("XEE"), "Markup of an older system");
    const SeenMarkups seen = otherMarkups(file);
    EXPECT_TRUE(seen.markups.isEmpty());
    EXPECT_EQ(seen.problems.join('|'), beside("XEE").section('\\', -1) + ": It was made by another program.");

    // A sender may have put any number of them there.
    const QList<Markup> all(1000, {.id = "1", .author = "SENDER"});
    for (int sender = 0; sender < 9; ++sender)
        files::write(beside("Q" + QString::number(sender)), drawing::written(all));
    EXPECT_EQ(otherMarkups(file).markups.size(), 2000);

    // Nor has anybody the time to lay out a book at each movement.
    const Markup chapter{.id = "1", .shape = Markup::Shape::Text, .text = QString(40'000, 'A')};
    for (int sender = 0; sender < 9; ++sender)
        files::write(beside("Q" + QString::number(sender)), drawing::written({chapter}));
    EXPECT_EQ(otherMarkups(file).markups.size(), 2);
}

TEST_F(MarkupsTest, StayWhenTheirAuthorHasLeft) {
    files::write(beside("XEE"), drawing::written({{.id = "1", .author = "ENGINEER"}}));
    files::write(beside("PLO"), "Its parts");
    data.databases.connection("CRVDB").execute("DELETE FROM [NAMESTBL] WHERE [Name] = 'ENGINEER'");
    EXPECT_TRUE(fnDocHasRedline(deck));
    const SeenMarkups seen = otherMarkups(file);
    EXPECT_EQ(seen.markups.size(), 1);
    EXPECT_TRUE(seen.problems.isEmpty());
    EXPECT_TRUE(DeleteMarkupFiles(deck.FILEDESC, deck.EXT));
    EXPECT_FALSE(files::exists(beside("XEE")));
    EXPECT_TRUE(files::exists(beside("PLO")));
}

TEST_F(MarkupsTest, LookAsTheirAuthorHasChosen) {
    glb_lngRedlineColour = 0x0080FF;
    glb_lngRedlineWidth = 3;
    glb_intRedlineLayer = 5;
    const Markup made = newMarkup({.size = {842, 595}, .perInch = 72});
    EXPECT_EQ(made.colour, QColor(255, 128, 0));
    EXPECT_EQ(made.width, 3);
    EXPECT_EQ(made.layer, 4);
    EXPECT_EQ(made.author, "MANAGER");
    EXPECT_NE(made.id, newMarkup({.size = {842, 595}}).id);
}
