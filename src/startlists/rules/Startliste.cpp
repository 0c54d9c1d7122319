#include "startlists/rules/Startliste.h"

#include "data/race/RaceReader.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

// --- Starts ---

int TStlStart::ZielOfPreviousLeg() const {
    const TRaceLeg& before = PreviousLeg();
    const TRaceZeit ziel{before.Ziel, before.Einzel.NCKen};
    const TRaceZeit& shown = ziel == TRaceZeit() ? before.Gesamt : ziel;
    return shown.NCKen == Wertung::NichtAngetreten ? Zeit::NichtAngetreten : shown.Wert;
}

bool TStlStart::IsTeamNichtAngetreten() const {
    const TRaceLeg& before = PreviousLeg();
    if (before.Gesamt.NCKen != Wertung::NichtAngetreten) return false;
    return before.Start == Zeit::Keine || before.Einzel.NCKen == Wertung::NichtAngetreten;
}

QString AKPrefix(const TRaceTeam& staffel) {
    return staffel.AK ? MLText("AK_notclass") + ' ' : QString();
}

// --- Reading ---

TStartliste::TStartliste(const TQVExportDBs& dbs, int nameLayout, std::optional<int> onlyKatNr)
    : race_(ReadRace(
          {dbs.TeilnDB, dbs.TeilnStDB, dbs.KatDB, dbs.ClubDB},
          {.KatNr = onlyKatNr, .NameLayout = nameLayout, .AllTeams = true, .Details = true})) {
    for (auto& [idNr, staffel] : race_.Teams) staffel.RemoveUnlistedRunners();
    // Skips repeated teams: another PC may move a record meanwhile, which is then read twice.
    QSet<int> seen;
    for (TRecordReader team(dbs.TeilnDB); team.Next();) {
        const TRaceTeam* staffel = FindStaffel(team[Teiln::IdNr].toInt());
        if (!staffel || seen.contains(staffel->IdNr)) continue;
        seen += staffel->IdNr;
        order_.push_back(staffel);
        ++counts_[staffel->KatNr];
        for (const TRaceRunner& laeufer : staffel->Runners) {
            laeufer_.insert(laeufer.IdNr, {staffel, &laeufer});
        }
    }
}

// --- Finding ---

std::optional<TStlStart> TStartliste::FindLaeufer(int idNr) const {
    const auto found = laeufer_.find(idNr);
    return found == laeufer_.end() ? std::nullopt : std::optional(*found);
}

TStartliste::TStaffeln
TStartliste::Staffeln(const std::function<bool(const TRaceTeam&)>& isWanted) const {
    TStaffeln wanted;
    for (const TRaceTeam* staffel : order_) {
        if (staffel->IsReserve()) continue;
        if (!isWanted || isWanted(*staffel)) wanted.push_back(staffel);
    }
    return wanted;
}

std::vector<TStlStart> TStartliste::RestartLaeufer(const TStaffeln& staffeln, int onlyLNr) {
    std::vector<TStlStart> starts;
    for (const TRaceTeam* staffel : staffeln) {
        for (const TRaceRunner& laeufer : staffel->Runners) {
            if (!staffel->Kat || !staffel->Kat->IsRestartLeg(laeufer.Leg())) continue;
            if (onlyLNr == 0 || laeufer.Leg() == onlyLNr) starts.push_back({staffel, &laeufer});
        }
    }
    return starts;
}

std::vector<TChangedStart> TStartliste::FindOutdatedStarts(const TRaceKat& kat, int lNr) const {
    TRestartTeams teams;
    for (const TRaceTeam* staffel : order_) {
        if (staffel->Kat != &kat || staffel->IsVakantWithoutZiel()) continue;
        const TRaceLeg &before = staffel->Leg(lNr - 1), &leg = staffel->Leg(lNr);
        teams.push_back({.IdNr = staffel->IdNr,
                         .Gesamt = before.Gesamt.Wert,
                         .NCKen = before.Gesamt.NCKen,
                         .Handover = before.Ziel,
                         .Ziel = leg.Ziel,
                         .Start = leg.IsFixedToNotstart ? Zeit::Notstart : leg.Start});
    }
    if (HasRestartBegun(teams, kat.RestartZ[lNr])) return {};
    return ::FindOutdatedStarts(teams, kat, lNr);
}

std::vector<TStlStart> TStartliste::LaeuferOfNotstartLegs(int zeit) const {
    std::vector<TStlStart> starts;
    if (zeit >= Zeit::Keine) return starts;
    for (const TRaceTeam* staffel : order_) {
        const TRaceKat* const kat = staffel->Kat;
        if (!kat || kat->IsReserve()) continue;
        if (staffel->IsVakantWithoutZiel()) continue;
        const std::vector<int> legs = kat->LegsWithZeit(kat->Notstart, zeit);
        for (const TRaceRunner& laeufer : staffel->Runners) {
            if (std::ranges::count(legs, laeufer.Leg())) starts.push_back({staffel, &laeufer});
        }
    }
    std::ranges::stable_sort(starts, {}, [](const TStlStart& start) {
        return std::pair(start.Staffel->StartNr.toInt(), start.Laeufer->Leg());
    });
    return starts;
}
