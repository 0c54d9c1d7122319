#include "data/competition/KatTypen.h"

#include "data/schema/OLTables.h"
#include "framework/tabledb/DBTables.h"

QStringList ReadKatTypList(TKarteiTable& katTypDB) {
    QStringList names;
    for (OpenTable(katTypDB); !katTypDB.Eof(); katTypDB.Next()) {
        const int idNr = katTypDB.FieldByName("IdNr").AsInteger();
        while (names.size() < idNr - 1) names << "???";
        names << katTypDB.FieldByName("Name").AsString();
    }
    return names;
}

static void ShiftKatTyp(TKarteiTable& katDB, bool hasKatTyp) {
    TField& katTyp = katDB.FieldByName("KatTyp1");
    bool isUsed = false;
    for (katDB.First(); !katDB.Eof(); katDB.Next()) isUsed |= katTyp.AsInteger() > 0;
    for (katDB.First(); !katDB.Eof(); katDB.Next()) {
        katDB.Edit();
        katTyp.SetValue(hasKatTyp && isUsed ? QVariant(katTyp.AsInteger() + 1) : QVariant());
        katDB.Post();
    }
}

void UpgradeKatTypen(TTableUpgrade& step, const QString& katName,
                     const TTableUpgrade::TCreateTable& createKat,
                     const TTableUpgrade::TInitRec& initKat) {
    bool hasKatTyp = false;
    step.Replace(katName + "Typ", CreateKatTypTable,
                 [&](TKarteiTable& table) { hasKatTyp = InitKatTypDB(table); });
    step.Rebuild(katName, createKat, initKat,
                 [&](TKarteiTable& table) { ShiftKatTyp(table, hasKatTyp); });
}
