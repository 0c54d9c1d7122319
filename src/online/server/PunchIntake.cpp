#include "online/server/PunchIntake.h"

#include "chips/card/ChipSatz.h"
#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/cards/FirstPunch.h"
#include "data/rules/cards/HolderReader.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "finish/cards/ManualDecision.h"
#include "online/controls/Funkposten.h"
#include "online/server/SpPunchRows.h"
#include "online/server/SplitLines.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

#include <list>

namespace {

constexpr int Repeated = Zeit::Sekunde; // punches closer together than this are one
// How long before the start a punch may be: runners test their cards, and clocks may be slow.
constexpr int Preparation = 6 * Zeit::Stunde;
constexpr int NoTeam = 0; // StIdNr of a punch whose card has no runner yet

int Number(const TDataSet& table, const QString& field) {
    return table.FieldByName(field).AsInteger();
}

int ZeitIn(const TDataSet& table, const QString& field) {
    return table.FieldByName(field).IsNull() ? Zeit::Keine : Number(table, field);
}

qint64 TimeDistance(int a, int b) {
    return std::abs(qint64(a) - b);
}

} // namespace

// Returns the correction that moves a punch's time to the right day: 0, one day or minus one day.
// `lastKnownStart` is the start of the punch's leg or, if unknown, the last known start before it.
static int DayCorrection(int wkZeit, int opTyp, int teamStart, int lastKnownStart,
                         const TChipOptions& options) {
    if (wkZeit >= Zeit::Keine || teamStart >= Zeit::Keine) return 0;
    const bool isReady = opTyp == OpTyp::Start || opTyp == OpTyp::Clear || opTyp == OpTyp::Check;
    const int first = (isReady ? teamStart : lastKnownStart) - Preparation;
    if (wkZeit < first) return Zeit::Tag;
    const bool isOneDay = options.WKDauerSI != WKDauerUeber24h;
    return isOneDay && wkZeit >= first + Zeit::Tag ? -Zeit::Tag : 0;
}

// A received punch. If the runner has punched with his additional card, ChipNr is the number of his
// main card.
struct TPunchIntake::TPunch : TOnlineStempelRec {
    int TeamStart = Zeit::Keine;
    int WKZeit = Zeit::Keine;
    int Ziel = Zeit::Keine; // WKZeit in the precision of finish times
    int RowIdNr = -1;       // -1 if this punch has no row yet

    TSpPunch RowFor(const TDataSet& teilnDB, int leg) const {
        return {Number(teilnDB, Teiln::IdNr), leg, opTyp, CodeNr, ChipNr, WKZeit};
    }
    // Returns whether a time-taking PC has deleted a finish.
    bool IsDeletion() const { return CodeZeit == Zeit::Keine && CodeNr == ZielCodeNr; }
};

TPunchIntake::TPunchIntake(TQVWKDaten& wk)
    : wk_(wk),
      spPunchDB_(wk.aktWKVerz, SpPunch::Table),
      spKatDB_(wk.aktWKVerz, SpKat::Table),
      teilnDB_(wk.aktWKVerz, Teiln::Table),
      teilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      refTeilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      katDB_(wk.aktWKVerz, Kat::Table),
      clubDB_(wk.aktWKVerz, Club::Table),
      chipDB_(wk.aktWKVerz, Chip::Table) {}

// --- Tables ---

std::array<TKarteiTable*, 8> TPunchIntake::Tables() {
    return {&spPunchDB_,    &spKatDB_, &teilnDB_, &teilnStDB_,
            &refTeilnStDB_, &katDB_,   &clubDB_,  &chipDB_};
}

void TPunchIntake::Open() {
    for (TKarteiTable* table : Tables()) table->Active() ? table->Refresh() : table->Open();
}

void TPunchIntake::Close() noexcept {
    for (TKarteiTable* table : Tables()) {
        TryChanges(*table, [table] { table->Close(); });
    }
}

