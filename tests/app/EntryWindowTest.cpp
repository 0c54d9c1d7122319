// Tests the entry window in the real main window, used as organisers do.
#include "entries/window/QVMldTeilnehmer.h"
#include "platform/system/System.h"
#include "support/app/Looks.h"
#include "support/app/Program.h"

#include <gmock/gmock.h>

namespace {

class Entries : public ProgramTest {
protected:
    void OpenEntries(TLanguage language = German) {
        Start(language);
        AktWK()->NzDatum = QDateTime::currentDateTime();
        AktWK()->WriteWKCfg(0);
        Window = Open<TQVMldTeilnehmerForm>("miMldTeilnehmer");
        ASSERT_TRUE(Window);
    }
    template <class Control = QWidget>
    Control* Part(const char* name) const {
        return FindPart<Control>(Window, name);
    }
    TZNGridView& Teams() const { return *Window->tvWorkGridDB; }
    TZNGridView& Runners() const { return *Part<TZNGridView>("tvTeilnSt"); }
    // Clicks the field in the first row.
    static void ClickCell(TZNGridView& view, const QString& field) {
        ClickAt(&view, view.CellRect(view.RecordAt(0), view.Column(field)).center());
    }

    static constexpr int First = 1; // number of the first team, runner and club
    QPointer<TQVMldTeilnehmerForm> Window;
};

TEST_F(Entries, MenuClosesWhenAnotherWindowIsUsed) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    ClickLikeAPerson(Window->miAnsicht);
    EXPECT_TRUE(Window->smAnsicht->isVisible());
    ClickLikeAPerson(Main->MenuItem("miWK"));
    EXPECT_FALSE(Window->smAnsicht->isVisible());
    EXPECT_TRUE(Main->MenuItem("miWK")->SubMenu()->isVisible());
    ClickLikeAPerson(Window->miFormate);
    EXPECT_FALSE(Main->MenuItem("miWK")->SubMenu()->isVisible());
    EXPECT_TRUE(Window->smFormate->isVisible());
}

TEST_F(Entries, FirstAddressOfAClubCanBeEntered) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    ClickLikeAPerson(Part("miClubDetails"));
    ClickLikeAPerson(PartsOf<TZNGraphicButton>(Part("gb_ClubAdresse1")).at(0));
    ASSERT_TRUE(ClickLikeAPerson(Part("fld_ClubAdresse1Strasse")));
    Press(Window, "Seeweg 3", "Enter");
    const QVariant address = Wk.Value("Club", Wk.Find("Club", "Ort", "Altdorf"), "AdressIdNr1");
    EXPECT_EQ(Wk.Value("Adress", address.toInt(), "Strasse"), "Seeweg 3");
}

TEST_F(Entries, TypingIsNotMixedWithWhatAnotherPCHasEntered) {
    Wk.Set("TeilnSt", First, {{"ChipNr", {}}});
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    for (const auto& [field, theirs] : Competition::TValues{{"ChipNr", 4711}, {"Name", "Moser"}}) {
        ClickCell(Runners(), field);
        Wk.Set("TeilnSt", First, {{field, theirs}});
        AnswerNextBox("Enter");
        Press(Window, "9");
        EXPECT_THAT(ShownBoxes().join("|").toStdString(),
                    testing::HasSubstr("inzwischen geändert"));
        EXPECT_EQ(Runners().FocusedValue(field), theirs);
        EXPECT_FALSE(Window->miPost->isEnabled()); // no lock remains

        Press(Window, "9001", "Enter"); // typing now replaces the new value
        EXPECT_EQ(Wk.Value("TeilnSt", First, field).toString(), "9001");
    }
}

TEST_F(Entries, AClubCreatedOnAnotherPCIsShownWhenTypingInItsTeam) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    TZNGridView& teams = *Window->tvWorkGridDB;
    ClickCell(teams, "StBez");
    Wk.Add("Club", {{"ClubNr", 77}, {"Ort", "Waldau"}});
    Wk.Set("Teiln", First, {{"ClubNr", 77}, {"StBez", "9"}});
    AnswerNextBox("Enter");
    Press(Window, "1");
    EXPECT_EQ(ShownBoxes().size(), 1);
    EXPECT_EQ(teams.DisplayText(teams.FocusedRecord(), teams.Column("ClubNr")), "Waldau");
}

TEST_F(Entries, TypingAfterSavingReplacesTheCell) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    for (const char* field : {"Vorname", "Name"}) {
        ClickCell(Runners(), field);
        Press(Window, "4711", "Enter", "9001", "Enter");
        EXPECT_EQ(Wk.Value("TeilnSt", First, field).toString(), "9001");
    }
}

TEST_F(Entries, ChangeOfAnotherCellIsKeptWithoutAQuestion) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    ClickCell(Runners(), "ChipNr");
    Wk.Set("TeilnSt", First, {{"Jgg", 1999}});
    Press(Window, "9001", "Enter");
    EXPECT_EQ(Wk.Value("TeilnSt", First, "ChipNr"), 9001);
    EXPECT_EQ(Wk.Value("TeilnSt", First, "Jgg"), 1999);
}

