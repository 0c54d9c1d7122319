#include "courses/import/BahnDeletionPlan.h"

#include "courses/rules/BahnChanges.h"
#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/StaffelKombis.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

#include <set>

TBahnDeletionPlan::TBahnDeletionPlan(const TBahnTables& dbs, bool deletesPosten,
                                     bool deletesVerteilung) {
    CollectDeletableBahnen(dbs, deletesVerteilung);
    if (deletesPosten) CollectDeletablePosten(dbs);
    if (!deletesVerteilung) return;
    for (const TLaeuferKombis& staffel : ReadKombisByTeam(dbs.TeilnStDB)) {
        LostKombiCount += static_cast<int>(std::ranges::count_if(
            staffel, [](const TLaeuferKombi& runner) { return runner.Kombi != TKombi(); }));
    }
}

void TBahnDeletionPlan::CollectDeletableBahnen(const TBahnTables& dbs, bool deletesVerteilung) {
    const TKatBahnenListe kats = ReadKatBahnen(dbs.KatDB);
    std::set<int> used;
    if (!deletesVerteilung) {
        const QHash<int, QList<int>> staffeln = ReadStaffelnByKat(dbs.TeilnDB);
        for (const TKatBahnen& kat : kats) {
            if (staffeln.contains(kat.KatNr)) used.insert(kat.BahnNrs.begin(), kat.BahnNrs.end());
        }
    }
    for (const TBahnDef& bahn : ReadBahnDefs(dbs.BahnenDB)) {
        const bool isUsed = used.contains(bahn.BahnNr);
        (isUsed ? KeptBahnen : BahnTexts) += QString::number(bahn.BahnNr) + ' ' + bahn.Bez;
        if (!isUsed) BahnNrs += bahn.BahnNr;
    }
}

void TBahnDeletionPlan::CollectDeletablePosten(const TBahnTables& dbs) {
    std::set<int> used;
    for (TRecordReader funk(dbs.SpKatDB); funk.Next();) {
        used.insert(funk[SpKat::CodeNr].toInt());
    }
    for (TRecordReader bahn(dbs.BahnenDB); bahn.Next();) {
        if (!BahnNrs.contains(bahn[Bahnen::BahnNr].toInt()))
            used.insert(bahn[Bahnen::StartCodeNr].toInt());
    }
    for (dbs.BahnTeilDB.First(); !dbs.BahnTeilDB.Eof(); dbs.BahnTeilDB.Next()) {
        if (BahnNrs.contains(dbs.BahnTeilDB.FieldByName(BahnTeil::BahnNr).AsInteger())) continue;
        const QList<int> posten = ReadQVBahnPostenFromDB(dbs.BahnTeilDB);
        used.insert(posten.begin(), posten.end());
    }
    for (TRecordReader posten(dbs.PosbesDB); posten.Next();) {
        const int codeNr = posten[PosBes::CodeNr].toInt();
        if (!used.contains(codeNr)) CodeNrs += codeNr;
    }
}

void DeleteBahnen(const TBahnTables& dbs, const QList<int>& bahnNrs) {
    for (const int bahnNr : bahnNrs) DeleteBahn(bahnNr, dbs.BahnenDB, dbs.BahnTeilDB);
    dbs.BahnenDB.Refresh();
    dbs.BahnTeilDB.Refresh();
    for (dbs.KatDB.First(); !dbs.KatDB.Eof(); dbs.KatDB.Next()) {
        for (int leg = 1; leg <= MaxLegs; ++leg) {
            TField& bahnNr = dbs.KatDB.FieldByName(Kat::BahnNr(leg));
            if (bahnNr.IsNull() || !bahnNrs.contains(bahnNr.AsInteger())) continue;
            dbs.KatDB.Edit();
            bahnNr.Clear();
        }
        dbs.KatDB.PostPendingEdit();
    }
}

void DeletePosten(const TBahnTables& dbs, const QList<int>& codeNrs) {
    for (const int codeNr : codeNrs) {
        if (dbs.PosbesDB.Locate(PosBes::CodeNr, codeNr)) dbs.PosbesDB.Delete();
    }
}

QStringList DeleteOrphanedReservePosten(const TBahnTables& dbs, const QList<int>& deletedCodeNrs) {
    QStringList deleted;
    TKarteiTable& pairs = dbs.PosReservDB;
    for (pairs.First(); !pairs.Eof();) {
        const int codeNr = pairs.FieldByName(PosReserv::CodeNr).AsInteger();
        if (!deletedCodeNrs.contains(codeNr) || dbs.PosbesDB.Locate(PosBes::CodeNr, codeNr)) {
            pairs.Next();
            continue;
        }
        deleted += QString::number(codeNr) + " -> " +
                   pairs.FieldByName(PosReserv::ReserveCodeNr).AsString();
        pairs.Delete();
    }
    return deleted;
}
