#include "entries/import/QVRptMldImport.h"
#include "framework/tabledb/DBEngine.h"
#include "support/engine/SecondProcess.h"
#include "support/entries/EntryWindow.h"

#include <thread>

namespace {

std::unique_ptr<TKarteiEngine> peerEngine;
std::unique_ptr<TKarteiTable> peerTeams;

const TPeerAction beginAction("begin import", [](const TPeerArguments& a) {
    peerEngine = std::make_unique<TKarteiEngine>();
    InitDBEngine();
    const char* const table = a.size() > 1 ? a[1].c_str() : "Teiln";
    peerTeams = std::make_unique<TKarteiTable>(QString::fromStdString(a[0]), table);
    peerTeams->Open();
    peerTeams->LockTable();
    return "";
});
const TPeerAction endAction("end import", [](const TPeerArguments&) {
    // Longer than the engine waits for a locked record.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    if (peerTeams->TableName() == "Teiln") {
        peerTeams->Append();
        peerTeams->FieldByName("IdNr").SetValue(2);
        peerTeams->Post();
    }
    peerTeams.reset();
    peerEngine.reset();
    return "";
});

const TPeerAction typeAction("type", [](const TPeerArguments& a) {
    peerEngine = std::make_unique<TKarteiEngine>();
    InitDBEngine();
    peerTeams = std::make_unique<TKarteiTable>(QString::fromStdString(a[0]), "TeilnSt");
    peerTeams->Open();
    peerTeams->Locate("IdNr", std::stoi(a[1]));
    peerTeams->Edit();
    return "";
});
const TPeerAction leaveAction("leave", [](const TPeerArguments&) {
    peerTeams.reset();
    peerEngine.reset();
    return "";
});

class Teams : public EntryTest {
protected:
    Teams() {
        H21 = AddKat("H21", 3);
        D21 = AddKat("D21", 4, {{"Startgeld", 16.0}});
        Altdorf = AddClub("Altdorf", "OLG");
        Bern = AddClub("Bern");
    }
    int AddStaffel(int startNr, const Competition::TValues& values = {}) {
        Competition::TValues all{
            {"StartNr", startNr}, {"KatNr", H21}, {"ClubNr", Altdorf}, {"IstStartgeld", 20.0}};
        all.insert(all.end(), values.begin(), values.end());
        const int team = wk.Add("Teiln", all);
        for (int lNr = 1; lNr <= 3; ++lNr) {
            wk.Add("TeilnSt", {{"StIdNr", team}, {"LNr", lNr}, {"Name", "Meier"}});
        }
        return team;
    }
    QString Teiln() { return Stored("Teiln", "IdNr;StartNr;KatNr;ClubNr;StBez;IstStartgeld"); }

    int H21, D21, Altdorf, Bern;
};

} // namespace

TEST_F(Teams, CanBeEnteredWithKeysOnly) {
    Open();
    Press(window, "Ins");
    EXPECT_EQ(Focused(), "IdNr");
    Press(window, "Tab", "7", "Tab", "H", "Tab", "Altdorf 1", "Tab", "Alt", "Enter");
    EXPECT_EQ(Marks(), QStringList());
    EXPECT_EQ(Teiln(), "1 7 1 1 Altdorf 1 20");
    EXPECT_EQ(Stored("TeilnSt", "StIdNr;LNr;Name"), "1 1 N.N., 1 2 N.N., 1 3 N.N.");

    // The next team starts immediately with the values of the last one.
    Press(window, "Tab", "Tab", "D", "Enter", "Esc");
    EXPECT_EQ(Teiln(), "1 7 1 1 Altdorf 1 20, 2 8 2 1  16");
    EXPECT_EQ(Stored("TeilnSt", "StIdNr;LNr", "StLNr"), "1 1, 1 2, 1 3, 2 1, 2 2, 2 3, 2 4");
    EXPECT_FALSE(window->Geaendert());
    ReOpen();
    EXPECT_EQ(View().RowCount(), 2);
}

TEST_F(Teams, FeesOfClassesChangedOnAnotherPCAreUsed) {
    Open();
    Press(window, "Ins", "Tab", "Tab", "N50");
    AddKat("N50", 2, {{"Startgeld", 30.0}});
    wk.Set("Kat", D21, {{"Startgeld", 18.0}});
    Press(window, "Tab", "Tab", "Alt", "Enter", "Tab", "Tab", "D21", "Enter");
    wk.Set("Kat", D21, {{"Startgeld", 19.0}}); // a new row is already shown
    Press(window, "Tab", "Tab", "Tab", "B", "Enter", "Esc");
    EXPECT_EQ(Stored("Teiln", "KatNr;IstStartgeld"), "3 30, 2 18, 2 19");
}

