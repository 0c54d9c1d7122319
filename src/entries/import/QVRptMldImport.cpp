#include "entries/import/QVRptMldImport.h"

#include "data/competition/ArchivDaten.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/ReserveTeiln.h"
#include "data/rules/VakantClub.h"
#include "data/schema/QVTables.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/TeamImport.h"
#include "entries/import/XMLImportIOFEntryRelay.h"
#include "entries/rules/Startgeld.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "platform/IniFile.h"

TQVRptMldImportForm::TQVRptMldImportForm(QWidget* owner)
    : TQVRptMldImportForm(owner, "QVRptMldImportForm", {"Meldungen importieren", 2010015, 2140}) {
    HasFixedColumns = true;
    GroupColumns = TRunnerFields::Count;
}

TQVRptMldImportForm::TQVRptMldImportForm(QWidget* owner, const char* name, const TImportInfo& info)
    : TOLRptImportBaseForm(owner, name, info) {
    txImportResult = "Staffeln";
}

// --- The window ---

void TQVRptMldImportForm::ReadSettings() {
    TOLRptImportBaseForm::ReadSettings();
    const IniFile ini(GetReportIniDateiName());
    ImportClubNeu = ini.ReadBool(MldImportKey::Section, MldImportKey::ClubNew, true);
    MldMitArchiv = ini.ReadBool(MldImportKey::Section, MldImportKey::UseArchive, true);
    UsearchivClubNr = ini.ReadBool(MldImportKey::Section, MldImportKey::UseArchiveClubNo, true);
}

void TQVRptMldImportForm::LinkTables() {
    TOLRptImportBaseForm::LinkTables();
    MldMitArchiv = MldMitArchiv && !AppCfg().LAstArchivVerz.isEmpty();
    if (!MldMitArchiv) return;
    TArchivDaten archiv;
    archiv.Create(AppCfg().LAstArchivVerz);
    archivTables_.Link(archiv);
}

void TQVRptMldImportForm::OpenTables() {
    if (MldMitArchiv) archivTables_.Open();
    TOLRptImportBaseForm::OpenTables();
}

void TQVRptMldImportForm::CloseTables() {
    TOLRptImportBaseForm::CloseTables();
    archivTables_.Close();
}

void TQVRptMldImportForm::InitImportOptions() {
    if (ImportHandler.ImportIdentField.isEmpty()) ImportHandler.ImportIdentField = Teiln::StartNr;
    INsertOnly = ImportHandler.ImportAction == iaAdd || ImportHandler.ImportAction == iaAddAlle;
}

// --- Before the lines ---

void TQVRptMldImportForm::InitImport() {
    TeilnStCounts = TeilnStAdrCounts = KatCounts = {};
    StartNrFehlerList = ChipNrFehlerList = KatKurzFehlerList = {};
    ClubImport.emplace(ClubDB, AdressDB, *this);
    if (!MldMitArchiv) return;
    ClubImport->ArchivClubDB = &ArchivClubDB;
    ClubImport->ArchivAdressDB = &ArchivAdressDB;
    ClubImport->UsearchivClubNr = UsearchivClubNr;
}

QString TQVRptMldImportForm::GetFehlerTitel() const {
    return "Fehler und weitere Informationen";
}

std::unique_ptr<TXMLImport> TQVRptMldImportForm::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFEntryRelay>(XMLFolder(), AktWK()->ChipSystem);
}

bool TQVRptMldImportForm::DeletesOldData() const {
    return ImportClubNeu || ImportHandler.ImportAction == iaNeu;
}

std::vector<TImportLine> TQVRptMldImportForm::TeamLines() const {
    std::vector<TImportLine> lines;
    // The first line is the header, or from XML a club, as is each one behind the end of a record.
    for (qsizetype i = 1; i < Zeilen.size(); ++i) {
        if (Zeilen[i] != EndOfRecord && Zeilen[i - 1] != EndOfRecord) {
            lines.push_back(Split(Zeilen[i]));
        }
    }
    return lines;
}

void TQVRptMldImportForm::CheckTeam(const TImportLine& line) {
    if (!LocateKat(KatDB, line.Int(TeamFeld::KatNr), line.Text(TeamFeld::KatKurz))) {
        Reject("Kategorie unbekannt");
    }
    FindTeamFor(TeilnDB, ImportHandler, line);
}

