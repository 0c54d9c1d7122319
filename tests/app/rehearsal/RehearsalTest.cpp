// Runs a small race day (RaceDay.h). QV_PICTURES=folder saves pictures of the PCs' windows, also
// after a failure.
#include "RaceDay.h"

static void ExpectEveryCase(const TRacePlan& plan) {
    std::set<QString> cases;
    std::set<std::pair<int, int>> places;
    for (const TPlanTeam& team : plan.Teams) {
        const TPlanClass& kat = plan.Classes[team.Class];
        const int start = team.Runners.back().Start;
        if (!team.Place) {
            cases.insert("not classified");
        } else if (start == kat.MassRestart.back()) {
            cases.insert(kat.Restart ? "too far behind" : "mass restart");
        } else if (start != kat.Restart) {
            cases.insert(kat.Restart ? "chase" : "handover");
        }
        if (team.Place && !places.insert({team.Class, team.Place}).second) cases.insert("tie");
    }
    EXPECT_EQ(QStringList(cases.begin(), cases.end()).join(", ").toStdString(),
              "chase, handover, mass restart, not classified, tie, too far behind");
}

TEST(Rehearsal, AWholeRaceDayGivesTheExpectedResults) {
    if (IsRacePC()) return WorkAsRacePC();
    TRaceDay day(20);
    day.Prepare();
    ExpectEveryCase(day.Plan);
    day.Race();
    day.PublishResults();
    day.RestoreElsewhere();
    day.End();
}
