#include "data/rules/times/StempelZeiten.h"

#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

TStempelZeiten::TStempelZeiten(const TQVWKDaten& wk, TReadCard readCard,
                               const std::optional<TChipOptions>& former)
    : options_(wk.ChipOptions),
      former_(former),
      race_(wk),
      readCard_(std::move(readCard)),
      teilnDB_(wk.CreateWKTable(Teiln::Table)),
      chipDB_(wk.CreateWKTable(Chip::Table)),
      runnersDB_(wk.CreateWKTable(TeilnSt::Table)),
      teilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      katDB_(wk.aktWKVerz, Kat::Table),
      spPunchDB_(wk.aktWKVerz, SpPunch::Table),
      finishLogDB_(wk.aktWKVerz, FinishLog::Table) {
    spPunchDB_.SetIndexName(SpPunch::ByStLNr);
    for (TKarteiTable* table : {&teilnStDB_, &katDB_, &spPunchDB_, &finishLogDB_}) {
        table->Open();
    }
    if (former_ || !options_.PunchZielzeit) ReadFinishLog();
}

void TStempelZeiten::ReadFinishLog() {
    for (TRecordReader row(finishLogDB_); row.Next();) {
        const int chipNr = std::max(0, row[FinishLog::ChipNr].toInt());
        const int zeit = row[FinishLog::Zeit].isNull() ? Zeit::Keine : row[FinishLog::Zeit].toInt();
        if (row[FinishLog::ZTyp].toInt() != OpTyp::Finish || zeit >= Zeit::Keine) continue;
        if (!race_.IsOfRace(row[FinishLog::ChipLesezeit].toDateTime())) continue;
        const int startNr = std::max(0, row[FinishLog::StartNr].toInt());
        // Uses only the leg of the LNr: the log may have an LNr like 201 for a runner who now
        // counts for the team on leg 2.
        const int leg = startNr > 0 ? SplitLNr(row[FinishLog::LNr].toInt()).Leg : 0;
        if (chipNr > 0) finishLog_.insert({{chipNr, startNr, leg}, zeit});
        if (startNr > 0) finishLog_.insert({{0, startNr, leg}, zeit});
    }
}

// Returns the time closest to the stored finish `ziel`, or the last time if none is stored: a
// runner may have crossed the finish line several times.
int TStempelZeiten::ClosestZeitInFinishLog(int chipNr, int startNr, int leg, int ziel) const {
    const auto [begin, end] = finishLog_.equal_range({chipNr, startNr, leg});
    const auto found = std::min_element(begin, end, [ziel](const auto& one, const auto& other) {
        return std::abs(one.second - ziel) < std::abs(other.second - ziel);
    });
    return found == end ? Zeit::Keine : found->second;
}

// Ignores rows of other teams and legs, since a card may be used on several legs.
int TStempelZeiten::FinishLogZielByCard(int lNr) const {
    const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (chipNr <= 0) return Zeit::Keine;
    const int ziel = StoredResult(teilnDB_, teilnStDB_).Wert;
    const int own =
        ClosestZeitInFinishLog(chipNr, teilnDB_.FieldByName(Teiln::StartNr).AsInteger(), lNr, ziel);
    return own < Zeit::Keine ? own : ClosestZeitInFinishLog(chipNr, 0, 0, ziel);
}

// The stored finish `cutZiel` was cut to a coarser precision. Returns its exact time from the
// finish log, or `cutZiel` if there is none.
int TStempelZeiten::ExactZielIfLogged(int lNr, int cutZiel) const {
    const int startNr = teilnDB_.FieldByName(Teiln::StartNr).AsInteger();
    for (const int taken :
         {FinishLogZielByCard(lNr), ClosestZeitInFinishLog(0, startNr, lNr, cutZiel)}) {
        if (CutZeit(taken, former_->WKCalcZeitFormat) == cutZiel) return taken;
    }
    return cutZiel;
}

int TStempelZeiten::MaxProgressStepCount() {
    return teilnStDB_.RecordCount() + 1;
}