void TPunchIntake::ReadAdditionalChips() {
    Open();
    QHash<int, int> mainChips;
    for (TRecordReader runner(teilnStDB_); runner.Next();) {
        const int additional = runner[TeilnSt::ChipNrBck].toInt(),
                  main = runner[TeilnSt::ChipNr].toInt();
        if (additional > 0 && main > 0 && !mainChips.contains(additional)) {
            mainChips.insert(additional, main);
        }
    }
    mainChips_ = std::move(mainChips);
}

bool TPunchIntake::IsOfficialFinish(const TOnlineStempelRec& punch) const {
    return punch.opTyp == OpTyp::Finish && IsRadioFinishOfficial(wk_.ChipOptions);
}

std::vector<TPunchResult> TPunchIntake::Store(std::span<const TOnlineStempelRec> punches,
                                              const TOnRunnerLocated& atRunner) {
    std::vector<TPunchResult> results;
    const auto writesFinish = [&] {
        return std::ranges::any_of(punches, [this](const auto& p) { return IsOfficialFinish(p); });
    };
    const auto store = [&] {
        for (const TOnlineStempelRec& punch : punches)
            results.push_back(StorePunch(punch, atRunner));
    };
    while (!StoreUnlessSettingsChanged(writesFinish, store)) {
    }
    return results;
}

// Locks the punches, and the teams if changesTeams() returns true. Then runs `change`, or returns
// false if the competition's settings have just changed.
bool TPunchIntake::StoreUnlessSettingsChanged(const std::function<bool()>& changesTeams,
                                              const std::function<void()>& change) {
    try {
        if (!mainChips_) ReadAdditionalChips();
        if (!spPunchDB_.Active()) Open();
        wk_.ReadWKCfgOrThrow();
        const int mark = wk_.LastTimeBasisVersion();
        std::list<TTableCursor> own;
        std::vector<TTableCursor*> locked{&own.emplace_back(spPunchDB_)};
        if (changesTeams()) {
            for (const TKarteiTable* table : {&teilnDB_, &teilnStDB_, &chipDB_}) {
                locked.push_back(&own.emplace_back(*table));
            }
        }
        TTableTransaction transaction(locked);
        const auto cancel =
            qScopeGuard([this] { TryChanges(spPunchDB_, [this] { spPunchDB_.Cancel(); }); });
        wk_.ReadWKCfgOrThrow();
        if (wk_.LastTimeBasisVersion() != mark) return false;
        Open();
        change();
        transaction.Commit();
        return true;
    } catch (...) {
        Close();
        throw;
    }
}

// --- Cards that get other runners ---

void TPunchIntake::RunAndReassignRadioPunches(const std::vector<TListedCard>& cards,
                                              const std::function<void()>& move) {
    spPunchDB_.Open();
    if (spPunchDB_.IsEmpty()) return move();
    HasReceiver = true; // assumes a receiver: only the server knows whether there is one
    const auto moveAll = [&] {
        std::vector<TOnlineStempelRec> removedPunches;
        for (const TListedCard& card : cards) DeletePunchesAndFinishOfCard(card, removedPunches);
        move();
        ReadAdditionalChips();
        for (const TOnlineStempelRec& punch : removedPunches) {
            const TPunchResult::TOutcome outcome = StoreForRunner(punch, {}).Outcome;
            if (outcome != TPunchResult::Stored && outcome != TPunchResult::Ignored) {
                StoreUnassigned(punch);
            }
        }
    };
    while (!StoreUnlessSettingsChanged([] { return true; }, moveAll)) {
    }
}

