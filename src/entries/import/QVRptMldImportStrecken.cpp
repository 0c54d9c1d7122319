#include "entries/import/QVRptMldImportStrecken.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/export/QVExportCSV.h"
#include "entries/import/ClubLineImport.h"
#include "entries/import/XMLImportIOFEntryRelay.h"
#include "imports/NamedRecords.h"

using TRun = TQVRptMldImportStreckenForm;

// A line begins as that of a team does, with start number and entry id.
static constexpr int RunnerField = 4;
static constexpr int AdressField = RunnerField + TRunnerFields::Count;

// Only in lines from XML.
static constexpr int ClubField = AdressField + AdressFieldCount;
static constexpr int KatField = ClubField + 1; // number and name
static constexpr int StBezField = KatField + 2;
static constexpr int TeamField = StBezField + 1;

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

void TRun::CloseTables() {
    staffeln_.reset();
    TOLRptImportBaseForm::CloseTables();
}

void TRun::InitImport() {
    staffeln_.emplace(Daten());
    TeilnStAdrCounts = {};
    StartNrFehlerList = ChipNrFehlerList = {};
}

QString TRun::GetCSVColumns() const {
    return CSVLabels({"Stnr", "Melde Id"}) + LoadExportCSVLabelTeilnSt({}, true);
}

std::unique_ptr<TXMLImport> TRun::CreateXMLImport() {
    auto reader = std::make_unique<TXMLImportIOFEntryRelay>(XMLFolder(), AktWK()->ChipSystem);
    reader->IsLegs = true;
    return reader;
}

// A line has one runner, and his team is told by all of them together. In the program's own files
// the number is sign enough.
void TRun::BeforeImport() {
    signs_.clear();
    teams_.clear();
    finder_.emplace(TeilnDB, TeilnStDB, ImportHandler);
    bezahlt_.Begin(*AktWK());
    if (!IsXMLImport()) return;
    finder_->Begin();
    for (const QString& text : Zeilen) {
        const TImportLine line = Split(text);
        TTeamSigns& signs = signs_[line.Int(TeamField)];
        const TRunnerFields runner(line, RunnerField);
        signs.AddRunner(runner.LNr(), runner.Name, runner.Vorname);
        signs.StBez = AsStored(TeilnDB.FieldByName(Teiln::StBez), line.Text(StBezField));
        if (const std::optional<int> club = FindNamedClub(ClubDB, -1, {}, line.Text(ClubField))) {
            signs.ClubNr = *club;
        }
        if (const std::optional<int> kat =
                FindNamedKat(KatDB, line.Int(KatField), line.Text(KatField + 1), {})) {
            signs.KatNr = *kat;
        }
    }
}

// The table stands on it afterwards.
void TRun::FindTeam(const TImportLine& line) {
    const int team = IsXMLImport() ? line.Int(TeamField) : 0;
    if (const auto known = teams_.find(team); known != teams_.end()) {
        if (TeilnDB.Locate(Teiln::IdNr, known->second)) return;
    }
    finder_->Find(TeamNumber(ImportHandler, line), signs_[team]);
    if (team > 0) teams_[team] = TeilnDB.FieldByName(Teiln::IdNr).AsInteger();
}

void TRun::ImportLine(const TImportLine& line) {
    TryLine(line.Raw(), "Laeufer wurde nicht importiert", [&] {
        FindTeam(line);
        if (!KatDB.Locate(Kat::KatNr, TeilnDB.FieldByName(Teiln::KatNr).Value())) {
            Reject("Kategorie unbekannt");
        }
        TRunnerWriter writer(KatDB, TeilnDB, TeilnStDB, *staffeln_, *this);
        TRunnerFields runner(line, RunnerField);
        writer.KeepPlaces({&runner, 1});
        const bool isNew = writer.Write(runner);
        UpdateChipNr(ChipDB, TeilnStDB);
        ++(isNew ? ImportInserts : ImportUpdates);
        ImportAdresse(line, AdressField, TeilnStDB.FieldByName(TeilnSt::AdressIdNr), AdressDB,
                      TeilnStAdrCounts, *this);
    });
}

QString TRun::WayOut(const QString& reason) const {
    const QStringList teamIsMissing{"Startnummer unbekannt", "Melde Id unbekannt"};
    return teamIsMissing.contains(reason) ? "Importieren Sie zuerst die Meldungen." : QString();
}

void TRun::AfterImport() {
    RunSteps(1, [this](int) { bezahlt_.Book(*AktWK(), ClubDB, *this); });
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
