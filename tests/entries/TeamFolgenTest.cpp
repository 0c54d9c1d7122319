// What follows when a team gets another class, comes, goes or gives up its place.
#include "entries/rules/TeamFolgen.h"

#include "data/rules/names/VakantClub.h"
#include "entries/import/QVRptMldImport.h"
#include "startlists/rules/Notstart.h"
#include "support/data/Race.h"
#include "support/entries/EntryWindow.h"
#include "support/imports/ImportRun.h"

// --- Which starts it has there, during or after the race ---

namespace {

constexpr char Race[] = R"(
    Restart AnzL=3 NotStartZ13=100 RestartZ3=90 RestartL3=90000
        First    30 58 110 Start3=90
        Chased   30 60 120 Start3=92
        Waiting  30 60 -   Start3=92
        Late     30 80 M120
        Behind   30 80 M-
        Fixed    30 60 M120
    Mass AnzL=3 NotStartZ13=110
        Marked   30 60 M120
        Ready    30 60 M-
        Relayed  30 60 120
        Handed   30 60 -
    Free AnzL=3
    Later AnzL=3 NotStartZ13=130 RestartZ3=95 RestartL3=90000
        Leader   30 57 125 Start3=95
    Planned AnzL=3 NotStartZ13=130 RestartZ3=95
    Chase AnzL=3 RestartZ3=95 RestartL3=90000
        Hunter   30 57 125 Start3=95
)";

// What the calculation gave the team in its class.
int BerechnetOf(const QString& team) {
    if (team == "Late" || team == "Behind") return Zeit::Notstart;
    const std::map<QString, const char*> starts{
        {"First", "90"}, {"Chased", "92"}, {"Waiting", "92"}, {"Leader", "95"}, {"Hunter", "95"}};
    const auto start = starts.find(team);
    return start == starts.end() ? Zeit::Keine : RaceTime(start->second);
}

class KatWechsel : public testing::Test {
protected:
    KatWechsel() {
        AddRace(Wk, Race);
        Kats.Open();
        for (int team = 1; team <= Wk.Count("Teiln"); ++team) {
            GoTo(team);
            Staffeln.TeilnSt.SetValues(Staffeln.TeilnSt.FieldList("Start"),
                                       {BerechnetOf(Wk.Value("Teiln", team, "StBez").toString())});
        }
    }

    // The start of leg 3 after the team has been in these classes.
    QString StartIn(const char* team, const QString& kats) {
        const int idNr = Wk.Find("Teiln", "StBez", team);
        for (const QString& kat : kats.split(' ')) {
            GoTo(idNr);
            TOwnTable& teams = Staffeln.Teiln;
            const TTeamFolgen folgen(teams, std::set{idNr});
            teams.SetValues(teams.FieldList("KatNr"), {Wk.Find("Kat", "KatKurz", kat)});
            folgen.Follow(teams, Kats);
        }
        const int start = Wk.Value("Teiln", idNr, "Start3").toInt();
        return start == Zeit::Notstart ? "M" : RaceText(start);
    }
    void GoTo(int team) {
        Staffeln.Teiln.Locate("IdNr", team);
        Staffeln.TeilnSt.Locate("StIdNr;LNr", QVariantList{team, 3});
    }

    const Competition Wk = Competition::With();
    TKarteiTable Kats = Wk.Table("Kat");
    TStaffelTables Staffeln{Wk.Verz()};
};

} // namespace

