#include "finish/checks/FinishCheck.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/cards/CardHolder.h"
#include "finish/cards/CardList.h"
#include "finish/cards/ManualDecision.h"
#include "finish/cards/SameCard.h"

static constexpr int ClockTolerance = Zeit::Stunde; // how far clocks may be ahead

TFinishCheck::TFinishCheck(const TQVWKDaten& wk, const TZielSnapshot& snapshot,
                           const QDateTime& now)
    : wk_(wk),
      snapshot_(snapshot),
      sightings_(wk, snapshot),
      race_(wk),
      now_(now),
      isRaceTime_(race_.IsInRacePeriod(now)) {
    CollectUnknownCards();
    for (const TZielLaeufer* unknown : unknownCards_) {
        if (TChipSatz* const card = CardOf(*unknown)) CollectPossibleHolders(*card);
    }
    // Later calls must not read tables, so the cache of IsCardReadAfterRun() is filled now.
    for (const TZielStaffel& staffel : snapshot.Staffeln()) {
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            IsCardReadAfterRun(laeufer);
            finishes_.insert({staffel.KatNr, laeufer.Leg(), laeufer.Ziel, staffel.IdNr});
        }
    }
    cards_.reset();
}

// --- The clock ---

bool TFinishCheck::IsPast(int start) const {
    return start < Zeit::Keine && (!isRaceTime_ || start <= race_.SignedZeitAt(now_));
}

int TFinishCheck::RunningTimeSoFar(int start) const {
    const int now = isRaceTime_ ? race_.SignedZeitAt(now_) : race_.ZeitAt(now_);
    const int running = SubWKZeit(now, start);
    return running > 0 ? running : Zeit::Keine;
}

// --- Who is in ---

bool TFinishCheck::TakesPart(const TZielStaffel& staffel) {
    return !staffel.IsUnoccupied && !staffel.IsReserve();
}

static bool IsOnRestartLeg(const TZielLaeufer& laeufer) {
    return laeufer.Staffel->Kat && laeufer.Staffel->Kat->IsRestartLeg(laeufer.Leg());
}

// Returns when the runner starts in the leg's mass restart or chasing start. If his own time in the
// chasing start is calculated already, returns this time. A stored start before RestartZ doesn't
// count: it comes from a handover.
static int MassOrChasingStartOf(const TZielLaeufer& laeufer) {
    const TRaceKat* const kat = laeufer.Staffel->Kat;
    const int leg = laeufer.Leg();
    const bool hasOwn = IsOnRestartLeg(laeufer) && laeufer.Start >= kat->RestartZ[leg];
    if (hasOwn && laeufer.Start < Zeit::Keine) return laeufer.Start;
    return kat ? std::min(ValueOfLeg(kat->Notstart, leg), ValueOfLeg(kat->RestartZ, leg))
               : Zeit::Keine;
}

static bool HasGivenUpOrNotStarted(const TZielLaeufer& laeufer) {
    return laeufer.NCKen() == Wertung::NichtAngetreten || laeufer.NCKen() == Wertung::Aufgegeben;
}

// Decides which of two successive runners has carried the card. Returns true if the first punch is
// so long after `previousRunnerStart` that it must be the next runner's.
static bool IsRunOfNextRunner(const TChipSatz& card, int previousRunnerStart) {
    const auto isOfRun = [](const TTeilnStempel& punch) {
        return !punch.IsFromEarlierRun && punch.CodeZeit < Zeit::Keine;
    };
    const auto first = std::ranges::find_if(card.Stempel, isOfRun);
    if (first == card.Stempel.end() || previousRunnerStart >= Zeit::Keine) return false;
    const int begin = card.GetZeitByWeekday(*first);
    return begin - previousRunnerStart > (LastPunchTime(card) - begin) / 2;
}

TChipSatz* TFinishCheck::CardOf(const TZielLaeufer& laeufer) const {
    if (!cards_) {
        TCardTables db(wk_);
        db.Refresh();
        TChipSatz reserve(wk_);
        reserve.AddReservePosten(db.PosReserv);
        cards_ = ReadCardsByRunner(db);
        for (auto& [idNr, card] : *cards_) card.ReservePosten = reserve.ReservePosten;
    }
    const auto card = cards_->find(laeufer.IdNr);
    return card == cards_->end() ? nullptr : &card->second; // the card was deleted since
}

