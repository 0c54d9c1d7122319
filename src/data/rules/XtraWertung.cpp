#include "data/rules/XtraWertung.h"

#include "data/rules/StaffelTexte.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/tabledb/DBKeys.h"

static int Rang(const TWKZeit& ziel) {
    enum { Gueltig, MitWertung, OhneZiel };
    return ziel.Wert >= Zeit::Keine ? OhneZiel : ziel.ncKen != 0 ? MitWertung : Gueltig;
}

bool CountsBefore(const TWKZeit& a, const TWKZeit& b) {
    return std::pair(Rang(a), a.Wert) < std::pair(Rang(b), b.Wert);
}

TXtraStand CountBestRunner(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                           TDataSet& katDB) {
    const QVariant katNr = teilnDB.FieldByName(Teiln::KatNr).Value();
    const int leg = GetTeilnStLNr(teilnStDB);
    if (katDB.FieldByName(Kat::KatNr).Value() != katNr && !katDB.Locate(Kat::KatNr, katNr)) {
        return TXtraStand::KeinXtra;
    }
    if (leg < 1 || leg > MaxLegs || !katDB.FieldByName(Kat::Xtra(leg)).AsBoolean()) {
        return TXtraStand::KeinXtra;
    }

    const auto ziel = [](TDataSet& table, const QString& zielField, const QString& ncKenField) {
        const QVariant wert = table.FieldByName(zielField).Value();
        return TWKZeit().Init(wert.isNull() ? Zeit::Keine : wert.toInt(),
                              table.FieldByName(ncKenField).AsInteger());
    };
    const QVariant team = teilnDB.FieldByName(Teiln::IdNr).Value();
    TWKZeit best = ziel(teilnDB, Teiln::Ziel(leg), Teiln::NCKen(leg));
    TOwnTable runners(teilnStDB);
    int taker = -1;
    for (int lNr = XtraLNr(leg, 1);
         runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr}); ++lNr) {
        const TWKZeit own = ziel(runners, TeilnSt::Ziel, TeilnSt::NCKen);
        if (!CountsBefore(own, best)) continue;
        best = own;
        taker = runners.FieldByName(TeilnSt::IdNr).AsInteger();
    }
    if (taker >= 0) {
        runners.Locate(TeilnSt::IdNr, taker);
        InsertXtraLeg(teilnDB, runners, chipDB, katDB);
        teilnStDB.Refresh();
    }

    if (!teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean()) return TXtraStand::KeinXtra;
    runners.Locate(TeilnSt::IdNr, teilnStDB.FieldByName(TeilnSt::IdNr).Value());
    if (!LocateOtherRecord(runners)) return TXtraStand::ZaehltNicht;
    if (taker < 0) { // his card may be a new one
        runners.Locate(TeilnSt::IdNr, teilnStDB.FieldByName(TeilnSt::IdNr).Value());
        InsertXtraLeg(teilnDB, runners, chipDB, katDB);
        teilnStDB.Refresh();
    }
    return TXtraStand::Zaehlt;
}