TEST_F(KatWechsel, TheStartFollowsFromTheClassAndComesBackWithIt) {
    const struct {
        const char *Team, *Class, *There, *Back;
    } cases[]{
        {"Chased", "Mass", "60", "92"},
        {"Chased", "Free", "60", "92"},
        {"Chased", "Later", "92", "92"}, // by that he has gone
        {"Chased", "Free Later", "92", "92"},
        {"Waiting", "Free", "60", "92"},
        {"Waiting", "Later", "98", "92"},
        {"Waiting", "Planned", "-", "92"}, // until that is calculated
        {"Waiting", "Free Later", "98", "92"},
        {"Late", "Mass", "80", "M"},
        {"Late", "Free", "80", "M"},
        {"Late", "Later", "M", "M"},
        {"Behind", "Free", "80", "M"},
        {"Behind", "Later", "M", "M"},
        {"Fixed", "Mass", "M", "M"},
        {"Marked", "Later", "M", "M"},
        {"Fixed", "Free", "60", "M"},
        {"Marked", "Free", "60", "M"},
        {"Marked", "Free Planned", "M", "M"},
        {"Ready", "Chase", "98", "M"},
        {"Relayed", "Free", "60", "60"},
        {"Relayed", "Later", "60", "60"},
        {"Handed", "Later", "98", "60"},
    };
    for (const auto& c : cases) {
        const QString own =
            QString("Marked Ready Relayed Handed").contains(c.Team) ? "Mass" : "Restart";
        EXPECT_EQ(StartIn(c.Team, c.Class), c.There) << c.Team << " in " << c.Class;
        EXPECT_EQ(StartIn(c.Team, own), c.Back) << c.Team << " back from " << c.Class;
    }
}

TEST_F(KatWechsel, TheCardsAsTheyAreCheckedThereDecideWhoRestarts) {
    const auto forget = qScopeGuard([] { TLaterStarts::NewCheck = nullptr; });
    TLaterStarts::NewCheck = [this] {
        return [this](int team, const TFormerLegs&) { Wk.Set("Teiln", team, {{"NCKen1", 0}}); };
    };
    const int team = Wk.Find("Teiln", "StBez", "Waiting");
    StartIn("Waiting", "Free");
    Wk.Set("Teiln", team, {{"NCKen1", Wertung::Fehlstempel}}); // on the course there
    EXPECT_EQ(StartIn("Waiting", "Restart"), "92");
}

TEST_F(KatWechsel, WhoIsPutIntoAMassStartThereIsInItByAPersonsWord) {
    StartIn("Behind", "Mass");
    const int team = Wk.Find("Teiln", "StBez", "Behind");
    TNotstartFixer(Staffeln.Teiln, Kats).SetFixed(team, 3, true);
    const std::vector<TFixedStart> starts =
        FixedStartsOf(Staffeln.Teiln, Wk.Find("Kat", "KatKurz", "Mass"));
    const auto own = std::ranges::find(starts, team, &TFixedStart::StIdNr);
    ASSERT_NE(own, starts.end());
    EXPECT_FALSE(own->IsBerechnet); // removing the mass start releases him
}

// --- The same whichever command does it ---

namespace {

// H35 restarts behind the leg that H21 doesn't have.
constexpr char Staffeln[] = R"(
    H21 AnzL=2 Vakant=1 NotStartZ12=50
        Ran    30 M60
        Read   - M-
        Place  - -
    H35 AnzL=3 Vakant=0 RestartZ3=90 RestartL3=90000
        Leader 30 57 125 Start3=95
    D21 AnzL=2 Vakant=2
        Late   - -
)";
constexpr int Ran = 1, Read = 2, Place = 3, Late = 5;

struct TCommand {
    const char *Name, *Does;
    int Team;
    const char* Follows; // planned places by class, starts of legs 2 and 3, whose cards are checked
};

class TeamFolgen : public ImportTest, public testing::WithParamInterface<TCommand> {
protected:
    TeamFolgen() {
        AddRace(WK, Staffeln);
        TKarteiTable clubs = WK.Table("Club");
        clubs.Open();
        CheckVakantClub(clubs);
        const int club = WK.Add("Club", {{"Ort", "Altdorf"}});
        for (int team = 1; team <= WK.Count("Teiln"); ++team) {
            const bool isPlace = team == Place;
            WK.Set("Teiln", team,
                   {{"StartNr", team},
                    {"ClubNr", isPlace ? VakantClubNr : club},
                    {"IstStartgeld", isPlace ? QVariant() : 20.0}});
        }
        WK.Set("TeilnSt", WK.Find("TeilnSt", "Name", "Leader3"), {{"Start", 95 * Zeit::Minute}});
        WK.Add("Chip", {{"IdNr", WK.Find("TeilnSt", "Name", "Read2")}, {"TbNr", 1}});
        WK.Daten().ChipOptions.ChipOptionsOK = true;
        WK.Daten().WriteWKCfg(0);
        QFile::remove(GetFormIniDateiName(2010));
        TLaterStarts::NewCheck = [this] {
            return [this](int team, const TFormerLegs&) {
                WK.Set("Teiln", team, {{"NCKommentar", "x"}}); // nobody holds it up
                checked_ += QString::number(team);
            };
        };
    }
    ~TeamFolgen() override {
        TLaterStarts::NewCheck = nullptr;
        FreeForm(desk_);
        Settle();
    }

