#include "speaker/prewarning/PrewarnList.h"

#include "speaker/race/PunchRunner.h"

#include <span>

namespace {

constexpr int FirstFinishKey = -1; // minus the runner's IdNr; keys of punches are positive

// If a runner of the leg has a finish time but no finish punch, builds the punch from the time.
std::vector<TRacePunch> BuildMissingFinishPunches(const TRaceKat& kat, const TRaceTeam& team,
                                                  int lNr) {
    const TRaceRunner* const legRunner = team.Runner(lNr);
    if (!legRunner) return {};
    std::set<const TRaceRunner*> havePunched;
    for (const TRacePunch& punch : team.Punches) {
        if (punch.LNr != lNr || !punch.IsAt(ZielCodeNr) || punch.WKZeit >= Zeit::Keine) continue;
        if (team.IsBeforeRun(punch)) continue;
        // A punch with an unknown card counts for `legRunner`, not for an extra runner.
        const TRaceRunner* const runner = FindPunchRunner(kat, team, punch);
        havePunched.insert(runner ? runner : legRunner);
    }
    std::vector<const TRaceRunner*> runners = XtraRunners(kat, team, lNr);
    runners.insert(runners.begin(), legRunner);
    std::vector<TRacePunch> punches;
    for (const TRaceRunner* runner : runners) {
        const TRacePunch punch{.StIdNr = team.IdNr,
                               .LNr = lNr,
                               .opTyp = OpTyp::Finish,
                               .CodeNr = ZielCodeNr,
                               .ChipNr = runner->ChipNr,
                               .WKZeit = runner->Ziel};
        if (havePunched.contains(runner) || punch.WKZeit >= Zeit::Keine) continue;
        // Skips a runner if FindPunchRunner() finds a teammate with the same card number.
        if (FindPunchRunner(kat, team, punch) == runner) punches.push_back(punch);
    }
    return punches;
}

// At the finish, recorded times count as punches, too.
std::vector<TRacePunch> PunchesAt(const TRaceKat& kat, const TRaceTeam& team, int codeNr) {
    std::vector<TRacePunch> punches;
    for (const TRacePunch& punch : team.Punches) {
        if (!punch.IsAt(codeNr) || punch.WKZeit >= Zeit::Keine) continue;
        if (!team.IsBeforeRun(punch)) punches.push_back(punch);
    }
    for (int lNr = 1; codeNr == ZielCodeNr && lNr <= kat.AnzL; ++lNr) {
        std::ranges::copy(BuildMissingFinishPunches(kat, team, lNr), std::back_inserter(punches));
    }
    return punches;
}

// Returns the punch's IdNr as the key of its row. A runner's first finish has a key made of the
// runner's IdNr, since his finish time may be known before his punch arrives.
int UniqueRowKeyOf(const TRacePunch& punch, const TRaceRunner* runner,
                   std::set<int>& seenFinishers) {
    const bool isFirst =
        runner && punch.IsAt(ZielCodeNr) && seenFinishers.insert(runner->IdNr).second;
    return isFirst ? FirstFinishKey - runner->IdNr : punch.IdNr;
}

} // namespace

TPrewarnList::TPrewarnList(const TRace& race, int codeNr, const TPrewarnRules& rules)
    : aktCodeNr(codeNr) {
    Update(race, rules);
    for (TPrewarnRow& row : Rows) row.Marker = {};
}

TPrewarnRow* TPrewarnList::FindPrewarnRow(int idNr) {
    const auto found = std::ranges::find(Rows, idNr, &TPrewarnRow::IdNr);
    return found == Rows.end() ? nullptr : &*found;
}

void TPrewarnList::ComputeLastRestarts(const TRace& race) {
    for (const TRaceKat& kat : race.Kats) {
        for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
            restarts_[{kat.KatNr, lNr}] = race.LastRestart(
                kat, lNr, TRace::FirstTeam, [](const TRaceTeam& team) { return !team.IsVakant(); });
        }
    }
}

int TPrewarnList::KatElapsedZeit(const TRaceKat& kat, int lNr, int zeit) const {
    const auto restart = restarts_.find({kat.KatNr, lNr});
    return kat.ElapsedGesamtzeit(zeit, restart == restarts_.end() ? TRestart() : restart->second);
}

// --- Rows ---

int TPrewarnList::FinishOrPunchTime(const TRaceRunner& runner, const TRacePunch& punch) const {
    return IsFinish() && runner.Ziel < Zeit::Keine ? runner.Ziel : punch.WKZeit;
}