bool TFinishCheck::IsCardReadAfterRun(const TZielLaeufer& laeufer) const {
    const auto known = runs_.constFind(laeufer.IdNr);
    if (known != runs_.cend()) return *known;
    const bool isRun = CardShowsRun(laeufer);
    runs_.insert(laeufer.IdNr, isRun);
    return isRun;
}

// Reads the punches only if the card may have been tried out before the run.
bool TFinishCheck::CardShowsRun(const TZielLaeufer& laeufer) const {
    if (!laeufer.IsChipRead || !sightings_.IsOfRace(laeufer.LeseZeit)) return false;
    const int ziel = laeufer.Ziel < Zeit::Keine ? laeufer.Ziel : laeufer.ChipZiel;
    const int read = race_.SignedZeitAt(laeufer.LeseZeit);
    const int latest = LatestStartOf(laeufer);
    const TZielLaeufer* const mate =
        std::min(ziel, read) < latest ? FindUnseenPreviousTeammate(laeufer) : nullptr;
    const int sentOff = mate ? Zeit::Keine : latest;
    const bool isRaceTime = race_.IsInRacePeriod(laeufer.LeseZeit);
    // If the finish is before the runner's start, a teammate has run with his card.
    if (isRaceTime && laeufer.Leg() > 1 && !CanBeZielAfterStart(ziel, sentOff)) return false;
    const bool isSure = sentOff < Zeit::Keine && laeufer.Einzel != TRaceZeit() && read >= sentOff;
    if (isSure || !isRaceTime) return true;
    TChipSatz* const card = CardOf(laeufer);
    if (!card) return false;
    card->Check({laeufer.Bahn->Sollposten, sentOff, laeufer.Ziel});
    if (mate && !IsRunOfNextRunner(*card, LatestStartOf(*mate))) return false;
    TTrialReadingFacts runner = TrialReadingFactsOf(*laeufer.Staffel, laeufer.Leg());
    runner.IsPredecessorBackWithoutOK =
        false; // if the predecessor were back, the start would be known
    return !IsTrialReading(wk_, *card, runner);
}

// Collects the runners who may have run with this card: its punches fit their course, and their own
// card shows no run.
void TFinishCheck::CollectPossibleHolders(TChipSatz& card) {
    std::map<const TZielBahn*, bool> fits;
    for (const TZielStaffel& staffel : snapshot_.Staffeln()) {
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            const auto [bahn, isNew] = fits.try_emplace(laeufer.Bahn);
            if (isNew) {
                card.Check({laeufer.Bahn->Sollposten});
                bahn->second = !card.Sollposten.isEmpty() && !card.IsFehlstempel;
            }
            if (!bahn->second || IsCardReadAfterRun(laeufer)) continue;
            const bool wasOut = laeufer.Start >= Zeit::Keine || LastPunchTime(card) > laeufer.Start;
            if (wasOut) holders_.insert(laeufer.IdNr);
        }
    }
}

// Returns the runner's stored start, or Zeit::Keine if it isn't a real handover. The previous
// runner may have tried out his card before his own start. Then the trial's time was stored as his
// finish, and so as the next runner's start.
int TFinishCheck::StoredStartUnlessFromTrial(const TZielLaeufer& laeufer) const {
    if (laeufer.Start >= Zeit::Keine || laeufer.Leg() <= 2) return laeufer.Start;
    const auto formers = LaeuferOfLeg(*laeufer.Staffel, laeufer.Leg() - 1);
    const bool wasTried = std::ranges::any_of(formers, [&](const TZielLaeufer* former) {
        return former->Ziel == laeufer.Start &&
               !CanBeZielAfterStart(former->Ziel, SureStartOf(*former));
    });
    return wasTried ? Zeit::Keine : laeufer.Start;
}

// Returns the runner's start, or Zeit::Keine if it is a doubtful handover: the previous runner may
// only have tried out his card at this time.
int TFinishCheck::SureStartOf(const TZielLaeufer& laeufer) const {
    if (IsOnRestartLeg(laeufer)) return MassOrChasingStartOf(laeufer);
    if (laeufer.Leg() == 1 || laeufer.Start >= Zeit::Keine) return laeufer.Start;
    bool isZiel = false;
    for (const TZielLaeufer* former : LaeuferOfLeg(*laeufer.Staffel, laeufer.Leg() - 1)) {
        if (former->Ziel != laeufer.Start) continue;
        if (HasSurelyFinished(*former)) return laeufer.Start;
        isZiel = true;
    }
    return isZiel ? Zeit::Keine : laeufer.Start;
}

