#include "courses/rules/TeileWithoutPosten.h"

#include "data/rules/courses/BahnPosten.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

TTeileWithoutPosten::TTeileWithoutPosten(const TBahnDefs& bahnen, TDataSet& bahnTeilDB)
    : bahnen_(bahnen), bahnTeilDB_(bahnTeilDB) {
    std::set<int> withPosten;
    const std::string firstCodeNr = BahnTeil::CodeNr(1).toStdString();
    for (TRecordReader teil(bahnTeilDB); teil.Next();) {
        const int bahnNr = teil[BahnTeil::BahnNr].toInt();
        if (teil[firstCodeNr].isNull()) {
            withoutPosten_.emplace(bahnNr, teil[BahnTeil::TbNr].toInt(),
                                   teil[BahnTeil::Var].toString());
        } else {
            withPosten.insert(bahnNr);
        }
    }
    std::erase_if(withoutPosten_,
                  [&](const TTeil& each) { return !withPosten.contains(std::get<0>(each)); });
}

void TTeileWithoutPosten::Add(const TKatBahnen& kat, const TLaeuferKombis& laeufer) {
    if (withoutPosten_.empty()) return;
    for (const TLaeuferKombi& runner : laeufer) {
        const int bahnNr = kat.BahnNr(runner.Leg());
        const auto& [var, tbNr] = runner.Kombi;
        if (!checkedKombis_.emplace(bahnNr, tbNr, var).second) continue;
        for (const auto& [teil, variante] : TeileOfKombi(bahnNr, var, tbNr, bahnTeilDB_)) {
            if (withoutPosten_.contains({bahnNr, teil, variante}))
                found_.emplace(bahnNr, teil, variante);
        }
    }
}

QStringList TTeileWithoutPosten::Names() const {
    QStringList namen;
    for (const auto& [bahnNr, tbNr, var] : found_) {
        const TBahnDef bahn = bahnen_.value(bahnNr);
        namen +=
            QStringList{QString::number(bahnNr), bahn.Bez, GetTeilText(tbNr, var, bahn.SimpleModus)}
                .join(' ');
    }
    return namen;
}
