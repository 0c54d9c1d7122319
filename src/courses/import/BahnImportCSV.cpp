#include "courses/import/BahnImportCSV.h"

#include "courses/rules/BahnChanges.h"
#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBKeys.h"
#include "tables/dataset/RecordReader.h"

namespace {

enum { bfBahnNr = 2, bfBez, bfStart, bfZiel, bfSimple, bfAnzVar, bfAnzTb };
enum { tfBahnNr = 1, tfTbNr, tfVar, tfImportVar, tfKm, tfHm, tfPosten };
enum { BahnLine, KatLine, FirstTeilLine }; // indexes of a record's lines

[[noreturn]] void RejectWithPrefix(const char* reason) {
    Reject("+++ " + MLText("Nicht importiert") + ": " + MLText(reason));
}

void CheckBahnLine(const TImportLine& line) {
    const int anzTb = line.Int(bfAnzTb), anzVar = line.Int(bfAnzVar);
    if (anzTb < 1 || anzVar < 1) RejectWithPrefix("Bahnangaben unvollstaendig");
    if (line.IsYes(bfSimple) ? anzTb != 1 : anzTb > MaxTeile || anzVar > MaxVarianten) {
        RejectWithPrefix("Teilbahn/Variante unzulaessig");
    }
    if (line.Text(bfBez).isEmpty()) Reject("Bahnbezeichnung fehlt");
}

bool HasRunnerWithVariante(TDataSet& teilnStDB) {
    for (TRecordReader runner(teilnStDB); runner.Next();) {
        if (VarToInt(runner[TeilnSt::TbNr]) > 0) return true;
    }
    return false;
}

QString BahnLogText(int bahnNr, const TImportLine& line) {
    return QStringList{QString::number(bahnNr) + ' ' + line.Text(bfBez),
                       MLText(line.IsYes(bfSimple) ? "QV_SimpleMode" : "QV_NormalMode"),
                       line.Text(bfAnzVar), line.Text(bfAnzTb)}
        .join("; ");
}

} // namespace

// --- Records ---

QList<TBahnImport::TRecord> TBahnImportCSV::ParseRecords(const QStringList& lines,
                                                         const TCSVFormat& format) const {
    QList<TRecord> records(1);
    for (const QString& text : lines) {
        const TImportLine line(text, format);
        if (line.Text(1) == EndOfRecord) {
            records.emplace_back();
        } else if (!text.trimmed().isEmpty() || records.last().size() == KatLine) {
            records.last() += line;
        }
    }
    records.removeIf([](const TRecord& record) { return record.isEmpty(); });
    return records;
}

void TBahnImportCSV::CheckRecord(const TImportLine& first) {
    CheckBahnLine(first);
    if (Handler.ImportAction == iaNeu) return;
    const bool isNew = !LocateBahnOrReject(first);
    RejectIfNrOrBezTaken(first, ComputeTargetBahnNr(first, isNew), isNew);
}

// Replaces the record's variant numbers by the stored ones, to which runners refer. In files from
// IOF XML 2.0.3, an inserted variant changes the numbers of all later variants.
TBahnImport::TRecord TBahnImportCSV::WithStoredVarianteNumbers(TRecord record) {
    const TImportLine& bahn = record[BahnLine];
    if (bahn.IsFromOwnExport() || !bahn.IsYes(bfSimple) || !LocateBahn(bahn.Text(bfBez)) ||
        !DBs.BahnenDB.FieldByName(Bahnen::SimpleModus).AsBoolean() ||
        !HasRunnerWithVariante(DBs.TeilnStDB)) {
        return record;
    }
    const auto setField = [&record](qsizetype line, int field, int value) {
        QStringList fields = record[line].Texts(1, record[line].Count());
        fields[field - 1] = QString::number(value);
        record[line] = TImportLine::FromFields(record[line].Raw(), fields);
    };
    QList<TVariante> varianten;
    for (const TImportLine& teil : record.mid(FirstTeilLine)) {
        TVariante& variante = varianten.emplace_back(TVariante{0, teil.Text(tfImportVar)});
        CatchRejection({}, [&] {
            variante.Posten = ParsePostenOrReject(teil.Texts(tfPosten, MaxTeilPosten));
        });
    }
    int anzVar = DBs.BahnenDB.FieldByName(Bahnen::AnzVar).AsInteger();
    for (qsizetype line = FirstTeilLine;
         const int tbNr : TVarianten(DBs.BahnTeilDB).FindStoredTbNrs(AktBahnNr(), varianten)) {
        setField(line++, tfTbNr, tbNr > 0 ? tbNr : ++anzVar);
    }
    if (!varianten.isEmpty()) setField(BahnLine, bfAnzVar, anzVar);
    return record;
}

