#include "startlists/rules/KatStarts.h"

#include "data/schema/FieldNames.h"

std::vector<int> TKatStarts::LegsAt(const TByLeg& zeiten, int zeit) const {
    std::vector<int> legs;
    for (int lNr = 2; lNr <= AnzL; ++lNr) {
        if (zeiten[lNr] == zeit) legs.push_back(lNr);
    }
    return legs;
}

TKatStarts KatStartsOf(TDataSet& katDB) {
    const auto value = [&](const QString& field) { return katDB.FieldByName(field).Value(); };
    const auto zeit = [&](const QString& field) {
        const QVariant stored = value(field);
        return stored.isNull() ? Zeit::Keine : std::min(stored.toInt(), Zeit::Keine);
    };
    TKatStarts kat{.KatNr = value(Kat::KatNr).toInt(),
                   .KatKurz = value(Kat::KatKurz).toString(),
                   .KatLang = value(Kat::KatLang).toString(),
                   .KatTx = value(Kat::KatTx).toString(),
                   .KatTyp1 = value(Kat::KatTyp1),
                   .AnzL = std::clamp(value(Kat::AnzL).toInt(), 1, MaxLegs),
                   .StartZ1 = zeit(Kat::StartZ1)};
    for (TByLeg* zeiten : {&kat.Notstart, &kat.RestartZ, &kat.RestartL}) zeiten->fill(Zeit::Keine);
    for (int lNr = 1; lNr <= kat.AnzL; ++lNr) {
        kat.BahnNr[lNr] = value(Kat::BahnNr(lNr)).toInt();
        if (lNr == 1) continue;
        kat.Notstart[lNr] = zeit(Kat::NotStartZ1(lNr));
        kat.RestartZ[lNr] = zeit(Kat::RestartZ(lNr));
        kat.RestartL[lNr] = zeit(Kat::RestartL(lNr));
    }
    return kat;
}

std::vector<TKatStarts> ReadKatStarts(TDataSet& katDB) {
    std::vector<TKatStarts> kats;
    for (katDB.First(); !katDB.Eof(); katDB.Next()) {
        TKatStarts kat = KatStartsOf(katDB);
        if (kat.KatNr > 0 && !kat.IsReserve()) kats.push_back(std::move(kat));
    }
    return kats;
}

std::set<int> ZeitenOf(const std::vector<TKatStarts>& kats, TByLeg TKatStarts::*zeiten) {
    std::set<int> all;
    for (const TKatStarts& kat : kats) all.insert((kat.*zeiten).begin(), (kat.*zeiten).end());
    all.erase(Zeit::Keine);
    return all;
}

QString LegsText(const std::vector<int>& legs) {
    QStringList texts;
    for (const int lNr : legs) texts += QString::number(lNr);
    return texts.join(',');
}
