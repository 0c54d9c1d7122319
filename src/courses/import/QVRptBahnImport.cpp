#include "courses/import/QVRptBahnImport.h"

#include "courses/import/BahnImportCSV.h"
#include "courses/import/BahnImportOCAD.h"
#include "courses/import/BahnImportV3.h"
#include "courses/import/XMLCondes.h"
#include "data/competition/QVWKDaten.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"

TQVRptBahnImportForm::TQVRptBahnImportForm(QWidget* owner)
    : TBahnImportRunForm(owner, "QVRptBahnImportForm", {"Bahnen importieren", 3100001, 3100}) {
    txImportResult = "Bahnen";
}

void TQVRptBahnImportForm::InitImportOptions() {
    options_.Read(ImportHandler.IniFilename);
    const bool isXML = options_.BahnImportFormat == TBahnImportOptions::XML;
    ImportHandler.ImportTyp = isXML ? TExportTyp::XML : TExportTyp::CSV;
    ImportDateiname = isXML         ? ImportHandler.XMLFilename
                      : IsOCADTxt() ? options_.OCADTxtFilename
                                    : ImportHandler.CSVFilename;
    InsertOnly = IsOCADTxt();
}

// --- The file ---

void TQVRptBahnImportForm::InitImport() {
    TBahnImportRunForm::InitImport();
    counts_ = {};
    before_.reset();
    isIOFV3_ = false;
    keptBahnen_.clear();
    deletedPosten_.clear();
}

std::unique_ptr<TXMLImport> TQVRptBahnImportForm::CreateXMLImport() {
    return std::make_unique<TXMLImportCondes>(XMLTempFileFolder());
}

std::unique_ptr<TBahnImport> TQVRptBahnImportForm::CreateImport() {
    const TBahnImportContext context{dbs_, ImportHandler, counts_, *this};
    if (IsOCADTxt()) return std::make_unique<TBahnImportOCAD>(context);
    if (isIOFV3_) return std::make_unique<TBahnImportV3>(context);
    return std::make_unique<TBahnImportCSV>(context);
}

QList<TBahnImport::TRecord> TQVRptBahnImportForm::ParseRecords(const TBahnImport& import) const {
    if (options_.BahnImportFormat != TBahnImportOptions::CSV)
        return import.ParseRecords(Zeilen, {});
    return import.ParseRecords(Zeilen.mid(TBahnImportCSV::HeaderLines), TCSVFormat::Configured());
}

// If the file has no valid record, writes the reason for each record into the protocol.
bool TQVRptBahnImportForm::HasValidRecordsOrLogErrors() {
    isIOFV3_ = IsXMLImport() && XMLImport->IsIOFV3;
    const std::unique_ptr<TBahnImport> import = CreateImport();
    QList<std::pair<QString, QString>> rejected;
    for (const TBahnImport::TRecord& record : ParseRecords(*import)) {
        const QString reason = CatchRejection(TBahnImport::BahnNotImported,
                                              [&] { import->CheckRecord(record.first()); });
        if (reason.isEmpty()) return true;
        rejected.emplace_back(record.first().Raw(), reason);
    }
    for (const auto& [line, reason] : rejected) WriteErrorLine(line, reason);
    ImportFehler = static_cast<int>(rejected.size());
    return false;
}

// --- The work ---

TVerluste TQVRptBahnImportForm::CountRecordsToDelete() {
    const TBahnDeletionPlan plan = PlanDeletion();
    TVerluste verluste;
    verluste[TVerluste::Bahnen] = static_cast<int>(plan.BahnNrs.size());
    verluste[TVerluste::Posten] = static_cast<int>(plan.CodeNrs.size());
    verluste[TVerluste::Kombis] = plan.LostKombiCount;
    return verluste;
}

void TQVRptBahnImportForm::BeforeImport() {
    before_.emplace(dbs_);
    if (ImportHandler.ImportAction != iaNeu) return;
    const TBahnDeletionPlan plan = PlanDeletion();
    keptBahnen_ = plan.KeptBahnen;
    RunStepsInBatches(1, [&](int) {
        DeleteBahnen(dbs_, plan.BahnNrs);
        DeletePosten(dbs_, plan.CodeNrs);
    });
    for (const int bahnNr : plan.BahnNrs) before_->Bahnen[bahnNr].BahnNr = KeineBahn;
    deletedPosten_ = plan.CodeNrs;
    for (const QString& bahn : plan.BahnTexts) LogDeletion("Bahnen", bahn);
    for (const int codeNr : plan.CodeNrs) LogDeletion("Postens", QString::number(codeNr));
    // The OCAD file contains a new distribution.
    if (IsOCADTxt() && DeletesVerteilung()) DeleteVerteilung();
}

bool TQVRptBahnImportForm::HasDeletedKombis() const {
    return DeletesVerteilung() && std::ranges::any_of(before_->Kombis, [](const TKombi& kombi) {
               return kombi != TKombi();
           });
}

void TQVRptBahnImportForm::DeleteVerteilung() {
    Wartebox->WriteStatus(TeilnSt::Table);
    QList<TLaeuferKombis> staffeln = ReadKombisByTeam(dbs_.TeilnStDB).values();
    RunStepsInBatches(static_cast<int>(staffeln.size()), [&](int index) {
        for (TLaeuferKombi& runner : staffeln[index]) WriteKombi(dbs_.TeilnStDB, runner, {});
    });
}

