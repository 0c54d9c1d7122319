#include "entries/import/QVRptMldImport.h"

#include "data/competition/ArchivDaten.h"
#include "data/competition/QVWKDaten.h"
#include "data/export/QVExportCSV.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/VakantClub.h"
#include "data/schema/QVTables.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/XMLImportIOFEntryRelay.h"
#include "entries/rules/Startgeld.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "framework/tabledb/DBFieldTexts.h"
#include "framework/tabledb/DBKeys.h"
#include "imports/FeeTexts.h"
#include "imports/NamedRecords.h"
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
    ImportClubNeu = ini.ReadBool(MldImportKey::Section, MldImportKey::ClubNew, false);
    UseStgAdd = ini.ReadBool(MldImportKey::Section, MldImportKey::UseSurcharge, false);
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
    Folgen.reset();
    Staffeln.reset();
    TOLRptImportBaseForm::CloseTables();
    archivTables_.Close();
}

void TQVRptMldImportForm::InitImportOptions() {
    if (ImportHandler.ImportIdentField.isEmpty()) ImportHandler.ImportIdentField = Teiln::StartNr;
    INsertOnly = ImportHandler.ImportAction == iaAdd || ImportHandler.ImportAction == iaAddAlle;
    ImportClubNeu = ImportClubNeu && DeletesFirst();
}

// --- Before the lines ---

TVerluste TQVRptMldImportForm::CountDeletion() {
    TVerluste verluste = StaffelVerluste(Daten(), [](int) { return true; });
    if (ImportClubNeu) {
        const int special =
            ClubDB.Locate(Club::ClubNr, VakantClubNr) + ClubDB.Locate(Club::ClubNr, BckClubNr);
        verluste[TVerluste::Vereine] = ClubDB.RecordCount() - special;
    }
    return verluste;
}

void TQVRptMldImportForm::ForgetDeletion() {
    TOLRptImportBaseForm::ForgetDeletion();
    ImportClubNeu = false;
}

// With which the action looks for teams, although it doesn't.
int TQVRptMldImportForm::CountDoubles() {
    TImportHandler settings = ImportHandler;
    settings.ImportAction = iaAdd;
    TTeamFinder finder(TeilnDB, TeilnStDB, settings);
    finder.Begin();
    int doubles = 0;
    for (const auto& [number, signs] : KnownSigns()) {
        if (number < 1 && !signs.HasAny()) continue;
        bool isThere = true; // refused, because several teams fit
        TryImport({}, [&] { isThere = finder.Find(number, signs) == TTeamFinder::ttUntouched; });
        doubles += isThere;
    }
    return doubles;
}

std::vector<std::pair<int, TTeamSigns>> TQVRptMldImportForm::KnownSigns() {
    std::vector<std::pair<int, TTeamSigns>> teams;
    std::optional<int> clubNr;
    for (qsizetype i = IsXMLImport() ? 0 : 1; i < Zeilen.size(); ++i) {
        const TImportLine line = Split(Zeilen[i]);
        const auto readClub = [&](int first) {
            clubNr =
                FindNamedClub(ClubDB, line.Int(first), line.Text(first + 1), line.Text(first + 2));
        };
        if (line.Raw() == EndOfRecord) continue;
        if (IsXMLImport() && (i == 0 || Zeilen[i - 1] == EndOfRecord)) {
            readClub(TClubLineImport::NrField);
            continue;
        }
        if (!IsXMLImport()) readClub(TeamFeld::ClubNr);
        if (!AcceptLine(line) ||
            !FindNamedKat(KatDB, line.Int(TeamFeld::KatNr), line.Text(TeamFeld::KatKurz),
                          line.Text(TeamFeld::KatLang))) {
            continue;
        }
        const int firstRunner = IsXMLImport() ? TeamFeld::FirstRunnerXML : TeamFeld::FirstRunnerCSV;
        teams.emplace_back(
            TeamNumber(ImportHandler, line),
            SignsOf(line, clubNr ? QVariant(*clubNr) : QVariant(), RunnersOf(line, firstRunner)));
    }
    return teams;
}

QString TQVRptMldImportForm::WayOut(const QString& reason) const {
    if (reason == "Kategorie unbekannt") {
        return "Legen Sie die Kategorien der Datei zuerst an, oder importieren Sie sie.";
    }
    const QStringList missing{"Startnummer fehlt", "Melde Id fehlt"};
    const QStringList unknown{"Startnummer unbekannt", "Melde Id unbekannt"};
    if (missing.contains(reason)) return "Waehlen Sie \"Alle neu hinzufuegen\".";
    return unknown.contains(reason) ? AddMissingText : QString();
}

