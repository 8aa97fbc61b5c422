#include "desktop/command_state.h"

#include <gtest/gtest.h>

#include <QStringList>

#include "desktop/command_rules.h"
#include "support/printing.h"

using desk::Situation;

namespace {

/// A document of the main register, selected by someone who may do everything.
Situation manager() {
    Situation now;
    now.rights = {.ViewDoc = true,
                  .EditDoc = true,
                  .CreateDoc = true,
                  .CreatePart = true,
                  .ViewPart = true,
                  .Release = true,
                  .Issue = true,
                  .GenRep = true,
                  .Del = true,
                  .EditDB = true,
                  .Super = true,
                  .ViewHist = true,
                  .ViewPartL = true,
                  .ViewDist = true,
                  .Timing = true,
                  .Approve = true};
    now.workflow = now.parts = now.references = true;
    now.selected = true;
    now.document.ISSUE = "REGISTERED";
    now.document.DBSOURCE = "MAIN";
    now.document.ONLINE = "ONLINE";
    return now;
}

/// Of these names, the ones that a document allows: "edit issue".
QString allowed(const Situation& now) {
    QStringList names;
    const std::pair<desk::Rule, const char*> commands[] = {
        {desk::rules::edit, "edit"},       {desk::rules::issue, "issue"},
        {desk::rules::release, "release"}, {desk::rules::deleteChange, "delete"},
        {desk::rules::approve, "approve"}, {desk::rules::basedOnSelected, "sheet"}};
    for (const auto& [rule, word] : commands)
        if (rule(now).enabled) names.append(QLatin1String(word));
    return names.join(' ');
}

QString tabs(desk::Strip strip, const Situation& now) {
    QString offered;
    for (int tab = 0; tab < 7; ++tab)
        if (desk::tabOffered(strip, tab, now)) offered += QString::number(tab);
    return offered;
}

}  // namespace

TEST(CommandState, FollowsRegisterAndStatusOfTheDocument) {
    const struct {
        const char* dbSource;
        const char* issue;
        const char* expected;
    } cases[] = {
        {"MAIN", "REGISTERED", "edit issue approve sheet"},
        {"", "40%-COMPLETE", "edit issue approve sheet"},
        {"MAIN", "ISSUED", "edit release approve sheet"},
        {"MAIN", "ISSUED_", "edit sheet"},
        {"CRVDB", "RELEASED_FOR_CHANGE", "edit issue delete approve sheet"},
        {"ARCH", "ARCHIVED", "edit sheet"},
        {"SCAN", "ISSUED", "edit sheet"},
    };
    Situation now = manager();
    for (const auto& one : cases) {
        now.document.DBSOURCE = one.dbSource;
        now.document.ISSUE = one.issue;
        EXPECT_EQ(allowed(now), one.expected) << one.dbSource << " " << one.issue;
    }
    // Nothing of the last document sticks to the next.
    now.document.DBSOURCE = "MAIN";
    now.document.ISSUE = "REGISTERED";
    EXPECT_EQ(allowed(now), "edit issue approve sheet");
    now.greyed = true;
    EXPECT_EQ(allowed(now), "issue approve");
    now.selected = false;
    EXPECT_EQ(allowed(now), "");
}

TEST(CommandState, WhatARightHidesStaysHidden) {
    Situation now = manager();
    now.rights.EditDoc = now.rights.GenRep = now.rights.Issue = now.rights.CreateDoc = false;
    for (const bool utility : {true, false}) {
        now.toolUtility = utility;
        for (const char* key : {"OPEN", "REPORTS", "TRANSMIT", "NEW"})
            EXPECT_FALSE(desk::buttonState(QLatin1String(key), now).visible) << key;
    }
    EXPECT_TRUE(desk::buttonState("VIEW", now).visible);

    now = manager();
    now.hosted = true;
    for (const char* key : {"REPORTS", "TRANSMIT", "WORKFLOW"})
        EXPECT_FALSE(desk::buttonState(QLatin1String(key), now).visible) << key;
    EXPECT_FALSE(desk::menuState("mnuHeadWorkflow", now).visible);
}

TEST(CommandState, PartsNeedTheSettingAndTheRight) {
    for (const auto& [setting, right] : {std::pair{true, true}, {true, false}, {false, true}}) {
        Situation now = manager();
        now.parts = setting;
        now.rights.ViewPart = right;
        const bool both = setting && right;
        EXPECT_EQ(desk::rules::parts(now).visible, both);
        EXPECT_EQ(desk::rules::whereUsedSwitch(now).enabled, both);
        EXPECT_EQ(desk::buttonState("SHOWPARTS", now).visible, both);
        EXPECT_EQ(tabs(desk::Strip::Title, now), both ? "01234" : "0123");
        EXPECT_EQ(tabs(desk::Strip::Information, now), both ? "012" : "02");
    }
}

TEST(CommandState, TabsSuitTheDesk) {
    Situation now = manager();
    now.equipment = true;
    const struct {
        int desk;
        const char *detail, *query, *information;
    } cases[] = {
        {0, "01234", "0123", "012"}, {3, "01234", "1", "012"}, {4, "2", "2", "012"}, {5, "15", "2", "3"}};
    for (const auto& one : cases) {
        now.desk = one.desk;
        EXPECT_EQ(tabs(desk::Strip::Detail, now), one.detail) << one.desk;
        EXPECT_EQ(tabs(desk::Strip::Query, now), one.query) << one.desk;
        EXPECT_EQ(tabs(desk::Strip::Information, now), one.information) << one.desk;
    }
    now.desk = 4;
    EXPECT_EQ(desk::suitableTab(desk::Strip::Information, 3, now), 1);
    EXPECT_EQ(desk::suitableTab(desk::Strip::Query, 1, now), 2);

    // Each view of the detail panel hangs on its own right.
    now.desk = 0;
    now.rights.Timing = now.rights.ViewDist = false;
    EXPECT_EQ(tabs(desk::Strip::Detail, now), "124");
    now.deskKind = "MAINT";
    EXPECT_EQ(tabs(desk::Strip::Title, now), "05");
}