// Deletes a card's radio punches, and the finish times that came from them. Adds the deleted
// punches to deletedPunches. Keeps the punches of other runners who have the same card.
//
// If card.ChipNr is 0, uses the card with which the runner card.IdNr was entered.
void TPunchIntake::DeletePunchesAndFinishOfCard(const TListedCard& card,
                                                std::vector<TOnlineStempelRec>& deletedPunches) {
    if (!LocateRunnerTeamAndKat(card.IdNr)) return;
    if (card.Laeufer) LocateRunnerInSameLeg(*card.Laeufer, teilnStDB_);
    const int chipNr = card.ChipNr > 0 ? card.ChipNr : Number(teilnStDB_, TeilnSt::ChipNr);
    if (chipNr <= 0) return;
    const int runner = Number(teilnStDB_, TeilnSt::IdNr);
    const QVariantList ownLeg{Number(teilnDB_, Teiln::IdNr), GetTeilnStLNr(teilnStDB_)};
    const TChipSatz zeiten(wk_);
    const TFilterGuard filter(spPunchDB_);
    spPunchDB_.SetFilter(FilterText(SpPunch::ChipNr, chipNr));
    spPunchDB_.SetFiltered(true);
    for (spPunchDB_.First(); !spPunchDB_.Eof();) {
        const QVariantList leg{Number(spPunchDB_, SpPunch::StIdNr),
                               Number(spPunchDB_, SpPunch::LNr)};
        const int zeit = ZeitIn(spPunchDB_, SpPunch::WKZeit);
        const bool hasRunner = leg == ownLeg
                                   ? LocateRunnerTeamAndKat(runner)
                                   : teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), leg) &&
                                         LocateRunnerTeamAndKat(Number(teilnStDB_, TeilnSt::IdNr));
        const bool isOfOtherRun =
            hasRunner && leg != ownLeg && Number(teilnStDB_, TeilnSt::ChipNr) == chipNr;
        if (zeit >= Zeit::Keine || isOfOtherRun) {
            spPunchDB_.Next();
            continue;
        }
        TOnlineStempelRec& punch = deletedPunches.emplace_back();
        punch.opTyp = Number(spPunchDB_, SpPunch::opTyp);
        punch.CodeNr = Number(spPunchDB_, SpPunch::CodeNr);
        punch.ChipNr = chipNr;
        zeiten.GetAbsStempelZeitsc6(zeit, punch.CodeTag, punch.CodeZeit);
        if (hasRunner && IsOfficialFinish(punch)) DeleteFinishOfPunch(zeit);
        spPunchDB_.Delete();
    }
}

void TPunchIntake::StoreUnassigned(const TOnlineStempelRec& punch) {
    const TSpPunch row{NoTeam,       0,
                       punch.opTyp,  punch.CodeNr,
                       punch.ChipNr, TChipSatz(wk_).GetWKZeitsc6(punch.CodeTag, punch.CodeZeit)};
    if (row.WKZeit >= Zeit::Keine || row.ChipNr <= 0 ||
        spPunchDB_.Locate(Keys(SpPunch::StIdNr, SpPunch::ChipNr, SpPunch::CodeNr, SpPunch::WKZeit),
                          QVariantList{NoTeam, row.ChipNr, row.CodeNr, row.WKZeit})) {
        return;
    }
    AppendUnpostedSpPunch(spPunchDB_, row);
    spPunchDB_.FieldByName(SpPunch::TransOK).SetValue(true);
    PostWithNewIdNr(spPunchDB_);
}

// If the runner's row for this control has a punch from another card, removes the runner from that
// row. The caller then stores `punch` in a new row. The old punch gets a runner again when its card
// is assigned to one.
void TPunchIntake::UnassignRunnerFromOtherCardsRow(TPunch& punch) {
    if (punch.opTyp != OpTyp::Control || !spPunchDB_.Locate(SpPunch::IdNr, punch.RowIdNr)) return;
    const int chipNr = Number(spPunchDB_, SpPunch::ChipNr);
    if (chipNr <= 0 || chipNr == punch.ChipNr) return;
    spPunchDB_.Edit();
    spPunchDB_.FieldByName(SpPunch::StIdNr).SetValue(NoTeam);
    spPunchDB_.FieldByName(SpPunch::LNr).SetValue(0);
    spPunchDB_.Post();
    punch.RowIdNr = -1;
}

// --- One punch ---

