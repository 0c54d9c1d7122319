#include "data/rules/StempelZeiten.h"

#include "data/rules/LegResult.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

static constexpr int ZielTyp = 9; // of punches and log records: a finish

TStempelZeiten::TStempelZeiten(const TQVWKDaten& wk, TReadCard readCard)
    : options_(wk.ChipOptions),
      readCard_(std::move(readCard)),
      teilnDB_(wk.aktWKVerz, Teiln::Table),
      teilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      katDB_(wk.aktWKVerz, Kat::Table),
      spPunchDB_(wk.aktWKVerz, SpPunch::Table),
      finishLogDB_(wk.aktWKVerz, FinishLog::Table) {
    for (TKarteiTable* table : {&teilnDB_, &teilnStDB_, &katDB_, &spPunchDB_, &finishLogDB_}) {
        table->Open();
    }
    zeiten_.emplace(wk.NullZeit, teilnDB_, katDB_);
    if (!options_.PunchZielzeit) ReadFinishLog();
}

// The first record of a chip counts.
void TStempelZeiten::ReadFinishLog() {
    TRecordReader record(finishLogDB_, finishLogDB_.FieldList(Keys(
                                           FinishLog::ChipNr, FinishLog::ZTyp, FinishLog::Zeit)));
    while (record.Next()) {
        const int chipNr = record.Value(0).toInt();
        if (chipNr <= 0 || record.Value(1).toInt() != ZielTyp || finishLog_.contains(chipNr)) {
            continue;
        }
        const QVariant zeit = record.Value(2);
        finishLog_.insert(chipNr, zeit.isNull() ? Zeit::Keine : zeit.toInt());
    }
}

int TStempelZeiten::StepCount() {
    return teilnStDB_.RecordCount() + 1;
}

bool TStempelZeiten::HasDifference() {
    for (teilnDB_.First(); !teilnDB_.Eof(); teilnDB_.Next()) {
        if (DoTeam(false)) return true;
    }
    return false;
}

void TStempelZeiten::Correct() {
    for (teilnDB_.First(); !teilnDB_.Eof(); teilnDB_.Next()) {
        DoTeam(true);
        if (teilnDB_.State() == dsEdit) teilnDB_.Post();
    }
}

bool TStempelZeiten::DoTeam(bool correct) {
    if (!katDB_.Locate(Kat::KatNr, teilnDB_.FieldByName(Teiln::KatNr).Value())) return false;
    const int team = teilnDB_.FieldByName(Teiln::IdNr).AsInteger();
    const int anzL = std::min(katDB_.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
    bool differs = false;
    for (int lNr = 1; lNr <= anzL; ++lNr) {
        if (!teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr}))
            continue;
        if (DoLeg(lNr, correct)) differs = true;
        if (OnStep) OnStep();
    }
    return differs;
}

// teilnStDB stands on the runner.
bool TStempelZeiten::DoLeg(int lNr, bool correct) {
    bool differs = TakeZiel(lNr, SourceZiel(lNr), correct);
    const int ziel = zeiten_->CalcZielzeit(lNr, false, SSMMSS).Wert;
    const std::optional<TCard> card = readCard_(teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger(),
                                                zeiten_->CalcStartzeit(lNr), ziel, correct);
    if (!card) return differs;
    if (TakeZiel(lNr, card->Ziel, correct)) differs = true;
    return differs || card->IsChanged;
}

// From radio control or finish log, else as it is stored.
int TStempelZeiten::SourceZiel(int lNr) {
    int ziel = Zeit::Keine;
    if (!options_.PunchZielzeit) {
        ziel = finishLog_.value(teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger(), Zeit::Keine);
    } else if (options_.ZielpostenTyp == 1) {
        const QVariantList punch{teilnDB_.FieldByName(Teiln::IdNr).Value(), lNr, ZielTyp};
        const QVariant zeit = spPunchDB_.Lookup(Keys(SpPunch::StIdNr, SpPunch::LNr, SpPunch::opTyp),
                                                punch, SpPunch::WKZeit);
        if (!zeit.isNull()) ziel = zeit.toInt();
    }
    return ziel < Zeit::Keine ? ziel : zeiten_->CalcZielzeit(lNr, false, SSMMSS).Wert;
}

// True when the leg has another finish.
bool TStempelZeiten::TakeZiel(int lNr, int ziel, bool correct) {
    ziel = CutZeit(ziel, options_.WKCalcZeitFormat);
    if (ziel >= Zeit::Keine) return false;
    const bool differs = teilnDB_.FieldByName(Teiln::Ziel(lNr)).Value() != QVariant(ziel);
    if (correct) SetLegResult(teilnDB_, katDB_, lNr, {.Ziel = ziel});
    return differs;
}
