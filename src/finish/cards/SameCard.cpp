#include "finish/cards/SameCard.h"

#include <set>

namespace {

using TPunches = std::set<std::pair<int, int>>; // time with its real day, and code

// A Daze reader punches the card anew each time.
TPunches Controls(const TChipSatz& card) {
    TPunches punches;
    for (const TTeilnStempel& punch : card.Stempel) {
        const bool isReader = card.ChipVersion == ChipTyp::Daze && punch.CodeNr == DazeCode::Leser;
        if (punch.CodeZeit < Zeit::Keine && !isReader)
            punches.emplace(card.GetRealZeit(punch), punch.CodeNr);
    }
    return punches;
}

TPunches WithFinish(const TChipSatz& card) {
    TPunches punches = Controls(card);
    if (card.ZielStempel.CodeZeit < Zeit::Keine)
        punches.emplace(card.GetRealZeit(card.ZielStempel), 0);
    return punches;
}

int Begin(const TPunches& punches) {
    return punches.begin()->first;
}

int End(const TPunches& punches) {
    return punches.rbegin()->first;
}

} // namespace

// A card that wasn't cleared before its next leg has the old punches too, but later ones besides.
bool IsSameRun(const TChipSatz& stored, const TChipSatz& read) {
    if (stored.IsEqual(read)) return true;
    const TPunches known = WithFinish(stored), controls = Controls(read);
    const bool sharesPunch =
        std::ranges::any_of(WithFinish(read), [&](auto punch) { return known.contains(punch); });
    return stored.ChipNr == read.ChipNr && sharesPunch &&
           (controls.empty() || End(controls) <= End(known));
}

bool IsEmptyCard(const TChipSatz& card) {
    return WithFinish(card).empty();
}

bool IsRepeat(const TChipSatz& stored, const TChipSatz& read) {
    return IsSameRun(stored, read) && (stored.ManuellZeit.isValid() ||
                                       std::ranges::includes(WithFinish(stored), WithFinish(read)));
}

bool MayBeOfOneRun(const TChipSatz& a, const TChipSatz& b) {
    const auto beginsAfter = [](const TChipSatz& later, const TChipSatz& earlier) {
        const TPunches punches = WithFinish(later);
        return !punches.empty() && Begin(punches) > earlier.GetRealZeit(earlier.ZielStempel);
    };
    return !beginsAfter(a, b) && !beginsAfter(b, a);
}
