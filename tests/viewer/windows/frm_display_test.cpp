#include "viewer/windows/frm_display.h"

#include <gtest/gtest.h>

#include "foundation/form_settings.h"
#include "platform/windows/twips.h"
#include "support/data_set.h"
#include "support/scripted_person.h"

namespace {

/// The window's place in pixels, which places in twips are rounded to.
QRect placeOf(Form& form) {
    form.show();
    waits::yield();  // the frame is known now
    return twips::toPixels(form.place());
}

}  // namespace

TEST(FrmDisplayTest, IsFoundWhereItWasLeftAndCanBeUsed) {
    const TestDataSet data;
    const ScriptedPerson person;
    EXPECT_FALSE(FrmDisplay::isWanted());
    FrmDisplay::setWanted(true);

    auto& first = Form::of<FrmDisplay>();
    EXPECT_EQ(placeOf(first).size(), QSize(490, 341));
    first.setPlace({1500, 600, 6000, 4500});
    waits::yield();
    EXPECT_TRUE(first.unload());
    EXPECT_TRUE(FrmDisplay::isWanted());
    EXPECT_EQ(placeOf(Form::of<FrmDisplay>()), QRect(100, 40, 400, 300));
    EXPECT_TRUE(Form::of<FrmDisplay>().unload());

    fnSaveXMLFormsettings("frmDisplay",
                          {{"FORMLEFT", "-300"}, {"FORMTOP", "x"}, {"WIDTH", "500"}, {"HEIGHT", "0"}});
    const QRect least = placeOf(Form::of<FrmDisplay>());
    EXPECT_EQ(least.topLeft(), QPoint());
    EXPECT_TRUE(least.width() >= 133 && least.height() >= 107);
    EXPECT_TRUE(Form::of<FrmDisplay>().unload());
}