TEST_F(Entries, TypingInARecordThatAnotherPCEditsShowsAMessage) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries(English));
    GetDefaultSession().SetLockWaitTime(1);
    TKarteiTable theirs = Wk.Table("Teiln");
    theirs.Open();
    theirs.Edit();
    ClickCell(Teams(), "StBez");
    AnswerNextBox("Enter");
    Press(Window, "x");
    EXPECT_THAT(ShownBoxes().join("|").toStdString(), testing::HasSubstr("being edited elsewhere"));
    EXPECT_EQ(Teams().Column("StBez").TranslatedCaption(), "Team name");
}

TEST_F(Entries, PointAndCommaBothTypeTheDecimalSeparator) {
    const auto restore = qScopeGuard([usual = GetUserLocale()] { SetUserLocaleForTests(usual); });
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    int whole = 20;
    for (const char* separator : {",", "."}) {
        UserLocale formats = GetUserLocale();
        formats.DecimalSeparator = separator;
        SetUserLocaleForTests(formats);
        for (const char* typed : {".5", ",5"}) {
            ClickCell(Teams(), "StBez");
            ClickCell(Teams(), "IstStartgeld");
            Press(Window, QString::number(++whole) + typed, "Enter");
            EXPECT_EQ(Wk.Value("Teiln", First, "IstStartgeld").toDouble(), whole + 0.5);
        }
    }
}

TEST_F(Entries, FullEditAcceptsTextThatReplacesItsSelection) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    ClickLikeAPerson(Part("miClubDetails"));
    ClickLikeAPerson(Part("fld_ClubOrt"));
    Press(Window, "Tab", "GERX", "Enter");
    EXPECT_EQ(Wk.Value("Club", First, "Nat"), "GER");
}

// If Tab left the grid, the next typed number would land in the search field.
TEST_F(Entries, TabInTheLastFieldSavesTheRunnerAndMovesToTheNext) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    ClickCell(Runners(), "ChipNr");
    Press(Window, "9001", "Tab");
    EXPECT_EQ(Runners().FocusedColumn(), Runners().VisibleColumns().back());
    const int row = Runners().FocusedRow();
    Press(Window, "Tab");
    EXPECT_EQ(Wk.Value("TeilnSt", First, "ChipNr"), 9001);
    EXPECT_TRUE(Runners().isAncestorOf(QApplication::focusWidget()));
    EXPECT_EQ(Runners().FocusedRow(), row + 1);
    EXPECT_EQ(Runners().FocusedColumn(), &Runners().Column("Name"));
    Press(Window, "Shift+Tab");
    EXPECT_EQ(Runners().FocusedRow(), row);
    EXPECT_EQ(Runners().FocusedColumn(), Runners().VisibleColumns().back());
}

TEST_F(Entries, KeysWorkWhereverTheFocusIs) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    ClickCell(Runners(), "ChipNr");
    Press(Window, "9001");
    ClickLikeAPerson(Window->WorkTabs);
    Window->WorkTabs->setFocus(); // like Tab in an unchanged row
    Press(Window, "Enter");
    EXPECT_EQ(Wk.Value("TeilnSt", First, "ChipNr"), 9001);
    ClickLikeAPerson(Part("fld_MldSetBezahlt"));
    Press(Window, "F8");
    EXPECT_TRUE(Runners().isAncestorOf(QApplication::focusWidget()));
}

TEST_F(Entries, TabReachesAllControlsAndTheFocusIsAlwaysVisible) {
    constexpr int moreThanAllStops = 60;
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    const auto stop = [&]() -> QWidget* {
        QWidget* const focused = QApplication::focusWidget();
        for (TZNGridView* view : {&Teams(), &Runners()}) {
            if (view->isAncestorOf(focused)) return view;
        }
        return focused;
    };
    for (const char* key : {"Tab", "Shift+Tab"}) {
        ClickCell(Teams(), "IdNr");
        QList<QWidget*> stops;
        for (int i = 0; i < moreThanAllStops && !stops.contains(&Teams()); ++i) {
            QWidget* const before = stop();
            const QImage withFocus = before->grab().toImage();
            Press(Window, key);
            if (stop() == before) continue;
            ASSERT_TRUE(stop());
            stops += stop();
            EXPECT_FALSE(stop()->visibleRegion().isEmpty() && !dynamic_cast<TZNGridView*>(stop()))
                << NameOf(stop()).toStdString();
            EXPECT_TRUE(before->grab().toImage() != withFocus) << NameOf(before).toStdString();
        }
        EXPECT_TRUE(stops.contains(&Runners())) << key;
        EXPECT_TRUE(stops.contains(&Teams())) << key;
    }
}

} // namespace
