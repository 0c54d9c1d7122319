#include "data/schema/FieldNames.h"
#include "entries/rules/Startgeld.h"
#include "entries/window/QVMldTeilnehmer.h"

double TQVMldTeilnehmerForm::CalcStartgeld(bool useStartgeld2, TDataSet& teilnDB, TDataSet& katDB) {
    const std::optional<double> fee =
        KatStartgeld(teilnDB.FieldByName(Teiln::KatNr).Value(), katDB, useStartgeld2);
    if (!fee || !fld_MldUseStgAdd->isChecked()) return fee.value_or(0);
    const TStgAdd zuschlag = TypedStgAdd();
    return AddZuschlag(*fee, {zuschlag.Amount, zuschlag.Unit == 1});
}

void TQVMldTeilnehmerForm::SetStartgeld() {
    const double fee = CalcStartgeld(fld_Startgeld2->isChecked(), WorkDB, KatDB);
    if (fee >= 0) WorkDB.FieldByName(Teiln::IstStartgeld).SetValue(fee);
}

void TQVMldTeilnehmerForm::KatNrChanged() {
    if (Creating || (WorkDB.State() != dsEdit && WorkDB.State() != dsInsert)) return;
    SetStartgeld();
}

void TQVMldTeilnehmerForm::fld_Startgeld2Click() {
    if (!Creating && WorkDB.State() == dsInsert) SetStartgeld();
}

// The view asks for every row it draws, so all clubs are summed at once.
double TQVMldTeilnehmerForm::GetClubBezahlt(int clubNr) {
    if (!bezahlt_) {
        TOwnTable teams(WorkDB);
        bezahlt_ = BezahltByClub(teams);
    }
    return bezahlt_->value(clubNr);
}
