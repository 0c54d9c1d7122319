#include "data/dialogs/GridSearch.h"
#include "data/competition/ArchivSchnellOeffnen.h"
#include "framework/grid/ZNGrid.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"

namespace {

TEST(GridSearch, SearchesInTheSortedColumn) {
    const Competition wk = Competition::With("H21 3 legs, D21 2 legs");
    wk.Add("Club", {{"Ort", "Bergtal"}});
    wk.Add("Club", {{"Ort", "Altdorf"}});
    for (const int nr : {1, 2}) {
        wk.Add("Teiln", {{"KatNr", nr}, {"ClubNr", 3 - nr}, {"StartNr", nr}});
        wk.Add("TeilnSt", {{"Name", nr == 1 ? "Meier" : "Huber"}, {"ChipNr", 100 * nr}});
    }
    TKarteiTable teilnDB = wk.Table("Teiln"), teilnStDB = wk.Table("TeilnSt");
    TKarteiTable katDB = wk.Table("Kat"), clubDB = wk.Table("Club");
    for (TKarteiTable* table : {&teilnDB, &teilnStDB, &katDB, &clubDB}) table->Open();

    struct TCase {
        TKarteiTable& Table;
        const char* Index;
        const char* Text;
        int Found;
    };
    for (const TCase& c : {
             TCase{teilnDB, "KatNr", "D2", 2},
             {teilnDB, "ClubNr", "alt", 1},
             {teilnDB, "ClubNr", "B", 2},
             {teilnDB, "", "2", 2},
             {teilnDB, "StartNr", "1", 2}, // can't search by start number
             {teilnStDB, "Name", "Me", 1},
             {teilnStDB, "ChipNr", "150", 2},
             {teilnStDB, "ChipNr", "1x", 2},
         }) {
        c.Table.SetIndexName(c.Index);
        LocateByIndexText(c.Text, c.Table, katDB, clubDB);
        EXPECT_EQ(c.Table.Fields(0).AsInteger(), c.Found) << c.Index << " " << c.Text;
    }
    EXPECT_EQ(katDB.IndexName(), "");
}

TEST(GridSearch, TableIsSortedLikeTheGrid) {
    const Competition wk = Competition::With();
    for (const char* name : {"Meier", "Huber"}) wk.Add("TeilnSt", {{"Name", name}});
    TKarteiTable teilnStDB = wk.Table("TeilnSt");
    teilnStDB.Open();
    QWidget window;
    TZNGridView& view = *(new TZNGrid(&window))->AddView("tvWorkGridDB");
    view.AddColumns({{"IdNr", "Nr", 60}, {"Name", "", 150}, {"Vorname", "", 150}, {"Jgg", "", 50}});
    view.SetDataSet(&teilnStDB);

    view.Column("Vorname").SetSortOrder(soDescending);
    SortGridByIndex(view, teilnStDB);
    EXPECT_EQ(teilnStDB.IndexName(), "Name");
    EXPECT_EQ(view.SortingColumns(),
              (std::vector<TZNGridColumn*>{&view.Column("Name"), &view.Column("Vorname")}));
    view.ClearSorting();
    view.Column("Jgg").SetSortOrder(soAscending); // without an index
    SortGridByIndex(view, teilnStDB);
    EXPECT_EQ(teilnStDB.IndexName(), "Name");
    view.ClearSorting();
    view.Column("IdNr").SetSortOrder(soAscending);
    SortGridByIndex(view, teilnStDB);
    EXPECT_EQ(teilnStDB.IndexName(), "");
}

TEST(ArchivSchnellOeffnen, IsAdvisedOnlyForLargeArchives) {
    EXPECT_TRUE(CheckArchivSchnellOeffnen(nullptr, 19999, false));
    EXPECT_TRUE(CheckArchivSchnellOeffnen(nullptr, 20000, true));
    AnswerNextBox("Ja");
    EXPECT_FALSE(CheckArchivSchnellOeffnen(nullptr, 20000, false));
    AnswerNextBox("Nein");
    EXPECT_TRUE(CheckArchivSchnellOeffnen(nullptr, 19999, true));
}

} // namespace
