#include "speaker/standings/SpeakerStandings.h"

#include "speaker/race/PunchRunner.h"

TSpeakerStandings::TSpeakerStandings(const TRace& race, int katNr, int lNr,
                                     const std::vector<TRaceControl>& controls, bool notstartAmEnde)
    : aktLNr(lNr), notstartAmEnde_(notstartAmEnde) {
    if (!race.Kat(katNr)) return;
    Kat = *race.Kat(katNr);
    for (const TRaceControl& control : controls) {
        if (control.Show && ControlsList.size() < MaxSpeakerControls)
            ControlsList.push_back(control);
    }
    Update(race, {}, true);
    for (TSpeakerRow& row : Rows) row.Marker = {};
}

bool TSpeakerStandings::IsListed(const TRaceTeam& team) const {
    return team.KatNr == Kat.KatNr && !team.IsVakantWithoutRun() &&
           team.Leg(aktLNr).Gesamt.NCKen != Wertung::NichtAngetreten;
}

TSpeakerRow* TSpeakerStandings::FindRow(int stIdNr) {
    const auto found = std::ranges::find(Rows, stIdNr, &TSpeakerRow::Key);
    return found == Rows.end() ? nullptr : &*found;
}

// Adds rows for new teams, and removes teams that have left the class. Rows stay sorted by IdNr.
bool TSpeakerStandings::UpdateTeams(const TRace& race) {
    const auto isGone = [&](const TSpeakerRow& row) {
        const TRaceTeam* const team = race.Team(row.Key());
        return !team || team->KatNr != Kat.KatNr || team->IsVakantWithoutRun();
    };
    bool changed = std::erase_if(Rows, isGone) > 0;
    for (const auto& [idNr, team] : race.Teams) {
        auto row = std::ranges::lower_bound(Rows, idNr, {}, &TSpeakerRow::Key);
        if (row == Rows.end() || row->Key() != idNr) {
            if (!IsListed(team)) continue;
            row = Rows.insert(row, TSpeakerRow{.ImNotstart = team.UsedNotstartUpTo(aktLNr),
                                               .VorImNotStart = team.UsedNotstartUpTo(aktLNr - 1)});
            changed = true;
        }
        row->Team = team;
        const TRaceRunner* const next = aktLNr < Kat.AnzL ? team.Runner(aktLNr + 1) : nullptr;
        row->Name2 = next ? next->Name : "---";
    }
    return changed;
}

// --- Times ---

void TSpeakerStandings::Update(const TRace& race, const TMarkerRules& rules, bool withControls) {
    if (const TRaceKat* kat = race.Kat(Kat.KatNr)) Kat = *kat;
    Restart = race.LastRestart(Kat, aktLNr, TRace::LastTeam,
                               [this](const TRaceTeam& team) { return IsListed(team); });
    bool changed = UpdateTeams(race);
    // If a row gets another runner, also updates the split times, since they belong to the former
    // runner.
    withControls |= Kat.HasXtra(aktLNr) && std::ranges::any_of(Rows, [&](const TSpeakerRow& row) {
                        const TRaceRunner* const runner =
                            RunnerOfLegFinish(*race.Team(row.Key()), aktLNr);
                        return runner && runner->ChipNr != row.ChipNr;
                    });
    for (TSpeakerRow& row : Rows) {
        const TRaceTeam& team = *race.Team(row.Key());
        if (const TRaceRunner* runner = RunnerOfLegFinish(team, aktLNr)) {
            changed |= UpdateRunnerAndFinish(row, team, *runner, rules.Now);
            changed |= aktLNr > 1 && UpdateHandover(row, team, rules.Now);
            if (withControls) UpdateSplitTimes(row, team, rules.Now);

            // A missing handover is an error only if the runner was seen before the mass restart.
            // Otherwise he may have started in the mass restart.
            const int massRestart = std::min(team.Leg(aktLNr).NotstartZeit, Zeit::Keine);
            const bool wasSeen = team.Leg(aktLNr).Ziel < massRestart ||
                                 std::ranges::any_of(row.Zw, [&](const TSpeakerRow::TZw& zw) {
                                     return zw.Counts() && zw.Punch.WKZeit < massRestart;
                                 });
            row.VorFehler =
                team.LegAfterReadout(aktLNr).Start >= Zeit::Keine && row.Zeit.NCKen == 0 && wasSeen;
        }
        row.Marker.Expire(rules.Now, rules.ClearHighlight);
    }
    if (changed) RankRows(rules.MaxHighlight);
    for (int k = 0; withControls && k < std::ssize(ControlsList); ++k) {
        RankRadioControl(k, rules.MaxHighlight);
    }
    RankRowsByProgress();
}

// On a leg with extra runners, finds the runner's own punch by his card number.
const TRacePunch* TSpeakerStandings::FindPunch(const TSpeakerRow& row, const TRaceTeam& team,
                                               int codeNr) const {
    return team.CountedPunch(aktLNr, codeNr, Kat.HasXtra(aktLNr) ? row.ChipNr : 0);
}