// Returns a time by which the runner had surely started, or Zeit::Keine if it isn't known.
int TFinishCheck::LatestStartOf(const TZielLaeufer& laeufer) const {
    const auto known = latestStarts_.constFind(&laeufer);
    if (known != latestStarts_.cend()) return *known;
    const int sentOff = ComputeLatestStart(laeufer);
    latestStarts_.insert(&laeufer, sentOff);
    return sentOff;
}

// Returns the latest time at which the runner can have started:
// - his own start, if it is sure
// - otherwise, the time when the first of his team's runners on the previous leg came back
// - if all his team's runners on the previous leg dropped out, the mass or chasing start or, if
//   there is none, the time when the last of these runners came back
//
// If the mass or chasing start was earlier than the time found in this way, returns the mass or
// chasing start.
int TFinishCheck::ComputeLatestStart(const TZielLaeufer& laeufer) const {
    const int massenstart = MassOrChasingStartOf(laeufer);
    const int start = SureStartOf(laeufer);
    if (start < Zeit::Keine) return std::min(start, massenstart);
    const std::vector<const TZielLaeufer*> formers =
        LaeuferOfLeg(*laeufer.Staffel, laeufer.Leg() - 1);
    const bool haveAllDroppedOut = std::ranges::all_of(
        formers, [](const auto* former) { return HasGivenUpOrNotStarted(*former); });
    if (formers.empty() || (haveAllDroppedOut && massenstart < Zeit::Keine)) return massenstart;

    std::vector<int> zeiten;
    for (const TZielLaeufer* former : formers) {
        if (haveAllDroppedOut || !HasGivenUpOrNotStarted(*former))
            zeiten.push_back(FindReturnTime(*former));
    }
    return std::min(massenstart,
                    haveAllDroppedOut ? std::ranges::max(zeiten) : std::ranges::min(zeiten));
}

const TZielLaeufer* TFinishCheck::FindUnseenPreviousTeammate(const TZielLaeufer& laeufer) const {
    if (SureStartOf(laeufer) < Zeit::Keine) return nullptr;
    const TZielLaeufer* unseen = nullptr;
    for (const TZielLaeufer* former : LaeuferOfLeg(*laeufer.Staffel, laeufer.Leg() - 1)) {
        if (HasGivenUpOrNotStarted(*former)) continue;
        if (FindReturnTime(*former) < Zeit::Keine) return nullptr;
        unseen = former;
    }
    return unseen;
}

// Returns when the runner was back, or Zeit::Keine if unknown. If he didn't start, returns when he
// could have started.
int TFinishCheck::FindReturnTime(const TZielLaeufer& laeufer) const {
    if (laeufer.NCKen() == Wertung::NichtAngetreten) return LatestStartOf(laeufer);
    if (HasSurelyFinished(laeufer)) return laeufer.Ziel;
    if (IsCardReadAfterRun(laeufer)) return race_.SignedZeitAt(laeufer.LeseZeit);
    if (WasSurelySeenAtFinish(laeufer)) {
        return sightings_.FindSubstituteZiel(laeufer, LatestStartOf(laeufer)).value_or(Zeit::Keine);
    }
    const std::optional<TSighting> punch = FindZielStempelWithoutZeitnahme(laeufer);
    return punch && punch->IsSure ? punch->WKZeit : Zeit::Keine;
}

// Returns false if the finish is from a rehearsal, by the date of the card or of the finish log.
bool TFinishCheck::IsZielOfRace(const TZielLaeufer& laeufer) const {
    const int ziel = laeufer.Ziel;
    if (ziel >= Zeit::Keine || !CanBeZielAfterStart(ziel, laeufer.Start)) return false;
    if (isRaceTime_ && ziel > race_.SignedZeitAt(now_) + ClockTolerance) return false;
    const bool isOfOldCard = laeufer.IsChipRead && !sightings_.IsOfRace(laeufer.LeseZeit) &&
                             std::abs(laeufer.ChipZiel - ziel) < Zeit::Minute;
    return !isOfOldCard && !sightings_.IsZielOfOtherDay(laeufer);
}

