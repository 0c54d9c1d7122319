/*
 * Saves label layouts of report 7 and reads them back to check what the file keeps and what is
 * computed on reading. Each test changes the public members of layout, writes them with Store and
 * calls ReadFromFile, which replaces the contents of the same object, so the values checked
 * afterwards come from the file. The folders member is declared before layout, so it is
 * constructed first and outlives it.
 */
#include "platform/devices/Printers.h"
#include "reports/model/ZNLabelLayout.h"
#include "support/reports/LayoutFolders.h"

#include <gtest/gtest.h>

namespace {

class LabelLayout : public testing::Test {
protected:
    LabelLayout() {
        layout.SetReportId(7);
        layout.Drucker = PdfPrinterName;
    }
    // The printer settings are written only if the layout settings could be saved. A failure is
    // reported, but the test goes on.
    void Store() { EXPECT_TRUE(layout.SaveLayoutSettings() && layout.SavePrinterSettings()); }
    QStringList Names() const {
        QStringList names;
        for (const TLabelFeld& feld : layout.FeldListe) names += feld.Feldname;
        return names;
    }

    LayoutFolders folders;
    TZNLabelLayout layout{nullptr};
};

} // namespace

TEST_F(LabelLayout, StoresFieldsFromTopToBottom) {
    // YPos decides first, then XPos. The two fields at 5/3 are equal in both, so they must stay in
    // the order in which they were entered.
    layout.FeldListe = {{.Feldname = "below", .XPos = 5, .YPos = 20, .FeldId = 1},
                        {.Feldname = "right", .XPos = 40, .YPos = 3, .FeldId = 2},
                        {.Feldname = "left", .XPos = 5, .YPos = 3, .FeldId = 3},
                        {.Feldname = "same place", .XPos = 5, .YPos = 3, .FeldId = 4}};
    // The pictures differ in 30 and 5, so b.jpg has to move to the front.
    layout.GrafikListe = {{"a.jpg", 0, 30, 10, false}, {"b.jpg", 0, 5, 10, true}};
    layout.AnzSpalten = 3;
    Store();
    EXPECT_TRUE(layout.ReadFromFile({}, -1, true));
    EXPECT_EQ(Names(), QStringList({"left", "same place", "right", "below"}));
    EXPECT_EQ(layout.GrafikListe[0].Dateiname, "b.jpg");
    EXPECT_EQ(layout.AnzSpalten, 3);
}

// A label can repeat a field for each control. The first control is printed in the first of these
// fields, the second control in the second one, and so on.
TEST_F(LabelLayout, SlightlyMovedFieldsKeepTheirOrderInTheSeries) {
    TLabelFeldListe rows;
    for (const int y : {34, 37}) {
        for (const int x : {6, 16, 36, 46}) {
            rows.push_back({.Feldname = QString("%1/%2").arg(y).arg(x), .XPos = x, .YPos = y});
        }
    }
    layout.FeldListe = rows;
    const QStringList order = Names();
    for (std::size_t i = 0; i < rows.size(); ++i) {
        // Each of the eight fields is moved up and down by one unit, starting from the unchanged
        // rows. Sorting strictly by YPos would put a field at 33 before its whole row and change
        // the series.
        for (const int way : {-1, 1}) {
            layout.FeldListe = rows;
            layout.FeldListe[i].YPos += way;
            Store();
            EXPECT_TRUE(layout.ReadFromFile({}, -1, true));
            EXPECT_EQ(Names(), order) << qPrintable(rows[i].Feldname) << ' ' << way;
        }
    }
    layout.FeldListe = rows;
    // Field 1 moves from 34 to 35 and field 6 from 37 to 36. They are now only one unit apart but
    // must still count as different rows.
    layout.FeldListe[1].YPos += 1;
    layout.FeldListe[6].YPos -= 1; // a field of the next row, moved towards the first
    Store();
    EXPECT_TRUE(layout.ReadFromFile({}, -1, true));
    EXPECT_EQ(Names(), order);
}

TEST_F(LabelLayout, ComputesLabelSizesFromThePaperSize) {
    layout.AnzSpalten = 3;
    layout.AnzReihen = 8;
    layout.LRandMM = 10;
    Store();
    EXPECT_TRUE(layout.ReadFromFile({}, -1, true));
    // The paper is 210 mm wide. Less the left margin of 10 mm, 200 mm remain for three columns,
    // about 66.7 mm each.
    EXPECT_NEAR(layout.LabelBreite / layout.HorzFaktor, 200.0 / 3, 0.1);
    EXPECT_NEAR(layout.LabelHoehe / layout.VertFaktor, 297.0 / 8, 0.1);

    layout.Orientation = poLandscape;
    layout.DmPaper = 11; // A5
    Store();
    EXPECT_TRUE(layout.ReadFromFile({}, -1, true));
    // A5 measures 148 by 210 mm, so in landscape the short side is the height.
    EXPECT_NEAR(layout.Druckhoehe / layout.VertFaktor, 148, 0.5);
}

TEST_F(LabelLayout, AnEmptyLabelIsStoredAndRead) {
    Store();
    EXPECT_TRUE(layout.ReadFromFile({}, -1, true));
    IniFile ini(folders.User("L000000007.znlbl"));
    // A stored count of 0 columns is read as 1, because the width of a label is the paper width
    // divided by this count.
    ini.WriteInteger("L0_Printer", "Cols", 0);
    ini.Save();
    EXPECT_TRUE(layout.ReadFromFile({}, -1, true));
    EXPECT_EQ(layout.AnzSpalten, 1);
}

TEST_F(LabelLayout, WithoutAReportNothingIsStored) {
    // With the id -1 there is no file name. Saving and reading still return true, but reading
    // empties the field list and the user's folder stays empty.
    layout.SetReportId(-1);
    layout.FeldListe = {{.Feldname = "x"}};
    Store();
    EXPECT_EQ(layout.GetLayoutFileName(), "");
    EXPECT_TRUE(layout.ReadFromFile({}, -1, true));
    EXPECT_TRUE(layout.FeldListe.empty());
    EXPECT_TRUE(QDir(folders.User("")).isEmpty());
}

TEST_F(LabelLayout, NewDefaultLayoutsIncludeTheirPictures) {
    // The user's file must exist before the shipped one is compared with it. Only L1, dated 2030,
    // is newer than the user's file, so one layout is inserted and gets the free id 1.
    Store();
    ReplaceFile(
        folders.Shipped("L000000007.znlbl"),
        "[General]\nVer=V120\nRelDate=20300101\n[LayoutNames]\nL0=Old\nL1=New\n"
        "[LayoutDates]\nL0=20000101\nL1=20300101\n"
        "[L1_FieldList]\nField0=Name,\"\",1,5,5,60,0,\n[L1_Pictures]\nPic0=a.jpg,1,2,3,0,\n");
    EXPECT_FALSE(layout.CheckRelDatum());
    EXPECT_EQ(layout.InsertNewShippedLayouts(), 1);
    EXPECT_TRUE(layout.SwitchLayout(1));
    EXPECT_EQ(layout.GrafikListe.size(), 1u);
    EXPECT_EQ(Names(), QStringList("Name"));
}
