#include "entries/rules/Startgeld.h"

#include "data/schema/FieldNames.h"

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

double StartgeldNachWechsel(double fee, const QVariant& vonKatNr, const QVariant& nachKatNr,
                            TDataSet& katDB, const TZuschlag& zuschlag) {
    const auto feeOf = [&](const QVariant& katNr, bool useStartgeld2, bool isLate) {
        const double ofKat = KatStartgeld(katNr, katDB, useStartgeld2).value_or(0);
        return isLate ? AddZuschlag(ofKat, zuschlag) : ofKat;
    };
    // Many classes have no second fee.
    const bool hasSecond = fee == 0 || feeOf(vonKatNr, true, false) != 0;
    const bool keepsSecond = fee == 0 || feeOf(nachKatNr, true, false) != 0;
    for (const bool isLate : {false, true}) {
        for (const bool useStartgeld2 : {false, true}) {
            if (useStartgeld2 && !hasSecond) continue;
            if (ToCents(feeOf(vonKatNr, useStartgeld2, isLate)) != ToCents(fee)) continue;
            return feeOf(nachKatNr, useStartgeld2 && keepsSecond, isLate);
        }
    }
    return FromCents(ToCents(fee) + ToCents(feeOf(nachKatNr, false, false)) -
                     ToCents(feeOf(vonKatNr, false, false)));
}