bool TStempelZeiten::HasWrongZiele() {
    for (teilnDB_.First(); !teilnDB_.Eof(); teilnDB_.Next()) {
        const bool differs =
            FindOrCorrectWrongZieleOfTeam(false) || FindOrCorrectWrongZieleOfXtras(false);
        ReportProgress();
        if (differs) return true;
    }
    return false;
}

void TStempelZeiten::CorrectWrongZiele() {
    for (teilnDB_.First(); !teilnDB_.Eof(); teilnDB_.Next()) {
        TTableTransaction transaction({&teilnDB_, &chipDB_, &runnersDB_});
        teilnDB_.Refresh();
        if (teilnDB_.IsEmpty()) return;
        FindOrCorrectWrongZieleOfTeam(true);
        teilnDB_.PostPendingEdit();
        FindOrCorrectWrongZieleOfXtras(true);
        transaction.Commit();
        ReportProgress();
    }
}

// Call this between the transactions of two teams, since OnStep may process events.
void TStempelZeiten::ReportProgress() {
    for (; steps_ > 0; --steps_) {
        if (OnStep) OnStep();
    }
}

bool TStempelZeiten::FindOrCorrectWrongZieleOfTeam(bool correctsIt) {
    if (!katDB_.Locate(Kat::KatNr, teilnDB_.FieldByName(Teiln::KatNr).Value())) return false;
    const int team = teilnDB_.FieldByName(Teiln::IdNr).AsInteger();
    const int anzL = std::min(katDB_.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
    bool differs = false;
    for (int lNr = 1; lNr <= anzL; ++lNr) {
        if (!teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr}))
            continue;
        if (FindOrCorrectWrongZielOfRunner(lNr, correctsIt)) differs = true;
        ++steps_;
    }
    return differs;
}

// Post the changes of FindOrCorrectWrongZieleOfTeam() first: they may change who counts for the
// team and who is an extra runner.
bool TStempelZeiten::FindOrCorrectWrongZieleOfXtras(bool correctsIt) {
    const TRaceKat kat = ReadKatOfTeam(teilnDB_, katDB_);
    bool differs = false;
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        const auto goTo = [&](int n) {
            const QVariantList runner{teilnDB_.FieldByName(Teiln::IdNr).Value(), XtraLNr(leg, n)};
            return teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), runner);
        };
        for (int n = 1; kat.HasXtra(leg) && goTo(n); ++n)
            differs |= FindOrCorrectWrongZielOfRunner(leg, correctsIt);
    }
    return differs;
}

// Returns whether the stored finish of teilnStDB_'s current runner differs from the one computed
// now. With correctsIt, corrects it.
bool TStempelZeiten::FindOrCorrectWrongZielOfRunner(int lNr, bool correctsIt) {
    const int start = ReadLegsOfTeam(teilnDB_, katDB_)[lNr].Start;
    const int stored = StoredResult(teilnDB_, teilnStDB_).Wert;
    const auto readCard = [&](int ziel, bool store) {
        return readCard_(teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger(), start, ziel, store);
    };
    const bool maybeTyped = former_ && stored < Zeit::Keine;
    const int taken = maybeTyped ? ExactZielIfLogged(lNr, stored) : stored;
    std::optional<TCardZiel> card;
    if (maybeTyped) card = readCard(stored, false);
    if (maybeTyped && IsTypedZiel(lNr, start, stored, card)) {
        return CutZeit(taken, options_.WKCalcZeitFormat) != stored &&
               FindOrCorrectWrongStoredZiel(lNr, taken, correctsIt);
    }
    const int source = ZielFromRadioOrFinishLog(lNr, start, options_);
    int ziel = CutZeit(source < Zeit::Keine ? source : taken, options_.WKCalcZeitFormat);
    const bool isToStore = correctsIt && card && card->IsChanged;
    if (!maybeTyped || isToStore || ziel != stored) card = readCard(ziel, correctsIt);
    if (card && card->Ziel < Zeit::Keine) ziel = card->Ziel;
    const bool differs = FindOrCorrectWrongStoredZiel(lNr, ziel, correctsIt);
    return differs || (card && card->IsChanged);
}

