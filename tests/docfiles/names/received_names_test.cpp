#include "docfiles/names/received_names.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>

#include "config/state.h"
#include "foundation/db_access.h"
#include "platform/files/lines.h"
#include "support/data_set.h"
#include "support/printing.h"

TEST(ReceivedNames, HaveNumberSheetAndRevision) {
    const TestDataSet data;
    const std::pair<QString, QString> cases[] = {
        {"ABC100-01-B", "ABC100/B 01 B"},  {"abc100_b", "ABC100/B 1 B"},   {"PLAN", "  "},
        {"X-123-REVC", "X/A 01 A"},        {"X100-B_02_B", "X100/B 02 B"}, {"X-101_01_1", "X-101/1 01 1"},
        {"DELTA-01-REVC", "DELTA/A 01 A"}, {"DELTA-01-A", "DELTA/A 01 A"}, {"X100B-01-B", "X100/B 01 B"},
        {"E-02_01_02", "E-02/02 01 02"}};
    for (const auto& [name, expected] : cases) {
        const ParsedFileName parsed = ParseDocFileName(name);
        EXPECT_EQ(parsed.number + ' ' + parsed.sheet + ' ' + parsed.revision, expected);
    }
}

/// Senders number in their own ways. Each drawing has its own number, and each revision its legend.
TEST(ReceivedNames, GiveNoTwoDrawingsOneNumber) {
    const TestDataSet data;
    files::writeLines(data.set.centralPath + "\\SEPARATOR.TXT", {"-"});
    BorrowedTable("NEWMAIN")->execute(
        "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[REVDESCRIPTION],[DRGNO]) VALUES "
        "('AB_100_1-B','01','B','AB_100_1_01_B'), ('AB-8-1','C','1','AB-8_C_1'), "
        "('AB-5-B','1.2','B','AB-5_1-2_B'), ('LOT 4-DE','1','DE','LOT 4_1_DE'), "
        "('AB-6 PLAN-A','01','A','AB-6 PLAN_01_A'), ('Straße ı-A','01','A','Straße ı_01_A')");
    const BorrowedTable archive("NEWMAIN", "ARCH");
    archive->execute("INSERT INTO " + archive.quoted() +
                     " ([DWGNO],[SHEETNO],[REVDESCRIPTION],[DRGNO]) VALUES ('A1.2-A','10','A','A1-2_10_A')");
    const std::pair<QString, QString> cases[] = {
        {"AB-7_02_C.v2", "AB-7-C 02"},
        {"AB-7_02_C (1)", "AB-7-C 02"},
        {"AB-7_02_C - Copy (2)", "AB-7-C 02"},
        {"AB-7_02_C_(002)", "AB-7-C 02"},
        {"Kopie von AB-7_02_C", "AB-7-C 02"},
        {"BR-100_01_B (marked)", "BR-100-B 01"},
        {"NO-100_01_B (marked)", "NO-100_01_B (MARKED)-A 01"},
        {"AB_100_1_01_B", "AB_100_1-B 01"},
        {"AB-8_C_2", "AB-8-2 C"},
        {"AB-5_1-2_C", "AB-5-C 1.2"},
        {"A1-2_10_A", "A1.2-A 10"},
        {"AB-9_C_2", "AB-9_C_2-A 01"},
        {"AB-6 Rev B Plan", "AB-6 PLAN-B 01"},
        {"AB-6 Rev B Roof", "AB-6-B 01"},
        {"1234-C01-Ground_01_B", "1234-C01-GROUND-B 01"},
        {"AB-7_02_P03", "AB-7-P03 02"},
        {"BR-100-C", "BR-100-C 01"},
        {"A-101-P03", "A-101-P03 01"},
        {"A-101_Rev C", "A-101-C 01"},
        {"A-101 rev_02", "A-101-02 01"},
        {"A-101-Rev-02", "A-101-02 01"},
        {"A-101-02-RevC", "A-101-C 02"},
        {"1234-AB-00-GF-DR-A-1001_P03", "1234-AB-00-GF-DR-A-1001-P03 01"},
        {"1234-AB-00-GF-DR-A-1001-S2-P03", "1234-AB-00-GF-DR-A-1001-P03 01"},
        {"1234-AB-00-GF-DR-A-1001", "1234-AB-00-GF-DR-A-1001-A 01"},
        {"E-02", "E-02-A 01"},
        {"1234-E-02", "1234-E-02-A 01"},
        {"1234-S02", "1234-S02-A 01"},
        {"1234-S2", "1234-S2-A 01"},
        {"1234-S2-P01", "1234-P01 S2"},
        {"AB-7_02_S03", "AB-7-S03 02"},
        {"QY-103", "QY-103-A 01"},
        {"Ground Floor Plan P02", "GROUND FLOOR PLAN-P02 1"},
        {"Fire Pump P02", " "},
        {"House 3_EG", "HOUSE 3-A EG"},
        {"House 3_EG_B", "HOUSE 3-B EG"},
        {"Plot_12_GF", "PLOT_12-A GF"},
        {"Plot_12_GF_B", "PLOT_12-B GF"},
        {"Door 7-LH", "DOOR 7-A LH"},
        {"House A-FF", "HOUSE A-FF-A 01"},
        {"A-101_DE", "A-101-A DE"},
        {"Lot 4_DE", "LOT 4-DE 1"},
        {"Lot 4_FR", "LOT 4-A FR"},
        {"A-101_C_de facade", "A-101-C 01"},
        {"A-101-AF", "A-101-AF 01"},
        {"A-101-P03 - Ground Floor Plan", "A-101-P03 01"},
        {"A-101-P03 1st Floor Plan", "A-101-P03 01"},
        {"A-101_C_WC details", "A-101-C 01"},
        {"A-101 (Rev C)", "A-101-C 01"},
        {"A-101[P03]", "A-101-P03 01"},
        {"A-101 Rev B - Ground Floor Plan", "A-101-B 01"},
        {"A-101 - General Arrangement of the Ground Floor", "A-101 - GENERAL ARRANGEMEN-A 01"},
        {"PROJ01-ORG-ZZ-00-DR-A-00001-S2-P02", "ROJ01-ORG-ZZ-00-DR-A-00001-P02 01"},
        {"Plan-GF", "PLAN-GF-A 01"},
        {"Spec_v2", "SPEC-V2 1"},
        {"Specification Version 2", "SPECIFICATION-2 1"},
        {"Contract version EN", " "},
        {"Contract version 1.2", " "},
        {"A-101 Indice C", "A-101-C 01"},
        {"A-101 Rev 0B", "A-101-0B 01"},
        {"A-101_Rev1A_Roof", "A-101-1A 01"},
        {"A-101_IndexC", "A-101-C 01"},
        {"A-101 Issue 2", "A-101-2 01"},
        {"1234_101_GF_C_20260328", "1234_101-C GF"},
        {"5_GR_101_c_F", "5_GR_101-C 01"},
        {"5_GR_101_-_F", "5_GR_101-A 01"},
        {"5_GR_101_B_C", "5_GR_101-C B"},
        {"A-101 Issue for tender", "A-101 ISSUE FOR TENDER-A 01"},
        {"A-101 Rev C Issue for tender", "A-101-C 01"},
        {"A-101_P03_Issue_for_tender", "A-101-P03 01"},
        {"Plot 12 Issue 3.jpg", " "},
        {"A-101_Ind", "A-101_IND-A 01"},
        {"A-101_ind0_Roof", "A-101-0 01"},
        {"A-101 ind B - Roof", "A-101-B 01"},
        {"A-01_rew1_Roof", "A-01-1 01"},
        {"PE_01_R02_Roof", "PE_01-R02 01"},
        {"A-101_V02_Grundriss", "A-101-V02 01"},
        {"ARC_PE_01_R02", "ARC_PE-R02 01"},
        {"A-101 (P2)", "A-101-P2 01"},
        {"A-101-T1 Roof", "A-101-T1 01"},
        {"1234-A-R02_Roof", "1234-A-R02_ROOF-A 01"},
        {"Note de calcul ind 0", "NOTE DE CALCUL-0 1"},
        {"Fire strategy Rev C FINAL", "FIRE STRATEGY-C 1"},
        {"Fire strategy Rev C Tower 1", "FIRE STRATEGY TOWER 1-C 1"},
        {"B-01 Begane grond wijz. B", "B-01 BEGANE GROND-B 01"},
        {"A-101 Révision C", "A-101-C 01"},
        {"Unit_1_proposed_ground_floor_plan", "UNIT_1_PROP_GROU_FLOO_PLAN-A 01"},
        {"North_elevation_of_the_main_building_B", "NORT_ELEV_OF_THE_MAIN_BUIL-B 01"},
        {"Valve V-12", "VALVE V-12-A 01"},
        {"Site plan-02", "SITE PLAN-02 1"},
        {"Minutes 2026-12-08", "MINUTES 2026-12-08-A 01"},
        {"Report 2026-12", "REPORT 2026-12-A 01"},
        {"Grundriss_EG", "GRUNDRISS_EG-A 01"},
        {"A-101.2", "A-101.2-A 01"},
        {"1.2-01 Site plan", "1.2-01 SITE PLAN-A 01"},
        {"A-101 Roof [C]", "A-101 ROOF-C 01"},
        {"A-101-P03-S2", "A-101-P03 01"},
        {"A-101-C FINAL", "A-101-C 01"},
        {"A-101_C_20260328", "A-101-C 01"},
        {"A-101_C_28.03.2026", "A-101-C 01"},
        {"A-101_C(1)", "A-101-C 01"},
        {"A-101(1)", "A-101(1)-A 01"},
        {"A-101_C_2026.03.28", "A-101-C 01"},
        {"A-101 Rev C 28-03-2026", "A-101-C 01"},
        {"A-101_C_260328", "A-101-C 01"},
        {"A-101 Rev C 2026_03_28", "A-101-C 01"},
        {"A-101_C_2026 03 28", "A-101-C 01"},
        {"A-101 Rev C Mar 28 2026", "A-101-C 01"},
        {"A-101 Rev C Jan 2027", "A-101-C 01"},
        {"A-101_C_20260328_0915", "A-101-C 01"},
        {"20260328_1101_C", "20260328_1101-C 01"},
        {"Crane_A_20260328_0915", "CRANE_A_20260328_0915-A 01"},
        {"Scan 2026-03-28T0915", "SCAN 2026-03-28T0915-A 01"},
        {"A-101 Rev C 2026-03-28T0915", "A-101-C 01"},
        {"20260328_AR-101_C", "AR-101-C 01"},
        {"202501-02-AR-101_C", "202501-02-AR-101-C 01"},
        {"202501-02-A-101_C", "202501-02-A-101-C 01"},
        {"2025-01-12-ARC-101_C", "2025-01-12-ARC-101-C 01"},
        {"Revised A-101 Rev C", "A-101-C 01"},
        {"Drawing No. A-101 Rev C", "A-101-C 01"},
        {"Revised 1234-A-101-C", "1234-A-101-C 01"},
        {"PLAN-A-101_C", "PLAN-A-101-C 01"},
        {"HQ-2026_01_02", "HQ-2026-02 01"},
        {"A-101-C 28-03-26", "A-101-C 01"},
        {"1234-A-101-P03 (28-03-26)", "1234-A-101-P03 01"},
        {"A-101-C-28.03.26", "A-101-C 01"},
        {"A-101-C 28-03-26 Roof", "A-101-C 01"},
        {"DRG 01-02-26 Rev B", "DRG 01-02-B 26"},
        {"A-101-C 28 Mar 26", "A-101-C 01"},
        {"A-101_C_Plan_28-March-2026", "A-101-C 01"},
        {"Roof plan 28-03-26", "ROOF PLAN 28-03-26-A 01"},
        {"ARC-01-02-26", "ARC-01-26 02"},
        {"01-02-26", "01-26 02"},
        {"A-101_260328", "A-101_260328-A 01"},
        {"A-101_C-Layout1", "A-101-C 01"},
        {"A-101_C-Layout2", "A-101-LAYOUT2-C 01"},
        {"1234.A.101.C", "1234-A-101-C 01"},
        {"A-101.dwg", "A-101-A 01"},
        {"2026-014_A_101", "2026-014_A_101-A 01"},
        {"2026-014_A_101_C", "2026-014_A_101-C 01"},
        {"26-014_E_Plan", "26-014_E_PLAN-A 01"},
        {"26-014 A 101 P03", "26-014 A 101-P03 01"},
        {"26-014 101 P03", "26-014 101-P03 01"},
        {"J1234-S-101-2", "J1234-S-101-2 01"},
        {"1234-T01-ARC-02", "1234-T01-ARC-02-A 01"},
        {"1234-T01-A-101 - Plan - C", "1234-T01-A-101 - PLAN-C 01"},
        {"A-101 Revit", "A-101 REVIT-A 01"},
        {"A-101 Rev C Sheet 2", "A-101 SHEET 2-C 01"},
        {"1234 Rev C - Roof", "1234 - ROOF-C 01"},
        {"E-02 Rev C", "E-02-C 01"},
        {"Section A-A_C", "SECTION A-A-C 01"},
        {"Section A-A", "SECTION A-A-A 01"},
        {"PHOTO-2026-03-05-10-11-12.jpg", "PHOTO-2026-03-05-10-11-12-A 01"},
        {"Quay - north (2).jpg", "QUAY - NORTH (2)-A 01"},
        {"Door schedule v2", "DOOR SCHEDULE-V2 1"},
        {"Valve V2", " "},
        {"1234 AR 101 C", "1234 AR 101-C 1"},
        {"1234 ARC-02", "1234 ARC-02-A 01"},
        {"A-101 RCP_02", "A-101 RCP-02 01"},
        {"Plan RDC-2", "PLAN RDC-2 1"},
        {"Lot 12 A1 Rev C", "LOT 12 A1-C 1"},
        {"P2345-A1 Rev C", "P2345-C A1"},
        {"A-101 Plan A1 Rev C", "A-101 PLAN-C 01"},
        {"24.017_S_Plan", "24.017_S_PLAN-A 01"},
        {"AB1234-M-Plan-P1", "AB1234-M-PLAN-P1 01"},
        {"J1234 Roof P02", "J1234 ROOF-P02 1"},
        {"1234-00-A-01_C_Plan", "1234-00-A-01-C 01"},
        {"1234-C01-A-101-C", "1234-C01-A-101-C 01"},
        {"1234_A1.01_C_Plan", "1234_A1.01-C 01"},
        {"A-101.1-C Plan", "A-101.1-C 01"},
        {"(1234) D1 P01", " "},
        {"INV-2026-12", "INV-2026-12-A 01"},
        {"Site_Plan_Option_B", "SITE_PLAN_OPTION_B-A 01"},
        {"Site_Plan_Option_B_C", "SITE_PLAN_OPTION_B-C 01"},
        {"A-101_C_Option_2", "A-101-C 01"},
        {"Appendix_B", "APPENDIX_B-A 01"},
        {"Bauteil_B", "BAUTEIL_B-A 01"},
        {"Kat planı Blok_B", "KAT PLANI BLOK_B-A 01"},
        {"1234-A-101_P02_Floor_Plan_Level_2", "1234-A-101-P02 01"},
        {"1234-A-101_V02_Floor_Plan_Level_2", "1234-A-101-V02 01"},
        {"1234-V02 Ducts", "1234-V02 DUCTS-A 01"},
        {"KH-101-V02_B Ducts", "KH-101-V02-B 01"},
        {"Room 301 T02", " "},
        {"Ground Floor Plan A-101 P02", "GROUND FLOOR PLAN A-101-P02 01"},
        {"26-014-01_P02_Site_Plan_1-500", "26-014-P02 01"},
        {"1234-A-101_Drainage_Layout_Sheet_1_of_2", "1234-A-101_DR_LA_SH_1_OF_2-A 01"},
        {"Roof Plan_L2", "ROOF PLAN_L2-A 01"},
        {"Response to the comments of the planning authority on the parking 2026-03",
         "RESPONSETTCOTPAOTP 2026-03-A 01"},
        {"A-501 Rev 002 Roof", "A-501-002 01"},
        {"A-501_rev002", "A-501-002 01"},
        {"Elevation-E", "ELEVATION-E-A 01"},
        {"House 1 Elevation_S", "HOUSE 1 ELEVATION_S-A 01"},
        {"Ansicht_NO_C", "ANSICHT_NO-C 01"},
        {"North elevation_E", "NORTH ELEVATION-E 1"},
        {"J1234_E_Plan", "J1234_E_PLAN-A 01"},
        {"Lot 12_C_Plan", "LOT 12_C_PLAN-A 01"},
        {"1234-Lot 12 C", "1234-LOT 12 C-A 01"},
        {"Pump P-101 C", "PUMP P-101 C-A 01"},
        {"Ground floor plan of the west wing_01_C", "GRO FLO PLA OF THE WES WIN-C 01"},
        {"Ground floor plan of the east wing Rev C", "GRO FLO PLA OF THE EAS WIN-C 1"},
        {"House, Plan Rev C", "HOUSE PLAN-C 1"},
        {"1234 Plan -2", "1234 PLAN -2-A 01"},
        {"Kat planı Revizyon 2", "KAT PLANI-2 1"},
        {"Rzut parteru - Rewizja C", "RZUT PARTERU-C 1"},
        {"Straße ı_01_C", "Straße ı-C 01"},
        {"A-101-P02 – Ground floor plan", "A-101-P02 01"},
        {"A-101%20Plan%20Rev%20C", "A-101 PLAN-C 01"},
        {"House (north)_C", "HOUSE (NORTH)-C 1"},
        {"Section A-A-02", "SECTION A-A-02 01"},
        {"WhatsApp Image 2026-12-27 at 10.33.55.jpeg", "WHAI 2026-12-27 A 10.33.55-A 01"},
        {"WhatsApp Image 2026-12-27 at 10.33.55 (1).jpeg", "2026-12-27 10.33.55 (1)-A 01"}};
    for (const auto& [name, expected] : cases) {
        const ParsedFileName parsed = drawingNamed(name.contains(".jp") ? name : name + ".pdf");
        EXPECT_EQ(parsed.number + ' ' + parsed.sheet, expected);
        EXPECT_TRUE(parsed.number.endsWith('-' + parsed.revision) || parsed.number.isEmpty());
    }
    // Mails call them by their numbers also where our own files are counted.
    glb_ServerSettings.RealNames = false;
    archive->execute("UPDATE " + archive.quoted() + " SET [DRGNO] = '1234A1'");
    EXPECT_EQ(drawingNamed("A1-2_10_C.pdf").number, "A1.2-C");
}