TEST_F(Teams, AnAdditionalEnterCreatesNoTeam) {
    Open();
    Press(window, "Ins", "Tab", "Tab", "H", "Tab", "Tab", "Alt", "Enter", "Enter");
    ASSERT_EQ(Marks().size(), 1);
    EXPECT_TRUE(Marks()[0].startsWith("Noch nichts eingegeben"));
    EXPECT_EQ(Teiln(), "1 1 1 1  20");
    Type("StBez", "Altdorf 2", "Enter", "Esc"); // the new row is still shown
    EXPECT_EQ(Teiln(), "1 1 1 1  20, 2 2 1 1 Altdorf 2 20");
    Press(window, "Ins", "Enter", "Esc");
    EXPECT_EQ(Teiln(), "1 1 1 1  20, 2 2 1 1 Altdorf 2 20");
    Press(window, "Ins", "Enter", "Tab", "Enter", "Esc"); // Tab shows that the team is wanted
    EXPECT_EQ(Teiln(), "1 1 1 1  20, 2 2 1 1 Altdorf 2 20, 3 3 1 1  20");
}

TEST_F(Teams, AfterAForgottenEnterNoOtherRowChanges) {
    for (int startNr = 1; startNr <= 4; ++startNr) AddStaffel(startNr);
    Open();
    View().FocusRow(0);
    View().FocusColumn(&View().Column("StBez"));
    Press(window, "A", "Down", "B", "Enter", "Down", "C", "Enter", "Down", "D", "Enter");
    Press(window, "F2", "Enter"); // F2 shows that the user has noticed
    EXPECT_EQ(Stored("Teiln", "StartNr;StBez"), "1 A, 2 , 3 , 4 ");

    // The user types a card number, forgets Enter and presses Ins for a new team. Ins is refused.
    // The names that he types for the new team mustn't reach the other runners.
    Press(window, "F8");
    window->tvTeilnSt->FocusColumn(&window->tvTeilnSt->Column("ChipNr"));
    Press(window, "8001", "Ins", "Beat", "Enter", "Carl", "Enter", "F2", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "Name;ChipNr").section(", ", 0, 2), "Meier 8001, Meier , Meier ");
}

TEST_F(Teams, ChangingTheStartNumberMovesTheTeamsTimes) {
    AddStaffel(18);
    wk.Add("FinishLog", {{"ZTyp", 9}, {"StartNr", 18}, {"LNr", 1}, {"Zeit", 3000}});
    wk.Add("FinishLog", {{"ZTyp", 9}, {"StartNr", 18}, {"LNr", 2}, {"Zeit", 6000}});
    // A time without a team.
    wk.Add("FinishLog", {{"ZTyp", 9}, {"StartNr", 21}, {"LNr", 3}, {"Zeit", 9000}, {"FCode", 1}});
    Open();
    Type("StartNr", "21", "Enter");
    EXPECT_EQ(Stored("FinishLog", "StartNr;LNr"), "21 1, 21 2, 21 3");
    Type("StartNr", "18", "Enter");
    EXPECT_EQ(Stored("FinishLog", "StartNr;LNr"), "18 1, 18 2, 21 3");
}

TEST_F(Teams, CanSwapStartNumbersAfterClearingOne) {
    AddStaffel(1);
    AddStaffel(2);
    for (int startNr = 1; startNr <= 2; ++startNr) {
        wk.Add("FinishLog", {{"ZTyp", 9}, {"StartNr", startNr}, {"LNr", 1}, {"FCode", 0}});
    }
    Open();
    View().FocusRow(0);
    AnswerNextBox("Enter");
    Type("StartNr", "Del", "Enter");
    View().FocusRow(1);
    Type("StartNr", "1", "Enter");
    View().FocusRow(0);
    Type("StartNr", "2", "Enter");
    EXPECT_EQ(Stored("Teiln", "StartNr"), "2, 1");
    EXPECT_EQ(Stored("FinishLog", "StartNr"), ", 1"); // without a team rather than with a wrong one
}

TEST_F(Teams, WaitWhileAnotherPCImports) {
    AddStaffel(1);
    Open();
    TSecondProcess peer;
    EXPECT_EQ(peer.Call("begin import", {wk.Verz().toStdString()}), "");
    peer.Start("end import");
    Press(window, "Ins", "Tab", "Tab", "H", "Tab", "A", "Tab", "Alt", "Enter");
    EXPECT_EQ(peer.Result(), "");
    EXPECT_EQ(Stored("Teiln", "IdNr;StBez"), "1 , 2 , 3 A");
}

