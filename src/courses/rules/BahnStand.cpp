#include "courses/rules/BahnStand.h"

#include "courses/rules/Verteilung.h"
#include "data/rules/BahnPosten.h"
#include "data/rules/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

TBahnStand::TBahnStand(const TDBs& dbs)
    : Bahnen(ReadBahnDefs(dbs.BahnenDB)), Kats(ReadKatBahnen(dbs.KatDB)) {
    TDataSet& teil = dbs.BahnTeilDB;
    for (teil.First(); !teil.Eof(); teil.Next()) {
        Teile[{teil.FieldByName(BahnTeil::BahnNr).AsInteger(),
               teil.FieldByName(BahnTeil::TbNr).AsInteger(),
               teil.FieldByName(BahnTeil::Var).AsString()}] = {
            teil.FieldByName(BahnTeil::ImportVar).AsString(), ReadQVBahnPostenFromDB(teil)};
    }
    for (const TLaeuferKombis& staffel : ReadLaeuferKombis(dbs.TeilnStDB)) {
        for (const TLaeuferKombi& runner : staffel) Kombis[runner.IdNr] = runner.Kombi;
    }
    const QHash<int, TLaeuferKombis> laeufer = ReadKartenLaeufer(dbs.TeilnDB, dbs.TeilnStDB);
    TRecordReader team(dbs.TeilnDB, QStringList{Teiln::IdNr, Teiln::StartNr, Teiln::KatNr});
    while (team.Next()) {
        const int startNr = team.Value(1).toInt(), katNr = team.Value(2).toInt();
        if (startNr < 1 || katNr == ReserveKatNr) continue;
        for (const TLaeuferKombi& runner : laeufer.value(team.Value(0).toInt())) {
            Karten.push_back({startNr, katNr, runner});
        }
    }
    std::ranges::stable_sort(Karten, {}, &TKarte::StartNr);
}

TBahnTeile TBahnStand::TeileOf(int bahnNr, const TKombi& kombi) const {
    const TBahnAufbau bahn{
        .HasTeil =
            [&](int tbNr, const QString& var) {
                return Teile.contains({bahnNr, tbNr, var});
            },
        .IsSimpleModus = [&] { return Bahnen.value(bahnNr).SimpleModus; },
    };
    TBahnTeile teile;
    for (const auto& [tbNr, var] : LaufTeileOf(kombi.Var, kombi.TbNr, bahn)) {
        teile.insert({bahnNr, tbNr, var});
    }
    return teile;
}

QList<int> TBahnStand::PostenOf(int bahnNr, const TKombi& kombi) const {
    QList<int> posten;
    for (const auto& key : TeileOf(bahnNr, kombi)) posten += Teile.at(key).Posten;
    return posten;
}

void TBahnStand::GiveBackBahnen(const TBahnStand& before) {
    for (TKatBahnen& kat : Kats) {
        for (const int leg : kat.LegsOn(KeineBahn)) {
            const QString bez = before.Bahnen.value(before.BahnNr(kat.KatNr, leg)).Bez;
            for (const TBahnDef& bahn : std::as_const(Bahnen)) {
                if (bahn.Bez.compare(bez, Qt::CaseInsensitive) == 0)
                    kat.BahnNrs[leg - 1] = bahn.BahnNr;
            }
        }
    }
}

QString TBahnStand::NameOf(int bahnNr, const TKombi& kombi) const {
    const TBahnTeile teile = TeileOf(bahnNr, kombi);
    return Bahnen.value(bahnNr).SimpleModus && !teile.empty() ? Teile.at(*teile.begin()).Name
                                                              : QString();
}

namespace {

// The numbers of variants by their course and name; 0 when several are called so.
using TNummern = std::map<std::pair<int, QString>, int>;
TNummern NummernOf(const TBahnStand& stand, const TNamenByTeil& namen) {
    TNummern nummern;
    for (const auto& [key, name] : namen) {
        const auto& [bahnNr, tbNr, var] = key;
        if (name.isEmpty() || !stand.Bahnen.value(bahnNr).SimpleModus) continue;
        const auto [nummer, isFirst] = nummern.try_emplace({bahnNr, name.toUpper()}, tbNr);
        if (!isFirst) nummer->second = 0;
    }
    return nummern;
}

TNummern NummernOf(const TBahnStand& stand) {
    TNamenByTeil namen;
    for (const auto& [key, teil] : stand.Teile) namen[key] = teil.Name;
    return NummernOf(stand, namen);
}

} // namespace

void KeepVarianten(const TBahnStand::TDBs& dbs, const TBahnStand& before,
                   const TNamenByTeil& formerNames) {
    TBahnStand now(dbs);
    now.GiveBackBahnen(before);
    TNummern former = NummernOf(before), nummern = NummernOf(now);
    nummern.merge(NummernOf(now, formerNames)); // only what nobody is called now
    const QHash<int, TLaeuferKombis> staffeln = ReadLaeuferKombis(dbs.TeilnStDB);
    for (const auto& [katNr, idNrs] : ReadStaffelnByKat(dbs.TeilnDB).asKeyValueRange()) {
        for (const int idNr : idNrs) {
            for (const TLaeuferKombi& runner : staffeln.value(idNr)) {
                const int bahnNr = before.BahnNr(katNr, runner.Leg());
                const QString name = before.NameOf(bahnNr, runner.Kombi).toUpper();
                const int tbNr = nummern[{now.BahnNr(katNr, runner.Leg()), name}];
                if (tbNr == 0 || former[{bahnNr, name}] != runner.Kombi.TbNr) continue;
                WriteKombi(dbs.TeilnStDB, runner, {VarName(1), tbNr});
            }
        }
    }
}
