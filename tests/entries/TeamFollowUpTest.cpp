// Consequences when a team changes its class, is added or deleted, or gives up its place.
#include "entries/rules/TeamFollowUp.h"

#include "data/rules/names/VakantClub.h"
#include "data/rules/times/LegResult.h"
#include "entries/import/QVRptMldImport.h"
#include "support/data/Race.h"
#include "support/entries/EntryWindow.h"
#include "support/imports/ImportRun.h"

namespace {

// H35 restarts on leg 3, which H21 doesn't have, and runs another course on leg 2.
constexpr char Staffeln[] = R"(
    H21 AnzL=2 Vakant=1 NotStartZ12=50 BahnNr1=1 BahnNr2=2
        Ran    30 M60
        Read   - M-
        Place  - -
    H35 AnzL=3 Vakant=0 RestartZ3=90 RestartL3=90000 BahnNr1=1 BahnNr2=3
        Leader 30 57 125 Start3=95
    D21 AnzL=2 Vakant=2
        Late   - -
)";
constexpr int Ran = 1, Read = 2, Place = 3, Late = 5;

struct TCommand {
    const char *Name, *Does;
    int Team;
    // Planned vacant places by class, starts of legs 2 and 3, forks of legs 1 and 2, teams whose
    // cards are checked.
    const char* Follows;
};

class TeamFolgen : public ImportTest, public testing::WithParamInterface<TCommand> {
protected:
    TeamFolgen() {
        AddRace(WK, Staffeln);
        TKarteiTable clubs = WK.Table("Club");
        clubs.Open();
        EnsureVakantClub(clubs);
        const int club = WK.Add("Club", {{"Ort", "Altdorf"}});
        for (int team = 1; team <= WK.Count("Teiln"); ++team) {
            const bool isPlace = team == Place;
            WK.Set("Teiln", team,
                   {{"StartNr", team},
                    {"ClubNr", isPlace ? VakantClubNr : club},
                    {"IstStartgeld", isPlace ? QVariant() : 20.0}});
        }
        for (const char* bahn : {"Lang", "Mittel", "Kurz"}) {
            WK.Add("Bahnen", {{"Bez", bahn}, {"AnzTb", 1}, {"AnzVar", 2}});
        }
        for (int runner = 1; runner <= WK.Count("TeilnSt"); ++runner) {
            WK.Set("TeilnSt", runner, {{"Var", "B"}});
        }
        WK.Add("Chip", {{"IdNr", WK.Find("TeilnSt", "Name", "Read2")}, {"TbNr", 1}});
        WK.Daten().ChipOptions.ChipOptionsOK = true;
        WK.Daten().WriteWKCfg(0);
        QFile::remove(GetFormIniDateiName(2010));
        OnRecheckCards = [this](const std::set<int>& teams) {
            for (const int team : teams) {
                WK.Set("Teiln", team, {{"NCKommentar", "x"}}); // not locked by anybody
                checked_ += QString::number(team);
            }
        };
    }
    ~TeamFolgen() override {
        OnRecheckCards = nullptr;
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
        if (command != "merge") AnswerNextBox("Ja");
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
    QString StartsAndForksOf(int team) const {
        if (WK.Find("Teiln", "IdNr", team) < 0) return "gone";
        const auto start = [&](const char* leg) {
            const int time = WK.Value("Teiln", team, leg).toInt();
            return time == Zeit::Notstart ? "M" : RaceText(time);
        };
        const int first = WK.Find("TeilnSt", "StIdNr", team);
        const auto fork = [&](int runner) { return WK.Value("TeilnSt", runner, "Var").toString(); };
        return start("Start2") + ' ' + start("Start3") + ' ' + fork(first) + fork(first + 1);
    }

    QString checked_; // teams whose cards were checked
    QPointer<TEntryWindow> desk_;
};

} // namespace

TEST_P(TeamFolgen, UpdateVacantPlacesStartsForkingsAndCardChecks) {
    const auto& [name, does, team, follows] = GetParam();
    Do(does, team);
    EXPECT_EQ(Records("Kat", {"Vakant"}).join(' ') + ", " + StartsAndForksOf(team) + ", " +
                  checked_,
              follows);
}

INSTANTIATE_TEST_SUITE_P(Commands, TeamFolgen,
                         testing::Values(TCommand{"RanSave", "save", Ran, "1 0 2, M 60 , 1"},
                                         TCommand{"RanMerge", "merge", Ran, "0 1 2, M 60 , 123"},
                                         TCommand{"RanImport", "import", Ran, "1 0 2, M 60 , 1"},
                                         TCommand{"ReadSave", "save", Read, "1 0 2, M - , 2"},
                                         TCommand{"ReadImport", "import", Read, "1 0 2, M - , 2"},
                                         TCommand{"PlaceSave", "save", Place, "0 1 2, - - , 3"},
                                         TCommand{"PlaceImport", "import", Place, "0 0 2, - - , 3"},
                                         TCommand{"PlaceDelete", "delete", Place, "0 0 2, gone, "},
                                         TCommand{"LateDelete", "delete", Late, "1 0 0, gone, "},
                                         TCommand{"LateVacate", "vacate", Late, "1 0 2, - - BB, "},
                                         TCommand{"AllAnew", "import all anew", Ran,
                                                  "1 0 0, gone, "}),
                         [](const auto& info) { return info.param.Name; });
