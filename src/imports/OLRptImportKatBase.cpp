#include "imports/OLRptImportKatBase.h"

#include "data/schema/FieldNames.h"

using TRun = TOLRptImportKatBaseForm;

static constexpr auto NotImported = "Kategorie wurde nicht importiert";

TRun::TOLRptImportKatBaseForm(QWidget* owner, const char* name, const TImportInfo& info,
                              const TKatTables& tables)
    : TOLRptImportBaseForm(owner, name, info),
      KatDB(Tables.Add(tables.Kategorien, tuLocked)),
      KatTypDB(Tables.Add(tables.Typen, tuLocked)),
      TeilnDB(Tables.Add(tables.Members, tuShared, Teiln::ByKatNr)),
      tables_(tables) {
    txImportResult = "Kategorien";
    HasFixedColumns = true;
}

// --- Before the lines ---

void TRun::InitImport() {
    neuKatTypList = KatKurzFehlerList = KatNrLost = {};
}

// Many XML lists give their classes no numbers.
bool TRun::AcceptFile() {
    return ImportHandler.ImportAction != iaNeu ||
           HasImportableLine(NotImported, [this](const TImportLine& line) { CheckedKey(line); });
}

void TRun::BeforeImport() {
    if (ImportHandler.ImportAction == iaNeu) EmptyTables({tables_.Kategorien, tables_.Typen});
}

// --- The lines ---

TKatKey TRun::CheckedKey(const TImportLine& line) const {
    TKatKey kat(line, KatDB, IsXMLImport());
    CheckKat(line);
    return kat;
}

void TRun::ImportLine(const TImportLine& line) {
    TryLine(line.Raw(), NotImported, [&] {
        TKatKey kat = CheckedKey(line);
        const std::optional<int> formerNr = MatchKat(KatDB, ImportHandler, kat);
        if (formerNr) {
            KatDB.Edit();
        } else {
            KatDB.Append();
            tables_.InitKat(KatDB);
        }
        KatDB.FieldByName(Kat::KatNr).SetValue(kat.KatNr);
        KatDB.FieldByName(Kat::KatKurz).SetValue(kat.KatKurz);
        KatDB.FieldByName(Kat::KatLang).SetValue(kat.KatLang);
        SetKatFields(line);
        if (IsStated(line, tables_.TypField)) {
            KatDB.FieldByName(Kat::KatTyp1)
                .SetValue(FindOrAppendKatTyp(KatTypDB, line.Text(tables_.TypField), neuKatTypList));
        }
        KatDB.Post();
        if (formerNr) MoveMembers(*formerNr, kat.KatNr);
        ++(formerNr ? ImportUpdates : ImportInserts);
        if (!kat.IsRenamed) return;
        KatKurzFehlerList += QString::number(kat.KatNr) + ' ' + kat.KatKurz + ' ' + kat.KatLang;
    });
}

bool TRun::IsStated(const TImportLine& line, int field) const {
    return !IsXMLImport() || KatDB.State() == dsInsert || !line.Text(field).isEmpty();
}

void TRun::MoveMembers(int from, int to) {
    Renumber(TeilnDB, from, to);
}

// --- Afterwards ---

void TRun::AfterImport() {
    KatNrLost = LostNumbers(TeilnDB, KatDB, 1);
}

void TRun::WriteTotals() {
    WriteTextList("Kategorientypen", neuKatTypList, AllItems);
}

void TRun::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteTextList("Kategorien: Kurzbezeichnung geaendert", KatKurzFehlerList, AllItems);
    ReportWriter.WriteLeer();
    WriteNumberList("Kategorien, die durch diesen Import verloren gingen", KatNrLost, AllItems);
}
