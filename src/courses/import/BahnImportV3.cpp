#include "courses/import/BahnImportV3.h"

#include "courses/import/XMLCourseData.h"
#include "courses/rules/BahnDefs.h"
#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/rules/names/NamedRecords.h"
#include "data/schema/OLTables.h"

#include <ranges>

namespace {

enum { bfName = 3, bfFamily, bfKm, bfHm, bfStart, bfZiel, bfPosten };
enum { kfFamily = 2, kfKatNr, kfKatName, kfLegs };
enum { rfCodeNr = 2, rfReserve };

} // namespace

void TBahnImportV3::CheckRecord(const TImportLine& first) {
    if (!first.Text(1).isEmpty()) Reject("Bahn nicht gefunden");
    if (first.Text(bfFamily).isEmpty()) Reject("Bahnbezeichnung fehlt");
    if (Handler.ImportAction != iaNeu) LocateAndCheckFamily(first.Text(bfFamily));
}

void TBahnImportV3::CollectVarianten(const TRecord& record) {
    const TImportLine& line = record.first();
    if (!line.Text(1).isEmpty()) return; // not the line of a course
    CatchRejection({}, [&] {
        QList<TVariante>& varianten = varianten_[line.Text(bfFamily).toUpper()];
        const TVariante variante = ParseVariante(line);
        if (!varianten.contains(variante)) varianten += variante;
    });
}

void TBahnImportV3::ImportRecord(const TRecord& record) {
    const TImportLine& line = record.first();
    ++Counts.Anz;
    if (line.Text(1) == KatBahnMark) {
        TryOrLogError(line, Counts.Kats, KatNotAssigned, [&] { ImportV3KatBahn(line); });
    } else if (line.Text(1) == PosReservMark) {
        TryOrLogError(line, Counts.PosReserv, "Ersatzposten wurde nicht importiert",
                      [&] { ImportV3PosReserv(line); });
    } else {
        ImportV3Bahn(line);
    }
}

// --- Courses ---

void TBahnImportV3::ImportV3Bahn(const TImportLine& line) {
    const bool hasBahn = TryOrLogError(line, Counts.Bahnen, BahnNotImported, [&] {
        LocateAndCheckFamily(line.Text(bfFamily));
        InsertPosten(line, line.Texts(bfPosten, line.Count()));
        ImportFamily(line);
    });
    if (hasBahn) TryOrLogError(line, Counts.Teile, TeilNotImported, [&] { ImportVariante(line); });
}

bool TBahnImportV3::IsBahnOfOtherFamily(const QString& family) const {
    return families_.value(AktBahnNr(), family.toUpper()) != family.toUpper();
}

// With iaAdd, only courses that this import has added may change.
bool TBahnImportV3::IsBahnReadOnly() const {
    return Handler.ImportAction == iaAdd && !families_.contains(AktBahnNr());
}

bool TBahnImportV3::LocateAndCheckFamily(const QString& family) {
    if (family.isEmpty()) Reject("Bahnbezeichnung fehlt");
    if (!LocateBahn(family)) {
        if (Handler.ImportAction == iaUpdate) Reject("Bahn nicht gefunden");
        return false;
    }
    if (IsBahnReadOnly()) Reject("Bezeichnung schon vorhanden");
    RejectUnlessSimpleBahn();
    if (IsBahnOfOtherFamily(family)) Reject("Bezeichnung schon vorhanden");
    return true;
}

void TBahnImportV3::ImportFamily(const TImportLine& line) {
    const QString family = line.Text(bfFamily);
    if (LocateAndCheckFamily(family)) {
        DBs.BahnenDB.Edit();
        DBs.BahnenDB.FieldByName(Bahnen::SimpleModus).SetValue(true);
        SetStartAndZiel(TextIfPresent(line, bfStart), TextIfPresent(line, bfZiel));
        DBs.BahnenDB.Post();
        ++Counts.Bahnen.Updates;
    } else {
        AppendSimpleBahn(family, TextIfPresent(line, bfStart), TextIfPresent(line, bfZiel));
    }
    families_[AktBahnNr()] = family.toUpper();
}

