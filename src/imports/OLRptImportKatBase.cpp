#include "imports/OLRptImportKatBase.h"

#include "data/rules/names/NamedRecords.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "tables/dataset/CutTexts.h"
#include "tables/dataset/RecordReader.h"

static constexpr auto NotImported = "Kategorie wurde nicht importiert";

TOLRptImportKatBaseForm::TOLRptImportKatBaseForm(QWidget* owner, const char* name,
                                                 const TImportInfo& info, const TKatTables& tables)
    : TOLRptImportBaseForm(owner, name, info),
      KatDB(Tables.Add(tables.Kategorien, tuLocked)),
      KatTypDB(Tables.Add(tables.Typen, tuLocked)),
      TeilnDB(Tables.Add(tables.Members, tuShared, Teiln::ByKatNr)),
      tables_(tables) {
    txImportResult = "Kategorien";
    HasFixedColumns = true;
}

// --- Before the lines ---

void TOLRptImportKatBaseForm::InitImport() {
    neuKatTypList = KatKurzFehlerList = KatNrLost = {};
}

TVerluste TOLRptImportKatBaseForm::CountRecordsToDelete() {
    TVerluste verluste;
    verluste[TVerluste::Kategorien] = static_cast<int>(KatsWithoutMembers().size());
    return verluste;
}

bool TOLRptImportKatBaseForm::AcceptFile() {
    return ImportHandler.ImportAction != iaNeu ||
           HasImportableLineOrReport(
               NotImported, [this](const TImportLine& line) { ParseKatKeyOrReject(line); });
}

void TOLRptImportKatBaseForm::BeforeImport() {
    if (ImportHandler.ImportAction == iaNeu) {
        const QList<int> unused = KatsWithoutMembers();
        RunStepsInBatches(static_cast<int>(unused.size()), [&](int index) {
            if (!KatDB.Locate(Kat::KatNr, unused[index])) return;
            LogDeletion("Kategorien", KatText());
            DeleteKat();
        });
    }
    match_.emplace(KatDB, ImportHandler, !IsXMLImport(), KatNrsOfFile());
}

QList<int> TOLRptImportKatBaseForm::KatsWithoutMembers() {
    QList<int> unused;
    for (TRecordReader kat(KatDB); kat.Next();) {
        const int katNr = kat[Kat::KatNr].toInt();
        if (katNr != ReserveKatNr && !TeilnDB.FindKey({katNr})) unused += katNr;
    }
    return unused;
}

void TOLRptImportKatBaseForm::DeleteKat() {
    KatDB.Delete();
}

QSet<int> TOLRptImportKatBaseForm::KatNrsOfFile() const {
    QSet<int> numbers;
    for (const QString& line : Zeilen) numbers += ParseLine(line).Int(2);
    return numbers;
}

// --- The lines ---

TKatKey TOLRptImportKatBaseForm::ParseKatKeyOrReject(const TImportLine& line) const {
    TKatKey kat(line, KatDB);
    CheckKat(line);
    return kat;
}

void TOLRptImportKatBaseForm::ImportLine(const TImportLine& line) {
    TryLine(line.Raw(), NotImported, [&] {
        TKatKey kat = ParseKatKeyOrReject(line);
        const std::optional<int> formerNr = match_->Locate(kat);
        const QString formerText = formerNr ? KatText() : QString();
        if (formerNr) {
            KatDB.Edit();
        } else {
            KatDB.Append();
            tables_.InitKat(KatDB);
        }
        KatDB.FieldByName(Kat::KatNr).SetValue(kat.KatNr);
        KatDB.FieldByName(Kat::KatKurz).SetValue(kat.KatKurz);
        KatDB.FieldByName(Kat::KatLang).SetValue(kat.KatLang);
        TCutTexts::ReportIfCut(KatDB.FieldByName(Kat::KatKurz), line.Text(TKatKey::fKatKurz));
        TCutTexts::ReportIfCut(KatDB.FieldByName(Kat::KatLang), line.Text(TKatKey::fKatLang));
        SetKatFields(line);
        if (MustWriteField(line, tables_.TypField)) {
            KatDB.FieldByName(Kat::KatTyp1)
                .SetValue(FindOrAppendKatTyp(KatTypDB, line.Text(tables_.TypField), neuKatTypList));
        }
        KatDB.Post();
        if (formerNr) MoveMembersToKatNr(*formerNr, kat.KatNr);
        ++(formerNr ? ImportUpdates : ImportInserts);
        if (formerNr && KatText() != formerText) {
            LogRenaming("Kategorien", formerText, KatText());
        }
        if (!kat.IsRenamed) return;
        KatKurzFehlerList += QString::number(kat.KatNr) + ' ' + kat.KatKurz + ' ' + kat.KatLang;
    });
}

QString TOLRptImportKatBaseForm::KatText() {
    const auto text = [this](const char* field) { return KatDB.FieldByName(field).AsString(); };
    return (text(Kat::KatNr) + ' ' + text(Kat::KatKurz) + ' ' + text(Kat::KatLang)).trimmed();
}

void TOLRptImportKatBaseForm::MoveMembersToKatNr(int from, int to) {
    MoveMembersToNumber(TeilnDB, from, to);
}

// --- Afterwards ---

void TOLRptImportKatBaseForm::AfterImport() {
    KatNrLost = NumbersWithoutRecord(TeilnDB, KatDB, 1);
}

void TOLRptImportKatBaseForm::WriteTotals() {
    WriteTextList("Kategorientypen", neuKatTypList, AllItems);
}

void TOLRptImportKatBaseForm::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteTextList("Kategorien: Kurzbezeichnung geaendert", KatKurzFehlerList, AllItems);
    ReportWriter.WriteLeer();
    WriteNumberList("Kategorien, die durch diesen Import verloren gingen", KatNrLost, AllItems);
}
