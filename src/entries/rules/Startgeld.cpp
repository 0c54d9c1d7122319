#include "entries/rules/Startgeld.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

#include <cmath>

TCents ToCents(double amount) {
    return std::llround(amount * 100);
}

std::optional<double> KatStartgeld(const QVariant& katNr, TDataSet& katDB, bool useStartgeld2) {
    if (katNr.isNull()) return {};
    const QVariantList fees =
        katDB.Lookup(Kat::KatNr, katNr, Keys(Kat::Startgeld, Kat::Startgeld2)).toList();
    if (fees.isEmpty()) return {};
    return fees[useStartgeld2 ? 1 : 0].toDouble();
}

double AddZuschlag(double fee, const TZuschlag& zuschlag) {
    const qint64 cents = ToCents(fee);
    const qint64 amount = ToCents(zuschlag.Amount);
    if (zuschlag.IsAmount) return static_cast<double>(cents + amount) / 100;
    const double share = std::nearbyint(static_cast<double>(cents * amount) / 10000);
    return (static_cast<double>(cents) + share) / 100;
}

std::optional<double> StartgeldGleicherArt(double fee, const TKatStartgelder& von,
                                           const TKatStartgelder& nach, const TZuschlag& zuschlag) {
    const auto feeOf = [&](const TKatStartgelder& kat, bool useStartgeld2, bool isLate) {
        const double ofKat = useStartgeld2 ? kat.Zweites : kat.Erstes;
        return isLate ? AddZuschlag(ofKat, zuschlag) : ofKat;
    };
    // Many classes have no second fee.
    const bool hasSecond = fee == 0 || von.Zweites != 0,
               keepsSecond = fee == 0 || nach.Zweites != 0;
    for (const bool isLate : {false, true}) {
        for (const bool useStartgeld2 : {false, true}) {
            if (useStartgeld2 && !hasSecond) continue;
            if (ToCents(feeOf(von, useStartgeld2, isLate)) != ToCents(fee)) continue;
            return feeOf(nach, useStartgeld2 && keepsSecond, isLate);
        }
    }
    return {};
}

double StartgeldNachWechsel(double fee, const QVariant& vonKatNr, const QVariant& nachKatNr,
                            TDataSet& katDB, const TZuschlag& zuschlag) {
    const auto feesOf = [&](const QVariant& katNr) {
        return TKatStartgelder{KatStartgeld(katNr, katDB, false).value_or(0),
                               KatStartgeld(katNr, katDB, true).value_or(0)};
    };
    const TKatStartgelder von = feesOf(vonKatNr), nach = feesOf(nachKatNr);
    const TCents agreed = ToCents(fee) + ToCents(nach.Erstes) - ToCents(von.Erstes);
    return StartgeldGleicherArt(fee, von, nach, zuschlag).value_or(FromCents(agreed));
}

TNeueStartgelder NeueStartgelder(TDataSet& teilnDB, const TDataSet& katDB,
                                 const TZuschlag& zuschlag) {
    const TField &erstes = katDB.FieldByName(Kat::Startgeld),
                 &zweites = katDB.FieldByName(Kat::Startgeld2);
    const TKatStartgelder von{erstes.OldValue().toDouble(), zweites.OldValue().toDouble()},
        nach{erstes.AsFloat(), zweites.AsFloat()};
    const QVariant katNr = katDB.FieldByName(Kat::KatNr).OldValue();
    TNeueStartgelder fees;
    if (katDB.State() == dsInsert || von == nach) return fees;
    const QStringList fields{Teiln::IdNr, Teiln::KatNr, Teiln::IstStartgeld};
    for (TRecordReader team(teilnDB, fields); team.Next();) {
        if (team.Value(1) != katNr || team.Value(2).isNull()) continue; // a vacant place has none
        const double own = team.Value(2).toDouble();
        const double fee = StartgeldGleicherArt(own, von, nach, zuschlag).value_or(own);
        if (fee != own && fee >= 0) fees[team.Value(0).toInt()] = fee;
    }
    return fees;
}

void SetStartgelder(TOwnTable& teilnDB, const TNeueStartgelder& fees) {
    for (const auto& [team, fee] : fees) {
        if (!teilnDB.Locate(Teiln::IdNr, team)) continue;
        teilnDB.SetValues({&teilnDB.FieldByName(Teiln::IstStartgeld)}, {fee});
    }
}