TPunchResult TPunchIntake::StorePunch(const TOnlineStempelRec& received,
                                      const TOnRunnerLocated& atRunner) {
    if (received.CodeZeit >= Zeit::AlsNull) return {};
    const QDateTime now = QDateTime::currentDateTime();
    if (!TRaceDay(wk_).IsOfRace(received.CodeTag, received.CodeZeit, now)) {
        return {TPunchResult::OtherRace,
                LastMomentAllowingFastClock(received.CodeTag, received.CodeZeit, now)};
    }
    const TPunchResult result = StoreForRunner(received, atRunner);
    const bool waitsForCard =
        result.Outcome == TPunchResult::UnknownChip || result.Outcome == TPunchResult::BeforeStart;
    if (waitsForCard) StoreUnassigned(received);
    return result;
}

TPunchResult TPunchIntake::StoreForRunner(const TOnlineStempelRec& received,
                                          const TOnRunnerLocated& atRunner) {
    TPunch punch{received};
    if (!LocateRunnerByChip(punch.ChipNr)) return {TPunchResult::UnknownChip};
    if (!teilnDB_.Locate(Teiln::IdNr, Number(teilnStDB_, TeilnSt::StIdNr))) {
        return {TPunchResult::UnknownTeam};
    }
    if (!katDB_.Locate(Kat::KatNr, teilnDB_.FieldByName(Teiln::KatNr).Value())) {
        return {TPunchResult::UnknownKat};
    }

    LocateRunnerAndFillPunch(punch);
    if (Number(katDB_, Kat::KatNr) == ReserveKatNr) return {TPunchResult::UnknownChip};
    UnassignRunnerFromOtherCardsRow(punch);
    TPunchResult result;
    result.TeamStart = punch.TeamStart;
    result.WKZeit = punch.WKZeit;

    const bool hasRow = punch.RowIdNr >= 0 && spPunchDB_.Locate(SpPunch::IdNr, punch.RowIdNr);
    const int stored = hasRow ? ZeitIn(spPunchDB_, SpPunch::WKZeit) : Zeit::Keine;
    const TRaceZeit ziel = StoredResult(teilnDB_, teilnStDB_);
    bool isFinishWritten = false;
    if (punch.IsDeletion()) {
        if (stored == Zeit::Keine) return {};
        if (IsOfficialFinish(punch)) DeleteFinishOfPunch(stored);
    } else if (IsOfficialFinish(punch) && punch.Ziel < Zeit::Keine && ziel.Wert == punch.Ziel) {
        // The client has sent the punch again after a failure: the runner already has this finish,
        // even if his result code is "N Ang" by now.
        return {};
    } else if (punch.opTyp == OpTyp::Finish && IsBeforeStart(punch.WKZeit)) {
        result.Outcome = TPunchResult::BeforeStart;
    } else if (IsOfficialFinish(punch) && ziel.EffectiveResult().Wert < Zeit::Keine &&
               !IsBeforeStart(ziel.Wert)) {
        result.Outcome = TPunchResult::HasFinish;
    } else {
        isFinishWritten = IsOfficialFinish(punch) && StoreFinishAsResult(punch);
        if (hasRow && TimeDistance(stored, punch.WKZeit) < Repeated && !isFinishWritten) return {};
        if (punch.opTyp == OpTyp::Control && hasRow) {
            const TSecondPunch second = DecideOnSecondPunch(stored, punch.WKZeit);
            if (second == MayBeFirst) punch.RowIdNr = -1;
            if (second == Refused) {
                result.Outcome = TPunchResult::HasPunch;
                result.altZeit = stored;
            }
        }
    }
    if (result.Outcome == TPunchResult::Ignored) WritePunchRow(punch, result);
    if (isFinishWritten) result.NextZiel = DeleteAndGetEarlyZielOfNextLeg();

    AddStartFlags(result);
    if (atRunner) atRunner(received, result, {teilnDB_, teilnStDB_, clubDB_, katDB_});
    if (isFinishWritten) result.Xtra = PromoteBestRunner(teilnDB_, teilnStDB_, chipDB_, katDB_);
    return result;
}

