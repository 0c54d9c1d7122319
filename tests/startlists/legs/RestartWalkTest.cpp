// Sets, moves, removes and calculates a class's mass restart and chasing start in random order, and
// corrects results. QV_RESTART_SEEDS=500 makes a long run.
#include "data/race/RaceReader.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "startlists/rules/Neustart.h"
#include "startlists/rules/Notstart.h"
#include "support/data/Race.h"
#include "support/startlists/Boards.h"

#include <random>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int Leg = 3, Teams = 6;
constexpr int Seldom = 7; // 1/100 s, so that no finish equals a teammate's start

class RestartWalk : public StartTest {
protected:
    RestartWalk() {
        AddRace(wk, "H21 AnzL=3 NotStartZ13=180");
        for (int team = 1; team <= Teams; ++team) AddFinished(team);
        for (TKarteiTable* table : {&KatDB, &TeilnDB, &TeilnStDB}) table->Open();
    }

    int Dice(int from, int to) { return std::uniform_int_distribution(from, to)(random_); }
    int Minutes(int from, int to) { return Dice(from, to) * Zeit::Minute; }

    void SetDay(int daysFromToday) {
        AktWK()->NzDatum = QDate::currentDate().addDays(daysFromToday).startOfDay();
    }

    // Calculates without questions. Runners who are still out start in the mass restart.
    void Berechne() {
        const TNeustartResult result = BerechneNeustart(KatDB, 1, Leg, true);
        EXPECT_TRUE(result.Kind == TNeustartResult::Done ||
                    result.Kind == TNeustartResult::NoRestart);
    }
    void Plan(int zeit, int gap) {
        KatDB.Refresh();
        StoreNeustart(KatDB, Leg, zeit, gap);
    }
    void MoveNotstart() {
        KatDB.Refresh();
        TRaceKat kat = ReadKat(KatDB);
        kat.Notstart[Leg] = Minutes(160, 200);
        StoreNotstarts(KatDB, kat);
    }
    void CorrectResult(int lNr, int from, int to) {
        TeilnDB.Refresh();
        TeilnStDB.Refresh();
        const int team = Dice(1, Teams);
        ASSERT_TRUE(TeilnDB.Locate(Teiln::IdNr, team));
        ASSERT_TRUE(TeilnStDB.Locate("StIdNr;LNr", QVariantList{team, lNr}));
        StoreRunnerResult(TeilnDB, TeilnStDB, KatDB,
                          {.Ziel = Dice(0, 5) ? Minutes(from, to) + Seldom : Zeit::Keine,
                           .NCKen = Dice(0, 5) ? 0 : Dice(1, 4)});
    }
    std::vector<int> Starts() const {
        std::vector<int> starts;
        for (int team = 1; team <= Teams; ++team) {
            starts.push_back(wk.Value(Teiln::Table, team, Teiln::Start(Leg)).toInt());
        }
        return starts;
    }
    // Resets the leg, as if the current settings had applied from the beginning.
    void Forget() {
        for (int team = 1; team <= Teams; ++team) {
            wk.Set(Teiln::Table, team,
                   {{Teiln::Start(Leg), Zeit::Keine},
                    {Teiln::Ziel(Leg), Zeit::Keine},
                    {Teiln::NCKen(Leg), 0}});
        }
    }

    void WalkBefore() {
        SetDay(1);
        for (int step = 0; step < 12; ++step) {
            switch (Dice(0, 5)) {
            case 0:
                Plan(Minutes(120, 140), Minutes(5, 20));
                break;
            case 1:
                if (Dice(0, 2) == 0) Plan(Zeit::Keine, Zeit::Keine);
                break;
            case 2:
                MoveNotstart();
                break;
            case 3:
                Berechne();
                break;
            default:
                CorrectResult(Dice(1, 2), 40, 90);
            }
        }
        Plan(Minutes(120, 140), Minutes(5, 20));
        Berechne();
    }

    // Once the restart has taken place, stored start times may change only if the user sets another
    // restart time.
    void WalkAfter() {
        SetDay(-1);
        std::vector<int> expected = Starts();
        for (int step = 0; step < 12; ++step) {
            KatDB.Refresh();
            const TRaceKat kat = ReadKat(KatDB);
            const int by = Dice(0, 3) ? 0 : Minutes(-10, 10);
            if (by != 0) {
                Plan(kat.RestartZ[Leg] + by, kat.RestartL[Leg]);
            } else if (Dice(0, 2) == 0) {
                Berechne();
            } else {
                CorrectResult(Dice(1, 3), 40, 240);
            }
            const std::vector<int> starts = Starts();
            for (int i = 0; i < Teams; ++i) {
                if (expected[i] < Zeit::Keine) expected[i] += by;
                if (expected[i] == Zeit::Keine) expected[i] = starts[i];
            }
            EXPECT_EQ(starts, expected) << "step " << step;
        }
    }

    TKarteiTable KatDB = wk.Table(Kat::Table), TeilnDB = wk.Table(Teiln::Table),
                 TeilnStDB = wk.Table(TeilnSt::Table);
    std::mt19937 random_;

private:
    void AddFinished(int team) {
        const int idNr = wk.AddTeam("H21", QString::number(team), {"a", "b", "c"});
        const int first = Minutes(40, 60), second = first + Minutes(5, 30);
        wk.Set(Teiln::Table, idNr,
               {{Teiln::Ziel(1), first},
                {Teiln::Start(2), first},
                {Teiln::Ziel(2), second},
                {Teiln::Start(3), second}});
    }
};

TEST_F(RestartWalk, ATeamWhoseOwnStartIsLaterStaysInTheMassRestart) {
    SetDay(1);
    Plan(170 * Zeit::Minute, 60 * Zeit::Minute); // the mass restart is at 180 minutes
    const auto calculateWithZiel = [&](int zielOfLastTeam) {
        for (int team = 1; team <= Teams; ++team) {
            const int ziel = team < Teams ? 80 * Zeit::Minute : zielOfLastTeam;
            wk.Set(Teiln::Table, team, {{Teiln::Ziel(2), ziel}});
        }
        return BerechneNeustart(KatDB, 1, Leg, true);
    };
    EXPECT_EQ(calculateWithZiel(Zeit::Keine).ImNotstart, 1);
    EXPECT_THAT(calculateWithZiel(100 * Zeit::Minute).Released, IsEmpty());
    EXPECT_THAT(calculateWithZiel(85 * Zeit::Minute).Released, ElementsAre(Teams));
    EXPECT_EQ(calculateWithZiel(Zeit::Keine).ImNotstart, 1);
    EXPECT_THAT(calculateWithZiel(85 * Zeit::Minute).Released, ElementsAre(Teams));
}

TEST_F(RestartWalk, StartsFollowTheFinalDataAndLaterMoveOnlyWithTheRestart) {
    const int seeds = std::max(5, qEnvironmentVariableIntValue("QV_RESTART_SEEDS"));
    for (int seed = 1; seed <= seeds && !HasFailure(); ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        random_.seed(seed);
        WalkBefore();
        const std::vector<int> starts = Starts();
        Forget();
        Berechne();
        EXPECT_EQ(Starts(), starts);
        WalkAfter();
        Forget();
    }
}

} // namespace
