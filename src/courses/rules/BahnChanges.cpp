#include "courses/rules/BahnChanges.h"

#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/tabledb/DBTables.h"

namespace {

void DeleteTeile(TTableCursor& teile, int bahnNr) {
    FilterBahnTeile(teile, bahnNr);
    while (!teile.IsEmpty()) teile.Delete();
}

void MoveTeileToBahn(TTableCursor& teile, int from, int to) {
    DeleteTeile(teile, to); // left over from a deleted course
    FilterBahnTeile(teile, from);
    while (!teile.IsEmpty()) teile.StoreValues(teile.FieldList(BahnTeil::BahnNr), {to});
}

// Adds a number to the default name if a user has given that name to another course.
QString GetUniqueDefaultBahnBez(TTableCursor& bahnen, int bahnNr) {
    QString bez = GetDefaultBahnBez(bahnNr);
    for (int n = 2; !IsValueUnique(bahnen, Bahnen::Bez, bez, true); ++n) {
        bez = QString("%1 (%2)").arg(GetDefaultBahnBez(bahnNr)).arg(n);
    }
    return bez;
}

} // namespace

void StoreBahnAndTeile(const std::function<void()>& store, const TKarteiTable& bahnenDB,
                       const TKarteiTable& bahnTeilDB) {
    const TField& bahnNr = bahnenDB.FieldByName(Bahnen::BahnNr);
    const QVariant former = bahnNr.OldValue();
    TTableCursor bahnen(bahnenDB), teile(bahnTeilDB);
    TTableTransaction transaction({&bahnen, &teile});
    // Moves the parts to the new number first. Otherwise the course would get new empty parts.
    if (!former.isNull() && former.toInt() != bahnNr.AsInteger()) {
        MoveTeileToBahn(teile, former.toInt(), bahnNr.AsInteger());
    }
    FilterAndAdjustBahnTeile(bahnenDB, teile, bahnenDB.FieldByName(Bahnen::AnzTb).AsInteger(),
                             bahnenDB.FieldByName(Bahnen::AnzVar).AsInteger());
    store();
    transaction.Commit();
}

void ReplaceBahnInKats(TDataSet& katDB, int from, int to) {
    for (katDB.First(); !katDB.Eof(); katDB.Next()) {
        for (int leg = 1; leg <= MaxLegs; ++leg) {
            TField& bahnNr = katDB.FieldByName(Kat::BahnNr(leg));
            if (bahnNr.IsNull() || bahnNr.AsInteger() != from) continue;
            katDB.Edit();
            bahnNr.SetValue(to);
        }
        katDB.PostPendingEdit();
    }
}

void DeleteBahn(int bahnNr, const TKarteiTable& bahnenDB, const TKarteiTable& bahnTeilDB) {
    TTableCursor bahnen(bahnenDB), teile(bahnTeilDB);
    if (!bahnen.Locate(Bahnen::BahnNr, bahnNr)) return;
    bahnen.Edit(); // waits for the record's lock before the transaction blocks other PCs
    TTableTransaction transaction({&bahnen, &teile});
    bahnen.Delete();
    DeleteTeile(teile, bahnNr);
    transaction.Commit();
}

int DuplicateBahn(int bahnNr, const TKarteiTable& bahnenDB, const TKarteiTable& bahnTeilDB) {
    TTableCursor bahnen(bahnenDB), teile(bahnTeilDB), copies(bahnTeilDB);
    TTableTransaction transaction({&bahnen, &copies});
    if (!bahnen.Locate(Bahnen::BahnNr, bahnNr)) return bahnNr;
    const int neuNr = GetNextIdNr(bahnen, {}, 1);
    const QString bez = GetUniqueDefaultBahnBez(bahnen, neuNr);
    bahnen.AppendCopy();
    bahnen.FieldByName(Bahnen::BahnNr).SetValue(neuNr);
    bahnen.FieldByName(Bahnen::Bez).SetValue(bez);
    bahnen.Post();

    DeleteTeile(copies, neuNr); // left over from a deleted course
    teile.SetIndexName(BahnTeil::ByTbNrVar);
    FilterBahnTeile(teile, bahnNr);
    for (teile.First(); !teile.Eof(); teile.Next()) {
        copies.Append();
        CopyRecordFields(teile, copies);
        copies.FieldByName(BahnTeil::BahnNr).SetValue(neuNr);
        PostWithNewIdNr(copies);
    }
    transaction.Commit();
    return neuNr;
}

QString GetDefaultBahnBez(int bahnNr) {
    return MLText("Bahn") + ' ' + QString::number(bahnNr);
}

void CopyBahnTeilValues(TDataSet& source, TDataSet& target) {
    const std::vector<TField*> own =
        target.FieldList(Keys(BahnTeil::IdNr, BahnTeil::BahnNr, BahnTeil::TbNr, BahnTeil::Var));
    for (int i = 0; i < target.FieldCount(); ++i) {
        TField& field = target.Fields(i);
        if (field.FieldKind() != fkData || std::ranges::count(own, &field) > 0) continue;
        field.SetValue(source.FieldByName(field.FieldName()).Value());
    }
}
