#include "entries/import/AdressWechsel.h"

#include "data/schema/FieldNames.h"

static TRunnerSigns SignsOf(const TDataSet& teilnStDB) {
    return TRunnerSigns(
        [&](int field) { return teilnStDB.FieldByName(TRunnerSigns::Fields[field]).Value(); });
}

void TAdressWechsel::Replace(TKarteiTable& teilnStDB) {
    came_ += teilnStDB.FieldByName(TeilnSt::IdNr).Value();
    TField& link = teilnStDB.FieldByName(TeilnSt::AdressIdNr);
    const TRunnerSigns former = SignsOf(teilnStDB);
    // One that stands with nobody was entered for whoever comes.
    if (link.IsNull() || former.IsNobody()) return;
    if (!HasOtherAdressat(teilnStDB)) left_.push_back({former, link.Value()});
    link.Clear();
}

void TAdressWechsel::Follow(TKarteiTable& teilnStDB, TStaffelTables& staffeln,
                            IImportProtokoll& protokoll) {
    for (const QVariant& idNr : std::exchange(came_, {})) {
        if (left_.empty()) break;
        if (!teilnStDB.Locate(TeilnSt::IdNr, idNr)) continue;
        TField& link = teilnStDB.FieldByName(TeilnSt::AdressIdNr);
        const auto his = std::ranges::find_if(left_, [&](const TLeft& left) {
            return Compare(left.Runner, SignsOf(teilnStDB)) >= lkKnown;
        });
        if (!link.IsNull() || his == left_.end()) continue;
        teilnStDB.Edit();
        link.SetValue(his->AdressIdNr);
        teilnStDB.Post();
        UpdateOtherRecord(TLaeufer(teilnStDB), teilnStDB, nullptr);
        left_.erase(his);
    }
    for (const auto& [runner, adressIdNr] : std::exchange(left_, {})) {
        // He is still there if the other one couldn't be stored.
        if (teilnStDB.Locate(TeilnSt::AdressIdNr, adressIdNr) ||
            !staffeln.Adress.Locate(Adress::IdNr, adressIdNr)) {
            continue;
        }
        staffeln.Adress.Delete();
        protokoll.TellLoss("Teilnehmer-Adressen", (runner.Name + ' ' + runner.Vorname).trimmed());
    }
}
