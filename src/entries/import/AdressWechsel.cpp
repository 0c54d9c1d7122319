#include "entries/import/AdressWechsel.h"

#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

void TAdressWechsel::Replace(TKarteiTable& teilnStDB) {
    TField& link = teilnStDB.FieldByName(TeilnSt::AdressIdNr);
    const TRunnerSigns former(teilnStDB);
    // One that stands with nobody was entered for whoever comes.
    if (link.IsNull() || former.IsNobody()) return;
    if (!HasOtherAdressat(teilnStDB)) left_.push_back({former, link.Value()});
    link.Clear();
}

void TAdressWechsel::Follow(TKarteiTable& teilnStDB, TStaffelTables& staffeln,
                            IImportProtokoll& protokoll) {
    if (left_.empty()) return;
    std::vector<std::pair<QVariant, TRunnerSigns>> others; // without an address, by IdNr
    TRecordReader record(teilnStDB,
                         TRunnerSigns::Fields + QStringList{TeilnSt::IdNr, TeilnSt::AdressIdNr});
    const int idNr = static_cast<int>(TRunnerSigns::Fields.size());
    while (record.Next()) {
        if (record.Value(idNr + 1).isNull()) others.emplace_back(record.Value(idNr), record);
    }
    for (const auto& [runner, adressIdNr] : std::exchange(left_, {})) {
        // He is still there if the other one couldn't be stored.
        if (teilnStDB.Locate(TeilnSt::AdressIdNr, adressIdNr)) continue;
        const auto his = std::ranges::find_if(
            others, [&](const auto& other) { return Compare(runner, other.second) >= lkKnown; });
        if (his != others.end() && teilnStDB.Locate(TeilnSt::IdNr, his->first)) {
            teilnStDB.Edit();
            teilnStDB.FieldByName(TeilnSt::AdressIdNr).SetValue(adressIdNr);
            teilnStDB.Post();
            UpdateOtherRecord(TLaeufer(teilnStDB), teilnStDB, nullptr);
            others.erase(his);
        } else if (staffeln.Adress.Locate(Adress::IdNr, adressIdNr)) {
            staffeln.Adress.Delete();
            protokoll.TellLoss("Teilnehmer-Adressen",
                               (runner.Name + ' ' + runner.Vorname).trimmed());
        }
    }
}
