#include "courses/rules/BahnCounts.h"

#include "courses/rules/Kombis.h"

TBahnCounts::TBahnCounts(TDataSet& katDB, TDataSet& teilnDB, TDataSet& teilnStDB)
    : kats_(ReadKatBahnen(katDB)),
      staffeln_(ReadStaffelnByKat(teilnDB)),
      laeufer_(ReadRunnersWithMaps(teilnDB, teilnStDB)) {}

QList<TKatAnz> TBahnCounts::CountTeilnehmerByKat(int bahnNr) {
    QList<TKatAnz> counts;
    for (const TKatBahnen& kat : kats_) {
        const QList<int> staffeln = staffeln_.value(kat.KatNr);
        TKatAnz count{kat.KatLang, static_cast<int>(staffeln.size())};
        bool runsIt = false;
        for (int leg = 1; kat.BahnNr(leg) != KeineBahn; ++leg) {
            if (kat.BahnNr(leg) != bahnNr) continue;
            runsIt = true;
            for (const int stIdNr : staffeln) {
                const auto listed =
                    std::ranges::count(laeufer_.value(stIdNr), leg, &TLaeuferKombi::Leg);
                count.AnzT += kat.Xtras[leg - 1] ? static_cast<int>(listed) : 1;
            }
        }
        if (runsIt) counts += count;
    }
    return counts;
}

QHash<int, TPostenAnz> TBahnCounts::CountRunnersByPosten(TDataSet& bahnTeilDB) {
    QHash<int, TPostenAnz> counts;
    TSollPosten sollPosten(bahnTeilDB);
    for (const TKatBahnen& kat : kats_) {
        for (const int stIdNr : staffeln_.value(kat.KatNr)) {
            for (const TLaeuferKombi& runner : laeufer_.value(stIdNr)) {
                const QList<int>& posten = sollPosten.Of(kat.BahnNr(runner.Leg()), runner.Kombi);
                for (const int codeNr : posten) ++counts[codeNr].Visits;
                if (!posten.isEmpty()) ++counts[posten.first()].AsFirstPosten;
            }
        }
    }
    return counts;
}

// Counts runner by runner, since a course can have 10^10 forkings.
QList<TKombiAnz> TBahnCounts::CountRunnersByKombi(const TBahnDef& bahn) {
    int anzL = 0;
    for (const TKatBahnen& kat : kats_) {
        if (kat.BahnNrs.contains(bahn.BahnNr)) anzL = std::max(anzL, kat.AnzL());
    }
    QMap<std::pair<QString, int>, TKombiAnz> counts;
    for (const TKatBahnen& kat : kats_) {
        for (const int stIdNr : staffeln_.value(kat.KatNr)) {
            for (const TLaeuferKombi& runner : laeufer_.value(stIdNr)) {
                if (kat.BahnNr(runner.Leg()) != bahn.BahnNr) continue;
                const QString text = FormatKombi(runner.Kombi, bahn);
                const bool isValid = GetKombiFehler(text, bahn).isEmpty();
                const TKombi kombi = isValid ? ParseValidKombi(text) : TKombi();
                TKombiAnz& count = counts[{kombi.Var, kombi.TbNr}];
                count.Kombi = kombi;
                count.Legs.resize(anzL);
                TKombiAnz::TLeg& leg = count.Legs[runner.Leg() - 1];
                ++(runner.MapNr == 1 ? leg.Anz : leg.Xtra);
            }
        }
    }
    QList<TKombiAnz> result = counts.values();
    const auto isEmptyKombi = [](const TKombiAnz& count) { return count.Kombi.Var.isEmpty(); };
    std::ranges::stable_partition(result, std::not_fn(isEmptyKombi));
    return result;
}
