#include "entries/rules/Startgeld.h"

#include "data/competition/OLWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/formats/ReportValues.h"
#include "tables/dataset/RecordReader.h"

#include <cmath>

TCents ToCents(double amount) {
    return std::llround(amount * 100);
}

QString BetragText(TCents betrag) {
    return BetragFeldToRptStr(FromCents(betrag));
}

TZuschlag ZuschlagOf(const TOLWKDaten& wk) {
    return {wk.StgAdd, wk.StgAddUnit == 1};
}

double TKatStartgelder::FeeFor(TStartgeldKind art) const {
    const double fee =
        art.IsSecond && SecondFee != 0 ? SecondFee : FirstFee; // many classes have no second fee
    if (!art.WithZuschlag) return fee;
    const TCents cents = ToCents(fee), amount = ToCents(Zuschlag.Amount);
    if (Zuschlag.IsAmount) return FromCents(cents + amount);
    return FromCents(cents + std::llrint(static_cast<double>(cents * amount) / 10000));
}

std::optional<TStartgeldKind> TKatStartgelder::FindFeeKind(double fee, bool prefersZuschlag) const {
    for (const TStartgeldKind art : {TStartgeldKind{false, prefersZuschlag},
                                     {true, prefersZuschlag},
                                     {false, !prefersZuschlag},
                                     {true, !prefersZuschlag}}) {
        if (ToCents(FeeFor(art)) == ToCents(fee)) return art;
    }
    return {};
}

TKatStartgelder KatStartgelder(const QVariant& katNr, TDataSet& katDB, const TZuschlag& zuschlag) {
    const QVariantList fees =
        katDB.Lookup(Kat::KatNr, katNr, Keys(Kat::Startgeld, Kat::Startgeld2)).toList();
    if (fees.isEmpty()) return {};
    return {fees[0].toDouble(), fees[1].toDouble(), zuschlag};
}

double StartgeldAfterKatChange(double fee, const TKatStartgelder& von, const TKatStartgelder& nach,
                               bool prefersZuschlag) {
    if (const std::optional<TStartgeldKind> art = von.FindFeeKind(fee, prefersZuschlag))
        return nach.FeeFor(*art);
    if (fee == 0 || von.FirstFee == 0) return fee;
    return FromCents(ToCents(fee) + ToCents(nach.FirstFee) - ToCents(von.FirstFee));
}

TNewStartgelder ComputeStartgelderAfterKatEdit(TDataSet& teilnDB, const TDataSet& katDB,
                                               const TZuschlag& zuschlag) {
    const TField &erstes = katDB.FieldByName(Kat::Startgeld),
                 &zweites = katDB.FieldByName(Kat::Startgeld2);
    const TKatStartgelder von{erstes.OldValue().toDouble(), zweites.OldValue().toDouble(),
                              zuschlag},
        nach{erstes.AsFloat(), zweites.AsFloat(), zuschlag};
    const QVariant katNr = katDB.FieldByName(Kat::KatNr).OldValue();
    TNewStartgelder fees;
    if (katDB.State() == dsInsert || von == nach) return fees;
    for (TRecordReader team(teilnDB); team.Next();) {
        const bool isVakant = team[Teiln::IstStartgeld].isNull();
        if (team[Teiln::KatNr] != katNr || isVakant || team[Teiln::Bezahlt].toBool()) continue;
        const double currentFee = team[Teiln::IstStartgeld].toDouble();
        // Skips a team that has agreed on a lower fee.
        if (currentFee < von.FirstFee && !von.FindFeeKind(currentFee, false)) continue;
        const double fee = StartgeldAfterKatChange(currentFee, von, nach, false);
        if (fee != currentFee && fee >= 0) fees[team[Teiln::IdNr].toInt()] = fee;
    }
    return fees;
}

void StoreStartgelder(TTableCursor& teilnDB, const TNewStartgelder& fees) {
    for (const auto& [team, fee] : fees) {
        if (!teilnDB.Locate(Teiln::IdNr, team)) continue;
        teilnDB.StoreValues({&teilnDB.FieldByName(Teiln::IstStartgeld)}, {fee});
    }
}
