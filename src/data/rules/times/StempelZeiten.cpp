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
    enum { fChipNr, fStartNr, fLNr, fZTyp, fZeit, fLesezeit };
    TRecordReader row(
        finishLogDB_,
        finishLogDB_.FieldList(Keys(FinishLog::ChipNr, FinishLog::StartNr, FinishLog::LNr,
                                    FinishLog::ZTyp, FinishLog::Zeit, FinishLog::ChipLesezeit)));
    while (row.Next()) {
        const int chipNr = std::max(0, row.Value(fChipNr).toInt());
        const int zeit = row.Value(fZeit).isNull() ? Zeit::Keine : row.Value(fZeit).toInt();
        if (row.Value(fZTyp).toInt() != OpTyp::Finish || zeit >= Zeit::Keine) continue;
        if (!race_.IsOfRace(row.Value(fLesezeit).toDateTime())) continue;
        const int startNr = std::max(0, row.Value(fStartNr).toInt());
        // Who counts before extra runners has the LNr of one in the log.
        const int leg = startNr > 0 ? SplitLNr(row.Value(fLNr).toInt()).Leg : 0;
        if (chipNr > 0) finishLog_.insert({{chipNr, startNr, leg}, zeit});
        if (startNr > 0) finishLog_.insert({{0, startNr, leg}, zeit});
    }
}

// Who has passed the finish on his way has several. That one is meant which he has, or else the
// last.
int TStempelZeiten::ZeitInFinishLog(int chipNr, int startNr, int leg, int ziel) const {
    const auto [begin, end] = finishLog_.equal_range({chipNr, startNr, leg});
    const auto found = std::min_element(begin, end, [ziel](const auto& one, const auto& other) {
        return std::abs(one.second - ziel) < std::abs(other.second - ziel);
    });
    return found == end ? Zeit::Keine : found->second;
}

// One card may run several legs, so a row that names another leg or team isn't this runner's.
int TStempelZeiten::ZielInFinishLog(int lNr) const {
    const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (chipNr <= 0) return Zeit::Keine;
    const int ziel = StoredResult(teilnDB_, teilnStDB_).Wert;
    const int own =
        ZeitInFinishLog(chipNr, teilnDB_.FieldByName(Teiln::StartNr).AsInteger(), lNr, ziel);
    return own < Zeit::Keine ? own : ZeitInFinishLog(chipNr, 0, 0, ziel);
}

// The finish log still has what the former settings have cut.
int TStempelZeiten::UncutZiel(int lNr, int ziel) const {
    const int startNr = teilnDB_.FieldByName(Teiln::StartNr).AsInteger();
    for (const int taken : {ZielInFinishLog(lNr), ZeitInFinishLog(0, startNr, lNr, ziel)}) {
        if (CutZeit(taken, former_->WKCalcZeitFormat) == ziel) return taken;
    }
    return ziel;
}

int TStempelZeiten::StepCount() {
    return teilnStDB_.RecordCount() + 1;
}

bool TStempelZeiten::HasDifference() {
    for (teilnDB_.First(); !teilnDB_.Eof(); teilnDB_.Next()) {
        const bool differs = CheckTeam(false) || CheckXtraRunners(false);
        ReportSteps();
        if (differs) return true;
    }
    return false;
}

void TStempelZeiten::CorrectTimes() {
    for (teilnDB_.First(); !teilnDB_.Eof(); teilnDB_.Next()) {
        TTableTransaction transaction({&teilnDB_, &chipDB_, &runnersDB_});
        teilnDB_.Refresh();
        if (teilnDB_.IsEmpty()) return;
        CheckTeam(true);
        teilnDB_.CheckBrowseMode();
        CheckXtraRunners(true);
        transaction.Commit();
        ReportSteps();
    }
}

// Between the teams: OnStep may let events through.
void TStempelZeiten::ReportSteps() {
    for (; steps_ > 0; --steps_) {
        if (OnStep) OnStep();
    }
}

bool TStempelZeiten::CheckTeam(bool correct) {
    if (!katDB_.Locate(Kat::KatNr, teilnDB_.FieldByName(Teiln::KatNr).Value())) return false;
    const int team = teilnDB_.FieldByName(Teiln::IdNr).AsInteger();
    const int anzL = std::min(katDB_.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
    bool differs = false;
    for (int lNr = 1; lNr <= anzL; ++lNr) {
        if (!teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr}))
            continue;
        if (CheckLeg(lNr, correct)) differs = true;
        ++steps_;
    }
    return differs;
}

// Behind CheckTeam, whose class is active, and once that is stored: another one may count by now.
bool TStempelZeiten::CheckXtraRunners(bool correct) {
    bool differs = false;
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        const auto goTo = [&](int n) {
            const QVariantList runner{teilnDB_.FieldByName(Teiln::IdNr).Value(), XtraLNr(leg, n)};
            return teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), runner);
        };
        const bool hasXtras = katDB_.FieldByName(Kat::Xtra(leg)).AsBoolean();
        for (int n = 1; hasXtras && goTo(n); ++n) differs |= CheckLeg(leg, correct);
    }
    return differs;
}