void TBahnImportCSV::ImportRecord(const TRecord& read) {
    const TRecord record = WithStoredVarianteNumbers(read);
    const TImportLine& bahn = record[BahnLine];
    const TRecord teile = record.mid(FirstTeilLine);
    if (!TryOrLogError(bahn, Counts.Bahnen, BahnNotImported, [&] { ImportBahn(bahn); })) {
        Counts.Teile.Fehler += static_cast<int>(teile.size());
        return;
    }
    ++Counts.Anz;
    if (record.size() > KatLine) {
        TryOrLogError(record[KatLine], Counts.Kats, KatNotAssigned,
                      [&] { ImportKatBahn(record[KatLine]); });
    }
    for (const TImportLine& teil : teile) {
        TryOrLogError(teil, Counts.Teile, TeilNotImported,
                      [&] { ImportBahnTeil(teil, bahn.Int(bfBahnNr)); });
    }
}

// --- The course ---

// Finds a course of another program only by name, since the course's number is just its position in
// the file.
bool TBahnImportCSV::LocateBahnOrReject(const TImportLine& line) {
    if (Handler.ImportAction == iaAdd) return false;
    const bool byName = !line.IsFromOwnExport() || Handler.ImportIdentField == Bahnen::Bez;
    const int bahnNr = line.Int(bfBahnNr);
    const bool isFound = byName ? LocateBahn(line.Text(bfBez))
                                : bahnNr > 0 && DBs.BahnenDB.Locate(Bahnen::BahnNr, bahnNr);
    if (isFound || Handler.ImportAction != iaUpdate) return isFound;
    Reject(byName || bahnNr > 0 ? "Bahn nicht gefunden" : "Bahnnummer fehlt");
}

int TBahnImportCSV::ComputeTargetBahnNr(const TImportLine& line, bool isNew) {
    const int fileBahnNr = line.Int(bfBahnNr);
    const bool takesNumber =
        fileBahnNr > 0 && Handler.ImportAction != iaUpdate &&
        (line.IsFromOwnExport() || (isNew && !DBs.BahnenDB.Locate(Bahnen::BahnNr, fileBahnNr)));
    if (takesNumber) return fileBahnNr;
    return isNew ? NextAutoBahnNr() : AktBahnNr();
}

void TBahnImportCSV::RejectIfNrOrBezTaken(const TImportLine& line, int bahnNr, bool isNew) {
    TKarteiTable& bahn = DBs.BahnenDB;
    if (!IsValueUnique(bahn, Bahnen::BahnNr, bahnNr, isNew)) Reject("Bahn-Nr. schon vorhanden");
    const QString bez = AsStored(bahn.FieldByName(Bahnen::Bez), line.Text(bfBez));
    if (!IsValueUnique(bahn, Bahnen::Bez, bez, isNew)) Reject("Bezeichnung schon vorhanden");
}

void TBahnImportCSV::ImportBahn(const TImportLine& line) {
    CheckBahnLine(line);
    const bool isNew = !LocateBahnOrReject(line);
    const int bahnNr = ComputeTargetBahnNr(line, isNew);
    RejectIfNrOrBezTaken(line, bahnNr, isNew);
    const int former = isNew ? KeineBahn : AktBahnNr();
    const QString formerText = AktBahnText();

    WriteBahn(line, bahnNr, isNew);
    if (!isNew && AktBahnText() != formerText) {
        Protokoll.LogRenaming("Bahnen", formerText, AktBahnText());
    }
    if (!isNew && bahnNr != former) ReplaceBahnInKats(DBs.KatDB, former, bahnNr);
    if (isNew && bahnNr != line.Int(bfBahnNr)) ++Counts.BahnNrFehler;
    ++(isNew ? Counts.Bahnen.Inserts : Counts.Bahnen.Updates);
    Protokoll.WriteErrorLine(BahnLogText(bahnNr, line),
                             isNew ? "Bahn neu eingefuegt" : "Bahn geaendert");
}

