#include "data/race/RaceKat.h"

#include "data/schema/FieldNames.h"

int TRaceKat::LastRestartLNr(int lNr) const {
    for (int leg = std::min(lNr, AnzL); leg >= 2; --leg) {
        if (IsRestartLeg(leg)) return leg;
    }
    return -1;
}

std::vector<int> TRaceKat::Bahnen() const {
    return {BahnNr.begin() + 1, BahnNr.begin() + 1 + AnzL};
}

std::vector<int> TRaceKat::LegsWithZeit(const TZeitByLeg& zeiten, int zeit) const {
    std::vector<int> legs;
    for (int lNr = 2; lNr <= AnzL; ++lNr) {
        if (zeiten[lNr] == zeit) legs.push_back(lNr);
    }
    return legs;
}

int TRaceKat::ElapsedGesamtzeit(int zeit, const TRestart& restart) const {
    if (!HasStart()) return Zeit::Keine;
    if (restart.LeaderTotal >= Zeit::Keine || !IsRestartLeg(restart.LNr)) {
        return SubWKZeit(zeit, StartZ1);
    }
    return AddWKZeit(SubWKZeit(zeit, RestartZ[restart.LNr]), restart.LeaderTotal);
}

TRaceKat ReadKat(TDataSet& katDB) {
    const auto value = [&](const QString& field) { return katDB.FieldByName(field).Value(); };
    const auto zeit = [&](const QString& field) {
        const QVariant stored = value(field);
        return stored.isNull() ? Zeit::Keine : std::min(stored.toInt(), Zeit::Keine);
    };
    TRaceKat kat{.KatNr = value(Kat::KatNr).toInt(),
                 .KatKurz = value(Kat::KatKurz).toString(),
                 .KatLang = value(Kat::KatLang).toString(),
                 .KatTx = value(Kat::KatTx).toString(),
                 .KatTyp1 = value(Kat::KatTyp1),
                 .AnzL = std::clamp(value(Kat::AnzL).toInt(), 1, MaxLegs),
                 .StartZ1 = zeit(Kat::StartZ1)};
    for (int lNr = 1; lNr <= kat.AnzL; ++lNr) {
        kat.BahnNr[lNr] = std::max(0, value(Kat::BahnNr(lNr)).toInt());
        kat.Xtra[lNr] = value(Kat::Xtra(lNr)).toBool();
        if (lNr == 1) continue;
        kat.Notstart[lNr] = zeit(Kat::NotStartZ1(lNr));
        kat.RestartZ[lNr] = zeit(Kat::RestartZ(lNr));
        kat.RestartL[lNr] = zeit(Kat::RestartL(lNr));
    }
    return kat;
}

TRaceKats ReadKats(TDataSet& katDB) {
    TRaceKats kats;
    for (katDB.First(); !katDB.Eof(); katDB.Next()) {
        TRaceKat kat = ReadKat(katDB);
        if (kat.KatNr > 0 && !kat.IsReserve()) kats.push_back(std::move(kat));
    }
    return kats;
}

std::set<int> DistinctZeiten(const TRaceKats& kats, TZeitByLeg TRaceKat::*zeiten) {
    std::set<int> all;
    for (const TRaceKat& kat : kats) all.insert((kat.*zeiten).begin(), (kat.*zeiten).end());
    all.erase(Zeit::Keine);
    return all;
}

QString LegsText(const std::vector<int>& legs) {
    QStringList texts;
    for (const int lNr : legs) texts += QString::number(lNr);
    return texts.join(',');
}