bool TStempelZeiten::IsTypedZiel(int lNr, int start, int ziel,
                                 const std::optional<TCardZiel>& card) {
    const bool fromCard = former_->PunchZielzeit && former_->ZielpostenTyp == 0;
    const int source = ZielFromRadioOrFinishLog(lNr, start, *former_);
    const int former = fromCard && card ? card->FormerZiel : source;
    const auto cut = [&](int zeit) { return CutZeit(zeit, former_->WKCalcZeitFormat); };
    // A finish was typed if it differs from the one computed with the former settings. Ignores a
    // difference of whole days, which comes from a wrong date or zero time.
    return former >= Zeit::Keine || (cut(ziel) - cut(former)) % Zeit::Tag != 0;
}

// Returns the finish from the radio control or the finish log, or Zeit::Keine. Ignores times before
// the start: a runner who waits for the handover may cross the line.
int TStempelZeiten::ZielFromRadioOrFinishLog(int lNr, int start, const TChipOptions& options) {
    const auto isFinish = [start](int zeit) {
        return zeit < Zeit::Keine && (start >= Zeit::Keine || zeit > start);
    };
    int ziel = Zeit::Keine;
    if (!options.PunchZielzeit) {
        ziel = FinishLogZielByCard(lNr);
    } else if (options.ZielpostenTyp == 1) {
        const QVariantList leg{teilnDB_.FieldByName(Teiln::IdNr).Value(), lNr, OpTyp::Finish};
        // On a leg with extra runners, the punch must be from this runner's card.
        const bool isXtraLeg = katDB_.FieldByName(Kat::Xtra(lNr)).AsBoolean();
        const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
        spPunchDB_.SetRange(leg, leg);
        for (TRecordReader punch(spPunchDB_); punch.Next();) {
            if (isXtraLeg && punch[SpPunch::ChipNr].toInt() != chipNr) continue;
            const int zeit =
                punch[SpPunch::WKZeit].isNull() ? Zeit::Keine : punch[SpPunch::WKZeit].toInt();
            if (isFinish(zeit)) ziel = std::min(ziel, zeit);
        }
    }
    return isFinish(ziel) ? ziel : Zeit::Keine;
}

// Returns whether `rightZiel` differs from the stored finish. If `correctsIt` is set, stores
// `rightZiel` even if it is the same: this also updates the starts of later legs.
bool TStempelZeiten::FindOrCorrectWrongStoredZiel(int lNr, int rightZiel, bool correctsIt) {
    rightZiel = CutZeit(rightZiel, options_.WKCalcZeitFormat);
    if (rightZiel >= Zeit::Keine) return false;
    const TRaceZeit stored = StoredResult(teilnDB_, teilnStDB_);
    const bool differs = stored.Wert != rightZiel;
    if (!correctsIt) return differs;
    // Stores the result code again, since a finish alone would remove "N Ang" (not started).
    const TLegResult result{.Ziel = rightZiel, .NCKen = stored.NCKen};
    if (teilnStDB_.FieldByName(TeilnSt::Xtra).AsBoolean()) {
        runnersDB_.Locate(TeilnSt::IdNr, teilnStDB_.FieldByName(TeilnSt::IdNr).Value());
        StoreResultAndPromoteBest(teilnDB_, runnersDB_, chipDB_, katDB_, result);
        return differs;
    }
    SetResultAndUpdateLaterLegs(teilnDB_, katDB_, lNr, result);
    // On a leg with extra runners, the runner who counts has a second record, which gets the same
    // finish.
    if (katDB_.FieldByName(Kat::Xtra(lNr)).AsBoolean() &&
        runnersDB_.Locate(TeilnSt::IdNr, teilnStDB_.FieldByName(TeilnSt::IdNr).Value()) &&
        LocateDuplicateRecord(runnersDB_)) {
        runnersDB_.StoreValues({&runnersDB_.FieldByName(TeilnSt::Ziel)}, {rightZiel});
    }
    return differs;
}