// Returns the team's total time and result code at the control or finish that the runner reaches at
// `zeit`. If the team's code is OK, returns the runner's own code.
TRaceStanding TPrewarnList::StandingAtPoint(const TRaceTeam& team, const TRaceRunner& runner,
                                            int lNr, int zeit) const {
    TRaceStanding stand{
        {KatElapsedZeit(*team.Kat, lNr, zeit), team.LegAfterReadout(lNr).Gesamt.NCKen},
        team.UsedNotstartUpTo(lNr),
        zeit};
    if (IsFinish()) stand = team.StandingWithZiel(lNr, zeit);
    if (stand.Gesamt.NCKen == 0) stand.Gesamt.NCKen = runner.Einzel.NCKen;
    return stand;
}

std::optional<TPrewarnRow> TPrewarnList::BuildRow(const TRaceTeam& team, const TRaceRunner* runner,
                                                  const TRacePunch& punch) const {
    if (!runner) return std::nullopt;
    TPrewarnRow row{-1, team, *runner, team.Kat->KatKurz, punch.LNr, team.Leg(1).Start};
    row.Ziel = FinishOrPunchTime(*runner, punch);
    row.Zeit = TErgWert::Of(StandingAtPoint(team, *runner, row.LNr, row.Ziel).Gesamt, team.AK);
    const bool isRecorded = runner->Ziel < Zeit::Keine;
    row.ZeitOffz = !IsFinish() || (isRecorded && (row.Zeit.NCKen != 0 || runner->IsChipRead));
    row.ImNotStart = team.UsedNotstartUpTo(punch.LNr);
    return row;
}

bool TPrewarnList::IsRowUnchanged(const TPrewarnRow& row, const std::optional<TPrewarnRow>& fresh,
                                  const TRacePunch& punch) const {
    if (row.Team.IdNr != punch.StIdNr) return false; // the IdNr of a deleted punch was reused
    if (!IsFinish()) return row.Ziel == punch.WKZeit;
    return fresh && fresh->Ziel == row.Ziel && fresh->Zeit.HasSameResult(row.Zeit) &&
           fresh->ZeitOffz == row.ZeitOffz;
}

std::optional<int> TPrewarnList::Update(const TRace& race, const TPrewarnRules& rules) {
    ComputeLastRestarts(race);
    notstartAmEnde_ = rules.NotstartAmEnde;
    std::map<int, const TPrewarnRow*> before;
    for (const TPrewarnRow& row : std::as_const(Rows)) before[row.IdNr] = &row;
    std::map<TKatLeg, TZeitListe> lists;
    const auto isSent = [&](const TPrewarnRow& row) {
        return std::ranges::any_of(std::as_const(Rows), [&](const TPrewarnRow& each) {
            return each.Sent && each.Team.IdNr == row.Team.IdNr && each.LNr == row.LNr &&
                   each.Runner.ChipNr == row.Runner.ChipNr && each.Ziel == row.Ziel;
        });
    };
    const auto listOf = [&](int katNr, int lNr) -> const TZeitListe& {
        const auto [list, isNew] = lists.try_emplace({katNr, lNr});
        if (isNew) list->second = LoadPostenZeitListe(race, katNr, lNr);
        return list->second;
    };
    QList<TPrewarnRow> rows;
    std::optional<int> added;
    int addedZiel = INT_MIN;

    for (const auto& [idNr, team] : race.Teams) {
        const TRaceKat& kat = *race.Kat(team.KatNr);
        std::set<int> finished;
        for (const TRacePunch& punch : PunchesAt(kat, team, aktCodeNr)) {
            const TRaceRunner* const runner = FindPunchRunner(kat, team, punch);
            const int key = UniqueRowKeyOf(punch, runner, finished);
            const TPrewarnRow* const old = before[key];
            if (!old && punch.WKZeit < rules.Since()) continue;
            std::optional<TPrewarnRow> row = BuildRow(team, runner, punch);
            const bool stays = old && IsRowUnchanged(*old, row, punch);
            if (stays && !row) row = *old; // keeps the row of a runner who has another card now
            if (!row || row->Ziel < rules.Since()) continue;
            if (!stays && !rules.KatListe.contains(team.KatNr)) continue;

            row->IdNr = key;
            CalcRowPlatz(*row, listOf(team.KatNr, punch.LNr));
            // An extra runner who takes over the leg gets the former runner's IdNr. So `old` may be
            // another runner, with another card.
            const bool wasOfficial =
                old && IsFinish() && old->ZeitOffz && old->Runner.ChipNr == row->Runner.ChipNr;
            if (stays) {
                row->Marker = old->Marker;
                row->Marker.Expire(rules.Now, rules.ClearHighlight);
            } else if (!wasOfficial && row->Zeit.Pl >= 1 && row->Zeit.Pl <= rules.MaxHighlight) {
                row->Marker = {TMarker::Finish, rules.Now};
            }
            const bool isLate = !IsFinish() && team.LegAfterReadout(punch.LNr).Ziel < Zeit::Keine;
            row->Sent = stays ? old->Sent : isLate || isSent(*row);
            if (!old && row->Ziel >= addedZiel) {
                added = key;
                addedZiel = row->Ziel;
            }
            rows.push_back(std::move(*row));
        }
    }
    Rows = std::move(rows);
    return added;
}

