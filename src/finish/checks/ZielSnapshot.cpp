#include "finish/checks/ZielSnapshot.h"

#include "chips/card/ChipSatz.h"
#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/schema/FieldNames.h"

#include <QRegularExpression>

std::vector<int> TZielStaffel::LegsWithXtra() const {
    std::vector<int> legs;
    for (int leg = 2; Kat && leg <= Kat->AnzL; ++leg) {
        if (Kat->HasXtra(leg)) legs.push_back(leg);
    }
    return legs;
}

// Returns whether somebody seems to be entered in a vacant place. Its designation (StBez) shows
// this only if it is a name, since a number may be left from a former team.
static bool SeemsOccupied(const TZielStaffel& staffel) {
    static const QRegularExpression name("\\p{L}{2}");
    return staffel.StBez.contains(name) ||
           std::ranges::any_of(staffel.Laeufer, [](const TZielLaeufer& laeufer) {
               const bool hasName = !laeufer.Nachname.isEmpty() || !laeufer.Vorname.isEmpty();
               return (!laeufer.IsNobody && (hasName || laeufer.ChipNr > 0)) ||
                      laeufer.IsChipRead || laeufer.Ziel != Zeit::Keine;
           });
}

class TZielSnapshot::TReader {
public:
    TReader(TZielSnapshot& snapshot, const TQVWKDaten& wk)
        : stand_(snapshot),
          zeiten_(wk),
          bahnenDB_(wk.CreateWKTable(Bahnen::Table)),
          bahnTeilDB_(wk.CreateWKTable(BahnTeil::Table)) {}

    void AddStaffel(TRaceTeam&& team) {
        TZielStaffel& staffel = stand_.staffeln_.emplace_back(TZielStaffel{std::move(team)});
        for (const TRaceRunner* runner : ListedRunners(staffel.Runners)) {
            TZielLaeufer& laeufer = staffel.Laeufer.emplace_back(TZielLaeufer{*runner});
            const int leg = laeufer.Leg();
            laeufer.Staffel = &staffel;
            laeufer.Bahn = &BahnOf(staffel.Kat ? ValueOfLeg(staffel.Kat->BahnNr, leg) : 0, *runner);
            laeufer.Start = staffel.Leg(leg).Start;
            if (laeufer.ZielZeit < Zeit::Keine) {
                laeufer.ChipZiel = zeiten_.GetWKZeitsc6(laeufer.ZielTag, laeufer.ZielZeit);
            }
        }
        staffel.Runners.clear(); // Laeufer has the runners whom lists show
        staffel.IsUnoccupied = staffel.IsVakant() && !SeemsOccupied(staffel);
    }

private:
    const TZielBahn& BahnOf(int bahnNr, const TRaceRunner& runner) {
        const auto [place, isNew] = stand_.bahnen_.try_emplace({bahnNr, runner.Var, runner.TbNr});
        TZielBahn& bahn = place->second;
        if (!isNew || bahnNr <= 0) return bahn;
        bahn.Sollposten = BerechneQVSollPosten(bahnNr, runner.Var, runner.TbNr, bahnTeilDB_);
        if (!bahnenDB_.Locate(Bahnen::BahnNr, bahnNr)) return bahn;
        bahn.BahnNr = bahnNr;
        bahn.Bez = bahnenDB_.FieldByName(Bahnen::Bez).AsString();
        bahn.Laenge = CalcKombiLaenge(bahnNr, bahnTeilDB_, runner.Var, runner.TbNr);
        return bahn;
    }

    TZielSnapshot& stand_;
    const TChipSatz zeiten_;
    TTableCursor bahnenDB_, bahnTeilDB_;
};

static TRace ReadRaceWithCards(const TQVWKDaten& wk, int nameLayout) {
    TTableCursor teams(wk.CreateWKTable(Teiln::Table)), runners(wk.CreateWKTable(TeilnSt::Table)),
        kats(wk.CreateWKTable(Kat::Table)), clubs(wk.CreateWKTable(Club::Table)),
        cards(wk.CreateWKTable(Chip::Table));
    for (TTableCursor* table : {&cards, &runners, &teams}) table->PrefetchAll();
    return ReadRace(
        {teams, runners, kats, clubs, &cards},
        {.WithCards = true, .NameLayout = nameLayout, .AllTeams = true, .Details = true});
}

TZielSnapshot::TZielSnapshot(const TQVWKDaten& wk, int nameLayout)
    : race_(ReadRaceWithCards(wk, nameLayout)) {
    TReader reader(*this, wk);
    for (auto& [idNr, team] : race_.Teams) reader.AddStaffel(std::move(team));
    race_.Teams.clear();
    for (const TZielStaffel& staffel : staffeln_) {
        staffelById_.insert(staffel.IdNr, &staffel);
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            laeuferById_.insert(laeufer.IdNr, &laeufer);
        }
    }
}