TEST_F(Teams, ChangesOfRunnersAndClubsAlsoWaitForAnImport) {
    AddStaffel(1);
    Open();
    Type("KatNr", "D", "Enter");
    const auto duringImport = [this](const std::string& table, const auto&... keys) {
        TSecondProcess peer;
        EXPECT_EQ(peer.Call("begin import", {wk.Verz().toStdString(), table}), "");
        peer.Start("end import");
        Press(window, keys...);
        EXPECT_EQ(peer.Result(), "");
        EXPECT_EQ(ShownBoxes().join('|'), "");
    };
    duringImport("TeilnSt", "H", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "LNr;Name", "StLNr"), "1 Meier, 2 Meier, 3 Meier");
    duringImport("TeilnSt", "Ins", "Tab", "Tab", "H", "Tab", "A", "Tab", "Alt", "Enter", "Esc");
    EXPECT_EQ(Stored("TeilnSt", "StIdNr;LNr").section(", ", 3), "2 1, 2 2, 2 3");

    AnswerNextBox("Ja");
    Press(window, "Ins", "Tab", "Tab", "H", "Tab", "B", "Tab", "Olten, OLV", "Tab");
    ShownBoxes();
    duringImport("Club", "Enter");
    EXPECT_EQ(Stored("Club", "Ort;Abk").section(", ", -1), "Olten OLV");
    EXPECT_EQ(Stored("Teiln", "StBez").section(", ", -1), "B");

    Press(window, "Esc");
    AnswerNextBox("Ja");
    TSecondProcess peer;
    EXPECT_EQ(peer.Call("begin import", {wk.Verz().toStdString(), "TeilnSt"}), "");
    peer.Start("end import");
    Press(window, "Ctrl+Del");
    EXPECT_EQ(peer.Result(), "");
    EXPECT_EQ(Stored("Teiln", "IdNr"), "1, 2");
}

TEST_F(Teams, KeepTheirClassWhileAnotherPCEditsARunnerToBeDeleted) {
    AddStaffel(1);
    AddKat("D14", 2);
    Open();
    TSecondProcess peer;
    EXPECT_EQ(peer.Call("type", {wk.Verz().toStdString(), "3"}), "");
    const auto save = [&](const QStringList& answers, const char* key) {
        for (const QString& answer : answers) AnswerNextBox(answer);
        Press(window, key);
    };
    View().FocusColumn(&View().Column("KatNr"));
    Press(window, "D14");
    save({"Ja", "Enter"}, "Enter");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Zugriffskonflikt"));
    EXPECT_TRUE(window->Geaendert());
    EXPECT_EQ(Stored("Teiln", "KatNr"), "1");
    Press(window, "Esc");
    EXPECT_EQ(View().FocusedValue("KatNr"), 1);
    Press(window, "D14");
    save({"Ja", "Enter"}, "Enter");
    EXPECT_EQ(peer.Call("leave"), "");
    save({"Ja"}, "Enter");
    EXPECT_EQ(Stored("Teiln", "KatNr;StartNr"), "3 1");
    EXPECT_EQ(Stored("TeilnSt", "LNr"), "1, 2");
}

TEST_F(Teams, KeepTheirClassWhileAnotherPCEditsARunnerWhoseStartChanges) {
    const int team = AddStaffel(1, {{"Start2", Zeit::Notstart}});
    const int D14 = AddKat("D14", 3);
    Open();
    TSecondProcess peer;
    EXPECT_EQ(peer.Call("type", {wk.Verz().toStdString(), "2"}), "");
    View().FocusColumn(&View().Column("KatNr"));
    AnswerNextBox("Enter");
    Press(window, "D14", "Enter");
    const QString message = ShownBoxes().last();
    EXPECT_TRUE(message.startsWith("Zugriffskonflikt"));
    EXPECT_FALSE(message.contains("PC:")); // this PC has locked the team itself
    EXPECT_TRUE(window->Geaendert());
    EXPECT_EQ(wk.Value("Teiln", team, "KatNr"), H21);
    EXPECT_EQ(peer.Call("leave"), "");
    Press(window, "Enter");
    EXPECT_EQ(ShownBoxes().join('|'), "");
    EXPECT_EQ(wk.Value("Teiln", team, "KatNr"), D14);
}

// The class D14 has other courses. Moving the team to D14 deletes the forkings of all its runners.
// While another PC edits one of these runners, this isn't possible.
TEST_F(Teams, KeepTheirClassWhileAnotherPCEditsAnExtraRunner) {
    const int team = AddStaffel(1);
    const int bahn = wk.Add("Bahnen", {{"Bez", "Lang"}, {"AnzVar", 2}, {"SimpleModus", true}});
    wk.Set("Kat", H21, {{"Xtra2", true}, {"BahnNr2", bahn}});
    const int D14 = AddKat("D14", 3, {{"Xtra2", true}});
    const int xtra =
        wk.Add("TeilnSt", {{"StIdNr", team}, {"LNr", 201}, {"Xtra", true}, {"TbNr", 2}});
    Open();
    TSecondProcess peer;
    EXPECT_EQ(peer.Call("type", {wk.Verz().toStdString(), std::to_string(xtra)}), "");
    View().FocusColumn(&View().Column("KatNr"));
    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    Press(window, "D14", "Enter");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Zugriffskonflikt"));
    EXPECT_TRUE(window->Geaendert());
    EXPECT_EQ(wk.Value("Teiln", team, "KatNr"), H21);
    EXPECT_EQ(peer.Call("leave"), "");
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "KatNr"), D14);
    EXPECT_EQ(wk.Value("TeilnSt", xtra, "TbNr"), QVariant());
}

