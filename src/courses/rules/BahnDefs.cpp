#include "courses/rules/BahnDefs.h"

#include "data/rules/courses/BahnPosten.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

#include <map>
#include <numeric>
#include <set>

namespace {

enum { kfKatNr, kfKatKurz, kfKatLang, kfAnzL, kfLegs }; // followed by BahnNr and Xtra of each leg

QStringList KatBahnenFields() {
    QStringList fields{Kat::KatNr, Kat::KatKurz, Kat::KatLang, Kat::AnzL};
    for (int leg = 1; leg <= MaxLegs; ++leg) fields << Kat::BahnNr(leg) << Kat::Xtra(leg);
    return fields;
}

TKatBahnen BuildKatBahnen(const std::function<QVariant(int field)>& value) {
    TKatBahnen kat{value(kfKatNr).toInt(), value(kfKatKurz).toString(),
                   value(kfKatLang).toString()};
    for (int i = 0; i < std::min(value(kfAnzL).toInt(), MaxLegs); ++i) {
        kat.BahnNrs += VarToInt(value(kfLegs + 2 * i));
        kat.Xtras += value(kfLegs + 2 * i + 1).toBool();
    }
    return kat;
}

} // namespace

TBahnDefs ReadBahnDefs(TDataSet& bahnenDB) {
    TBahnDefs bahnen;
    for (TRecordReader bahn(bahnenDB); bahn.Next();) {
        const int bahnNr = bahn[Bahnen::BahnNr].toInt();
        bahnen[bahnNr] = {bahnNr, bahn[Bahnen::Bez].toString(), bahn[Bahnen::SimpleModus].toBool(),
                          bahn[Bahnen::AnzTb].toInt(), bahn[Bahnen::AnzVar].toInt()};
    }
    return bahnen;
}

void ComputeUnforkedTeile(TBahnDefs& bahnen, TDataSet& bahnTeilDB) {
    QStringList codeNrs;
    for (int i = 1; i <= MaxTeilPosten; ++i) codeNrs += BahnTeil::CodeNr(i);
    std::map<std::pair<int, int>, std::set<QList<int>>> found; // by course and part
    for (TRecordReader teil(bahnTeilDB, codeNrs); teil.Next();) {
        QList<int> posten;
        for (int i = 0; i < codeNrs.size() && !teil.Value(i).isNull(); ++i) {
            posten += teil.Value(i).toInt();
        }
        found[{teil[BahnTeil::BahnNr].toInt(), teil[BahnTeil::TbNr].toInt()}].insert(posten);
    }
    for (const auto& [teil, posten] : found) {
        const auto bahn = bahnen.find(teil.first);
        if (bahn == bahnen.end() || bahn->SimpleModus || bahn->AnzVar < 2) continue;
        // Skips a part without any controls, since they probably aren't entered yet.
        if (posten.size() == 1 && !posten.begin()->isEmpty()) bahn->UnforkedTeile += teil.second;
    }
}

QList<int> TKatBahnen::LegNumbers() const {
    QList<int> legs(AnzL());
    std::iota(legs.begin(), legs.end(), 1);
    return legs;
}

QList<int> TKatBahnen::LegsOn(int bahnNr) const {
    QList<int> legs;
    for (int leg = 1; leg <= AnzL(); ++leg) {
        if (BahnNr(leg) == bahnNr) legs += leg;
    }
    return legs;
}

QList<TBahnDef> TKatBahnen::Bahnen(const TBahnDefs& all) const {
    QList<TBahnDef> bahnen;
    for (const int bahnNr : BahnNrs) bahnen += all.value(bahnNr);
    return bahnen;
}

TKatBahnenListe ReadKatBahnen(TDataSet& katDB) {
    TKatBahnenListe kats;
    for (TRecordReader record(katDB, KatBahnenFields()); record.Next();) {
        const TKatBahnen kat = BuildKatBahnen([&](int field) { return record.Value(field); });
        kats[kat.KatNr] = kat;
    }
    return kats;
}

TKatBahnen GetKatBahnen(const TDataSet& katDB) {
    const QStringList fields = KatBahnenFields();
    return BuildKatBahnen([&](int field) { return katDB.FieldByName(fields[field]).Value(); });
}

void FilterOrdinaryPosten(TDataSet& posBesDB) {
    constexpr int OrdinaryPTyp = 0;
    posBesDB.SetFilter(FilterText(PosBes::PTyp, OrdinaryPTyp));
    posBesDB.SetFiltered(true);
}

QString GetTeilText(int tbNr, const QString& var, bool simpleModus) {
    return simpleModus ? '#' + QString::number(tbNr) : QString::number(tbNr) + var;
}

QString GetTeilText(const TDataSet& bahnTeilDB, bool simpleModus) {
    return GetTeilText(bahnTeilDB.FieldByName(BahnTeil::TbNr).AsInteger(),
                       bahnTeilDB.FieldByName(BahnTeil::Var).AsString(), simpleModus);
}