// If several runners have this card, finds the one who was entered first.
bool TPunchIntake::LocateRunnerByChip(int& chipNr) {
    if (chipNr <= 0) return false;
    chipNr = mainChips_->value(chipNr, chipNr);
    refTeilnStDB_.SetIndexName(TeilnSt::ByChipNr);
    refTeilnStDB_.SetRange({chipNr}, {chipNr});
    int first = INT_MAX;
    for (TRecordReader runner(refTeilnStDB_); runner.Next();) {
        first = std::min(first, runner[TeilnSt::IdNr].toInt());
    }
    if (first != INT_MAX) return teilnStDB_.Locate(TeilnSt::IdNr, first);

    const bool isDaze = wk_.ChipSystem == TChipSystem::Daze;
    if (!isDaze || !teilnStDB_.Locate(TeilnSt::Num2, chipNr)) return false;
    if (const int own = Number(teilnStDB_, TeilnSt::ChipNr); own > 0) chipNr = own;
    return true;
}

void TPunchIntake::AddStartFlags(TPunchResult& result) {
    const int leg = GetTeilnStLNr(teilnStDB_);
    result.IsNotstart = ReadLegsOfTeam(teilnDB_, katDB_)[leg].ImNotstart;
    result.IsRestart = ReadKatOfTeam(teilnDB_, katDB_).LastRestartLNr(leg) > 0;
    result.IsEarly = IsBeforeStart(result.WKZeit);
}

// --- Finding the leg if a team uses a card more than once ---

int TPunchIntake::LastKnownStartUpTo(int leg) {
    int begin = StartTimeOfLeg(leg);
    while (begin >= Zeit::Keine && leg > 1) begin = StartTimeOfLeg(--leg);
    return begin;
}

TPunchIntake::TSecondPunch TPunchIntake::DecideOnSecondPunch(int stored, int wkZeit) {
    if (stored >= Zeit::Keine || wkZeit >= Zeit::Keine) return Replaces;
    const int leg = GetTeilnStLNr(teilnStDB_);
    const int begin = LastKnownStartUpTo(leg);
    const bool isKnown = StartTimeOfLeg(leg) < Zeit::Keine;
    if (!isKnown && (begin >= Zeit::Keine || std::min(stored, wkZeit) > begin)) return MayBeFirst;
    return IsFirstPunch(wkZeit, stored, begin) ? Replaces : Refused;
}

// A runner who may have made the punch, and the punch as it would be stored for him.
struct TPunchIntake::TRun {
    TCardHolder Runner;
    TPunch Punch;
};

TPunchIntake::TRun TPunchIntake::BuildRun(const TPunch& punch) {
    TRun run{ReadCardHolder(teilnStDB_, teilnDB_, katDB_), punch};
    const TChipSatz zeiten(wk_);
    TPunch& runPunch = run.Punch;
    runPunch.TeamStart = run.Runner.KatStart;
    runPunch.WKZeit = zeiten.GetWKZeitsc6(punch.CodeTag, punch.CodeZeit);
    runPunch.Ziel = zeiten.GetWKZeitsc6(punch.CodeTag,
                                        CutZeit(punch.CodeZeit, wk_.ChipOptions.WKCalcZeitFormat));
    const int begin = LastKnownStartUpTo(GetTeilnStLNr(teilnStDB_));
    const int days =
        DayCorrection(runPunch.WKZeit, punch.opTyp, runPunch.TeamStart, begin, wk_.ChipOptions);
    runPunch.WKZeit += days;
    runPunch.Ziel += days;
    const int stored = LinkToStoredPunch(runPunch);
    if (run.Runner.Ziel >= Zeit::Keine) run.Runner.Ziel = stored;
    run.Runner.Punch = runPunch.WKZeit;
    return run;
}

