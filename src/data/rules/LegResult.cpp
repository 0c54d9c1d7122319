#include "data/rules/LegResult.h"

#include "data/rules/QVZeiten.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "engine/support/ErrorCodes.h"
#include "tables/dataset/AnsiText.h"

int CutZeit(int zeit, TWKZeitFormat calcFormat) {
    TWKZeit cut;
    cut.Init(zeit, calcFormat).RoundTime();
    return cut.Wert;
}

static void Change(TDataSet& table, const QString& fieldName, std::optional<int> value) {
    TField& field = table.FieldByName(fieldName);
    if (!value || field.Value() == QVariant(*value)) return;
    table.Edit();
    field.SetValue(*value);
}

static bool StartsAtHandover(TDataSet& teilnDB, TDataSet& katDB, int lNr) {
    if (lNr > MaxLegs) return false;
    if (teilnDB.FieldByName(Teiln::Start(lNr)).AsInteger() == Zeit::Notstart) return false;
    const QVariant katNr = teilnDB.FieldByName(Teiln::KatNr).Value();
    const bool hasKat =
        katDB.FieldByName(Kat::KatNr).Value() == katNr || katDB.Locate(Kat::KatNr, katNr);
    return !hasKat || !TQVZeiten(0, teilnDB, katDB).IsRestartLeg(lNr);
}

void SetLegResult(TDataSet& teilnDB, TDataSet& katDB, int lNr, const TLegResult& result) {
    Change(teilnDB, Teiln::Ziel(lNr), result.Ziel);
    Change(teilnDB, Teiln::NCKen(lNr), result.NCKen);
    if (result.IsHandover && StartsAtHandover(teilnDB, katDB, lNr + 1)) {
        Change(teilnDB, Teiln::Start(lNr + 1), result.Ziel);
    }
}

// --- The next runner ---

std::function<void(int team, int lNr, int former)> TNextStart::OnChange;

TNextStart::TNextStart(TDataSet& teilnDB, TDataSet& katDB, int lNr) : next_(lNr + 1) {
    const bool hasResult =
        next_ <= MaxLegs && (teilnDB.FieldByName(Teiln::Ziel(next_)).AsInteger() < Zeit::Keine ||
                             teilnDB.FieldByName(Teiln::NCKen(next_)).AsInteger() != 0);
    if (!hasResult || !OnChange) next_ = 0;
    if (next_ > 0) start_ = TQVZeiten(0, teilnDB, katDB).CalcStartzeit(next_);
}

void TNextStart::TellChange(TDataSet& teilnDB, TDataSet& katDB) const {
    if (next_ == 0 || TQVZeiten(0, teilnDB, katDB).CalcStartzeit(next_) == start_) return;
    OnChange(teilnDB.FieldByName(Teiln::IdNr).AsInteger(), next_, start_);
}

// --- One runner ---

static void GoToSame(TOwnTable& table, const TDataSet& seen) {
    if (table.Locate(table.Fields(0).FieldName(), seen.Fields(0).Value())) return;
    kartei::RaiseError(kartei::KARTEI_KEYORRECDELETED, {.TableName = ToAnsi(table.TableName())});
}

void WriteRunnerResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TLegResult& result) {
    TOwnTable teams(teilnDB);
    TOwnTable runners(teilnStDB);
    TTableTransaction transaction({&teams, &runners});
    GoToSame(teams, teilnDB);
    GoToSame(runners, teilnStDB);
    const int lNr = GetTeilnStLNr(runners);
    const bool isXtra = runners.FieldByName(TeilnSt::Xtra).AsBoolean();
    const auto setOwnResult = [&] {
        Change(runners, TeilnSt::Ziel, result.Ziel);
        Change(runners, TeilnSt::NCKen, result.NCKen);
        runners.CheckBrowseMode();
    };
    if (isXtra) setOwnResult();
    const bool isBoth = LocateOtherRecord(runners);
    if (!isXtra && isBoth) setOwnResult();
    if (!isXtra || isBoth) {
        const TNextStart before(teams, katDB, lNr);
        SetLegResult(teams, katDB, lNr, result);
        teams.CheckBrowseMode();
        before.TellChange(teams, katDB);
    }
    transaction.Commit();
    teilnDB.Refresh();
    teilnStDB.Refresh();
}
