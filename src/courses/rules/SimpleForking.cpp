#include "courses/rules/SimpleForking.h"

#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "tables/dataset/RecordReader.h"

void TSimpleForking::Add(int stIdNr, const TLaeuferKombis& laeufer) {
    TTeam& team = teams_[stIdNr];
    for (const TLaeuferKombi& runner : laeufer) {
        const int bahnNr = kat_.BahnNr(runner.Leg());
        if (runner.Karte != 1 || !bahnen_.value(bahnNr).SimpleModus) continue;
        if (KarteOf(laeufer, runner.Leg(), 0) != runner.Kombi) continue;
        const TPosten& posten = posten_.Of(bahnNr, runner.Kombi);
        team.Varianten[bahnNr] += posten;
        team.Summe += posten;
        used_[bahnNr].insert(posten);
    }
    std::ranges::sort(team.Summe);
    for (auto& [bahnNr, varianten] : team.Varianten) std::ranges::sort(varianten);
    TSumme& summe = summen_[team.Summe];
    ++summe.Teams;
    summe.Varianten.insert(team.Varianten);
}

// Those that the class runs. When that is only one, nobody has distributed the others yet.
qsizetype TSimpleForking::CountVarianten(int bahnNr) const {
    std::set<TPosten> varianten = used_.at(bahnNr);
    for (int tbNr = 1; varianten.size() == 1 && tbNr <= bahnen_.value(bahnNr).AnzVar; ++tbNr) {
        varianten.insert(posten_.Of(bahnNr, {VarName(1), tbNr}));
    }
    return std::ssize(varianten);
}

// The class also runs these controls in another order, such as the loops of a butterfly.
bool TSimpleForking::HasOtherOrder(int bahnNr, const TPosten& posten) const {
    return std::ranges::any_of(used_.at(bahnNr), [&](const TPosten& other) {
        return other != posten && std::ranges::is_permutation(other, posten);
    });
}

bool TSimpleForking::HasDouble(const TTeam& team) const {
    const bool isCombined = summen_.at(team.Summe).Varianten.size() > 1;
    return std::ranges::any_of(team.Varianten, [&](const auto& bahn) {
        const auto& [bahnNr, varianten] = bahn;
        const qsizetype count = CountVarianten(bahnNr);
        const qsizetype needed = (varianten.size() + count - 1) / count;
        return std::ranges::any_of(varianten, [&](const TPosten& posten) {
            return varianten.count(posten) > needed &&
                   (!isCombined || HasOtherOrder(bahnNr, posten));
        });
    });
}

TKombiUrteil TSimpleForking::Urteil(int stIdNr) const {
    const TTeam& team = teams_.at(stIdNr);
    const bool isKnown = std::ranges::none_of(team.Varianten, [this](const auto& bahn) {
        return bahnen_.value(bahn.first).AnzVar > 1 && bahn.second.contains(TPosten());
    });
    if (!isKnown) return kuSimple;
    if (HasDouble(team)) return kuFalsch;
    int most = 0, sumsWithMost = 0;
    for (const auto& [posten, summe] : summen_) {
        if (summe.Teams == most) ++sumsWithMost;
        if (summe.Teams > most) sumsWithMost = 1;
        most = std::max(most, summe.Teams);
    }
    if (sumsWithMost > 1) return kuSimple;
    return summen_.at(team.Summe).Teams == most ? kuOK : kuFalsch;
}

QHash<int, TKombiUrteil> PruefeTeams(TDataSet& teilnDB, const QHash<int, TLaeuferKombis>& laeufer,
                                     const TKatBahnenListe& kats, const TBahnDefs& bahnen,
                                     TDataSet& bahnTeilDB) {
    QHash<int, TKombiUrteil> urteile;
    TSollPosten posten(bahnTeilDB);
    std::map<int, TSimpleForking> forkings; // by class
    QHash<int, int> toCompare;              // the class of a team
    TRecordReader team(teilnDB, QStringList{Teiln::IdNr, Teiln::KatNr});
    while (team.Next()) {
        const int idNr = team.Value(0).toInt(), katNr = team.Value(1).toInt();
        if (katNr == ReserveKatNr) continue;
        const auto kat = kats.constFind(katNr);
        const TLaeuferKombis staffel = laeufer.value(idNr);
        urteile[idNr] = PruefeTeam(staffel, kat == kats.constEnd() ? nullptr : &*kat, bahnen);
        if (urteile[idNr] != kuSimple) continue;
        forkings.try_emplace(katNr, *kat, bahnen, posten).first->second.Add(idNr, staffel);
        toCompare[idNr] = katNr;
    }
    for (const auto& [idNr, katNr] : toCompare.asKeyValueRange()) {
        urteile[idNr] = forkings.at(katNr).Urteil(idNr);
    }
    return urteile;
}