// teilnStDB stands on the runner, who may be an extra one.
bool TStempelZeiten::CheckLeg(int lNr, bool correct) {
    const int start = ReadLegs(teilnDB_, katDB_)[lNr].Start;
    const int stored = StoredResult(teilnDB_, teilnStDB_).Wert;
    const auto readCard = [&](int ziel, bool store) {
        return readCard_(teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger(), start, ziel, store);
    };
    const bool maybeTyped = former_ && stored < Zeit::Keine;
    const int taken = maybeTyped ? UncutZiel(lNr, stored) : stored;
    std::optional<TCardZiel> card;
    if (maybeTyped) card = readCard(stored, false);
    if (maybeTyped && IsTypedZiel(lNr, start, stored, card)) {
        return CutZeit(taken, options_.WKCalcZeitFormat) != stored &&
               CheckZiel(lNr, taken, correct);
    }
    const int source = MeasuredZiel(lNr, start, options_);
    int ziel = CutZeit(source < Zeit::Keine ? source : taken, options_.WKCalcZeitFormat);
    const bool isToStore = correct && card && card->IsChanged;
    if (!maybeTyped || isToStore || ziel != stored) card = readCard(ziel, correct);
    if (card && card->Ziel < Zeit::Keine) ziel = card->Ziel;
    const bool differs = CheckZiel(lNr, ziel, correct);
    return differs || (card && card->IsChanged);
}

bool TStempelZeiten::IsTypedZiel(int lNr, int start, int ziel,
                                 const std::optional<TCardZiel>& card) {
    const bool fromCard = former_->PunchZielzeit && former_->ZielpostenTyp == 0;
    const int source = MeasuredZiel(lNr, start, *former_);
    const int former = fromCard && card ? card->FormerZiel : source;
    const auto cut = [&](int zeit) { return CutZeit(zeit, former_->WKCalcZeitFormat); };
    // One that is off by whole days is from the time when date or zero time were wrong.
    return former >= Zeit::Keine || (cut(ziel) - cut(former)) % Zeit::Tag != 0;
}

// From radio control or finish log, else none. Who waits for his handover may have crossed the
// line, and that is no finish.
int TStempelZeiten::MeasuredZiel(int lNr, int start, const TChipOptions& options) {
    const auto isFinish = [start](int zeit) {
        return zeit < Zeit::Keine && (start >= Zeit::Keine || zeit > start);
    };
    int ziel = Zeit::Keine;
    if (!options.PunchZielzeit) {
        ziel = ZielInFinishLog(lNr);
    } else if (options.ZielpostenTyp == 1) {
        const QVariantList leg{teilnDB_.FieldByName(Teiln::IdNr).Value(), lNr, OpTyp::Finish};
        // Beside extra runners it has to be his own.
        const bool isXtraLeg = katDB_.FieldByName(Kat::Xtra(lNr)).AsBoolean();
        const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
        spPunchDB_.SetRange(leg, leg);
        for (TRecordReader punch(spPunchDB_, QStringList{SpPunch::WKZeit, SpPunch::ChipNr});
             punch.Next();) {
            if (isXtraLeg && punch.Value(1).toInt() != chipNr) continue;
            const int zeit = punch.Value(0).isNull() ? Zeit::Keine : punch.Value(0).toInt();
            if (isFinish(zeit)) ziel = std::min(ziel, zeit);
        }
    }
    return isFinish(ziel) ? ziel : Zeit::Keine;
}

// True when the leg has another finish.
bool TStempelZeiten::CheckZiel(int lNr, int ziel, bool correct) {
    ziel = CutZeit(ziel, options_.WKCalcZeitFormat);
    if (ziel >= Zeit::Keine) return false;
    const TRaceZeit stored = StoredResult(teilnDB_, teilnStDB_);
    const bool differs = stored.Wert != ziel;
    if (!correct) return differs;
    const TLegResult result{.Ziel = ziel, .NCKen = stored.NCKen}; // even "N Ang" stays
    if (teilnStDB_.FieldByName(TeilnSt::Xtra).AsBoolean()) {
        runnersDB_.Locate(TeilnSt::IdNr, teilnStDB_.FieldByName(TeilnSt::IdNr).Value());
        StoreResultAndPromoteBest(teilnDB_, runnersDB_, chipDB_, katDB_, result);
        return differs;
    }
    SetLegResult(teilnDB_, katDB_, lNr, result);
    // A runner who counts before extra runners has his result in two records.
    if (katDB_.FieldByName(Kat::Xtra(lNr)).AsBoolean() &&
        runnersDB_.Locate(TeilnSt::IdNr, teilnStDB_.FieldByName(TeilnSt::IdNr).Value()) &&
        LocateDuplicateRecord(runnersDB_)) {
        runnersDB_.StoreValues({&runnersDB_.FieldByName(TeilnSt::Ziel)}, {ziel});
    }
    return differs;
}