// A finish time alone is no proof: the runner may only have tried out his card, or the program may
// have guessed whose time it is.
bool TFinishCheck::HasSurelyFinished(const TZielLaeufer& laeufer) const {
    if (!IsZielOfRace(laeufer)) return false;
    const TAssignedBy assignedBy = sightings_.ZielAssignedBy(laeufer);
    if (assignedBy == TAssignedBy::Person || IsCardReadAfterRun(laeufer)) return true;
    return assignedBy == TAssignedBy::Device &&
           (laeufer.Leg() == 1 || laeufer.Ziel > LatestStartOf(laeufer));
}

auto TFinishCheck::FinishesOfSameKatAndLeg(const TZielLaeufer& laeufer, int from, int to) const {
    const auto at = [&](int zeit) {
        return std::array{laeufer.Staffel->KatNr, laeufer.Leg(), zeit, 0};
    };
    return std::ranges::subrange(finishes_.lower_bound(at(from)),
                                 finishes_.upper_bound(at(to + 1)));
}

// Returns whether the runner's rank is uncertain: he may have got a rival's finish time, or his
// time is guessed and close to a rival's.
bool TFinishCheck::IsRankUncertain(const TZielLaeufer& laeufer) const {
    constexpr int tolerance = 10 * Zeit::Sekunde;
    const int ziel = laeufer.Ziel, team = laeufer.Staffel->IdNr;
    const bool counts = ziel < Zeit::Keine && laeufer.NCKen() == Wertung::OK;
    if (counts && MayBeSwappedWithRival(laeufer)) return true;
    if (!counts || sightings_.ZielAssignedBy(laeufer) != TAssignedBy::Guess) return false;
    const std::optional<TSighting> punch = sightings_.FindZielStempelWithoutZeitnahme(laeufer);
    const int punched =
        // A station's clock may be wrong: limits the punch to MaxSameRunGap after the finish.
        punch ? std::min(punch->WKZeit, ziel + MaxSameRunGap) : 0;
    const auto rivals =
        FinishesOfSameKatAndLeg(laeufer, ziel - tolerance, std::max(ziel + tolerance, punched));
    return std::ranges::any_of(rivals, [&](const auto& finish) { return finish[3] != team; });
}

// Returns whether the runner and a close rival may have punched in another order than they crossed
// the line.
bool TFinishCheck::MayBeSwappedWithRival(const TZielLaeufer& laeufer) const {
    const TRaceKat* const kat = laeufer.Staffel->Kat;
    if (!kat || laeufer.Leg() != kat->AnzL) return false;
    const auto closeFinishes = FinishesOfSameKatAndLeg(laeufer, laeufer.Ziel - TLogRow::Near,
                                                       laeufer.Ziel + TLogRow::Near);
    return std::ranges::any_of(closeFinishes, [&](const auto& finish) {
        const TZielStaffel* const team = snapshot_.FindStaffel(finish[3]);
        if (!team->HasSlightlyDifferentTotal(*laeufer.Staffel)) return false;
        return std::ranges::any_of(LaeuferOfLeg(*team, kat->AnzL), [&](const auto* rival) {
            return sightings_.MayHaveSwappedFinishes(laeufer, *rival);
        });
    });
}

// Only a punch after the runner's start counts, and only if nobody else runs with his card.
bool TFinishCheck::WasSurelySeenAtFinish(const TZielLaeufer& laeufer) const {
    if (sightings_.HasSharedChip(laeufer) || !sightings_.FindSubstituteZiel(laeufer, Zeit::Keine)) {
        return false;
    }
    const int start = LatestStartOf(laeufer);
    return start < Zeit::Keine && sightings_.FindSubstituteZiel(laeufer, start).has_value();
}

std::optional<TSighting>
TFinishCheck::FindZielStempelWithoutZeitnahme(const TZielLaeufer& laeufer) const {
    std::optional<TSighting> punch = sightings_.FindZielStempelWithoutZeitnahme(laeufer);
    if (!punch) return {};
    const int start = LatestStartOf(laeufer);
    if (!CanBeZielAfterStart(punch->WKZeit, start)) return {}; // the card was only tried out
    punch->IsSure &= start < Zeit::Keine && !sightings_.HasSharedChip(laeufer);
    return punch;
}

