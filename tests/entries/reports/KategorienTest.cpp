#include "entries/reports/EntryReports.h"
#include "entries/reports/QVRptMldKategorien.h"

using testing::ElementsAre;

class ReportKategorien : public EntryReportTest {
protected:
    ReportKategorien() {
        const int elite = WK.Add("KatTyp", {{"Name", "Elite; lang"}});
        WK.Add("Kat", {{"KatKurz", "H21"},
                       {"KatLang", "Herren \"Lang\""},
                       {"KatTx", "ab 18; nur Herren"},
                       {"AnzL", 3},
                       {"Startgeld", 45.5},
                       {"StartgeldXtra", 7},
                       {"KatTyp1", elite},
                       {"Xtra1", true},
                       {"Xtra3", true}});
        WK.Add("Kat", {{"KatKurz", "D21"}, {"AnzL", 0}, {"Startgeld", 0}});
        WK.Add("Kat", {{"KatKurz", "D40"}, {"AnzL", 2}, {"KatTyp1", 9}});
        WK.Add("Kat", {{"KatNr", ReserveKatNr}, {"KatKurz", "Reserve"}});
    }
};

TEST_F(ReportKategorien, ListsTheSelectedClasses) {
    Open<TQVRptMldKategorienForm>();
    EXPECT_THAT(Column("KatKurz"), ElementsAre("H21", "D21", "D40"));
    const std::vector<int> all{9, 15, 3, 35, 81, 163, 17, 49, 168, 54};
    EXPECT_THAT(
        Lines(all),
        ElementsAre("1|H21|Herren \"Lang\"|ab 18; nur Herren|3|1,3|45,50 €||7,00 €|Elite; lang",
                    "2|D21|||0|-|0,00 €|||", "3|D40|||2|-||||???"));

    ClickRow(1);
    Press(window, "F5");
    EXPECT_THAT(Lines({15}), ElementsAre("H21", "D40"));
    Reopen<TQVRptMldKategorienForm>();
    EXPECT_THAT(Lines({15}), ElementsAre("H21", "D40"));
}

// A text with delimiters must stay in its column when classes are imported.
TEST_F(ReportKategorien, ExportCanBeImported) {
    Open<TQVRptMldKategorienForm>();
    const auto lines = Export({1, 2, 99});
    EXPECT_THAT(lines[0], ElementsAre("QV0003_V12", "Katnr", "Kurz", "Lang", "QV_NoLegs", "Xtra1",
                                      "Xtra2", "Xtra3", "Xtra4", "Xtra5", "Xtra6", "Xtra7", "Xtra8",
                                      "Xtra9", "Xtra10", "Startgeld", "Startgeld Xtra",
                                      "Start_fee2", "Cat_type", "Kategorie Zusatztext"));
    EXPECT_THAT(lines[1], ElementsAre("", "1", "H21", "Herren \"Lang\"", "3", "X", "0", "X", "0",
                                      "0", "0", "0", "0", "0", "0", "45,50", "7,00", "",
                                      "Elite; lang", "ab 18; nur Herren"));
    EXPECT_EQ(lines[2][18], ""); // the import would create a class type "???"
    EXPECT_THAT(lines[3], ElementsAre("???"));
}

TEST_F(ReportKategorien, FillsLabels) {
    Open<TQVRptMldKategorienForm>();
    EXPECT_THAT(Label(1),
                testing::UnorderedElementsAre("12=Pokal", "9=1", "15=H21", "3=Herren \"Lang\"",
                                              "35=ab 18; nur Herren", "17=45,50", "49=", "168=7,00",
                                              "81=3", "54=Elite; lang", "163=1,3"));
    EXPECT_THAT(Label(99), ElementsAre("12=Pokal"));
}