TEST_F(Teams, AreNotDeletedWhileAnotherPCEditsARunner) {
    AddStaffel(1);
    Open();
    TSecondProcess peer;
    EXPECT_EQ(peer.Call("type", {wk.Verz().toStdString(), "2"}), "");
    AnswerNextBox("Ja"); // the window doesn't wait for the other PC
    AnswerNextBox("Enter");
    Press(window, "Ctrl+Del");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Zugriffskonflikt"));
    EXPECT_EQ(wk.Count("TeilnSt"), 3);
}

TEST_F(Teams, ProposedNumbersTakenByOtherPCsAreReplaced) {
    Open();
    Press(window, "Ins", "Tab", "Tab", "H", "Tab", "Altdorf 1", "Tab", "Alt");
    AddStaffel(1);
    Press(window, "Enter");
    Press(window, "F8", "Huber", "Enter"); // without reading the message
    EXPECT_EQ(Stored("TeilnSt", "StIdNr;Name"),
              "1 Meier, 1 Meier, 1 Meier, 2 Huber, 2 N.N., 2 N.N.");
    QWidget* const notice = FindPart(window, "ZNMessageDlgForm");
    ASSERT_TRUE(notice);
    EXPECT_EQ(FindPart<QLabel>(notice, "lblText")->text(),
              "Statt 1 jetzt 2  OLG Altdorf Altdorf 1  H21");
    Click(FindPart(notice, "btn_OK"));
    EXPECT_EQ(Teiln(), "1 1 1 1  20, 2 2 1 1 Altdorf 1 20");
    Press(window, "Ins", "Tab", "3"); // same as the proposed number
    AddStaffel(3);
    Press(window, "Enter");
    EXPECT_EQ(Marks(), QStringList("Startnummer schon vorhanden"));
    Press(window, "Esc");

    Click(window->miNeuerClub);
    AddClub("Cham");
    Click(FindPart(window, "fld_ClubOrt"));
    AnswerNextBox("Ja");
    Press(window, "Ctrl+A", "Dorf", "Enter");
    EXPECT_EQ(Marks(), QStringList());
    EXPECT_EQ(Stored("Club", "ClubNr;Ort"), "1 Altdorf, 2 Bern, 3 Cham, 4 Dorf");
}

// The new row may be shown for an hour before the next team is typed.
TEST_F(Teams, TheProposedNumberIsUpdatedWhenTypingBegins) {
    AddStaffel(1);
    Open();
    Press(window, "Ins");
    EXPECT_EQ(View().FocusedValue("StartNr"), 2);
    AddStaffel(2);
    Type("StBez", "B");
    EXPECT_EQ(View().FocusedValue("StartNr"), 3);
    Press(window, "Enter");
    EXPECT_EQ(ShownBoxes(), QStringList());
    EXPECT_EQ(Stored("Teiln", "StartNr;StBez"), "1 , 2 , 3 B");
}

TEST_F(Teams, ClubsAreFoundByName) {
    const int team = AddStaffel(1, {{"ClubNr", Bern}});
    AddClub("OLG Uri");
    Open();
    AnswerNextBox("Ja"); // with its runners
    Type("ClubNr", "olg altdorf", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "ClubNr"), Altdorf);

    AnswerNextBox("Nein");
    Type("ClubNr", "Olten", "Tab"); // first proposes "OLG Uri"
    EXPECT_EQ(Focused(), "ClubNr");
    AnswerNextBox("Ja");
    Press(window, "Tab");
    EXPECT_TRUE(window->spClubDetails->IsNewRecord());
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(Marks(), QStringList());
    const int neu = wk.Value("Teiln", team, "ClubNr").toInt();
    EXPECT_EQ(wk.Value("Club", neu, "Ort"), "Olten");
}