// --- Places ---

TPrewarnList::TZeitListe TPrewarnList::LoadPostenZeitListe(const TRace& race, int katNr,
                                                           int lNr) const {
    const TRaceKat* const kat = race.Kat(katNr);
    if (!kat) return {};
    TZeitListe list;
    for (const auto& [idNr, team] : race.Teams) {
        if (team.KatNr != katNr) continue;
        // Only one punch per team gives a place: runners may test their card here or pass twice.
        const TRacePunch* const first = team.CountedPunch(lNr, aktCodeNr);
        const int counting = IsFinish() ? team.StandingAfter(lNr).Ziel
                             : first    ? first->WKZeit
                                        : Zeit::Keine;
        // Gives no place until the runner is known to have started, since the punch may be a test.
        const TRaceLeg& leg = team.LegAfterReadout(lNr);
        const bool mayWait = !IsFinish() && first && leg.Start >= Zeit::Keine &&
                             !leg.IsRestartUncalculated && first->WKZeit < leg.NotstartZeit;
        const std::size_t before = list.Items.size();
        bool hasPlace = false;
        for (const TRacePunch& punch : PunchesAt(*kat, team, aktCodeNr)) {
            if (punch.LNr != lNr || (!kat->HasXtra(lNr) && first && punch != *first)) continue;
            const TRaceRunner* const runner =
                kat->HasXtra(lNr) ? FindPunchRunner(*kat, team, punch) : team.Runner(lNr);
            if (!runner) continue;
            const int ziel = FinishOrPunchTime(*runner, punch);
            const TRaceStanding stand = StandingAtPoint(team, *runner, lNr, ziel);
            if (stand.Gesamt == TRaceZeit()) continue;
            const bool counts =
                ziel == counting && stand.Gesamt.NCKen == team.LegAfterReadout(lNr).Gesamt.NCKen;
            const bool bringsPlace = counts && !mayWait && !std::exchange(hasPlace, true);
            list.Items.push_back({&team, runner, TErgWert::Of(stand.Gesamt, team.AK),
                                  RankingRuleOf(stand.UsedNotstart, notstartAmEnde_), bringsPlace});
        }
        // If the punch that decides the team's place has an unknown card, the punch has no item.
        // Then the team's best item gets the place.
        const auto ofTeam = std::span(list.Items).subspan(before);
        if (hasPlace || mayWait || ofTeam.empty()) continue;
        std::ranges::min_element(ofTeam, {}, [](const TItem& item) {
            return item.Zeit.SortWert();
        })->BringsPlace = true;
    }

    TErgRanking rangliste;
    for (TItem& item : list.Items) {
        if (item.BringsPlace) rangliste.Add(item.Zeit, item.Rang);
    }
    list.Leader = rangliste.ComputePlacesAndBestTime();
    for (TItem& item : list.Items) {
        if (!item.BringsPlace && item.Zeit.Counts()) item.Zeit.Pl = PlacedByOther;
    }
    std::ranges::stable_sort(list.Items, {}, [](const TItem& item) {
        return std::tuple(WKZeitStatusRang(item.Zeit.NCKen), item.Rang, item.Zeit.Wert);
    });
    return list;
}

void TPrewarnList::CalcRowPlatz(TPrewarnRow& row, const TZeitListe& list) {
    if (!row.Zeit.Counts()) return;
    const auto item = std::ranges::find(list.Items, row.Runner.IdNr,
                                        [](const TItem& each) { return each.Runner->IdNr; });
    row.Zeit.Pl = item == list.Items.end() ? PlacedByOther : item->Zeit.Pl;
    row.Zeit.Diff = SubWKZeit(row.Zeit.Wert, list.Leader);
}

std::vector<TQuickRow> TPrewarnList::BuildQuickResult(const TRace& race, const TPrewarnRow& row,
                                                      int places) const {
    std::vector<TQuickRow> rows;
    const TZeitListe list = LoadPostenZeitListe(race, row.Team.KatNr, row.LNr);
    int place = 0; // last place so far
    for (const TItem& item : list.Items) {
        const bool isOwn = item.Runner->IdNr == row.Runner.IdNr;
        place = std::max(place, item.Zeit.Pl);
        if (place > places && !isOwn) continue;
        TErgWert zeit = item.Zeit;
        if (zeit.NCKen != 0 && zeit.NCKen != Wertung::AK) zeit.Wert = Zeit::Keine;
        zeit.Diff = SubWKZeit(zeit.Wert, list.Leader);
        rows.push_back({int(rows.size()), *item.Team, item.Runner->Name, row.KatKurz, zeit, isOwn,
                        item.Team->UsedNotstartUpTo(row.LNr)});
    }
    return rows;
}
