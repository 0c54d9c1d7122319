#include "courses/rules/BahnSnapshot.h"

#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

TBahnSnapshot::TBahnSnapshot(const TDBs& dbs)
    : Bahnen(ReadBahnDefs(dbs.BahnenDB)), Kats(ReadKatBahnen(dbs.KatDB)) {
    TDataSet& teil = dbs.BahnTeilDB;
    for (teil.First(); !teil.Eof(); teil.Next()) {
        Teile[{teil.FieldByName(BahnTeil::BahnNr).AsInteger(),
               teil.FieldByName(BahnTeil::TbNr).AsInteger(),
               teil.FieldByName(BahnTeil::Var).AsString()}] = {
            teil.FieldByName(BahnTeil::ImportVar).AsString(), ReadQVBahnPostenFromDB(teil)};
    }
    for (const TLaeuferKombis& staffel : ReadKombisByTeam(dbs.TeilnStDB)) {
        for (const TLaeuferKombi& runner : staffel) Kombis[runner.IdNr] = runner.Kombi;
    }
    const QHash<int, TLaeuferKombis> laeufer = ReadRunnersWithMaps(dbs.TeilnDB, dbs.TeilnStDB);
    for (TRecordReader team(dbs.TeilnDB); team.Next();) {
        const int startNr = team[Teiln::StartNr].toInt(), katNr = team[Teiln::KatNr].toInt();
        if (startNr < 1 || katNr == ReserveKatNr) continue;
        for (const TLaeuferKombi& runner : laeufer.value(team[Teiln::IdNr].toInt())) {
            PrintedMaps.push_back({startNr, katNr, runner.IdNr, runner.LNr});
        }
    }
    std::ranges::stable_sort(PrintedMaps, {}, &TPrintedMap::StartNr);
}

TBahnTeile TBahnSnapshot::TeileOf(int bahnNr, const TKombi& kombi) const {
    const TBahnStructure bahn{
        .HasTeil =
            [&](int tbNr, const QString& var) {
                return Teile.contains({bahnNr, tbNr, var});
            },
        .IsSimpleModus = [&] { return Bahnen.value(bahnNr).SimpleModus; },
    };
    TBahnTeile teile;
    for (const auto& [tbNr, var] : TeileOfKombi(kombi.Var, kombi.TbNr, bahn)) {
        teile.insert({bahnNr, tbNr, var});
    }
    return teile;
}

QList<int> TBahnSnapshot::PostenOf(int bahnNr, const TKombi& kombi) const {
    QList<int> posten;
    for (const auto& key : TeileOf(bahnNr, kombi)) posten += Teile.at(key).Posten;
    return posten;
}

void TBahnSnapshot::ReassignLostBahnenByName(const TBahnSnapshot& former) {
    for (TKatBahnen& kat : Kats) {
        for (const int leg : kat.LegsOn(KeineBahn)) {
            const QString bez = former.Bahnen.value(former.BahnNr(kat.KatNr, leg)).Bez;
            for (const TBahnDef& bahn : std::as_const(Bahnen)) {
                if (bahn.HasBez(bez)) kat.BahnNrs[leg - 1] = bahn.BahnNr;
            }
        }
    }
}

QString TBahnSnapshot::VarianteNameOf(int bahnNr, const TKombi& kombi) const {
    const TBahnTeile teile = TeileOf(bahnNr, kombi);
    return Bahnen.value(bahnNr).SimpleModus && !teile.empty() ? Teile.at(*teile.begin()).Name
                                                              : QString();
}