TEST_F(Teams, AnUnknownClassNameIsMarkedAndSelectsNoOtherClass) {
    AddStaffel(1);
    AddKat("OL", 1);
    Open();
    Press(window, "Ins");
    Type("ClubNr", "Bern");
    for (const char* key : {"Enter", "Tab"}) { // first proposes "OL"
        Type("KatNr", "OFF", key);
        EXPECT_EQ(Marks(), QStringList("KatKurz unbekannt"));
        EXPECT_EQ(Focused(), "KatNr");
    }
    EXPECT_EQ(wk.Count("Teiln"), 1);
    const int off = AddKat("OFFEN", 1); // on the other PC
    Press(window, "Ctrl+A", "OF", "Enter");
    EXPECT_EQ(Marks(), QStringList());
    EXPECT_EQ(wk.Value("Teiln", 2, "KatNr"), off);
}

using NewCompetition = EntryTest;
TEST_F(NewCompetition, ATeamNeedsAClassFirst) {
    AddClub("Altdorf");
    Open();
    Press(window, "Ins", "Altdorf 1", "Enter");
    ASSERT_EQ(Marks().size(), 1);
    EXPECT_TRUE(Marks()[0].startsWith("Legen Sie zuerst eine Kategorie an"));
}

TEST_F(Teams, TheClubSelectedLastIsStored) {
    const int team = AddStaffel(1, {{"ClubNr", Bern}});
    Open();
    const auto typeIn = [this](const char* edit, const char* text) {
        Click(FindPart(window, edit));
        Press(window, "Ctrl+A", text);
    };
    const QString clubs = Stored("Club", "ClubNr;Ort");
    Click(window->miNeuerClub);
    typeIn("fld_ClubOrt", "Olten");
    AnswerNextBox("Ja");
    Type("ClubNr", "olg altdorf", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "ClubNr"), Altdorf);
    EXPECT_EQ(Stored("Club", "ClubNr;Ort"), clubs);

    // A corrected club is saved even if the team changes to another one.
    typeIn("fld_ClubRegion", "Uri");
    AnswerNextBox("Ja");
    Type("ClubNr", "Bern", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "ClubNr"), Bern);
    EXPECT_EQ(wk.Value("Club", Altdorf, "Region"), "Uri");
    EXPECT_EQ(wk.Value("Club", Bern, "Region").toString(), "");

    typeIn("fld_ClubOrt", "Olten");
    Press(window, "Esc");
    EXPECT_FALSE(window->Geaendert());
    EXPECT_EQ(FindPart<TZNCustomEdit>(window, "fld_ClubOrt")->text(), "Bern");
}

TEST_F(Teams, TypingInANewRowStartsWithTheStartNumber) {
    Open();
    Press(window, "Ins", "17", "Tab", "H", "Tab", "Altdorf 1", "Tab", "Alt", "Enter", "Esc");
    EXPECT_EQ(Teiln(), "1 17 1 1 Altdorf 1 20");
}

// Types three entries without the mouse: each team, then its runners.
TEST_F(Teams, CanBeTypedOneAfterAnotherWithTheirRunners) {
    Open();
    const auto typeTeam = [this](const QString& name) {
        Press(window, "Ins", "Tab", "Tab", "H", "Tab", name, "Tab", "Alt", "Enter", "F8");
    };
    typeTeam("Altdorf 1");
    Press(window, "Meier", "Tab", "Eva", "Tab", "1990", "Tab", "W", "Tab", "101", "Tab", "Tab");
    Press(window, "Huber", "Tab", "Urs", "Tab", "1991", "Tab", "Tab", "102", "Enter");
    Press(window, "Moser", "Tab", "Max", "Tab", "Tab", "Tab", "103", "Tab", "Tab");
    typeTeam("Altdorf 2");
    Press(window, "Vogel", "Tab", "Ida", "Enter"); // the other runners are still unknown
    Press(window, "F8");
    typeTeam("Altdorf 3");
    Press(window, "Egli", "Down", "Frei", "Down", "Graf", "Enter");
    EXPECT_EQ(Marks(), QStringList());
    EXPECT_FALSE(window->Geaendert());
    EXPECT_EQ(Teiln(), "1 1 1 1 Altdorf 1 20, 2 2 1 1 Altdorf 2 20, 3 3 1 1 Altdorf 3 20");

    GetDefaultEngine().OpenSession("PC 2");
    TKarteiTable other = wk.Table("TeilnSt");
    other.SetSessionName("PC 2");
    QStringList runners;
    for (other.Open(); !other.Eof(); other.Next()) {
        QStringList values;
        for (const char* field : {"StIdNr", "Name", "Vorname", "Jgg", "ChipNr"}) {
            values += other.FieldByName(field).AsString();
        }
        runners += values.join(' ').trimmed();
    }
    EXPECT_EQ(runners.join(", "), "1 Meier Eva 1990 101, 1 Huber Urs 1991 102, 1 Moser Max  103, "
                                  "2 Vogel Ida, 2 N.N., 2 N.N., 3 Egli, 3 Frei, 3 Graf");
}

