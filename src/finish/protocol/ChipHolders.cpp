#include "finish/protocol/ChipHolders.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"

static TRace ReadAllTeams(const TQVWKDaten& wk) {
    TTableCursor runners(wk.CreateWKTable(TeilnSt::Table)), teams(wk.CreateWKTable(Teiln::Table)),
        kats(wk.CreateWKTable(Kat::Table)), clubs(wk.CreateWKTable(Club::Table));
    for (TTableCursor* table : {&runners, &teams}) table->PrefetchAll();
    return ReadRace({teams, runners, kats, clubs}, {.AllTeams = true});
}

TChipHolders::TChipHolders(const TQVWKDaten& wk) : race_(ReadAllTeams(wk)) {
    for (const auto& [idNr, team] : race_.Teams) {
        for (const TRaceRunner& runner : team.Runners) {
            if (runner.Leg() < 1 || runner.Leg() > MaxLegs) continue;
            runners_.insert(runner.IdNr, {&team, &runner});
            if (runner.ChipNr <= 0) continue;
            const auto holder = idNrs_.find(runner.ChipNr);
            if (holder == idNrs_.end()) {
                idNrs_.insert(runner.ChipNr, runner.IdNr);
            } else {
                *holder = std::min(*holder, runner.IdNr);
            }
        }
    }
}

std::optional<TRaceTeamRunner> TChipHolders::FindByIdNr(int runnerIdNr) const {
    const auto found = runners_.constFind(runnerIdNr);
    return found == runners_.cend() ? std::nullopt : std::optional(*found);
}

std::optional<TRaceTeamRunner> TChipHolders::FindByChipNr(int chipNr) const {
    return FindByIdNr(idNrs_.value(chipNr, -1));
}
