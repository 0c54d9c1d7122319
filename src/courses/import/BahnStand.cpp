#include "courses/import/BahnStand.h"

#include "courses/rules/Verteilung.h"
#include "data/rules/BahnPosten.h"
#include "data/rules/BahnTeile.h"

TBahnStand::TBahnStand(const TVerteilungTables& dbs)
    : Bahnen(ReadBahnDefs(dbs.BahnenDB)), Kats(ReadKatBahnen(dbs.KatDB)) {
    const TDataSet& teil = dbs.BahnTeilDB;
    for (dbs.BahnTeilDB.First(); !teil.Eof(); dbs.BahnTeilDB.Next()) {
        Teile[{teil.FieldByName(BahnTeil::BahnNr).AsInteger(),
               teil.FieldByName(BahnTeil::TbNr).AsInteger(),
               teil.FieldByName(BahnTeil::Var).AsString()}] = {
            teil.FieldByName(BahnTeil::ImportVar).AsString(), ReadQVBahnPostenFromDB(teil)};
    }
    for (const TLaeuferKombis& staffel : ReadLaeuferKombis(dbs.TeilnStDB)) {
        for (const TLaeuferKombi& runner : staffel) Kombis[runner.IdNr] = runner.Kombi;
    }
}

TBahnTeile TBahnStand::TeileOf(int bahnNr, const TKombi& kombi) const {
    if (Bahnen.value(bahnNr).SimpleModus || kombi.TbNr != TKombi::KeinTbNr) {
        return {{bahnNr, kombi.TbNr, VarName(1)}};
    }
    TBahnTeile teile;
    for (int i = 0; i < kombi.Var.size(); ++i) teile.insert({bahnNr, i + 1, QString(kombi.Var[i])});
    return teile;
}

QList<TBahnStand::TTeil> TBahnStand::LaufOf(int bahnNr, const TKombi& kombi) const {
    QList<TTeil> lauf;
    for (const auto& key : TeileOf(bahnNr, kombi)) {
        const auto teil = Teile.find(key);
        lauf += teil == Teile.end() ? TTeil() : teil->second;
    }
    return lauf;
}

namespace {

// The numbers of variants by their course and name; 0 when several are called so.
using TNummern = std::map<std::pair<int, QString>, int>;
TNummern NummernOf(const TBahnStand& stand) {
    TNummern nummern;
    for (const auto& [key, teil] : stand.Teile) {
        const auto& [bahnNr, tbNr, var] = key;
        if (teil.Name.isEmpty() || !stand.Bahnen.value(bahnNr).SimpleModus) continue;
        const auto [nummer, isFirst] = nummern.try_emplace({bahnNr, teil.Name.toUpper()}, tbNr);
        if (!isFirst) nummer->second = 0;
    }
    return nummern;
}

} // namespace

void KeepVarianten(const TVerteilungTables& dbs, const TBahnStand& before) {
    const TBahnStand now(dbs);
    TNummern former = NummernOf(before), nummern = NummernOf(now);
    const QHash<int, TLaeuferKombis> staffeln = ReadLaeuferKombis(dbs.TeilnStDB);
    for (const auto& [katNr, idNrs] : ReadStaffelnByKat(dbs.TeilnDB).asKeyValueRange()) {
        for (const int idNr : idNrs) {
            for (const TLaeuferKombi& runner : staffeln.value(idNr)) {
                const int bahnNr = before.BahnNr(katNr, runner.Leg());
                const QString name = before.LaufOf(bahnNr, runner.Kombi).value(0).Name.toUpper();
                const int tbNr = nummern[{now.BahnNr(katNr, runner.Leg()), name}];
                if (tbNr == 0 || former[{bahnNr, name}] != runner.Kombi.TbNr) continue;
                WriteKombi(dbs.TeilnStDB, runner, {VarName(1), tbNr});
            }
        }
    }
}