// F8 discards a new row only if it is empty.
TEST_F(Teams, F8KeepsInputInANewRow) {
    Open();
    Press(window, "Ins", "Tab", "Tab", "H", "Tab", "Altdorf 1", "Tab", "Alt", "Enter");
    Press(window, "Tab", "Tab", "Tab", "Altdorf 2", "F8");
    EXPECT_TRUE(window->Geaendert());
    Press(window, "Enter", "F8");
    EXPECT_EQ(View().FocusedValue("IdNr"), 2);
    EXPECT_EQ(window->tvTeilnSt->FocusedColumn()->FieldName(), "Name");
    Press(window, "Huber", "Enter", "F8", "Ins", "F8");
    EXPECT_FALSE(window->Geaendert());
    EXPECT_EQ(Teiln(), "1 1 1 1 Altdorf 1 20, 2 2 1 1 Altdorf 2 20");
}

// F8 is pressed after the question for a new club, when the team isn't saved yet.
TEST_F(Teams, F8SavesANewClubBeforeSelectingTheRunners) {
    Open();
    AnswerNextBox("Ja");
    Press(window, "Ins", "Tab", "Tab", "H", "Tab", "Cham 1", "Tab", "Cham", "Enter", "F8");
    Press(window, "Moser", "Enter");
    EXPECT_EQ(Stored("Club", "Ort").section(", ", -1), "Cham");
    EXPECT_EQ(window->tvTeilnSt->Value(window->tvTeilnSt->RecordAt(0), "Name"), "Moser");
}

// A click on another team must not discard a typed runner.
TEST_F(Teams, CannotBeLeftWhileARunnerIsChanged) {
    AddStaffel(1);
    AddStaffel(2);
    Open();
    Type(*window->tvTeilnSt, "Name", "Huber");
    const QPoint below = View().CellRect(View().RecordAt(1), View().Column("StBez")).center();
    QWidget* cell = View().childAt(below);
    ClickAt(cell, cell->mapFrom(&View(), below));
    EXPECT_EQ(View().FocusedValue("IdNr"), 1);
    EXPECT_TRUE(Marks().join("").startsWith("Bitte Aenderungen Speichern"));
    Press(window, "Enter");
    EXPECT_EQ(wk.Value("TeilnSt", 1, "Name"), "Huber");
}

TEST_F(Teams, InvalidTeamsAreNotSaved) {
    AddStaffel(7);
    const QString before = Teiln();
    struct TCase {
        const char* Column;
        QStringList Keys;
        const char* Mark;
    };
    const TCase cases[] = {
        {"StartNr", {"7"}, "Startnummer schon vorhanden"},
        {"KatNr", {"Del"}, "Eingabe fehlt"},
        {"ClubNr", {"Del"}, "Eingabe fehlt"},
        {"IstStartgeld", {"Del"}, "Eingabe fehlt"},
    };
    Open();
    for (const TCase& c : cases) {
        SCOPED_TRACE(c.Column);
        Press(window, "Ins");
        Type(c.Column, c.Keys[0], "Enter");
        EXPECT_EQ(Marks(), QStringList(c.Mark));
        EXPECT_EQ(Focused(), c.Column);
        EXPECT_TRUE(window->Geaendert());
        EXPECT_EQ(Teiln(), before);
        Press(window, "Esc");
        EXPECT_EQ(Marks(), QStringList());
    }
}

TEST_F(Teams, TeamsWithoutAClubCanBeSaved) {
    const int team = AddStaffel(7);
    wk.Set("Teiln", team, {{"ClubNr", {}}});
    Open();
    Type("StBez", "Hinterhof", "Enter");
    EXPECT_EQ(Marks(), QStringList());
    EXPECT_EQ(wk.Value("Teiln", team, "StBez"), "Hinterhof");
}

TEST_F(Teams, StartNumberCanBeOmittedAfterAQuestion) {
    Open();
    Press(window, "Ins");
    Type("KatNr", "H");
    Type("ClubNr", "B");
    Type("StartNr", "Del");
    AnswerNextBox("Nein");
    Press(window, "Enter");
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
    EXPECT_EQ(wk.Count("Teiln"), 0);
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(Teiln(), "1  1 2  20");
    ShownBoxes();
    Press(window, "Esc");
    Type("StBez", "Bern 1", "Enter"); // it had no number before
    EXPECT_EQ(ShownBoxes(), QStringList());
    Type("StartNr", "7", "Enter");
    AnswerNextBox("Ja");
    Type("StartNr", "Del", "Enter");
    EXPECT_EQ(ShownBoxes().size(), 1);
    EXPECT_EQ(Teiln(), "1  1 2 Bern 1 20");

    // If bib numbers are hidden, the program doesn't ask whether to save the new team without one.
    Click(window->miWorkGridLayout);
    Click(FindPart(window, "miLayoutVoranmeldungen"));
    Press(window, "Ins");
    Type("StBez", "Bern 2", "Enter");
    EXPECT_EQ(Teiln(), "1  1 2 Bern 1 20, 2  1 2 Bern 2 20");
}

