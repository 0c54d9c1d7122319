#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/AllgemeinText.h"

double TQVMldTeilnehmerForm::CalcStartgeld(bool useStartgeld2, TDataSet& teilnDB, TDataSet& katDB) {
    return KatStartgelder(teilnDB.FieldByName(Teiln::KatNr).Value(), katDB, TypedStgAdd())
        .FeeFor({useStartgeld2, fld_MldUseStgAdd->isChecked()});
}

void TQVMldTeilnehmerForm::SetStartgeldFromKat() {
    // If the user hasn't typed a surcharge, reads it again, since another PC may have changed it.
    if (TypedStgAdd() == stgAdd_) {
        AktWK()->ReadWKCfgOrThrow();
        ShowStgAdd();
    }
    TTableCursor kats(KatDB);
    const double fee = CalcStartgeld(fld_Startgeld2->isChecked(), WorkDB, kats);
    if (fee >= 0) WorkDB.FieldByName(Teiln::IstStartgeld).SetValue(fee);
}

// A vacant place has no fee, so a team that takes it gets the fee of the class.
void TQVMldTeilnehmerForm::AdjustStartgeldToKat() {
    if (Creating || (WorkDB.State() != dsEdit && WorkDB.State() != dsInsert)) return;
    if (WorkDB.State() == dsInsert) return SetStartgeldFromKat();
    TField& fee = WorkDB.FieldByName(Teiln::IstStartgeld);
    if (fee.IsNull() || !VarEqual(fee.Value(), edited_.KatStartgeld)) return;
    const auto done = qScopeGuard([&] { edited_.KatStartgeld = fee.Value(); });
    if (edited_.ClubNr == VakantClubNr) return SetStartgeldFromKat();
    const auto feesOf = [&](const QVariant& katNr) {
        return KatStartgelder(katNr, KatDB, TypedStgAdd());
    };
    const double neu = StartgeldAfterKatChange(fee.OldValue().toDouble(), feesOf(edited_.KatNr),
                                               feesOf(WorkDB.FieldByName(Teiln::KatNr).Value()),
                                               fld_MldUseStgAdd->isChecked());
    if (neu >= 0) fee.SetValue(neu);
}

void TQVMldTeilnehmerForm::fld_Startgeld2Click() {
    if (!Creating && WorkDB.State() == dsInsert) SetStartgeldFromKat();
}

// A team that takes a vacant place pays like any late entry. A fee that was typed stays.
void TQVMldTeilnehmerForm::SetFeeAndPaidForTakenPlace() {
    const TField& fee = WorkDB.FieldByName(Teiln::IstStartgeld);
    if (VarEqual(fee.Value(), edited_.KatStartgeld)) {
        SetStartgeldFromKat();
        edited_.KatStartgeld = fee.Value();
    }
    // Only the first attempt to save marks the team as paid, since the user may remove the mark
    // before the next one.
    if (std::exchange(edited_.HasVakantPlace, true) || !fld_MldSetBezahlt->isChecked()) return;
    WorkDB.FieldByName(Teiln::Bezahlt).SetValue(true);
}