void TBahnImportCSV::WriteBahn(const TImportLine& line, int bahnNr, bool isNew) {
    TKarteiTable& bahn = DBs.BahnenDB;
    if (isNew) {
        bahn.Append();
        InitBahnenRec(bahn);
    } else {
        bahn.Edit();
    }
    bahn.FieldByName(Bahnen::BahnNr).SetValue(bahnNr);
    bahn.FieldByName(Bahnen::Bez).SetValue(line.Text(bfBez));
    SetStartAndZiel(TextIfPresent(line, bfStart), TextIfPresent(line, bfZiel));
    bahn.FieldByName(Bahnen::SimpleModus).SetValue(line.IsYes(bfSimple));
    bahn.FieldByName(Bahnen::AnzTb).SetValue(line.Int(bfAnzTb));
    bahn.FieldByName(Bahnen::AnzVar).SetValue(line.Int(bfAnzVar));
    StoreBahnAndTeile([&] { bahn.Post(); }, bahn, DBs.BahnTeilDB);
}

// --- Its classes ---

void TBahnImportCSV::ImportKatBahn(const TImportLine& line) {
    int failed = 0;
    for (int field = 1; !line.Text(field).isEmpty(); ++field) {
        if (!AssignBahnToKat(line.Text(field), line.IsFromOwnExport())) ++failed;
    }
    Counts.Kats.Fehler += failed;
    if (failed > 0) Protokoll.WriteErrorLine(line.Raw(), KatNotAssigned);
}

// "H21|2" assigns the course to leg 2, "H21" to all legs. In files of other programs (isOwnExport
// is false), several courses may have "H21": see AssignTo().
bool TBahnImportCSV::AssignBahnToKat(const QString& katAndLeg, bool isOwnExport) {
    constexpr int AllLegs = -1, LegDigits = 3;
    const qsizetype mark = katAndLeg.contains('|') ? katAndLeg.lastIndexOf('|') : katAndLeg.size();
    const QString name = katAndLeg.left(mark).trimmed();
    const int leg = StrToIntVal(katAndLeg.mid(mark + 1, LegDigits), false);
    if (!DBs.KatDB.Locate(Kat::KatKurz, name, loCaseInsensitive)) return false;
    const TKatBahnen kat = GetKatBahnen(DBs.KatDB);
    if (leg > kat.AnzL()) {
        Protokoll.WriteErrorLine(name + ';' + QString::number(leg),
                                 MLText("Anzahl Strecken dieser Kategorie:") + ' ' +
                                     QString::number(kat.AnzL()));
        return false;
    }
    if (leg < 1 && leg != AllLegs) Reject(KatNotAssigned);
    const QList<int> legs = leg == AllLegs ? kat.LegNumbers() : QList{leg};
    AssignTo(kat.KatNr, legs, isOwnExport || leg != AllLegs);
    Counts.Kats.Updates += static_cast<int>(legs.size());
    return true;
}

// --- Its parts ---

// Rejects a line whose course number is neither fileBahnNr nor the current course's.
void TBahnImportCSV::ImportBahnTeil(const TImportLine& line, int fileBahnNr) {
    const int bahnNr = line.Int(tfBahnNr);
    if (bahnNr != KeineBahn && bahnNr != fileBahnNr && bahnNr != AktBahnNr()) {
        RejectWithPrefix("Bahnnummer falsch");
    }
    if (!LocateBahnTeil(DBs.BahnTeilDB, AktBahnNr(), line.Int(tfTbNr), line.Text(tfVar)) ||
        line.Text(tfVar).size() != 1) {
        RejectWithPrefix("Teilbahn/Variante unbekannt");
    }
    const QList<int> posten = InsertPosten(line, line.Texts(tfPosten, line.Count()));
    StoreTeil(TextIfPresent(line, tfImportVar), TextIfPresent(line, tfKm),
              TextIfPresent(line, tfHm),
              line.OverwritesField(tfPosten) ? std::optional(posten) : std::nullopt);
    ++Counts.Teile.Updates;
}