// Most XML lists have no start numbers, by which teams are identified unless the user says else.
bool TQVRptMldImportForm::AcceptFile() {
    if (!DeletesOldData()) return true;
    const std::vector<TImportLine> lines = TeamLines();
    QStringList reasons;
    for (const TImportLine& line : lines) {
        reasons += TryImport("Staffel wurde nicht importiert", [&] { CheckTeam(line); });
        if (reasons.last().isEmpty()) return true;
    }
    ReportWriter.WriteLog("*** " + MLText("Keine Staffel der Datei kann importiert werden. Es "
                                          "wurde nichts geloescht oder geaendert."));
    ReportWriter.WriteLeer();
    for (const TImportLine& line : lines) WriteErrorLine(line.Raw(), reasons[ImportAnz++]);
    ImportFehler = ImportAnz;
    return false;
}

void TQVRptMldImportForm::BeforeImport() {
    // In lines from XML the club's number stands in the first line of each record.
    for (qsizetype i = 0; i < Zeilen.size(); ++i) {
        if (!IsXMLImport()) {
            ClubImport->ReserveClubNr(Split(Zeilen[i]).Int(TeamFeld::ClubNr));
        } else if (i == 0 || Zeilen[i - 1] == EndOfRecord) {
            ClubImport->ReserveClubNr(Split(Zeilen[i]).Int(TClubLineImport::NrField));
        }
    }
    DeleteOldData();
}

// Addresses go with the runners and clubs that have them.
void TQVRptMldImportForm::DeleteOldData(QStringList tables) {
    const bool areTeamsNew = ImportHandler.ImportAction == iaNeu;
    if (!areTeamsNew) ClubImport->RememberClubsOf(TeilnDB);
    QVariantList adressen;
    if (areTeamsNew) tables << Teiln::Table << TeilnSt::Table << Chip::Table;
    if (ImportClubNeu) tables << Club::Table;
    if (areTeamsNew && ImportClubNeu) {
        tables << Adress::Table;
    } else if (areTeamsNew) {
        adressen = RunnerAdressIdNrs(TeilnStDB);
    } else if (ImportClubNeu) {
        adressen = ClubAdressIdNrs(ClubDB);
    }
    if (tables.isEmpty()) return;
    EmptyTables(tables);
    if (ImportClubNeu) CheckVakantClub(ClubDB);
    if (ImportClubNeu && TeilnDB.Locate(Teiln::ClubNr, BckClubNr)) CheckBckClub(ClubDB);
    DeleteRecords(AdressDB, adressen);
}

// --- The lines ---

void TQVRptMldImportForm::ImportTempLines() {
    enum { NextIsClub, ClubAccepted, ClubRefused } state = NextIsClub;
    RunSteps(static_cast<int>(Zeilen.size()), [&](int index) {
        const TImportLine line = Split(Zeilen[index]);
        if (line.Raw() == EndOfRecord) {
            state = NextIsClub;
        } else if (state == NextIsClub) {
            state = ClubImport->ImportClubLine(line) ? ClubAccepted : ClubRefused;
            if (state == ClubAccepted) return;
            WriteErrorLine(ClubImport->ClubProtokollText(),
                           "Vereinsmeldungen wurden nicht importiert");
        } else {
            ++ImportAnz;
            if (state == ClubRefused) {
                ++ImportFehler;
            } else if (AcceptLine(line)) {
                ImportLine(line);
            }
        }
    });
}

void TQVRptMldImportForm::ImportLine(const TImportLine& line) {
    TTeamTarget target = ttUntouched;
    const bool isAccepted = TryLine(line.Raw(), "Staffel wurde nicht importiert", [&] {
        if (!LocateKat(KatDB, line.Int(TeamFeld::KatNr), line.Text(TeamFeld::KatKurz))) {
            ++KatCounts.Fehler;
            Reject("Kategorie unbekannt");
        }
        ++KatCounts.Updates;
        if (!IsXMLImport() && !ClubImport->ImportClubFromFields(
                                  line.Int(TeamFeld::ClubNr),
                                  line.Texts(TeamFeld::ClubTexts, TeamFeld::ClubTextCount))) {
            Reject("Verein unbekannt");
        }
        target = FindTeamFor(TeilnDB, ImportHandler, line);
        if (target != ttUntouched) WriteTeam(line, target == ttNew);
        ++(target == ttNew ? ImportInserts : ImportUpdates);
    });
    if (isAccepted && target != ttUntouched) ImportRunners(line, target == ttNew);
}