    void Do(const QString& command, int team) {
        if (command == "import") return Import(iaUpdate, team, "H35");
        if (command == "import all anew") return Import(iaNeu, team, "H21");
        desk_ = CreateForm<TEntryWindow>(&Main);
        desk_->show();
        SendMsg(desk_, TAfterVisibleMsg());
        desk_->WorkDB.Locate("IdNr", team);
        Settle();
        const bool isAsked = command != "merge" && (command != "save" || team == Ran);
        if (isAsked) AnswerNextBox("Ja");
        if (command == "delete") {
            Click(desk_->miDelete);
        } else if (command == "vacate") {
            Click(desk_->miVakant);
        } else if (command == "merge") {
            InNextDialog([](TZNForm* dialog) {
                for (const auto& [field, kat] :
                     {std::pair("fld_KatVon", "H21"), {"fld_KatNach", "H35"}}) {
                    auto* const box = FindPart<TZNCombobox>(dialog, field);
                    box->setCurrentIndex(box->findText(kat));
                }
                AnswerNextBox("Ja");
                AnswerNextBox("Enter");
                Press(dialog, "Enter");
            });
            Click(desk_->miMoveKat);
        } else {
            TZNGridView& view = *desk_->tvWorkGridDB;
            view.FocusColumn(&view.Column("KatNr"));
            view.setFocus();
            view.ShowEditor();
            Press(desk_, "H35", "Enter");
        }
    }
    void Import(int action, int team, const QByteArray& kat) {
        QByteArrayList fields(31);
        fields[1] = QByteArray::number(team);
        fields[20] = kat;
        TImportHandler settings =
            Settings(2010015, CSV("QV0001_V12;\r\n" + fields.join(';') + ";\r\n"), "QV0001_V12");
        settings.ImportAction = action;
        settings.ImportIdentField = "StartNr";
        Run<TQVRptMldImportForm>(settings);
    }
    QString StartsOf(int team) const {
        if (WK.Find("Teiln", "IdNr", team) < 0) return "gone";
        const auto start = [&](const char* leg) {
            const int time = WK.Value("Teiln", team, leg).toInt();
            return time == Zeit::Notstart ? "M" : RaceText(time);
        };
        return start("Start2") + ' ' + start("Start3");
    }

    QString checked_; // teams whose cards have been
    QPointer<TEntryWindow> desk_;
};

} // namespace

TEST_P(TeamFolgen, IsTheSameAfterEachCommand) {
    const auto& [name, does, team, follows] = GetParam();
    Do(does, team);
    EXPECT_EQ(Records("Kat", {"Vakant"}).join(' ') + ", " + StartsOf(team) + ", " + checked_,
              follows);
}

INSTANTIATE_TEST_SUITE_P(
    Commands, TeamFolgen,
    testing::Values(TCommand{"RanSave", "save", Ran, "1 0 2, 30 98, 1"},
                    TCommand{"RanMerge", "merge", Ran, "0 1 2, 30 98, 12"},
                    TCommand{"RanImport", "import", Ran, "1 0 2, 30 98, 1"},
                    TCommand{"ReadSave", "save", Read, "1 0 2, - M, 2"},
                    TCommand{"ReadImport", "import", Read, "1 0 2, - M, 2"},
                    TCommand{"PlaceSave", "save", Place, "0 1 2, - -, "},
                    TCommand{"PlaceImport", "import", Place, "0 0 2, - M, "}, // a team takes it
                    TCommand{"PlaceDelete", "delete", Place, "0 0 2, gone, "},
                    TCommand{"LateDelete", "delete", Late, "1 0 0, gone, "},
                    TCommand{"LateVacate", "vacate", Late, "1 0 2, - -, "},
                    TCommand{"AllAnew", "import all anew", Ran, "1 0 0, gone, "}),
    [](const auto& info) { return info.param.Name; });
