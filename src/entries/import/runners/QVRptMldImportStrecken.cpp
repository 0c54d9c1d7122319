#include "entries/import/runners/QVRptMldImportStrecken.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/export/QVExportCSV.h"
#include "data/rules/Strecken.h"
#include "data/rules/names/NamedRecords.h"
#include "data/schema/QVTables.h"
#include "entries/import/XMLImportIOFEntryRelay.h"
#include "entries/import/clubs/ClubLineImport.h"
#include "framework/config/QVAppCfg.h"

// Fields 2 and 3 are bib number and entry id, as in a team's line.
static constexpr int RunnerField = 4;
static constexpr int AdressField = RunnerField + CSVColumnsPerRunner;

// Fields that identify the runner's team. Older files end before them.
static constexpr int ClubField = AdressField + AdressFieldCount;
static constexpr int KatField = ClubField + 1; // number and name
static constexpr int StBezField = KatField + 2;
static constexpr int TeamField = StBezField + 1; // only from XML: the team's number in the list

TQVRptMldImportStreckenForm::TQVRptMldImportStreckenForm(QWidget* owner)
    : TQVRptMldImportStreckenForm(owner, "QVRptMldImportStreckenForm",
                                  {"Laeufernamen importieren", Command, 2150}) {
    HasFixedColumns = true;
}

TQVRptMldImportStreckenForm::TQVRptMldImportStreckenForm(QWidget* owner, const char* name,
                                                         const TImportInfo& info)
    : TOLRptImportBaseForm(owner, name, info) {
    txImportResult = "Laeufers";
    AsksBeforeOverwriting = true;
    ImportsEntries = true;
}

void TQVRptMldImportStreckenForm::InitImportOptions() {
    if (ImportHandler.ImportIdentField.isEmpty()) ImportHandler.ImportIdentField = Teiln::StartNr;
    ImportHandler.ImportAction = iaUpdate;
}

void TQVRptMldImportStreckenForm::CloseTables() {
    staffeln_.reset();
    TOLRptImportBaseForm::CloseTables();
}

void TQVRptMldImportStreckenForm::InitImport() {
    staffeln_.emplace(WKOrArchivDaten());
    TeilnStAdrCounts = {};
    StartNrFehlerList = ChipNrFehlerList = {};
}

QString TQVRptMldImportStreckenForm::GetExportCSVColumns() const {
    return CSVLabels({"Stnr", "Melde Id"}) + LoadExportCSVLabelTeilnSt({}, true) +
           TeamColumnHeadsCSV();
}

std::unique_ptr<TXMLImport> TQVRptMldImportStreckenForm::CreateXMLImport() {
    auto reader =
        std::make_unique<TXMLImportIOFEntryRelay>(XMLTempFileFolder(), AktWK()->ChipSystem);
    reader->IsLegs = true;
    return reader;
}

// --- Whose runners they are ---

void TQVRptMldImportStreckenForm::AddLineToIdentity(const TImportLine& line,
                                                    TTeamIdentity& identity) {
    identity.AddRunner(IdentityInStoredForm(TRunnerFields(line, RunnerField), TeilnStDB));
    const bool isByEntry = ImportHandler.ImportIdentField == Teiln::EntryIdNr;
    identity.Number = line.Int(isByEntry ? TeamFeld::EntryIdNr : TeamFeld::StartNr);
    identity.IsNumberEntryId = isByEntry;
    identity.StBez = AsStored(TeilnDB.FieldByName(Teiln::StBez), line.Text(StBezField));
    const QString club = line.Text(ClubField);
    if (!club.isEmpty()) {
        identity.ClubNr = LocateNamedClub(ClubDB, -1, {}, club).value_or(TTeamIdentity::UnknownNr);
    }
    if (!line.Texts(KatField, 2).join(QString()).isEmpty()) {
        identity.KatNr = LocateNamedKat(KatDB, line.Int(KatField), line.Text(KatField + 1), {})
                             .value_or(TTeamIdentity::UnknownNr);
    }
}