void TQVRptMldImportForm::WriteTeam(const TImportLine& line, bool isNew) {
    const int katNr = KatDB.FieldByName(Kat::KatNr).AsInteger();
    EditTeam(TeilnDB, isNew);
    SetTeamFields(TeilnDB, line, IsXMLImport() && !isNew);
    TeilnDB.FieldByName(Teiln::KatNr).SetValue(katNr);
    TeilnDB.FieldByName(Teiln::ClubNr).SetValue(ClubImport->TeamClubNr());
    if (line.Text(TeamFeld::Startgeld).isEmpty()) {
        const QString entryTime = IsXMLImport() ? line.Text(TeamFeld::EntryTime) : QString();
        TeilnDB.FieldByName(Teiln::IstStartgeld).SetValue(TeamStartgeld(katNr, entryTime));
    }
    PostTeam(TeilnDB);
}

// The team stays when a runner is refused, and so do the runners before him.
void TQVRptMldImportForm::ImportRunners(const TImportLine& line, bool isNew) {
    const bool areAccepted = TryLine(line.Raw(), "Laeufer wurde nicht importiert", [&] {
        TRunnerWriter writer(KatDB, TeilnDB, TeilnStDB);
        for (int field = IsXMLImport() ? TeamFeld::FirstRunnerXML : TeamFeld::FirstRunnerCSV;;
             field += TRunnerFields::Count) {
            const TRunnerFields runner(line, field);
            if (runner.IsEnd) return;
            writer.Write(runner, IsXMLImport());
            if (!isNew) UpdateChipNr(ChipDB, TeilnStDB);
            ++(isNew ? TeilnStCounts.Inserts : TeilnStCounts.Updates);
        }
    });
    if (!areAccepted) ++TeilnStCounts.Fehler;
}

double TQVRptMldImportForm::CalcStartgeld(int katNr, const QString& entryTime) {
    const TQVWKDaten& wk = *AktWK();
    const double fee = KatStartgeld(katNr, KatDB, false).value_or(0);
    const QDate entered = XMLStrToDateTime(entryTime).date();
    const bool isEarly =
        entered.isValid() && wk.MldLateDatum.isValid() && entered < wk.MldLateDatum.date();
    if (!AppCfg().MldUseStgAdd || isEarly) return fee;
    return AddZuschlag(fee, {wk.StgAdd, wk.StgAddUnit == 1});
}

QVariant TQVRptMldImportForm::TeamStartgeld(int katNr, const QString& entryTime) {
    if (ClubImport->aktClubNr == VakantClubNr) return {};
    return std::max(CalcStartgeld(katNr, entryTime), 0.0);
}

// --- Afterwards ---

void TQVRptMldImportForm::AfterImport() {
    if (ImportClubNeu) RunSteps(1, [this](int) { ClubImport->BringBackClubs(TeilnDB); });
    StartNrFehlerList = DuplicateStartNrs(TeilnDB);
    ChipNrFehlerList = DuplicateChipNrs(TeilnStDB);
}

void TQVRptMldImportForm::WriteTotals() {
    WriteCountLine("Laeufers", TeilnStCounts);
    WriteCountLine("Teilnehmer-Adressen", TeilnStAdrCounts);
    ReportWriter.WriteLeer();
    WriteCaptionLine("Eingefuegt", "Gefunden", "Fehlers");
    WriteCountLine("Vereine", ClubImport->Clubs);
    WriteCountLine("Vereins-Adressen", ClubImport->Adressen);
    WriteCountLine("Vereine aus dem Archiv", ClubImport->ClubArchivInserts);
    ReportWriter.WriteLeer();
    WriteCaptionLine({}, "Gefunden", "Fehlers");
    WriteCountLine("Kategorien", -1, KatCounts.Updates, KatCounts.Fehler);
}

void TQVRptMldImportForm::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteNumberList("Staffeln: doppelte Startnummern", StartNrFehlerList);
    WriteNumberList("Doppelte Chipnummern", ChipNrFehlerList);
    WriteCountLine("Vereine: Club-Nr. geaendert", ClubImport->ClubNrFehler);
    WriteTextList("Kategorien: Kurzbezeichnung geaendert", KatKurzFehlerList);
}