/// What is proposed as a title stays with the drawing when its next revision comes.
TEST(ReceivedNames, AreTitlesWithoutTheirRevision) {
    const TestDataSet data;
    const std::pair<QString, QString> cases[] = {
        {"A-101 Rev A - Ground floor plan.pdf", "A-101 - Ground floor plan.pdf"},
        {"26-014_GR_EG_101_a.dwg", "26-014_GR_EG_101.dwg"},
        {"1234.101.B Section A-A.pdf", "1234.101 Section A-A.pdf"},
        {"A-101_B_Block B.pdf", "A-101_Block B.pdf"},
        {"Block B - Roof plan (Rev B).pdf", "Block B - Roof plan.pdf"},
        {"A-101 Plan [C].pdf", "A-101 Plan.pdf"},
        {"1234-DR-A-1001-P09.pdf", "1234-DR-A-1001.pdf"},
        {"Door schedule v2.xlsx", "Door schedule.xlsx"},
        {"Door schedule version 2.xlsx", "Door schedule.xlsx"},
        {"House 3_EG_B", "House 3_EG"},
        {"House-Section A.pdf", "House-Section A.pdf"},
        {"Lot 101 A.pdf", "Lot 101 A.pdf"},
        {"IMG_20261218_101502.jpg", "IMG_20261218_101502.jpg"},
        {"Rev1_A-104.pdf", "A-104.pdf"},
        {"Rev B - A-102 Roof.pdf", "A-102 Roof.pdf"},
        {"Minutes.docx", "Minutes.docx"}};
    for (const auto& [name, title] : cases) EXPECT_EQ(nameWithoutRevision(name), title);

    // Nobody waits for what a stranger has repeated.
    QElapsedTimer since;
    since.start();
    EXPECT_FALSE(nameWithoutRevision("v2" + QString("_01-A").repeated(45)).isEmpty());
    EXPECT_LT(since.elapsed(), 1000);
}
