#include "results/rules/Ergebnisse.h"

#include "data/race/RaceReader.h"

int TErgStaffel::LastFinishedLeg() const {
    int legs = static_cast<int>(Strecken.size());
    while (legs > 0 && !Strecken[legs - 1].Gesamt.HasZeit()) --legs;
    return legs;
}

// --- Reading ---

TErgebnisse::TErgebnisse(const TQVExportDBs& dbs, const TErgOptions& options)
    : options_(options),
      race_(ReadRace({dbs.TeilnDB, dbs.TeilnStDB, dbs.KatDB, dbs.ClubDB},
                     {.IsProvisional = dbs.IsProvisional,
                      .NameLayout = options.NameLayout,
                      .Details = true})) {
    for (auto& [idNr, team] : race_.Teams) AddStaffel(std::move(team));
    race_.Teams.clear();
    RechneErgebnisse();
    for (TErgStaffel& staffel : staffeln_) {
        staffelById_.insert(staffel.IdNr, &staffel);
        for (TErgLaeufer& laeufer : staffel.Laeufer) {
            laeuferById_.insert(laeufer.IdNr, {&staffel, &laeufer});
            if (!laeufer.Xtra) laeufer.Ergebnis = staffel.StreckeOf(laeufer).Einzel;
        }
    }
}

// Leaves out extra runners who have no result, or who are also the leg's regular runner.
static std::vector<TErgLaeufer> LaeuferForResults(TRaceTeam& team) {
    const std::vector<const TRaceRunner*> listed = ListedRunners(team.Runners);
    std::vector<TErgLaeufer> laeufer;
    for (TRaceRunner& runner : team.Runners) {
        if (runner.Leg() < 1 || runner.Leg() > team.Kat->AnzL) continue;
        const TErgWert ergebnis = TErgWert::Of(runner.Einzel, false);
        const bool ran = !ergebnis.IsEmpty() && ergebnis.NCKen != Wertung::NichtAngetreten;
        if (runner.Xtra && !(ran && std::ranges::count(listed, &runner))) continue;
        laeufer.push_back({runner, ergebnis});
    }
    return laeufer;
}

void TErgebnisse::AddStaffel(TRaceTeam&& team) {
    std::vector<TErgLaeufer> laeufer = LaeuferForResults(team);
    TErgStaffel staffel{std::move(team), {}, std::move(laeufer)};
    staffel.Runners.clear(); // replaced by Laeufer
    for (int lNr = 1; lNr <= staffel.Kat->AnzL; ++lNr) {
        const TRaceLeg& leg = staffel.Leg(lNr);
        staffel.Strecken.push_back({leg.Start, leg.Ziel, TErgWert::Of(leg.Einzel, staffel.AK),
                                    TErgWert::Of(leg.Gesamt, staffel.AK), leg.UsedNotstart});
    }
    if (staffel.IsVakant() && !options_.WithVakantPlaces && !staffel.HasResult()) return;
    staffeln_.push_back(std::move(staffel));
}

// --- Places ---

int TErgebnisse::KatOrBahnNrOf(const TErgStaffel& staffel, int leg) const {
    return options_.ByBahnen ? ValueOfLeg(staffel.Kat->BahnNr, leg) : staffel.KatNr;
}

void TErgebnisse::RechneErgebnisse() {
    // Rankings by total and by leg time. Key: class and leg, or with ByBahnen the courses and leg.
    std::map<std::pair<std::vector<int>, int>, TErgRanking> gesamt;
    std::map<std::pair<int, int>, TErgRanking> einzel;
    for (TErgStaffel& staffel : staffeln_) {
        const std::vector<int> gruppe =
            options_.ByBahnen ? staffel.Kat->Bahnen() : std::vector{staffel.KatNr};
        int leg = 0;
        for (TErgStrecke& strecke : staffel.Strecken) {
            ++leg;
            gesamt[{gruppe, leg}].Add(strecke.Gesamt,
                                      RankingRuleOf(strecke.ImNotstart, options_.NotstartAmEnde));
            einzel[{KatOrBahnNrOf(staffel, leg), leg}].Add(strecke.Einzel);
        }
    }
    for (auto& [key, liste] : gesamt) liste.ComputePlacesAndBestTime();
    for (auto& [key, liste] : einzel) liste.ComputePlacesAndBestTime();
}

// --- The order of lists ---

namespace {

enum TAbschnitt { abPlatz, abOhnePlatz, abUnterwegs, abNCKen };
using TSortKey = std::array<int, 6>;

TSortKey SortKey(const TErgWert& wert, const TErgStaffel& staffel) {
    const int nr = staffel.StartNr.toInt(), id = staffel.IdNr;
    if (wert.Pl > 0) return {abPlatz, wert.Pl, 0, 0, nr, id};
    if (wert.HasZeit()) return {abOhnePlatz, wert.Wert, 0, 0, nr, id};
    if (wert.HasNCKen()) return {abNCKen, WKZeitStatusRang(wert.NCKen), 0, 0, nr, id};
    const int legs = staffel.LastFinishedLeg();
    if (legs == 0) return {abUnterwegs, 0, 0, 0, nr, id};
    const TErgWert& latestTotal = staffel.Strecken[legs - 1].Gesamt;
    return {abUnterwegs,      -legs, latestTotal.Pl > 0 ? latestTotal.Pl : INT_MAX,
            latestTotal.Wert, nr,    id};
}

} // namespace

TErgebnisse::TStaffeln
TErgebnisse::Staffeln(const std::function<bool(const TErgStaffel&)>& isWanted) const {
    TStaffeln staffeln;
    for (const TErgStaffel& staffel : staffeln_) {
        if (isWanted(staffel)) staffeln.push_back(&staffel);
    }
    std::ranges::sort(staffeln, {}, [](const TErgStaffel* staffel) {
        return SortKey(staffel->Gesamt(), *staffel);
    });
    return staffeln;
}

std::vector<TErgTeamRunner>
TErgebnisse::Laeufer(const std::function<bool(const TErgTeamRunner&)>& isWanted) const {
    std::vector<TErgTeamRunner> teamRunners;
    for (const TErgStaffel& staffel : staffeln_) {
        for (const TErgLaeufer& laeufer : staffel.Laeufer) {
            if (isWanted({&staffel, &laeufer})) teamRunners.push_back({&staffel, &laeufer});
        }
    }
    std::ranges::stable_sort(teamRunners, {}, [](const TErgTeamRunner& teamRunner) {
        return SortKey(teamRunner.Laeufer->Ergebnis, *teamRunner.Staffel);
    });
    return teamRunners;
}