void TQVRptMldImportForm::InitImport() {
    TeilnStCounts = TeilnStAdrCounts = KatCounts = {};
    StartNrFehlerList = ChipNrFehlerList = KatKurzFehlerList = {};
    StartgeldBleibtList = StartgeldNeuList = KatWechselList = {};
    Staffeln.emplace(Daten());
    ClubImport.emplace(ClubDB, AdressDB, *this);
    if (!MldMitArchiv) return;
    ClubImport->ArchivClubDB = &ArchivClubDB;
    ClubImport->ArchivAdressDB = &ArchivAdressDB;
    ClubImport->UsearchivClubNr = UsearchivClubNr;
}

QString TQVRptMldImportForm::GetFehlerTitel() const {
    return "Fehler und weitere Informationen";
}

QString TQVRptMldImportForm::GetCSVColumns() const {
    return LoadExportCSVLabelTeiln();
}

std::unique_ptr<TXMLImport> TQVRptMldImportForm::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFEntryRelay>(XMLFolder(), AktWK()->ChipSystem);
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
    if (!FindNamedKat(KatDB, line.Int(TeamFeld::KatNr), line.Text(TeamFeld::KatKurz),
                      line.Text(TeamFeld::KatLang))) {
        Reject("Kategorie unbekannt");
    }
}

bool TQVRptMldImportForm::AcceptFile() {
    if (!DeletesFirst()) return true;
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
    if (DeletesFirst()) DeleteOldData();
    Folgen.emplace(*Staffeln, KatDB);
    finder_.Begin();
    Bezahlt.Begin(*AktWK());
}

void TQVRptMldImportForm::DeleteOldData() {
    Wartebox->WriteLabel("Import: Loesche alte Daten ...");
    for (TeilnDB.First(); !TeilnDB.Eof(); TeilnDB.Next()) {
        const bool isEntered = TeilnDB.FieldByName(Teiln::KatNr).Value() != ReserveKatNr;
        if (isEntered) TellLoss("Staffeln", TeamText());
    }
    DeleteAlleStaffeln(*AktWK());
    for (TKarteiTable* table : {&TeilnDB, &TeilnStDB, &ChipDB, &AdressDB}) table->Refresh();
    if (ImportClubNeu) DeleteClubs();
}

// No team has one any more. Addresses go with the clubs that have them.
void TQVRptMldImportForm::DeleteClubs() {
    const QVariantList adressen = ClubAdressIdNrs(ClubDB);
    QVariantList clubNrs;
    for (ClubDB.First(); !ClubDB.Eof(); ClubDB.Next()) {
        const QVariant clubNr = ClubDB.FieldByName(Club::ClubNr).Value();
        clubNrs += clubNr;
        if (clubNr != VakantClubNr && clubNr != BckClubNr) {
            TellLoss("Vereine", GetClubText(clubNr, ClubDB, false));
        }
    }
    DeleteRecords(ClubDB, clubNrs);
    DeleteRecords(AdressDB, adressen);
    RunSteps(1, [this](int) { CheckVakantClub(ClubDB); });
}

QString TQVRptMldImportForm::TeamText() {
    const auto value = [this](const char* field) { return TeilnDB.FieldByName(field).Value(); };
    const QString club = GetClubText(value(Teiln::ClubNr), ClubDB, true);
    return QStringList{value(Teiln::StartNr).toString(), club, value(Teiln::StBez).toString()}
        .join(' ')
        .simplified();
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
    TTeamFinder::TTarget target = TTeamFinder::ttUntouched;
    const std::vector<TRunnerFields> runners =
        RunnersOf(line, IsXMLImport() ? TeamFeld::FirstRunnerXML : TeamFeld::FirstRunnerCSV);
    const bool isAccepted = TryLine(line.Raw(), "Staffel wurde nicht importiert", [&] {
        const std::optional<int> katNr =
            FindNamedKat(KatDB, line.Int(TeamFeld::KatNr), line.Text(TeamFeld::KatKurz),
                         line.Text(TeamFeld::KatLang));
        if (!katNr) {
            ++KatCounts.Fehler;
            Reject("Kategorie unbekannt");
        }
        ++KatCounts.Updates;
        if (!IsXMLImport() && !ClubImport->ImportClubFields(line, TeamFeld::ClubNr)) {
            Reject("Verein unbekannt");
        }
        target = FindTeam(line, runners);
        if (target != TTeamFinder::ttUntouched) {
            EditTeam(TeilnDB, target == TTeamFinder::ttNew);
            SetTeamFields(TeilnDB, line);
            SetTeamKeys(line);
            SetStartgeld(line.Text(TeamFeld::Startgeld),
                         IsXMLImport() ? line.Text(TeamFeld::EntryTime) : QString(), line.IsOwn());
            PostTeam(TeilnDB);
            if (line.IsX(TeamFeld::Bezahlt))
                Bezahlt.Say(TeilnDB.FieldByName(Teiln::IdNr).AsInteger());
        }
        ++(target == TTeamFinder::ttNew ? ImportInserts : ImportUpdates);
    });
    if (!isAccepted || target == TTeamFinder::ttUntouched) return;
    WriteRunners(runners, line.Raw(), target == TTeamFinder::ttNew);
}

