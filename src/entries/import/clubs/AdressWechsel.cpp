#include "entries/import/clubs/AdressWechsel.h"

#include "data/schema/FieldNames.h"
#include "entries/import/TeamImport.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/RecordReader.h"

void TAdressWechsel::Replace(TKarteiTable& teilnStDB) {
    arrived_.emplace(teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger(),
                     teilnStDB.FieldByName(TeilnSt::LNr).AsInteger());
    TField& link = teilnStDB.FieldByName(TeilnSt::AdressIdNr);
    const TRunnerSigns former(teilnStDB);
    // One that stands with nobody was entered for whoever comes.
    if (link.IsNull() || former.IsNobody()) return;
    if (!HasOtherAdressat(teilnStDB)) {
        left_.push_back({former, link.Value(), teilnStDB.FieldByName(TeilnSt::IdNr).Value()});
    }
    link.Clear();
}

bool TAdressWechsel::KeepsRented(int place, int listed) {
    const bool isLeft = std::ranges::count(cards_, place, &TCard::Place) > 0;
    if (isLeft) listed_[place] = listed;
    return isLeft;
}

// Unless the list has a new one for him. Who comes in the place of somebody who takes his rented
// one along has what the list says.
void TAdressWechsel::FollowChips(TKarteiTable& teilnStDB, IImportProtokoll& protokoll) {
    const auto cards = std::exchange(cards_, {});
    const auto listed = std::exchange(listed_, {});
    std::map<int, const TCard*> arrived; // by place
    std::set<int> taken;                 // places whose card has gone with its runner
    for (const auto& [team, lNr] : arrived_) {
        if (cards.empty()) return;
        if (!teilnStDB.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr}))
            continue;
        const int place = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
        const TRunnerSigns here(teilnStDB);
        const auto kept = listed.find(place);
        const int chipNr = kept != listed.end() ? kept->second : here.ChipNr;
        const auto his = std::ranges::find_if(cards, [&](const TCard& its) {
            return Compare(its.Said, here) >= lkKnown &&
                   (its.IsRented || chipNr <= 0 || chipNr == its.Said.ChipNr);
        });
        arrived[place] = his != cards.end() ? &*his : nullptr;
        if (his != cards.end()) taken.insert(his->Place);
    }
    const auto text = [](int chipNr) { return chipNr > 0 ? QString::number(chipNr) : "-"; };
    for (const auto& [place, his] : arrived) {
        const auto kept = listed.find(place);
        if (!his && kept == listed.end()) continue;
        teilnStDB.Locate(TeilnSt::IdNr, place);
        const int former = teilnStDB.FieldByName(TeilnSt::ChipNr).AsInteger();
        if (!his && !taken.contains(place)) {
            if (kept->second > 0) TellKeptChip(teilnStDB, kept->second, RentedChipStays, protokoll);
            continue;
        }
        const int chipNr = his ? his->ChipNr : kept->second;
        teilnStDB.Edit();
        teilnStDB.FieldByName(TeilnSt::ChipNr).SetValue(IntToVar(chipNr));
        teilnStDB.FieldByName(TeilnSt::MietChip).SetValue(his && his->IsRented);
        teilnStDB.Post();
        UpdateOtherRecord(TLaeufer(teilnStDB), teilnStDB, nullptr);
        if (chipNr == former) continue;
        const int said = kept != listed.end() ? kept->second : former;
        const bool isSaid = text(said) == text(chipNr);
        protokoll.TellChange("Chips", isSaid ? "Geaendert" : StaysHere,
                             PersonText(teilnStDB) + ": " +
                                 (isSaid ? text(former) + " -> " + text(chipNr)
                                         : text(chipNr) + " (" + text(said) + ')'));
    }
}

void TAdressWechsel::Follow(TKarteiTable& teilnStDB, TStaffelTables& staffeln,
                            IImportProtokoll& protokoll) {
    FollowChips(teilnStDB, protokoll);
    const auto arrived = std::exchange(arrived_, {});
    if (left_.empty()) return;
    std::vector<std::pair<QVariant, TRunnerSigns>> others; // without an address, by IdNr
    TRecordReader record(teilnStDB,
                         TRunnerSigns::Fields +
                             QStringList{TeilnSt::IdNr, TeilnSt::AdressIdNr, TeilnSt::StIdNr});
    const int idNr = static_cast<int>(TRunnerSigns::Fields.size());
    while (record.Next()) {
        if (!record.Value(idNr + 1).isNull()) continue;
        const TRunnerSigns other(record);
        const auto hasHisId = [&](const TLeft& left) { return HaveSameId(left.Runner, other); };
        // Whoever was there before may have no more than his name.
        if (arrived.contains({record.Value(idNr + 2).toInt(), other.LNr}) ||
            std::ranges::any_of(left_, hasHisId)) {
            others.emplace_back(record.Value(idNr), other);
        }
    }
    for (const auto& [runner, adressIdNr, place] : std::exchange(left_, {})) {
        // He is still there if the other one couldn't be stored.
        if (teilnStDB.Locate(TeilnSt::AdressIdNr, adressIdNr)) continue;
        // Whoever has replaced him may have got his rented card.
        const auto his = std::ranges::find_if(others, [&](const auto& other) {
            return other.first != place && Compare(runner, other.second) >= lkKnown;
        });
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
