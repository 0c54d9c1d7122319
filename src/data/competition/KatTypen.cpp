/*
 * Reads class types into a list indexed by their number, and shifts the zero-based types of an
 * older class table up by one.
 */
#include "data/competition/KatTypen.h"

#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"

static constexpr int HighestKatTyp = 1000; // a higher number is damaged

QStringList ReadKatTypList(TKarteiTable& katTypDB) {
    QStringList names;
    for (katTypDB.Open(); !katTypDB.Eof(); katTypDB.Next()) {
        const int idNr = katTypDB.FieldByName(KatTyp::IdNr).AsInteger();
        if (idNr < 1 || idNr > HighestKatTyp) continue;
        while (names.size() < idNr - 1) names << "???";
        names << katTypDB.FieldByName(KatTyp::Name).AsString();
    }
    return names;
}

static void MakeKatTypesOneBased(TKarteiTable& katDB) {
    TField& katTyp = katDB.FieldByName(Kat::KatTyp1);
    bool isUsed = false;
    // Needs a full pass first, since all records decide whether 0 becomes 1 or is cleared. Types 0
    // and 2 become 1 and 3.
    for (katDB.First(); !katDB.Eof(); katDB.Next()) isUsed |= katTyp.AsInteger() > 0;
    for (katDB.First(); !katDB.Eof(); katDB.Next()) {
        katDB.Edit();
        katTyp.SetValue(isUsed ? QVariant(katTyp.AsInteger() + 1) : QVariant());
        katDB.Post();
    }
}

void UpgradeKatAndKatTypen(TTableUpgrade& step, const QString& katName,
                           const TTableUpgrade::TCreateTable& createKat,
                           const TTableUpgrade::TInitRec& initKat) {
    step.ReplaceWithoutRecords(katName + "Typ", CreateKatTypTable, InitKatTypDB);
    step.RebuildIfPresent(katName, createKat, initKat, MakeKatTypesOneBased);
}
