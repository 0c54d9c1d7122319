#include "entries/rules/Startgeld.h"

#include "data/competition/OLWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

#include <cmath>

TCents ToCents(double amount) {
    return std::llround(amount * 100);
}

TZuschlag ZuschlagOf(const TOLWKDaten& wk) {
    return {wk.StgAdd, wk.StgAddUnit == 1};
}

double TKatStartgelder::Of(TStartgeldArt art) const {
    const double fee = art.IstZweites && Zweites != 0 ? Zweites : Erstes; // many have no second one
    if (!art.MitZuschlag) return fee;
    const TCents cents = ToCents(fee), amount = ToCents(Zuschlag.Amount);
    if (Zuschlag.IsAmount) return FromCents(cents + amount);
    return FromCents(cents + std::llrint(static_cast<double>(cents * amount) / 10000));
}

std::optional<TStartgeldArt> TKatStartgelder::ArtOf(double fee) const {
    for (const TStartgeldArt art :
         {TStartgeldArt{false, false}, {true, false}, {false, true}, {true, true}}) {
        if (ToCents(Of(art)) == ToCents(fee)) return art;
    }
    return {};
}

TKatStartgelder KatStartgelder(const QVariant& katNr, TDataSet& katDB, const TZuschlag& zuschlag) {
    const QVariantList fees =
        katDB.Lookup(Kat::KatNr, katNr, Keys(Kat::Startgeld, Kat::Startgeld2)).toList();
    if (fees.isEmpty()) return {};
    return {fees[0].toDouble(), fees[1].toDouble(), zuschlag};
}

// None for one that was agreed. A free team of a class without a second fee pays that of the other
// class, if there is one.
static std::optional<double> GleicheArt(double fee, const TKatStartgelder& von,
                                        const TKatStartgelder& nach) {
    if (fee == 0 && von.Erstes != 0 && von.Zweites == 0) return nach.Zweites;
    const std::optional<TStartgeldArt> art = von.ArtOf(fee);
    return art ? std::optional(nach.Of(*art)) : std::nullopt;
}

double StartgeldNachWechsel(double fee, const TKatStartgelder& von, const TKatStartgelder& nach) {
    const TCents agreed = ToCents(fee) + ToCents(nach.Erstes) - ToCents(von.Erstes);
    return GleicheArt(fee, von, nach).value_or(FromCents(agreed));
}

TNeueStartgelder NeueStartgelder(TDataSet& teilnDB, const TDataSet& katDB,
                                 const TZuschlag& zuschlag) {
    const TField &erstes = katDB.FieldByName(Kat::Startgeld),
                 &zweites = katDB.FieldByName(Kat::Startgeld2);
    const TKatStartgelder von{erstes.OldValue().toDouble(), zweites.OldValue().toDouble(),
                              zuschlag},
        nach{erstes.AsFloat(), zweites.AsFloat(), zuschlag};
    const QVariant katNr = katDB.FieldByName(Kat::KatNr).OldValue();
    TNeueStartgelder fees;
    if (katDB.State() == dsInsert || von == nach) return fees;
    const QStringList fields{Teiln::IdNr, Teiln::KatNr, Teiln::IstStartgeld, Teiln::Bezahlt};
    for (TRecordReader team(teilnDB, fields); team.Next();) {
        const bool isVakant = team.Value(2).isNull();
        if (team.Value(1) != katNr || isVakant || team.Value(3).toBool()) continue;
        const double own = team.Value(2).toDouble();
        const double fee = GleicheArt(own, von, nach).value_or(own);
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