// Finds the stored record of this punch or, if there is none, the runner's first punch at this
// control (FirstPunch.h). Sets RowIdNr, and returns the record's time.
int TPunchIntake::LinkToStoredPunch(TPunch& punch) {
    const int leg = GetTeilnStLNr(teilnStDB_);
    const bool byChip = katDB_.FieldByName(Kat::Xtra(leg)).AsBoolean();
    const int begin = LastKnownStartUpTo(leg);
    const QVariantList key{teilnDB_.FieldByName(Teiln::IdNr).Value(), leg, punch.opTyp,
                           punch.CodeNr};
    const TIndexGuard order(spPunchDB_);
    spPunchDB_.SetIndexName(SpPunch::ByStLNr);
    spPunchDB_.SetRange(key, key);
    int stored = Zeit::Keine;
    for (TRecordReader row(spPunchDB_); row.Next();) {
        if (byChip && row[SpPunch::ChipNr] != QVariant(punch.ChipNr)) continue;
        const int zeit = row[SpPunch::WKZeit].isNull() ? Zeit::Keine : row[SpPunch::WKZeit].toInt();
        const bool isSame = TimeDistance(zeit, punch.WKZeit) < Repeated;
        if (punch.RowIdNr >= 0 && !isSame && !IsFirstPunch(zeit, stored, begin)) continue;
        punch.RowIdNr = row[SpPunch::IdNr].toInt();
        stored = zeit;
        if (isSame) break;
    }
    return stored;
}

bool TPunchIntake::LocateRunnerTeamAndKat(int idNr) {
    return teilnStDB_.Locate(TeilnSt::IdNr, idNr) &&
           teilnDB_.Locate(Teiln::IdNr, Number(teilnStDB_, TeilnSt::StIdNr)) &&
           katDB_.Locate(Kat::KatNr, teilnDB_.FieldByName(Teiln::KatNr).Value());
}

// If several runners have the punch's card, chooses the runner who was on the course when he
// punched. For a deleted finish, which has no time, chooses the first of these runners.
void TPunchIntake::LocateRunnerAndFillPunch(TPunch& punch) {
    const int entered = Number(teilnStDB_, TeilnSt::IdNr);
    std::vector<TRun> runs;
    const auto addRun = [&] { runs.push_back(BuildRun(punch)); };
    if (const int chipNr = Number(teilnStDB_, TeilnSt::ChipNr); chipNr > 0) {
        ForEachCardHolder(teilnStDB_, teilnDB_, katDB_, chipNr, addRun);
    }
    if (runs.empty()) { // the runner is in the reserve class, or has no card of his own
        LocateRunnerTeamAndKat(entered);
        addRun();
    }
    std::vector<TCardHolder> holders;
    for (const TRun& run : runs) holders.push_back(run.Runner);
    const TRun& chosen = runs[punch.CodeZeit >= Zeit::Keine ? 0 : *FindLikeliestHolder(holders)];
    LocateRunnerTeamAndKat(chosen.Runner.IdNr);
    punch = chosen.Punch;
}

// --- The official finish ---

int TPunchIntake::StartTimeOfLeg(int leg) {
    return ReadLegsOfTeam(teilnDB_, katDB_)[leg].Start;
}

bool TPunchIntake::IsBeforeStart(int ziel) {
    const int start = LastKnownStartUpTo(GetTeilnStLNr(teilnStDB_));
    return start < Zeit::Keine && ziel <= start;
}

int TPunchIntake::FinishTimeOfLeg(int leg) {
    return ReadLegsOfTeam(teilnDB_, katDB_)[leg].Ziel;
}

// Rejects special times, since the finish is also stored as the next runner's start. A start at
// Zeit::Notstart would be the mass restart.
bool TPunchIntake::StoreFinishAsResult(const TPunch& punch) {
    if (punch.CodeZeit >= Zeit::Keine) return false;
    const bool isHandover = GetTeilnStLNr(teilnStDB_) < Number(katDB_, Kat::AnzL);
    StoreRunnerResult(teilnDB_, teilnStDB_, katDB_,
                      StoreManualAndAddNCKen(teilnDB_, teilnStDB_,
                                             {.Ziel = punch.Ziel, .IsHandover = isHandover}));
    return true;
}

void TPunchIntake::DeleteFinishOfPunch(int wkZeit) {
    const int ziel = CutZeit(wkZeit, wk_.ChipOptions.WKCalcZeitFormat);
    if (StoredResult(teilnDB_, teilnStDB_).Wert != ziel) return;
    const int next = GetTeilnStLNr(teilnStDB_) + 1;
    const bool isHandover = next <= MaxLegs && ZeitIn(teilnDB_, Teiln::Start(next)) == ziel;
    StoreResultAndPromoteBest(teilnDB_, teilnStDB_, chipDB_, katDB_,
                              {.Ziel = Zeit::Keine, .IsHandover = isHandover});
}

