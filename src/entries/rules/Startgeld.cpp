#include "entries/rules/Startgeld.h"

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

QHash<int, double> BezahltByClub(TDataSet& teilnDB) {
    QHash<int, double> sums;
    for (TRecordReader team(teilnDB, {Teiln::ClubNr, Teiln::Bezahlt, Teiln::IstStartgeld});
         team.Next();) {
        if (team.Value(1).toBool()) sums[team.Value(0).toInt()] += team.Value(2).toDouble();
    }
    return sums;
}