TVariante TBahnImportV3::ParseVariante(const TImportLine& line) {
    return {0, GetVariantenName(line.Text(bfName), line.Text(bfFamily)),
            ParsePostenOrReject(line.Texts(bfPosten, MaxTeilPosten))};
}

// Numbers new variants in the order of their maps, since runners with the variant "#2" are given
// map 2. The files list map 10 before map 2.
QList<int> TBahnImportV3::EnsureVarianten(const QList<TVariante>& varianten) {
    QList<int> numbers = Varianten.FindStoredTbNrs(AktBahnNr(), varianten);
    std::multimap<int, qsizetype> neue;
    for (qsizetype i = 0; i < numbers.size(); ++i) {
        if (numbers[i] == 0) neue.emplace(varianten[i].ImportVar.toInt(), i);
    }
    for (const qsizetype i : neue | std::views::values) numbers[i] = AppendSimpleVariante().TbNr;
    return numbers;
}

void TBahnImportV3::ImportVariante(const TImportLine& line) {
    const QString family = line.Text(bfFamily).toUpper();
    const TVariante variante = ParseVariante(line);
    const QList<TVariante>& varianten = varianten_[family];
    QList<int>& numbers = tbNrs_[family];
    if (numbers.isEmpty()) numbers = EnsureVarianten(varianten);
    const int tbNr = numbers[varianten.indexOf(variante)];
    if (!LocateBahnTeil(DBs.BahnTeilDB, AktBahnNr(), tbNr, VarName(1))) Reject(TeilNotImported);
    StoreTeil(variante.ImportVar, TextIfPresent(line, bfKm), TextIfPresent(line, bfHm),
              variante.Posten.isEmpty() ? std::nullopt : std::optional(variante.Posten));
    ++Counts.Teile.Updates;
}

// --- Classes and replacement controls ---

void TBahnImportV3::ImportV3KatBahn(const TImportLine& line) {
    const QString name = line.Text(kfKatName);
    if (!LocateNamedKat(DBs.KatDB, line.Int(kfKatNr), name, name)) Reject("Kategorie unbekannt");
    const QString family = line.Text(kfFamily);
    if (!LocateBahn(family) || IsBahnOfOtherFamily(family)) Reject("Bahn nicht gefunden");
    if (IsBahnReadOnly()) Reject(BahnNotImported);

    const TKatBahnen kat = GetKatBahnen(DBs.KatDB);
    QList<int> statedLegs, legs = kat.LegNumbers();
    for (int field = kfLegs; !line.Text(field).isEmpty(); ++field) statedLegs += line.Int(field);
    if (!statedLegs.isEmpty()) legs.removeIf([&](int leg) { return !statedLegs.contains(leg); });
    AssignTo(kat.KatNr, legs, !statedLegs.isEmpty());
    ++Counts.Kats.Updates;
}

void TBahnImportV3::ImportV3PosReserv(const TImportLine& line) {
    const int codeNr = line.Int(rfCodeNr), reserve = line.Int(rfReserve);
    if (!HasPosten(codeNr) || reserve < 1) Reject("Code-Nr. unbekannt");
    TKarteiTable& pairs = DBs.PosReservDB;
    if (pairs.Locate(Keys(PosReserv::CodeNr, PosReserv::ReserveCodeNr),
                     QVariantList{codeNr, reserve})) {
        ++Counts.PosReserv.Updates;
        return;
    }
    pairs.Append();
    InitPosReservRec(pairs);
    pairs.FieldByName(PosReserv::CodeNr).SetValue(codeNr);
    pairs.FieldByName(PosReserv::ReserveCodeNr).SetValue(reserve);
    PostWithNewIdNr(pairs);
    ++Counts.PosReserv.Inserts;
}
