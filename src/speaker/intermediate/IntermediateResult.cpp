/*
 * Turns the teams of a class into rows of elapsed times for one leg, ranks every column on its own
 * and puts the rows in the order of the list. One pass over the race collects the rows, leaving
 * out those that the options exclude. Places are computed next, because sorting reads them. The
 * cut at the last wanted place comes at the end, after the rows have been counted.
 */
#include "speaker/intermediate/IntermediateResult.h"

#include "data/rules/names/StaffelTexte.h"

namespace {

using TRows = std::vector<TIntermediateRow>;

// Returns whether nothing is known of the team on this leg yet.
bool IsEmpty(const TIntermediateRow& row) {
    return row.Gesamt.Wert >= Zeit::Keine && row.Gesamt.NCKen == 0 && row.Start >= Zeit::Keine &&
           std::ranges::none_of(row.Controls,
                                [](const auto& control) { return control.KatZeit.HasZeit(); });
}

// Without a result code, only an empty row is dropped, whatever the options say. With one, OnlyOK
// drops the row, and WithNAng matters only for NichtAngetreten.
bool IsListed(const TIntermediateRow& row, const TIntermediateOptions& options) {
    if (row.Gesamt.NCKen == 0) return !IsEmpty(row);
    return !options.OnlyOK && (options.WithNAng || row.Gesamt.NCKen != Wertung::NichtAngetreten);
}

void ComputePlaces(TRows& rows, int controlCount) {
    // One ranking list for each control, at index column - 1, and the total in the last one. This
    // differs from TIntermediateRow::Column(), where 0 is the total.
    std::vector<TErgRanking> listen(controlCount + 1);
    for (TIntermediateRow& row : rows) {
        if (row.Gesamt.NCKen != 0) continue;
        const TRankingRule rang = RankingRuleOf(row.ImNotstart, true);
        listen[controlCount].Add(row.Gesamt, rang);
        for (int i = 0; i < controlCount; ++i) {
            listen[i].Add(row.Controls[i].KatZeit, rang);
        }
    }
    for (TErgRanking& liste : listen) liste.ComputePlacesAndBestTime();
}

std::vector<int> ControlPositionsOfColumns(const TRadioColumns& columns) {
    std::vector<int> pNrs;
    for (const QString& label : columns.Labels) {
        int code;
        ParseZielstempelText(label, pNrs.emplace_back(), code);
    }
    return PositionOfEachControl(pNrs);
}

// Returns the sort key of a running team: the last control that it has passed, and the time there.
std::pair<int, int> ProgressSortKey(const TIntermediateRow& row,
                                    const std::vector<int>& controlPositions) {
    if (row.Gesamt.Wert < Zeit::Keine) return {};
    // Looks backwards for the last column with a time. Negating its position puts teams that are
    // further along first: position 3 gives -3, which sorts before -2. At the same position the
    // earlier time wins.
    for (int column = int(row.Controls.size()); column > 0; --column) {
        if (row.Column(column).HasZeit())
            return {-controlPositions[column - 1], row.Column(column).Wert};
    }
    return {0, row.Start};
}

void SortAndLimitRows(TIntermediateResult& result, std::optional<int> lastPlace) {
    const std::vector<int> controlPositions = ControlPositionsOfColumns(result.Columns);
    const auto place = [&](const TIntermediateRow& row) {
        return row.Column(result.Columns.SortIndex).Pl;
    };
    TRows& rows = result.Rows;
    std::ranges::stable_sort(rows, {}, [&](const TIntermediateRow& row) {
        const TErgWert& ranked = row.Column(result.Columns.SortIndex);
        // Times above Zeit::Keine are made equal to it, so that all teams without a time tie here
        // and the later keys decide.
        const int zeit = std::min(ranked.Wert, Zeit::Keine);
        return std::tuple(place(row) > 0 ? place(row) : INT_MAX, zeit, row.Gesamt.SortWert(),
                          ProgressSortKey(row, controlPositions));
    });
    // Counts in AnzRanked itself, so the count is right after the early return too. With LastPlace
    // 3 and places 1, 2, 3, 3, 5, it stops at 4 and keeps four rows. If no place exceeds the
    // limit, the unranked rows stay.
    for (int& i = result.AnzRanked; i < std::ssize(rows) && place(rows[i]) > 0; ++i) {
        if (lastPlace && place(rows[i]) > *lastPlace) return rows.resize(i);
    }
}

// Returns the time from the start of the class to the punch. At the finish, returns the team's
// total time instead, if the team's result code is OK.
TErgWert ElapsedZeitAtControl(const TRaceKat& kat, const TRaceTeam& team, int lNr, int code,
                              int punchZeit, const TRestart& restart) {
    if (code == ZielCodeNr && team.Leg(lNr).Gesamt.NCKen == 0) {
        return {team.StandingWithZiel(lNr, punchZeit).Gesamt};
    }
    return {{kat.ElapsedGesamtzeit(punchZeit, restart)}};
}

} // namespace

TIntermediateResult ComputeIntermediateResult(const TRace& race, const TRaceKat& kat, int lNr,
                                              const TRadioColumns& columns,
                                              const TIntermediateOptions& options) {
    TIntermediateResult result{.LNr = lNr, .Columns = columns};
    const QList<int> codes = columns.Codes();
    const TRestart restart =
        race.LastRestart(kat, lNr, TRace::LastTeam, [](const TRaceTeam&) { return true; });
    for (const auto& [idNr, team] : race.Teams) {
        const TRaceRunner* const runner = team.KatNr == kat.KatNr ? team.Runner(lNr) : nullptr;
        if (!runner || team.IsVakantWithoutRun()) continue;
        ++result.AnzInKat;
        const TRaceLeg& leg = team.Leg(lNr);
        TIntermediateRow row{.StIdNr = idNr, .IdNr = runner->IdNr, .Start = leg.Start};
        row.AK = team.AK;
        row.Gesamt = TErgWert::Of(leg.Gesamt, team.AK);
        row.ImNotstart =
            options.NotstartAmEnde && row.Gesamt.NCKen == 0 && team.UsedNotstartUpTo(lNr);
        for (const int code : codes) {
            // On a leg with extra runners, finds the runner's own punch by his card number.
            const TRacePunch* punch =
                team.CountedPunch(lNr, code, kat.HasXtra(lNr) ? runner->ChipNr : 0);
            const int zeit = punch ? punch->WKZeit : Zeit::Keine;
            // Added even without a punch, because Column() finds a control by its index.
            row.Controls.push_back(
                {zeit, ElapsedZeitAtControl(kat, team, lNr, code, zeit, restart)});
        }
        if (IsListed(row, options)) result.Rows.push_back(std::move(row));
    }
    // Taken before SortAndLimitRows(), which may cut the rows.
    result.AnzShown = int(result.Rows.size());
    ComputePlaces(result.Rows, int(codes.size()));
    SortAndLimitRows(result, options.LastPlace);
    return result;
}
