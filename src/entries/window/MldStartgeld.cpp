#include "data/rules/StaffelTables.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/Startgeld.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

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

// A vacant place has no fee before somebody takes it.
void TQVMldTeilnehmerForm::KatNrChanged() {
    if (Creating || (WorkDB.State() != dsEdit && WorkDB.State() != dsInsert)) return;
    if (WorkDB.State() == dsInsert) return SetStartgeld();
    TField& fee = WorkDB.FieldByName(Teiln::IstStartgeld);
    if (fee.IsNull() || !VarEqual(fee.Value(), katStartgeld_)) return;
    const auto done = qScopeGuard([&] { katStartgeld_ = fee.Value(); });
    if (alt.ClubNr == VakantClubNr) return SetStartgeld();
    const TStgAdd zuschlag = TypedStgAdd();
    const double neu = StartgeldNachWechsel(alt.Startgeld.toDouble(), alt.KatNr,
                                            WorkDB.FieldByName(Teiln::KatNr).Value(), KatDB,
                                            {zuschlag.Amount, zuschlag.Unit == 1});
    if (neu >= 0) fee.SetValue(neu);
}

void TQVMldTeilnehmerForm::fld_Startgeld2Click() {
    if (!Creating && WorkDB.State() == dsInsert) SetStartgeld();
}

// The new fee is for new teams. But who has typed it late means those that are entered, too. One
// that was agreed stays.
void TQVMldTeilnehmerForm::FrageStartgeld(IEingabeCheck& check) {
    const TField &erstes = KlKatDB.FieldByName(Kat::Startgeld),
                 &zweites = KlKatDB.FieldByName(Kat::Startgeld2);
    const TKatStartgelder now{erstes.AsFloat(), zweites.AsFloat()};
    const TKatStartgelder former{erstes.OldValue().toDouble(), zweites.OldValue().toDouble()};
    if (altKl.KatNr == -1 || now == former) return;
    const TStgAdd zuschlag = TypedStgAdd();
    std::map<int, double> fees; // by the team's IdNr
    TOwnTable teams(WorkDB);
    const QStringList fields{Teiln::IdNr, Teiln::KatNr, Teiln::IstStartgeld};
    for (TRecordReader team(teams, fields); team.Next();) {
        if (team.Value(1) != altKl.KatNr || team.Value(2).isNull()) continue;
        const double own = team.Value(2).toDouble();
        const double fee =
            StartgeldGleicherArt(own, former, now, {zuschlag.Amount, zuschlag.Unit == 1})
                .value_or(own);
        if (fee != own && fee >= 0) fees[team.Value(0).toInt()] = fee;
    }
    constexpr char question[] = "Soll das neue Startgeld auch fuer die Staffeln gelten, die schon "
                                "gemeldet sind (%1)?";
    if (fees.empty() || !check.FrageNein({}, MLText(question).arg(fees.size()))) return;
    if (!summenVorher_) summenVorher_ = ReadSummen(*AktWK());
    ChangeStaffeln([&](TStaffelTables& staffeln) {
        TOwnTable& all = staffeln.Teiln;
        for (const auto& [team, fee] : fees) {
            if (!all.Locate(Teiln::IdNr, team)) continue;
            all.SetValues({&all.FieldByName(Teiln::IstStartgeld)}, {fee});
        }
    });
    WorkDB.Refresh();
}

// He pays as every late entry does. A fee that was typed for him stays.
void TQVMldTeilnehmerForm::TakeVakantplatz() {
    const TField& fee = WorkDB.FieldByName(Teiln::IstStartgeld);
    if (VarEqual(fee.Value(), katStartgeld_)) {
        SetStartgeld();
        katStartgeld_ = fee.Value();
    }
    // Only once: a save that was refused may come again.
    if (std::exchange(hatPlatz_, true) || !fld_MldSetBezahlt->isChecked()) return;
    WorkDB.FieldByName(Teiln::Bezahlt).SetValue(true);
}