bool TSpeakerStandings::UpdateRunnerAndFinish(TSpeakerRow& row, const TRaceTeam& team,
                                              const TRaceRunner& runner, int now) {
    // An extra runner who finishes first replaces the leg's regular runner in the row.
    const bool runnerChanged =
        Kat.HasXtra(aktLNr) && (runner.Name != row.Name || runner.ChipNr != row.ChipNr);
    row.IdNr = runner.IdNr;
    row.Name = runner.Name;
    row.ChipNr = runner.ChipNr;
    const TRacePunch* const punch = team.FinishPunch(aktLNr);
    const int zwZiel =
        punch ? team.StandingWithZiel(aktLNr, punch->WKZeit).Gesamt.Wert : Zeit::Keine;

    const TRaceLeg& leg = team.Leg(aktLNr);
    TRaceZeit zeit = TErgWert::Of(team.StandingAfter(aktLNr).Gesamt, team.AK);
    bool confirmed = runner.IsChipRead;
    if (zeit.NCKen != 0) {
        zeit.Wert = Zeit::Keine;
        confirmed = true;
    } else if (zeit.Wert != leg.Gesamt.Wert) {
        confirmed = false;
    }

    const TRaceZeit str = TErgWert::Of(runner.Einzel, team.AK);
    const bool resultChanged = !row.Zeit.HasSameResult(zeit) || confirmed != row.ZeitOffz;
    const bool imNotstart = team.UsedNotstartUpTo(aktLNr);
    const bool changed =
        resultChanged || !row.Str.HasSameResult(str) || row.ImNotstart != imNotstart;
    if (resultChanged && (runnerChanged || (zeit.NCKen == 0 && zeit.Wert != zwZiel))) {
        row.Marker = {TMarker::Finish, now};
    }
    row.Zeit.Set(zeit);
    row.ZeitOffz = confirmed;
    row.Str.Set(str);
    row.ImNotstart = imNotstart;
    return changed;
}

bool TSpeakerStandings::UpdateHandover(TSpeakerRow& row, const TRaceTeam& team, int now) {
    const TRaceZeit vor = TErgWert::Of(team.StandingAfter(aktLNr - 1).Gesamt, team.AK);
    const bool imNotstart = team.UsedNotstartUpTo(aktLNr - 1);
    const bool resultChanged = !row.Vor.HasSameResult(vor);
    if (resultChanged && vor != TRaceZeit()) row.Marker = {TMarker::Handover, now};
    row.Vor.Set(vor);
    return std::exchange(row.VorImNotStart, imNotstart) != imNotstart || resultChanged;
}

void TSpeakerStandings::UpdateSplitTimes(TSpeakerRow& row, const TRaceTeam& team, int now) {
    for (int k = 0; k < std::ssize(ControlsList); ++k) {
        TSpeakerRow::TZw& zw = row.Zw[k];
        const bool hadTime = zw.Counts();
        const TRacePunch* const punch = FindPunch(row, team, ControlsList[k].CodeNr);
        zw.Punch = punch ? *punch : TRacePunch();
        zw.Wert = Kat.ElapsedGesamtzeit(zw.Punch.WKZeit, Restart);
        if (!hadTime && zw.Counts()) row.Marker = {TMarker::FirstControl + k, now};
    }
}

// --- Places ---

void TSpeakerStandings::RankRows(int maxHighlight) {
    TErgRanking vor, str, gesamt;
    for (TSpeakerRow& row : Rows) {
        vor.Add(row.Vor, RankingRuleOf(row.VorImNotStart, notstartAmEnde_));
        str.Add(row.Str);
        gesamt.Add(row.Zeit, RankingRuleOf(row.ImNotstart, notstartAmEnde_));
    }
    KatVorLeader = aktLNr > 1 ? vor.ComputePlacesAndBestTime() : 0;
    str.ComputePlacesAndBestTime();
    KataktLeader = gesamt.ComputePlacesAndBestTime();
    AnzFertig = 0;
    for (TSpeakerRow& row : Rows) {
        // Also counts runners whose card isn't read yet.
        if (row.Str.Wert < Zeit::Keine || row.Zeit.Counts()) ++AnzFertig;
        if (row.Marker.SelTime == TMarker::Finish && row.Zeit.Pl > maxHighlight) row.Marker = {};
    }
}

// Teams that aren't classified get no place. If they are faster than the leader, they get no gap.
void TSpeakerStandings::RankRadioControl(int control, int maxHighlight) {
    TErgRanking liste;
    for (TSpeakerRow& row : Rows) {
        liste.Add(row.Zw[control], row.Zeit.NCKen != 0
                                       ? TRankingRule::WithoutPlace
                                       : RankingRuleOf(row.ImNotstart, notstartAmEnde_));
    }
    const int leader = liste.ComputePlacesAndBestTime();
    for (TSpeakerRow& row : Rows) {
        TErgWert& zw = row.Zw[control];
        if (zw.Wert < leader) zw.Diff = Zeit::Keine;
        if (row.Marker.SelTime == TMarker::FirstControl + control && zw.Pl > maxHighlight) {
            row.Marker = {};
        }
    }
}

// Ranks running teams by the last radio control passed, or else by their handover.
void TSpeakerStandings::RankRowsByProgress() {
    std::vector<int> pNrs;
    for (const TRaceControl& control : ControlsList) pNrs.push_back(control.PNr);
    const auto progress = [stages = PositionOfEachControl(pNrs)](const TSpeakerRow* row) {
        for (int k = int(stages.size()) - 1; k >= 0; --k) {
            if (row->Zw[k].Counts()) return std::pair(-stages[k], row->Zw[k].Wert);
        }
        return std::pair(0, row->Vor.SortWert());
    };
    std::vector<TSpeakerRow*> rows;
    for (TSpeakerRow& row : Rows) rows.push_back(&row);
    std::ranges::stable_sort(rows, {}, progress);
    int rank = 0;
    for (TSpeakerRow* const row : rows) row->UnderWayRank = ++rank;
}

TSpeakerIntervals TSpeakerIntervals::MakeValid(int ziel, int zwi) {
    if (ziel < 1 || ziel > Zeit::Max) ziel = TSpeakerIntervals().Ziel;
    zwi = std::clamp(zwi, ziel, Zeit::Max);
    return {ziel, (zwi + ziel - 1) / ziel * ziel};
}
