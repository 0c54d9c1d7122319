#include "data/rules/StaffelTables.h"

#include "data/rules/Strecken.h"
#include "data/schema/FieldNames.h"
#include "engine/support/ErrorCodes.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"

TStaffelTables::TStaffelTables(const TUrWKDaten& wk)
    : Teiln(wk.CreateWKTable(Teiln::Table)),
      TeilnSt(wk.CreateWKTable(TeilnSt::Table)),
      Adress(wk.CreateWKTable(Adress::Table)),
      Chip(wk.CreateWKTable(Chip::Table)) {
    TeilnSt.BeforeDelete = [this](TDataSet&) { DeleteAnhang(); };
    // Korrnamen says nothing of what goes wrong.
    const auto note = [this](TDataSet&, const EDatabaseError&, TDataAction&) {
        failure_ = std::current_exception();
    };
    TeilnSt.OnEditError = TeilnSt.OnPostError = TeilnSt.OnDeleteError = note;
    TeilnSt.AfterPost = [this](TDataSet&) { failure_ = nullptr; }; // it tries again
}

bool TStaffelTables::LocateSeen(const QVariant& team, const QString& seen) {
    if (!Teiln.Locate(Teiln::IdNr, team)) return false;
    if (Teiln.RecordHash() != seen) {
        throw EKarteiEngineError(kartei::KARTEI_KEYORRECDELETED, {.TableName = Teiln::Table});
    }
    return true;
}

void TStaffelTables::AdjustLaeufer(TDataSet& katDB) {
    RunKorrnamen(katDB, false);
}

void TStaffelTables::AdjustKategorie(TDataSet& katDB) {
    const TFilterGuard filter(Teiln);
    Teiln.SetFilter(FilterText(Teiln::KatNr, katDB.FieldByName(Kat::KatNr).Value()));
    Teiln.SetFiltered(true);
    for (; !Teiln.Eof(); Teiln.Next()) AdjustLaeufer(katDB);
}

void TStaffelTables::DeleteLaeufer() {
    RunKorrnamen(Teiln, true);
}

void TStaffelTables::RunKorrnamen(TDataSet& katDB, bool deleteTeiln) {
    failure_ = nullptr;
    Korrnamen(katDB, Teiln, TeilnSt, deleteTeiln);
    if (failure_) std::rethrow_exception(failure_);
}

void TStaffelTables::DeleteAnhang() {
    const int runner = TeilnSt.FieldByName(TeilnSt::IdNr).AsInteger();
    while (Chip.Locate(Chip::IdNr, runner)) Chip.Delete();
    const QVariant adresse = TeilnSt.FieldByName(TeilnSt::AdressIdNr).Value();
    if (adresse.isNull() || HasOtherAdressat(TeilnSt)) return;
    if (Adress.Locate(Adress::IdNr, adresse)) Adress.Delete();
}

bool HasOtherAdressat(const TKarteiTable& teilnStDB) {
    TOwnTable runners(teilnStDB);
    runners.SetFilter(
        FilterText(TeilnSt::StIdNr, teilnStDB.FieldByName(TeilnSt::StIdNr).Value()) + " and " +
        FilterText(TeilnSt::AdressIdNr, teilnStDB.FieldByName(TeilnSt::AdressIdNr).Value()));
    runners.SetFiltered(true);
    return runners.MoveBy(1) == 1;
}
