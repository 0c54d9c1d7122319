// Tests a grid while another user changes its table.
#include "framework/grid/ZNGrid.h"

#include "framework/controls/look/ZNStyle.h"
#include "platform/system/System.h"
#include "support/engine/TempFolder.h"
#include "support/framework/Windows.h"
#include "tables/engine/KarteiTable.h"

namespace {

class SharedGrid : public testing::Test {
protected:
    TTempFolder Folder;
    TKarteiEngine Engine;
    TKarteiTable Teams{QString::fromStdString(Folder / ""), "Teiln"};
    TKarteiTable Others{Teams.DatabaseName(), "Teiln"};
    QWidget Window;
    TZNGrid* Grid = new TZNGrid(&Window);
    TZNGridView* View = Grid->AddView("tvWorkGridDB");

    void SetUp() override {
        InstallZNStyle();
        Others.SetSessionName("PC 2");
        Engine.OpenSession("PC 2");
        Teams.FieldDefs().Add(TKarteiFieldDef(TFieldDef{"IdNr", ftInteger}));
        Teams.FieldDefs().Add(TKarteiFieldDef(TFieldDef{"Name", ftString, 20}));
        Teams.IndexDefs().Add("", "IdNr", ixPrimary | ixUnique);
        Teams.CreateTable({.LocaleID = 1031});
        Teams.Open();
        Others.Open();
        for (int i = 1; i <= 9; ++i) {
            Others.Append();
            Others.FieldByName("IdNr").SetValue(i * 10);
            Others.FieldByName("Name").SetValue(QString("Team %1").arg(i));
            Others.Post();
        }
        Teams.Refresh();
        View->AddColumns({{"IdNr", "Nr", 60}, {"Name", "", 150}});
        Grid->AddLevel("WorkGridLevel1", "Staffeln", View);
        View->SetDataSet(&Teams);
        Grid->resize(300, 250);
        Window.resize(300, 250);
        Window.show();
        Grid->setFocus();
        Teams.Locate("IdNr", 40);
        View->FocusColumn(&View->Column("Name"));
    }
    int Focused() {
        EXPECT_EQ(View->FocusedValue("IdNr"), Teams.FieldByName("IdNr").Value());
        return View->FocusedValue("IdNr").toInt();
    }
    void Rename(int idNr, const QString& name) {
        Others.Refresh();
        ASSERT_TRUE(Others.Locate("IdNr", idNr));
        Others.Edit();
        Others.FieldByName("Name").SetValue(name);
        Others.Post();
    }
    QString Stored(int idNr) {
        Others.Refresh();
        return Others.Lookup("IdNr", idNr, "Name").toString();
    }
    void Renumber(int from, int to) {
        ASSERT_TRUE(Others.Locate("IdNr", from));
        Others.Edit();
        Others.FieldByName("IdNr").SetValue(to);
        Others.Post();
    }
};

TEST_F(SharedGrid, DeletedRecordGivesTheFocusToItsNeighbour) {
    ASSERT_TRUE(Others.Locate("IdNr", 40));
    Others.Delete();
    Teams.Refresh();
    EXPECT_EQ(Focused(), 50);
    EXPECT_EQ(View->RowCount(), 8);
    Press(&Window, "Neu", "Enter");
    EXPECT_EQ(Teams.State(), dsBrowse);
    Press(&Window, "Down", "Up", "Neu", "Enter");
    Teams.Post();
    Others.Refresh();
    EXPECT_EQ(Others.Lookup("IdNr", 50, "Name"), "Neu");
    EXPECT_EQ(Others.Lookup("IdNr", 60, "Name"), "Team 6");
}

TEST_F(SharedGrid, FocusFollowsRenumberedRecords) {
    Renumber(10, 95); // changes the rows above
    Teams.Refresh();
    EXPECT_EQ(Focused(), 40);
    Renumber(40, 5);
    Teams.Refresh();
    EXPECT_EQ(View->FocusedValue("Name"), "Team 4");
    EXPECT_EQ(Focused(), 5);
    EXPECT_EQ(View->FocusedRow(), 3);
}

// The rows still show the deleted record until the next refresh.
TEST_F(SharedGrid, DeletedRecordCannotBeEdited) {
    Press(&Window, "Down");
    ASSERT_TRUE(Others.Locate("IdNr", 50));
    Others.Delete();
    QStringList errors;
    SetErrorHandler([&](std::exception_ptr error) { errors += ErrorText(error); });
    Press(&Window, "Neu");
    SetErrorHandler(nullptr);
    EXPECT_EQ(errors.size(), 3) << "one for each letter";
    EXPECT_EQ(Teams.State(), dsBrowse);
    EXPECT_EQ(View->FocusedValue("Name"), "Team 5");
    Teams.Refresh();
    EXPECT_EQ(Focused(), 60);
    EXPECT_EQ(View->FocusedValue("Name"), "Team 6");
}

TEST_F(SharedGrid, MovingToADeletedRecordRefreshes) {
    ASSERT_TRUE(Others.Locate("IdNr", 50));
    Others.Delete();
    EXPECT_EQ(View->RowCount(), 9);
    AnswerNextBox("Enter");
    Press(&Window, "Down");
    EXPECT_TRUE(ShownBoxes().join("").startsWith("Dieser Datensatz wurde inzwischen geloescht."));
    EXPECT_EQ(View->RowCount(), 8);
    EXPECT_EQ(Focused(), 40);
    Press(&Window, "Down");
    EXPECT_EQ(Focused(), 60);
}

TEST_F(SharedGrid, ARowChangedByOthersMustBeChosenAgain) {
    const auto click = [&](int idNr) {
        const TGridRecord row = View->FindRecord("IdNr", idNr);
        ClickAt(View, View->CellRect(row, View->Column("Name")).center());
    };
    for (const QString& unsaved : {"", "Neu"}) {
        Press(&Window, unsaved);
        Rename(50, "Anna");
        AnswerNextBox("Enter");
        click(50);
        EXPECT_TRUE(ShownBoxes().join("").contains("geaendert"));
        EXPECT_EQ(Focused(), 50);
        EXPECT_EQ(View->FocusedValue("Name"), "Anna");
        Press(&Window, "Berta", "Enter");
        EXPECT_EQ(Teams.State(), dsBrowse);
        unsaved.isEmpty() ? click(50) : Press(&Window, "F2"); // the user chooses the row again
        Press(&Window, "Berta", "Enter");
        Teams.Post();
        EXPECT_EQ(Stored(50), "Berta");
        EXPECT_EQ(Stored(40), unsaved.isEmpty() ? "Team 4" : unsaved);
        click(40);
    }

    // If the user keeps typing after the message, the input must not reach the changed row.
    Rename(50, "Carla");
    Press(&Window, "Down", "Emil", "Enter", "Down", "Fritz", "Enter", "Down", "Gerd", "Enter");
    EXPECT_EQ(Teams.State(), dsBrowse);
    EXPECT_EQ(Focused(), 70);
    Press(&Window, "Up", "Up", "Emil", "Enter");
    Teams.Post();
    EXPECT_EQ(Stored(50), "Emil");
}

// In some windows, saving a record also changes other records.
TEST_F(SharedGrid, OwnChangesNeedNoConfirmation) {
    Teams.AfterPost = [&](TDataSet& teams) {
        Rename(50, "Team 4");
        teams.Refresh();
    };
    Press(&Window, "Neu", "Down", "Anna", "Enter");
    Teams.AfterPost = nullptr;
    Teams.Post();
    EXPECT_EQ(Stored(50), "Anna");
}

} // namespace