// Groups the lines by team. Without bib number and entry id, a repeated leg begins the next team.
TQVRptMldImportStreckenForm::TTeams TQVRptMldImportStreckenForm::TeamsOfFile() {
    TTeams teams;
    QHash<QString, int> places, legs;
    for (qsizetype i = IsXMLImport() ? 0 : 1; i < Zeilen.size(); ++i) {
        const TImportLine line = ParseLine(Zeilen[i]);
        const QStringList numbers = line.Texts(TeamFeld::StartNr, 2);
        QString key = line.Text(TeamField);
        if (!IsXMLImport()) {
            key = (numbers + line.Texts(ClubField, 4)).join(';');
            const QString leg = key + '/' + QString::number(TRunnerFields(line, RunnerField).LNr());
            if (numbers.join(QString()).isEmpty()) key += '/' + QString::number(legs[leg]++);
        }
        if (!places.contains(key)) {
            places[key] = static_cast<int>(teams.Teams.size());
            teams.Teams.emplace_back(TTeamIdentity());
            teams.Runners.emplace_back();
        }
        teams.OfLine.push_back(places[key]);
        AddLineToIdentity(line, *teams.Teams[places[key]]);
        teams.Runners[places[key]].emplace_back(line, RunnerField);
    }
    return teams;
}

void TQVRptMldImportStreckenForm::BeforeImport() {
    fileTeams_ = TeamsOfFile();
    finder_.MatchTeams(fileTeams_.Teams, IsOwnExport());
}

// --- The lines ---

// Rejects a runner whose team is a vacant place in the competition, but not in the file.
void TQVRptMldImportStreckenForm::LocateTeamOrReject(int fileTeamIndex) {
    finder_.Find(fileTeamIndex);
    const bool isVakant = finder_.Team(fileTeamIndex)->ClubNr == VakantClubNr;
    if (isVakant && fileTeams_.Teams[fileTeamIndex]->ClubNr != VakantClubNr) {
        Reject("Unter dieser Nummer ist eine andere Staffel");
    }
}

void TQVRptMldImportStreckenForm::ImportLine(const TImportLine& line) {
    TryLine(line.Raw(), "Laeufer wurde nicht importiert", [&] {
        LocateTeamOrReject(fileTeams_.OfLine.at(ImportAnz - 1));
        if (!KatDB.Locate(Kat::KatNr, TeilnDB.FieldByName(Teiln::KatNr).Value())) {
            Reject("Kategorie unbekannt");
        }
        ImportRunner(line);
    });
}

void TQVRptMldImportStreckenForm::ImportRunner(const TImportLine& line) {
    const std::vector<int>& teams = fileTeams_.OfLine;
    const int team = teams.at(ImportAnz - 1);
    TRunnerWriter writer(KatDB, TeilnDB, TeilnStDB, *staffeln_, *this, TeamText(TeilnDB, ClubDB),
                         fileTeams_.Runners.at(team));
    const bool isFirst = std::ranges::find(teams, team) - teams.begin() == ImportAnz - 1;
    if (isFirst) writer.AdjustTeamToKatAndListOrder();
    const int count = TeilnStDB.RecordCount();
    writer.Write(TRunnerFields(line, RunnerField));
    UpdateChipNr(ChipDB, TeilnStDB);
    ++(TeilnStDB.RecordCount() > count ? ImportInserts : ImportUpdates);
    ImportAdresse(line, AdressField, TeilnStDB.FieldByName(TeilnSt::AdressIdNr), AdressDB,
                  TeilnStAdrCounts, *this);
    UpdateDuplicateRecord(TPersonKey(TeilnStDB), TeilnStDB, nullptr);
}

QString TQVRptMldImportStreckenForm::AdviceFor(const QString& reason) const {
    const QStringList teamIsMissing{"Startnummer unbekannt", "Melde Id unbekannt"};
    return teamIsMissing.contains(reason) ? "Importieren Sie zuerst die Meldungen." : QString();
}

void TQVRptMldImportStreckenForm::AfterImport() {
    StartNrFehlerList = DuplicateStartNrs(TeilnDB);
    ChipNrFehlerList = DuplicateChipNrs(TeilnStDB);
}

void TQVRptMldImportStreckenForm::WriteTotals() {
    WriteCountLine("Teilnehmer-Adressen", TeilnStAdrCounts);
    ReportWriter.WriteLeer();
}

void TQVRptMldImportStreckenForm::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteNumberList("Staffeln: doppelte Startnummern", StartNrFehlerList);
    WriteNumberList("Doppelte Chipnummern", ChipNrFehlerList);
}
