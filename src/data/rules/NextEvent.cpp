#include "data/rules/NextEvent.h"

#include "data/rules/cards/OwnCards.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/Dataset.h"

static constexpr int Gebuehren = 5;

void ForgetClubEvent(TDataSet& clubDB) {
    for (int i = 1; i <= Gebuehren; ++i) {
        clubDB.FieldByName(Club::SGAnz(i)).SetValue(0);
        clubDB.FieldByName(Club::SG(i)).SetValue(0.0);
    }
}

void ForgetTeamEvent(TDataSet& teilnDB, TDataSet& katDB) {
    teilnDB.FieldByName(Teiln::Bezahlt).SetValue(false);
    teilnDB.FieldByName(Teiln::AKKen).SetValue(false);
    teilnDB.FieldByName(Teiln::EntryIdNr).Clear();
    TField& fee = teilnDB.FieldByName(Teiln::IstStartgeld);
    if (fee.IsNull()) return; // a vacant place
    const QVariant katNr = teilnDB.FieldByName(Teiln::KatNr).Value();
    if (!katDB.Locate(Kat::KatNr, katNr)) return;
    fee.SetValue(katDB.FieldByName(Kat::Startgeld).Value().toDouble()); // some ask for none
}

void ForgetRunnerEvent(TDataSet& teilnStDB) {
    const bool isRented = teilnStDB.FieldByName(TeilnSt::MietChip).AsBoolean();
    if (isRented) TakeBackGivenCards(teilnStDB, {}, false);
}