TTeamFinder::TTarget TQVRptMldImportForm::FindTeam(const TImportLine& line,
                                                   const std::vector<TRunnerFields>& runners) {
    return finder_.Find(TeamNumber(ImportHandler, line),
                        SignsOf(line, ClubImport->TeamClubNr(), runners));
}

TTeamSigns TQVRptMldImportForm::SignsOf(const TImportLine& line, const QVariant& clubNr,
                                        const std::vector<TRunnerFields>& runners) {
    TTeamSigns signs{.KatNr = KatDB.FieldByName(Kat::KatNr).Value()};
    if (clubNr != VakantClubNr) signs.ClubNr = clubNr;
    signs.StBez = AsStored(TeilnDB.FieldByName(Teiln::StBez), line.Text(TeamFeld::StBez));
    for (const TRunnerFields& runner : runners)
        signs.AddRunner(runner.LNr(), runner.Name, runner.Vorname);
    return signs;
}

// A start number that another team has isn't given twice, and a team that was found without its
// number keeps it.
void TQVRptMldImportForm::SetTeamKeys(const TImportLine& line) {
    TField& startNr = TeilnDB.FieldByName(Teiln::StartNr);
    const bool isNew = TeilnDB.State() == dsInsert;
    if (!isNew && TeamNumber(ImportHandler, line) < 1) {
        TField& number = TeilnDB.FieldByName(ImportHandler.ImportIdentField);
        number.SetValue(number.OldValue());
    }
    if (finder_.IsNumberTaken() && ImportHandler.ImportIdentField == Teiln::StartNr) {
        startNr.SetValue(isNew ? GetNextIdNr(TeilnDB, Teiln::StartNr, 1) : startNr.OldValue());
        WriteErrorLine(line.Raw(), "Startnummer geaendert");
    }
    const bool isClubStated =
        ClubImport->aktClubNr >= 0 || (line.IsOwn() && line.States(TeamFeld::ClubNr));
    if (isNew || isClubStated) {
        TeilnDB.FieldByName(Teiln::ClubNr).SetValue(ClubImport->TeamClubNr());
    }
    TeilnDB.FieldByName(Teiln::KatNr).SetValue(KatDB.FieldByName(Kat::KatNr).Value());
}

void TQVRptMldImportForm::SetStartgeld(const QString& amount, const QString& entryTime,
                                       bool isOwnFile) {
    TField& fee = TeilnDB.FieldByName(Teiln::IstStartgeld);
    const QVariant own = fee.Value(), katNr = TeilnDB.FieldByName(Teiln::KatNr).Value();
    const QVariant formerKat = TeilnDB.FieldByName(Teiln::KatNr).OldValue();
    const bool isNew = TeilnDB.State() == dsInsert;
    // A place that was vacant has none yet. Into another class a team takes only what was decided.
    const bool isOpen = isNew || TeilnDB.FieldByName(Teiln::ClubNr).OldValue().toInt() <= 0;
    const bool isOfFormerKat =
        !isNew && formerKat != katNr && own.toDouble() == KatStartgeld(formerKat, KatDB, false);
    SetCurrencyFieldFromText(TeilnDB, Teiln::IstStartgeld, amount, true);
    const double stated = fee.AsFloat();
    if (amount.isEmpty()) {
        const bool isVacant = TeilnDB.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
        fee.SetValue(isVacant ? QVariant() : std::max(CalcStartgeld(katNr, entryTime), 0.0));
    }
    const bool isSaid = isOwnFile && !amount.isEmpty() && !IsStartgeldOfKat(katNr, stated);
    KatDB.Locate(Kat::KatNr, katNr);
    if (isSaid || isNew || isOfFormerKat || (isOpen && own.isNull())) {
        if (own.isNull() || fee.AsFloat() == own.toDouble()) return;
        StartgeldNeuList += NewFeeText(TeamText(), own.toDouble(), fee.AsFloat());
        return;
    }
    fee.SetValue(own);
    if (amount.isEmpty() || stated == own.toDouble()) return;
    StartgeldBleibtList += KeptFeeText(TeamText(), own.toDouble(), stated);
}

