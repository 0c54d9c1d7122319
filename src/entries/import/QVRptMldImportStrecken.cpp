#include "entries/import/QVRptMldImportStrecken.h"

#include "data/competition/QVWKDaten.h"
#include "entries/import/ClubLineImport.h"
#include "entries/import/TeamImport.h"
#include "entries/import/XMLImportIOFEntryRelay.h"

using TRun = TQVRptMldImportStreckenForm;

// A line begins as that of a team does, with start number and entry id.
static constexpr int RunnerField = 4;
static constexpr int AdressField = RunnerField + TRunnerFields::Count;

TRun::TQVRptMldImportStreckenForm(QWidget* owner)
    : TQVRptMldImportStreckenForm(owner, "QVRptMldImportStreckenForm",
                                  {"Laeufernamen importieren", 2150001, 2150}) {
    HasFixedColumns = true;
}

TRun::TQVRptMldImportStreckenForm(QWidget* owner, const char* name, const TImportInfo& info)
    : TOLRptImportBaseForm(owner, name, info) {
    txImportResult = "Laeufers";
}

void TRun::InitImportOptions() {
    if (ImportHandler.ImportIdentField.isEmpty()) ImportHandler.ImportIdentField = Teiln::StartNr;
    ImportHandler.ImportAction = iaUpdate;
}

void TRun::InitImport() {
    TeilnStAdrCounts = {};
    StartNrFehlerList = ChipNrFehlerList = {};
}

std::unique_ptr<TXMLImport> TRun::CreateXMLImport() {
    auto reader = std::make_unique<TXMLImportIOFEntryRelay>(XMLFolder(), AktWK()->ChipSystem);
    reader->IsLegs = true;
    return reader;
}

void TRun::ImportLine(const TImportLine& line) {
    TryLine(line.Raw(), "Laeufer wurde nicht importiert", [&] {
        FindTeamFor(TeilnDB, ImportHandler, line);
        if (!KatDB.Locate(Kat::KatNr, TeilnDB.FieldByName(Teiln::KatNr).Value())) {
            Reject("Kategorie unbekannt");
        }
        TRunnerWriter writer(KatDB, TeilnDB, TeilnStDB);
        const bool isNew = writer.Write({line, RunnerField}, IsXMLImport());
        UpdateChipNr(ChipDB, TeilnStDB);
        ++(isNew ? ImportInserts : ImportUpdates);
        ImportAdresse(line, AdressField, TeilnStDB.FieldByName(TeilnSt::AdressIdNr), AdressDB,
                      TeilnStAdrCounts, *this);
    });
}

void TRun::AfterImport() {
    StartNrFehlerList = DuplicateStartNrs(TeilnDB);
    ChipNrFehlerList = DuplicateChipNrs(TeilnStDB);
}

void TRun::WriteTotals() {
    WriteCountLine("Teilnehmer-Adressen", TeilnStAdrCounts);
    ReportWriter.WriteLeer();
}

void TRun::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteNumberList("Staffeln: doppelte Startnummern", StartNrFehlerList);
    WriteNumberList("Doppelte Chipnummern", ChipNrFehlerList);
}
