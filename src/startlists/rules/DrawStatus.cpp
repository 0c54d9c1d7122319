#include "startlists/rules/DrawStatus.h"

#include "framework/basics/ZNML.h"

#include <algorithm>

namespace {

// Returns -1 if the class has no range.
int ExpectedLastNr(const TStartKat& kat) {
    return kat.FirstNr() > 0 ? kat.FirstNr() + kat.CountTeams() - 1 : -1;
}

bool HasFaultyNumbers(const TStartKat& kat, const TKatCheck& check) {
    return check.Numbered != kat.CountTeams() || check.First != kat.FirstNr() ||
           check.Last != ExpectedLastNr(kat);
}

std::optional<int> NearestFreeRow(const std::vector<TStartRow>& rows, int to) {
    std::optional<int> nearest;
    for (int i = 0; i < std::ssize(rows); ++i) {
        const bool isFree = !rows[i].Team && rows[i].StartNrOK;
        if (isFree && (!nearest || std::abs(i - to) <= std::abs(*nearest - to))) nearest = i;
    }
    return nearest;
}

} // namespace

QString StlStatusText(TStlStatus status, const TStartKat& kat) {
    static constexpr const char* texts[] = {
        "",
        "Diese Kategorie wurde nicht vollstaendig ausgelost",
        "Keine Staffel in dieser Kategorie",
        ("Startnummern fehlen oder passen nicht. Ziehen Sie Staffeln im Reiter \"Kategorie\" "
         "auf ihre Nummer, oder vergeben Sie alle neu."),
        "Staffeln dieser Kategorie haben bereits Zielzeiten",
        "Fuer diese Kategorie ist keine Startzeit definiert.",
        "Startnummern lueckenhaft oder doppelt vergeben",
        "Vakantplaetze: %1 geplant, %2 vorhanden. Den Plan aendert \"Startlisten-Organisation\".",
    };
    const QString text = MLText(texts[status]);
    return status == stVakant ? text.arg(kat.Vakant.value_or(0)).arg(kat.CountVakant()) : text;
}

TKatCheck CheckKat(const TStartKat& kat, bool isNumberedByKat, bool hasDouble, TCheckView view) {
    if (kat.Teams.empty() && kat.Vakant.value_or(0) <= 0) return {.Status = stNoTeam};
    TKatCheck check;
    for (const TStartTeam& team : kat.Teams) {
        if (!team.StartNr) continue;
        const int nr = *team.StartNr;
        ++check.Numbered;
        if (nr > 0 && (check.First < 0 || nr < check.First)) check.First = nr;
        check.Last = std::max(check.Last, nr);
    }
    const bool notDrawn = view == cvTeams ? kat.Teams.empty() : check.Numbered == 0;
    const bool faulty = isNumberedByKat && HasFaultyNumbers(kat, check);
    const bool isOther = isNumberedByKat && kat.Vakant && *kat.Vakant != kat.CountVakant();
    check.IsMarked = notDrawn || faulty || hasDouble;
    check.Status = !kat.HasStart()            ? stNoStart
                   : kat.HasTeamWithAnyZiel() ? stFinished
                   : notDrawn                 ? stNotDrawn
                   : faulty                   ? stFaulty
                   : isOther                  ? stVakant
                                              : stOK;
    if (hasDouble && check.Status != stFinished) check.Status = stDouble;
    return check;
}

std::vector<TStartRow> RowsOfTeamsAndNumberGaps(const TStartKat& kat, bool isNumberedByKat,
                                                const std::set<int>& nrsOfOtherKats) {
    std::vector<TStartTeam> teams = kat.Teams;
    SortByStartNr(teams);
    const int last = ExpectedLastNr(kat);
    std::vector<TStartRow> rows;
    int expected = kat.FirstNr();
    const auto addFreeBelow = [&](int nr) {
        for (; isNumberedByKat && expected < nr && expected <= last; ++expected) {
            rows.push_back({std::nullopt, expected, !nrsOfOtherKats.contains(expected)});
        }
    };
    for (const TStartTeam& team : teams) {
        addFreeBelow(team.StartNr.value_or(0));
        const bool isExpected = team.StartNr == expected && expected <= last;
        const bool isDouble = nrsOfOtherKats.contains(team.StartNr.value_or(0));
        rows.push_back({team, team.StartNr, (!isNumberedByKat || isExpected) && !isDouble});
        if (isExpected) ++expected;
    }
    addFreeBelow(last + 1);
    return rows;
}

std::vector<TNewStartNr> ComputeStartRowMove(const std::vector<TStartRow>& rows, int from, int to) {
    const TStartRow& dragged = rows.at(from);
    const TStartRow& target = rows.at(to);
    if (from == to || !dragged.Team || !target.StartNr) return {};
    const bool replacesVakant = target.Team && target.Team->IsVakant() && !dragged.StartNrOK;
    if (!target.StartNrOK && !replacesVakant) return {};
    std::vector<TNewStartNr> changes{{dragged.Team->IdNr, dragged.StartNr, *target.StartNr}};
    if (!target.Team) return changes;
    if (replacesVakant) {
        changes.push_back({target.Team->IdNr, target.StartNr, 0});
        return changes;
    }
    const std::optional<int> gap = dragged.StartNr ? from : NearestFreeRow(rows, to);
    if (!gap) return {};
    const int step = to < *gap ? 1 : -1;
    for (int i = to; i != *gap; i += step) {
        const TStartRow& row = rows[i];
        if (!row.Team && !row.StartNrOK) return {}; // another class has that number
        if (row.Team && row.StartNr) {
            changes.push_back({row.Team->IdNr, row.StartNr, *row.StartNr + step});
        }
    }
    return changes;
}