// Deletes the finish that the next runner got by crossing the line while waiting for his handover.
// Returns the deleted time.
int TPunchIntake::DeleteAndGetEarlyZielOfNextLeg() {
    const int runner = Number(teilnStDB_, TeilnSt::IdNr);
    const int next = GetTeilnStLNr(teilnStDB_) + 1;
    const QVariantList key{Number(teilnDB_, Teiln::IdNr), next};
    if (next > MaxLegs || StartTimeOfLeg(next) >= Zeit::Keine ||
        FinishTimeOfLeg(next) > StartTimeOfLeg(next)) {
        return Zeit::Keine;
    }
    const QString fields = Keys(SpPunch::StIdNr, SpPunch::LNr, SpPunch::opTyp);
    const QVariant punched =
        spPunchDB_.Lookup(fields, QVariantList(key) << OpTyp::Finish, SpPunch::WKZeit);
    int ziel = Zeit::Keine;
    if (!punched.isNull() && teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), key)) {
        ziel = FinishTimeOfLeg(next);
        DeleteFinishOfPunch(punched.toInt());
        if (FinishTimeOfLeg(next) == ziel)
            ziel = Zeit::Keine; // a finish that isn't from a punch stays
    }
    teilnStDB_.Locate(TeilnSt::IdNr, runner);
    return ziel;
}

// --- The row ---

TPunchResult::TControl TPunchIntake::ControlDefinitionStatusOf(const TOnlineStempelRec& punch) {
    if (punch.opTyp == OpTyp::Control) {
        const int katNr = Number(katDB_, Kat::KatNr);
        if (spKatDB_.Locate(Keys(SpKat::KatNr, SpKat::CodeNr), QVariantList{katNr, punch.CodeNr})) {
            return TPunchResult::Defined;
        }
        return spKatDB_.Locate(SpKat::KatNr, katNr) ? TPunchResult::NotDefined
                                                    : TPunchResult::NoneInKat;
    }
    const bool isStation = std::ranges::any_of(ReadOpTypRows(spKatDB_), [&](const TOpTypRow& row) {
        return row.opTyp == punch.opTyp && row.CodeNr == punch.CodeNr;
    });
    const bool isDazeFinish = wk_.ChipSystem == TChipSystem::Daze && punch.opTyp == OpTyp::Finish &&
                              wk_.ChipOptions.IsDazeZielCode(punch.CodeNr);
    return isStation || isDazeFinish ? TPunchResult::Defined : TPunchResult::NoneInKat;
}

// The punch's row, if any, must be the current record of spPunchDB_.
void TPunchIntake::WritePunchRow(const TPunch& punch, TPunchResult& result) {
    result.Outcome = TPunchResult::Stored;
    result.Control = ControlDefinitionStatusOf(punch);
    result.IsToForward = result.Control == TPunchResult::Defined && IsForwardedOpTyp(punch.opTyp);

    const auto setField = [this](const char* field, const QVariant& value) {
        spPunchDB_.FieldByName(field).SetValue(value);
    };
    const bool isNew = punch.RowIdNr < 0;
    if (isNew) {
        AppendUnpostedSpPunch(spPunchDB_, punch.RowFor(teilnDB_, GetTeilnStLNr(teilnStDB_)));
    } else {
        const int stored = ZeitIn(spPunchDB_, SpPunch::WKZeit);
        if (TimeDistance(stored, punch.WKZeit) >= Repeated) result.altZeit = stored;
        spPunchDB_.Edit();
        setField(SpPunch::WKZeit, punch.WKZeit);
        setField(SpPunch::ChipNr, punch.ChipNr); // the runner may have got another card
    }
    setField(SpPunch::TransOK, result.IsToForward && !HasReceiver);
    isNew ? PostWithNewIdNr(spPunchDB_) : spPunchDB_.Post();
    result.IdNr = Number(spPunchDB_, SpPunch::IdNr);
}