void TQVRptBahnImportForm::ImportRecords() {
    const std::unique_ptr<TBahnImport> import = CreateImport();
    const QList<TBahnImport::TRecord> records = ParseRecords(*import);
    for (const TBahnImport::TRecord& record : records) import->CollectVarianten(record);
    RunStepsInBatches(static_cast<int>(records.size()),
                      [&](int index) { import->ImportRecord(records[index]); });
    RunStepsInBatches(1, [&](int) {
        if (IsXMLImport()) import->MergeVariantenOfRenamedBahnen(*before_);
        import->ClearImportVarsReusedByFile();
    });
    importedTeile_ = import->ImportedTeile();
    ImportAnz = counts_.Anz;
    ImportInserts = counts_.Bahnen.Inserts;
    ImportUpdates = counts_.Bahnen.Updates;
    ImportFehler = counts_.Bahnen.Fehler;
}

static QStringList KeptBahnenNotInFile(const TBahnDeletionPlan& plan, const std::set<int>& ofFile) {
    QStringList bahnen;
    for (const QString& bahn : plan.KeptBahnen) {
        if (!ofFile.contains(bahn.section(' ', 0, 0).toInt())) bahnen += bahn;
    }
    return bahnen;
}

void TQVRptBahnImportForm::AfterImport() {
    if (ImportHandler.ImportAction != iaNeu) {
        std::set<int> ofFile;
        for (const auto& [bahnNr, tbNr, var] : importedTeile_) ofFile.insert(bahnNr);
        const TBahnDeletionPlan plan(dbs_, false, false);
        const bool hasUnusedNewBahn = std::ranges::any_of(plan.BahnNrs, [&](int bahnNr) {
            return ofFile.contains(bahnNr) && !before_->Bahnen.contains(bahnNr);
        });
        // A new course that no team runs may be the corrected version of an old course. So reports
        // the old courses that the file lacks.
        if (hasUnusedNewBahn) keptBahnen_ += KeptBahnenNotInFile(plan, ofFile);
    }
    if (!deletedPosten_.isEmpty()) {
        RunStepsInBatches(1, [&](int) {
            for (const QString& pair : DeleteOrphanedReservePosten(dbs_, deletedPosten_)) {
                LogDeletion("Ersatzposten", pair);
            }
        });
    }
    TBahnSnapshot current(dbs_);
    changedBahnen_ = FormatLegsWithOtherBahn(*before_, current);
    current.ReassignLostBahnenByName(*before_);
    if (DeletesVerteilung() && !IsOCADTxt()) {
        wrongMaps_ = FindMapsMatchingNoVariant(*before_, current);
        kombisMissingInFile_.clear();
        DeleteVerteilung();
    } else {
        wrongMaps_ = FindWrongMaps(*before_, current);
        renumberedVarianten_ = FindRenumberedVarianten(*before_, current);
        kombisMissingInFile_ = FindKombisMissingInFile(*before_, current, importedTeile_);
    }
    const TImportStaffeln staffeln(dbs_);
    Findings = PruefeVerteilung(dbs_, staffeln);
    CodeNrFehlerList = FindUndefinedPosten(dbs_);
}

// --- The protocol ---

void TQVRptBahnImportForm::WriteTotals() {
    ReportWriter.WriteLeer();
    WriteCountLine("Teilbahnen", counts_.Teile);
    if (!IsOCADTxt()) {
        ReportWriter.WriteLeer();
        WriteCaptionLine("Eingefuegt", "Gefunden", "Fehlers");
    }
    WriteCountLine("Postens", counts_.Posten);
    if (IsOCADTxt()) {
        WriteCountLine("Startnummern: Bahnen zugeordnet", -1, counts_.StartNrs.Updates,
                       counts_.StartNrs.Fehler);
    }
    ReportWriter.WriteLeer();
    WriteCountLine("Automatisch erzeugte Bahnnummern (ab 9001)", counts_.BahnNrFehler);
    WriteCountLine("Zuordnung zu Kategorien", -1, counts_.Kats.Updates, counts_.Kats.Fehler);
    if (isIOFV3_) WriteCountLine("Ersatzposten", counts_.PosReserv);
}

void TQVRptBahnImportForm::WriteWarnings() {
    if (!Findings) return;
    WriteFileWarnings();
    if (!keptBahnen_.isEmpty()) {
        WriteTextList("Bahnen, die bleiben, weil Staffeln sie laufen", keptBahnen_, AllItems);
        ReportWriter.WriteLeer();
    }
    WriteNumberList("Bahnen, die durch diesen Import verloren gingen", Findings->BahnNrFehlerList);
    WriteNumberList("Posten, die durch diesen Import verloren gingen", CodeNrFehlerList);
    if (!changedBahnen_.isEmpty()) {
        ReportWriter.WriteLeer();
        WriteTextList("Strecken, die eine andere Bahn bekommen haben", changedBahnen_, AllItems);
    }
    ReportWriter.WriteLeer();
    WriteLaeufer("Laeufer, die jetzt andere Posten haben als zuvor: Karten vergleichen",
                 CountLaeufer(wrongMaps_), wrongMaps_);
    WriteLaeufer("Laeufer, deren Variante jetzt eine andere Nummer hat: Karten vergleichen",
                 CountLaeufer(renumberedVarianten_), renumberedVarianten_);
    WriteLaeufer("Kombinationen, die die Bahnen der Datei nicht mehr haben, und wer sie laeuft",
                 static_cast<int>(kombisMissingInFile_.size()), kombisMissingInFile_);
    WriteFindings(IsOCADTxt() || !options_.DeleteBahnVerteilung);
    if (!IsOCADTxt()) {
        WriteBold("Falls noetig, importieren Sie jetzt die Bahnverteilung!");
        if (HasDeletedKombis()) {
            WriteBold(
                "Gedruckte Karten gelten dann nur, wenn jeder wieder dieselbe Kombination hat.");
        }
    }
    WriteWarningIfChipsRead();
}