TEST_F(Teams, ChangingTheNumberOfATeamWithForksNeedsAnAnswer) {
    const int bahn = wk.Add("Bahnen", {{"Bez", "Lang"}, {"AnzTb", 1}, {"AnzVar", 3}});
    wk.Set("Kat", H21, {{"BahnNr1", bahn}});
    for (const int startNr : {11, 12}) AddStaffel(startNr);
    wk.Set("TeilnSt", 4, {{"Var", "B"}});
    Open();
    Type("StartNr", "21", "Enter", "Down"); // no forks assigned
    EXPECT_EQ(ShownBoxes(), QStringList());
    AnswerNextBox("Enter"); // Enter means No
    Type("StartNr", "999", "Enter");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Die Gabelungen gehen mit der Staffel"));
    EXPECT_EQ(Stored("Teiln", "StartNr"), "21, 12");
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(Stored("Teiln", "StartNr"), "21, 999");
}

TEST_F(Teams, ChangingTheClassAddsOrDeletesRunners) {
    const int team = AddStaffel(1);
    Open();
    Type("KatNr", "D", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "IstStartgeld"), 16.0);
    EXPECT_EQ(Stored("TeilnSt", "LNr;Name", "StLNr"), "1 Meier, 2 Meier, 3 Meier, 4 N.N.");
    Type("KatNr", "H", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "LNr;Name", "StLNr"), "1 Meier, 2 Meier, 3 Meier");
}

TEST_F(Teams, TheSameNameInTheNewClassNeedsAnAnswer) {
    const int team = AddStaffel(1, {{"StBez", "1"}});
    const int other = AddStaffel(2, {{"StBez", "1"}, {"KatNr", D21}});
    Open();
    AnswerNextBox("Nein");
    Type("KatNr", "D", "Enter", "Esc", "Esc");
    EXPECT_THAT(ShownBoxes().join('|').toStdString(), testing::HasSubstr("mit diesem Namen"));
    EXPECT_EQ(wk.Value("Teiln", team, "KatNr"), H21);
    for (const int each : {team, other}) wk.Set("Teiln", each, {{"StBez", {}}});
    Press(window, "F5");
    Type("KatNr", "D", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "KatNr"), D21);
}

TEST_F(Teams, ASecondTeamOfTheSameNameNeedsAnAnswer) {
    wk.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
    AddStaffel(1, {{"StBez", "1"}});
    const int place = AddStaffel(2, {{"ClubNr", 0}, {"StBez", "1"}, {"IstStartgeld", {}}});
    Open();
    View().FocusRow(1);
    AnswerNextBox("Enter");
    Type("ClubNr", "Alt", "Enter");
    EXPECT_THAT(ShownBoxes().join('|').toStdString(), testing::HasSubstr("mit diesem Namen"));
    EXPECT_EQ(wk.Value("Teiln", place, "ClubNr"), 0);
    Type("StBez", "2", "Enter");
    EXPECT_EQ(wk.Value("Teiln", place, "ClubNr"), Altdorf);
    EXPECT_EQ(ShownBoxes(), QStringList());
}

TEST_F(Teams, VacantPlaceGetsItsFeeWhenATeamTakesIt) {
    wk.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
    const int team = AddStaffel(1, {{"ClubNr", 0}, {"IstStartgeld", {}}});
    Open();
    Type("StBez", "frei", "Enter");
    EXPECT_EQ(Teiln(), "1 1 1 0 frei ");
    Type("ClubNr", "B", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "IstStartgeld"), 20.0);
}

TEST_F(Teams, TypedFeeForAVacantPlaceIsKept) {
    wk.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
    const int team = AddStaffel(1, {{"ClubNr", 0}, {"IstStartgeld", {}}});
    Open();
    Type("ClubNr", "B");
    Type("IstStartgeld", "5", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "IstStartgeld"), 5.0);

    const QRect fee = View().CellRect(View().RecordAt(0), View().Column("IstStartgeld"));
    ClickAt(View().Site(), fee.center(), Qt::LeftButton, 2);
    Press(window, "45,50", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "IstStartgeld"), 45.5);
}

