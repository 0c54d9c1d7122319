#include "courses/rules/LeereTeile.h"

#include "data/rules/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

TLeereTeile::TLeereTeile(const TBahnDefs& bahnen, TDataSet& bahnTeilDB) : bahnen_(bahnen) {
    std::set<int> withPosten;
    TRecordReader teil(bahnTeilDB, QStringList{BahnTeil::BahnNr, BahnTeil::TbNr, BahnTeil::Var,
                                               BahnTeil::CodeNr(1)});
    while (teil.Next()) {
        const int bahnNr = teil.Value(0).toInt();
        if (teil.Value(3).isNull()) {
            leer_.emplace(bahnNr, teil.Value(1).toInt(), teil.Value(2).toString());
        } else {
            withPosten.insert(bahnNr);
        }
    }
    std::erase_if(leer_,
                  [&](const TTeil& each) { return !withPosten.contains(std::get<0>(each)); });
}

void TLeereTeile::Add(const TKatBahnen& kat, const TLaeuferKombis& laeufer) {
    for (const auto& [idNr, lNr, kombi] : laeufer) {
        const int bahnNr = kat.BahnNr(SplitLNr(lNr).Leg);
        if (kombi.TbNr != TKombi::KeinTbNr) {
            AddTeil({bahnNr, kombi.TbNr, VarName(1)});
            continue;
        }
        for (int i = 0; i < kombi.Var.size(); ++i) AddTeil({bahnNr, i + 1, kombi.Var.mid(i, 1)});
    }
}

void TLeereTeile::AddTeil(const TTeil& teil) {
    if (leer_.contains(teil)) gelaufen_.insert(teil);
}

QStringList TLeereTeile::Namen() const {
    QStringList namen;
    for (const auto& [bahnNr, tbNr, var] : gelaufen_) {
        const TBahnDef bahn = bahnen_.value(bahnNr);
        namen +=
            QStringList{QString::number(bahnNr), bahn.Bez, GetTeilText(tbNr, var, bahn.SimpleModus)}
                .join(' ');
    }
    return namen;
}