// --- Who may be out ---

std::optional<TSighting> TFinishCheck::FindLastSighting(const TZielLaeufer& laeufer) const {
    const std::optional<TSighting> ziel = FindZielStempelWithoutZeitnahme(laeufer);
    if (ziel && ziel->IsSure) return ziel;
    // Prefers punches with a time, but also accepts those of a station that has lost its time.
    const auto rank = [](const TSighting& punch) {
        const bool isOfHisLeg = !punch.IsSure && punch.IsRadio;
        return std::tuple(punch.IsSure, punch.WKZeit < Zeit::Keine, isOfHisLeg, punch.WKZeit);
    };
    std::optional<TSighting> last;
    for (const TSighting& punch : sightings_.SightingsOf(laeufer)) {
        if (punch.opTyp == OpTyp::Clear || punch.opTyp == OpTyp::Finish) continue;
        if (!last || rank(punch) >= rank(*last)) last = punch;
    }
    return last;
}

int TFinishCheck::StartOf(const TZielLaeufer& laeufer) const {
    return std::min(StoredStartUnlessFromTrial(laeufer), MassOrChasingStartOf(laeufer));
}

// If a class has no start time, the runners of the first leg may start at any time.
bool TFinishCheck::CanHaveStarted(const TZielLaeufer& laeufer) const {
    const int start = StartOf(laeufer);
    if (IsPast(start)) return true;
    if (laeufer.Leg() == 1) return start >= Zeit::Keine;
    return StoredStartUnlessFromTrial(laeufer) >= Zeit::Keine && CanHaveStartedUntimed(laeufer);
}

// Returns whether the runner may have started although no handover time is known:
// - if a runner of the previous leg is back, but has no finish time
// - if all runners of the previous leg dropped out, and there is no mass restart
bool TFinishCheck::CanHaveStartedUntimed(const TZielLaeufer& laeufer) const {
    if (IsOnRestartLeg(laeufer)) return false; // he waits for the chasing start
    const bool hasMassenstart = StartOf(laeufer) < Zeit::Keine;
    const auto formers = LaeuferOfLeg(*laeufer.Staffel, laeufer.Leg() - 1);
    const bool haveAllDroppedOut =
        std::ranges::all_of(formers, [](auto* f) { return HasGivenUpOrNotStarted(*f); });
    return std::ranges::any_of(formers, [&](const TZielLaeufer* former) {
        if (HasGivenUpOrNotStarted(*former))
            return haveAllDroppedOut && !hasMassenstart && CanHaveStarted(*former);
        const bool wasAtFinish = !sightings_.HasSharedChip(*former) &&
                                 sightings_.FindSubstituteZiel(*former, former->Start);
        return wasAtFinish || FindZielStempelWithoutZeitnahme(*former) || IsKnownToBeBack(*former);
    });
}

// Returns whether a runner of the previous leg may have come back with an unknown card.
bool TFinishCheck::CanBeSentOffByUnknownCard(const TZielLaeufer& laeufer) const {
    const auto formers = LaeuferOfLeg(*laeufer.Staffel, laeufer.Leg() - 1);
    return !IsOnRestartLeg(laeufer) && std::ranges::any_of(formers, [this](const auto* former) {
        return holders_.contains(former->IdNr) && CanHaveStarted(*former);
    });
}

bool TFinishCheck::IsKnownToBeBack(const TZielLaeufer& laeufer) const {
    return IsCardReadAfterRun(laeufer) || IsZielOfRace(laeufer);
}

bool TFinishCheck::IsYetToStart(const TZielLaeufer& laeufer) const {
    if (!isRaceTime_ || CanHaveStarted(laeufer)) return false;
    const std::vector<TZielLaeufer>& team = laeufer.Staffel->Laeufer;
    return StartOf(laeufer) < Zeit::Keine ||
           std::ranges::any_of(team, [&](const TZielLaeufer& former) {
               return former.Leg() < laeufer.Leg() && IssueOf(former) == TFinishIssue::Missing &&
                      FindLastSighting(former);
           });
}