TEST_F(Teams, TeamOfAdditionalCardsIsProtected) {
    wk.Add("Kat", {{"KatNr", ReserveKatNr}, {"KatKurz", "Res"}, {"AnzL", 1}});
    wk.Add("Club", {{"ClubNr", BckClubNr}, {"Ort", "Additional Chip"}});
    AddStaffel(7);
    AddStaffel(7, {{"KatNr", ReserveKatNr}, {"ClubNr", BckClubNr}, {"IstStartgeld", {}}});
    AddStaffel(8);
    const QString before = Teiln();
    Open();
    const auto refuses = [&](const QString& text, const QStringList& keys) {
        AnswerNextBox("Enter");
        for (const QString& key : keys) Press(window, key);
        EXPECT_TRUE(ShownBoxes().last().contains(text)) << text.toStdString();
        Press(window, "Esc");
        EXPECT_EQ(Teiln(), before);
    };
    // The first team has additional cards.
    Type("StartNr", "9");
    refuses("Die Startnummer darf nicht geaendert werden", {"Enter"});
    AnswerNextBox("Ja");
    refuses("Es darf nicht geloescht werden", {"Ctrl+Del"});
    // The second team is the reserve team that holds these additional cards.
    Press(window, "Down");
    Type("StBez", "x");
    refuses("darf nicht geaendert werden", {"Enter"});
    AnswerNextBox("Ja");
    refuses("darf nicht geloescht werden", {"Ctrl+Del"});
    // No other team can select the club "Additional Chip", to which the reserve team belongs.
    Press(window, "Down");
    Type("ClubNr", "Add", "Enter");
    EXPECT_EQ(Marks(), QStringList("Club-Nr. unzulaessig"));
    Press(window, "Esc", "Up", "Up");
    Type("StBez", "Altdorf 1", "Enter");
    EXPECT_EQ(wk.Value("Teiln", 1, "StBez"), "Altdorf 1");
}

TEST_F(Teams, AreDeletedWithTheirRunners) {
    const int first = AddStaffel(1);
    AddStaffel(2);
    wk.Add("Chip", {{"IdNr", 1}, {"TbNr", 1}});
    Open();
    AnswerNextBox("Nein");
    Press(window, "Ctrl+Del");
    EXPECT_EQ(wk.Count("Teiln"), 2);
    AnswerNextBox("Ja");
    Press(window, "Ctrl+Del");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Staffel wirklich loeschen?\n"));
    EXPECT_EQ(wk.Find("Teiln", "IdNr", first), -1);
    EXPECT_EQ(Stored("TeilnSt", "StIdNr"), "2, 2, 2");
    EXPECT_EQ(wk.Count("Chip"), 0);
    EXPECT_EQ(View().FocusedValue("IdNr"), 2);
}

TEST_F(Teams, ChangesOfAnotherPCAreKept) {
    const int team = AddStaffel(1);
    Open();
    GetDefaultEngine().OpenSession("PC 2");
    TKarteiTable other = wk.Table("Teiln");
    other.SetSessionName("PC 2");
    other.Open();
    other.Edit();
    // While the record is locked, nothing can be typed or deleted.
    AnswerNextBox("Enter");
    Type("StBez", "x");
    EXPECT_FALSE(window->Geaendert());
    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    Press(window, "Ctrl+Del");
    EXPECT_EQ(wk.Count("TeilnSt"), 3);
    // The other PC changes the bib number, and this PC changes the team's designation. Both changes
    // are kept.
    other.FieldByName("StartNr").SetValue(55);
    other.Post();
    Type("StBez", "x", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "StartNr"), 55);
    EXPECT_EQ(wk.Value("Teiln", team, "StBez"), "x");
}

// A finish was stored after the window had read the team.
TEST_F(Teams, AreNotDeletedIfAnotherPCHasChangedThem) {
    const int team = AddStaffel(1);
    Open();
    wk.Set("Teiln", team, {{"Ziel1", 30 * Zeit::Minute}});
    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    Press(window, "Ctrl+Del");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Daten wurden im Netzwerk geaendert"));
    EXPECT_EQ(wk.Count("TeilnSt"), 3);
    AnswerNextBox("Ja");
    Press(window, "F5", "Ctrl+Del");
    EXPECT_EQ(wk.Count("Teiln") + wk.Count("TeilnSt"), 0);
}

// Saves pictures for visual checks in both languages.
TEST_F(Teams, Pictures) {
    AddStaffel(1, {{"StBez", "Altdorf 1"}});
    AddStaffel(2, {{"StBez", "Altdorf 2"}});
    TMLTranslator translator(&Main);
    for (const int language : {2, 3}) {
        translator.SetLanguage(language);
        Open();
        const QString name = QString("entry-%1-").arg(language);
        Picture(window, name + "teams");
        Click(window->miWorkGridLayout);
        Picture(window, name + "layout");
        window->FocusForm();
        GoTo(TQVMldTeilnehmerForm::vwClub);
        Picture(window, name + "clubs");
        GoTo(TQVMldTeilnehmerForm::vwKat);
        Picture(window, name + "classes");
        Close();
    }
}