// One of its two fees, with or without the surcharge of late entries.
bool TQVRptMldImportForm::IsStartgeldOfKat(const QVariant& katNr, double amount) {
    const TZuschlag zuschlag{AktWK()->StgAdd, AktWK()->StgAddUnit == 1};
    return std::ranges::any_of(std::array{false, true}, [&](bool useStartgeld2) {
        const double fee = KatStartgeld(katNr, KatDB, useStartgeld2).value_or(0);
        return fee > 0 && (ToCents(amount) == ToCents(fee) ||
                           ToCents(amount) == ToCents(AddZuschlag(fee, zuschlag)));
    });
}

// One who is refused costs nobody else his place.
void TQVRptMldImportForm::WriteRunners(std::vector<TRunnerFields> runners, const QString& line,
                                       bool isNew) {
    std::optional<TRunnerWriter> writer;
    const auto refuse = [&](const QString& reason) {
        Tables.Cancel();
        ++TeilnStCounts.Fehler;
        WriteErrorLine(line, reason);
    };
    QString reason = TryImport("Laeufer wurde nicht importiert", [&] {
        writer.emplace(KatDB, TeilnDB, TeilnStDB, *Staffeln, *this);
        writer->KeepPlaces(runners);
    });
    bool areAccepted = reason.isEmpty();
    if (!areAccepted) refuse(reason);
    for (const TRunnerFields& runner : runners) {
        if (!writer) break;
        reason = TryImport("Laeufer wurde nicht importiert",
                           [&] { WriteRunner(*writer, runner, isNew); });
        if (reason.isEmpty()) {
            ++(isNew ? TeilnStCounts.Inserts : TeilnStCounts.Updates);
        } else {
            areAccepted = false;
            refuse(reason);
        }
    }
    if (!areAccepted) ++ImportFehler;
}

void TQVRptMldImportForm::WriteRunner(TRunnerWriter& writer, const TRunnerFields& runner,
                                      bool isNew) {
    writer.Write(runner);
    if (!isNew) UpdateChipNr(ChipDB, TeilnStDB);
}

double TQVRptMldImportForm::CalcStartgeld(const QVariant& katNr, const QString& entryTime) {
    const TQVWKDaten& wk = *AktWK();
    const double fee = KatStartgeld(katNr, KatDB, false).value_or(0);
    const QDate entered = XMLStrToDateTime(entryTime).date();
    const bool isEarly =
        entered.isValid() && wk.MldLateDatum.isValid() && entered < wk.MldLateDatum.date();
    return !UseStgAdd || isEarly ? fee : AddZuschlag(fee, {wk.StgAdd, wk.StgAddUnit == 1});
}

// --- Afterwards ---

void TQVRptMldImportForm::AfterImport() {
    RunSteps(1, [this](int) { Folgen->Follow(); });
    Folgen->CheckCards();
    KatWechselList = Folgen->KatWechsel(ClubDB);
    for (TKarteiTable* table : {&TeilnDB, &TeilnStDB}) table->Refresh();
    RunSteps(1, [this](int) { Bezahlt.Book(*AktWK(), ClubDB, *this); });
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
    if (!KatWechselList.isEmpty()) {
        WriteTextList("Staffeln mit Zielzeiten in einer anderen Kategorie", KatWechselList,
                      AllItems);
    }
    if (!StartgeldNeuList.isEmpty()) {
        WriteTextList("Staffeln: Startgeld geaendert", StartgeldNeuList, AllItems);
    }
    if (!StartgeldBleibtList.isEmpty()) {
        WriteTextList("Staffeln: Startgeld bleibt, die Datei hat ein anderes", StartgeldBleibtList,
                      AllItems);
    }
}