TFinishIssue TFinishCheck::IssueOf(const TZielLaeufer& laeufer) const {
    if (!TakesPart(*laeufer.Staffel)) return TFinishIssue::None;
    const int ncKen = laeufer.NCKen();
    const bool hasStart = laeufer.Start < Zeit::Keine;
    if (IsCardReadAfterRun(laeufer)) {
        if (!hasStart) return TFinishIssue::NoStartTime;
        // A runner with a mispunch and no finish may have gone out again for the missing controls.
        const bool isOnTheWay = ncKen == Wertung::Fehlstempel && laeufer.Ziel >= Zeit::Keine;
        if (isOnTheWay || laeufer.Einzel == TRaceZeit()) return TFinishIssue::NoFinishTime;
        return IsRankUncertain(laeufer) ? TFinishIssue::GuessedTime : TFinishIssue::None;
    }
    if (HasSurelyFinished(laeufer))
        return hasStart ? TFinishIssue::NoCard : TFinishIssue::NoStartTime;
    if (ncKen == Wertung::Aufgegeben) return TFinishIssue::NoCard;
    if (WasSurelySeenAtFinish(laeufer)) return TFinishIssue::NoFinishTime;

    const std::optional<TSighting> seen = FindLastSighting(laeufer);
    if (ncKen == Wertung::NichtAngetreten) {
        // A runner who was seen at a control has started, even if people have entered "N Ang".
        const bool hasRun = seen && seen->IsSure && seen->opTyp != OpTyp::Check;
        return hasRun ? TFinishIssue::Missing : TFinishIssue::None;
    }
    const bool mayBeOut = seen || CanHaveStarted(laeufer) || CanBeSentOffByUnknownCard(laeufer);
    return mayBeOut ? TFinishIssue::Missing : TFinishIssue::NotStarted;
}

std::map<int, TFinishCount> TFinishCheck::CountMissingByKat() const {
    std::map<int, TFinishCount> counts;
    for (const TRaceKat& kat : snapshot_.Kategorien()) {
        if (!kat.IsReserve()) counts[kat.KatNr] = {};
    }
    for (const TZielStaffel& staffel : snapshot_.Staffeln()) {
        if (!TakesPart(staffel)) continue;
        TFinishCount& count = counts[staffel.KatNr];
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            ++count.Total;
            if (IssueOf(laeufer) == TFinishIssue::Missing) ++count.Missing;
        }
    }
    return counts;
}

void TFinishCheck::CollectUnknownCards() {
    QSet<int> entered;
    int firstStart = Zeit::Keine;
    for (const TZielStaffel& staffel : snapshot_.Staffeln()) {
        if (staffel.IsReserve()) continue;
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            entered << laeufer.ChipNr << laeufer.ChipNrBck;
            firstStart = std::min(firstStart, laeufer.Start);
        }
    }
    for (const TZielStaffel& staffel : snapshot_.Staffeln()) {
        if (!staffel.IsReserve()) continue;
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            const bool isOfRace = laeufer.IsChipRead && race_.IsInRacePeriod(laeufer.LeseZeit) &&
                                  laeufer.LeseZeit > race_.MomentAt(firstStart);
            if (isOfRace && !entered.contains(laeufer.ChipNr)) unknownCards_.push_back(&laeufer);
        }
    }
}

// --- Extra runners ---

std::vector<const TZielLaeufer*> LaeuferOfLeg(const TZielStaffel& staffel, int leg) {
    std::vector<const TZielLaeufer*> runners;
    for (const TZielLaeufer& laeufer : staffel.Laeufer) {
        if (laeufer.Leg() == leg) runners.push_back(&laeufer);
    }
    return runners;
}

TXtraVerdict XtraLegVerdict(const TZielStaffel& staffel, int leg) {
    const TWKZeit ziel = TWKZeit().Init(staffel.Leg(leg).Ziel, staffel.Leg(leg).Einzel.NCKen);
    if (ziel.IsNull()) return TXtraVerdict::NotFinished;
    const std::vector<const TZielLaeufer*> runners = LaeuferOfLeg(staffel, leg);
    if (ziel.ncKen != 0 && runners.size() != 1) return TXtraVerdict::NotClassified;
    const bool hasFaster = std::ranges::any_of(runners, [&](const TZielLaeufer* laeufer) {
        return laeufer->Xtra &&
               IsBetterResult(TWKZeit().Init(laeufer->Ziel, laeufer->NCKen()), ziel);
    });
    return hasFaster ? TXtraVerdict::NotFastest : TXtraVerdict::OK;
}
