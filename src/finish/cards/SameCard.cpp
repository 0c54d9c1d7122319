#include "finish/cards/SameCard.h"

#include <set>

namespace {

using TPunches = std::set<std::pair<int, int>>; // competition time and code of each punch

// Returns the control punches, without those that a Daze reader adds at each reading.
TPunches ControlPunches(const TChipSatz& card) {
    TPunches punches;
    for (const TTeilnStempel& punch : card.Stempel) {
        const bool isReader = card.ChipVersion == ChipTyp::Daze && punch.CodeNr == DazeCode::Reader;
        if (punch.CodeZeit < Zeit::Keine && !isReader)
            punches.emplace(card.GetZeitByWeekday(punch), punch.CodeNr);
    }
    return punches;
}

TPunches ControlAndFinishPunches(const TChipSatz& card) {
    TPunches punches = ControlPunches(card);
    if (card.ZielStempel.CodeZeit < Zeit::Keine)
        punches.emplace(card.GetZeitByWeekday(card.ZielStempel), 0);
    return punches;
}

int Begin(const TPunches& punches) {
    return punches.begin()->first;
}

int End(const TPunches& punches) {
    return punches.rbegin()->first;
}

} // namespace

// Control punches after the last punch of `stored` belong to a new run with an uncleared card.
bool IsSameRun(const TChipSatz& stored, const TChipSatz& read) {
    if (stored.IsEqual(read)) return true;
    const TPunches known = ControlAndFinishPunches(stored), controls = ControlPunches(read);
    const bool sharesPunch = std::ranges::any_of(ControlAndFinishPunches(read),
                                                 [&](auto punch) { return known.contains(punch); });
    return stored.ChipNr == read.ChipNr && sharesPunch &&
           (controls.empty() || End(controls) <= End(known));
}

bool IsEmptyCard(const TChipSatz& card) {
    return ControlAndFinishPunches(card).empty();
}

bool IsRepeat(const TChipSatz& stored, const TChipSatz& read) {
    const auto ziel = [](const TChipSatz& card) { return card.GetZeitByWeekday(card.ZielStempel); };
    const bool isFinishNew =
        read.ZielStempel.CodeZeit < Zeit::Keine &&
        (stored.ZielStempel.CodeZeit >= Zeit::Keine || ziel(read) > ziel(stored));
    const bool isNew =
        isFinishNew || !std::ranges::includes(ControlPunches(stored), ControlPunches(read));
    return IsSameRun(stored, read) && (stored.ManuellZeit.isValid() || !isNew);
}

bool IsContinuedRun(const TChipSatz& stored, const TChipSatz& read) {
    const TPunches storedPunches = ControlPunches(stored), readPunches = ControlPunches(read);
    if (!stored.IsFehlstempel || stored.ChipNr != read.ChipNr ||
        storedPunches.size() == readPunches.size() ||
        !std::ranges::includes(readPunches, storedPunches)) {
        return false;
    }
    const int missing = stored.GetMissingPosten().front().PNr - 1;
    const QList<int> visited = stored.Sollposten.first(missing),
                     remaining = stored.Sollposten.mid(missing);
    // If a visited control was punched again, the runner has begun another run.
    return std::ranges::none_of(readPunches, [&](auto punch) {
        return !storedPunches.contains(punch) && visited.contains(punch.second) &&
               !remaining.contains(punch.second);
    });
}

bool AddsOnlyStrayPunches(const TChipSatz& stored, const TChipSatz& read) {
    const TPunches storedPunches = ControlPunches(stored), readPunches = ControlPunches(read);
    const bool hasSameFinish =
        stored.ZielStempel.CodeZeit < Zeit::Keine && read.ZielStempel.CodeZeit < Zeit::Keine &&
        stored.GetZeitByWeekday(stored.ZielStempel) == read.GetZeitByWeekday(read.ZielStempel);
    // If the finish differs or there are many new punches, the card contains another run.
    return !stored.IsFehlstempel && stored.ChipNr == read.ChipNr && hasSameFinish &&
           std::ranges::includes(readPunches, storedPunches) &&
           2 * (readPunches.size() - storedPunches.size()) < storedPunches.size();
}

int FirstPunchTime(const TChipSatz& card) {
    const TPunches punches = ControlAndFinishPunches(card);
    return punches.empty() ? Zeit::Keine : Begin(punches);
}

int LastPunchTime(const TChipSatz& card) {
    const TPunches punches = ControlAndFinishPunches(card);
    return punches.empty() ? Zeit::Keine : End(punches);
}

bool MayHaveBeenCarriedTogether(const TChipSatz& a, const TChipSatz& b) {
    const auto beginsAfter = [](const TChipSatz& later, const TChipSatz& earlier) {
        const TPunches punches = ControlAndFinishPunches(later);
        return !punches.empty() && Begin(punches) > earlier.GetZeitByWeekday(earlier.ZielStempel);
    };
    return !beginsAfter(a, b) && !beginsAfter(b, a);
}

std::vector<QDateTime> PunchMomentsOf(const TChipSatz& card) {
    std::vector<TStempelRec> punches(card.Stempel.begin(), card.Stempel.end());
    punches.push_back(card.ZielStempel);
    std::vector<QDateTime> moments;
    for (const TStempelRec& punch : punches) {
        const QDateTime moment = punch.CodeZeit < Zeit::Keine ? card.GetMoment(punch) : QDateTime();
        if (moment.isValid()) moments.push_back(moment);
    }
    return moments;
}
