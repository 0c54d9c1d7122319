#include "entries/import/QVRptMldImport.h"

#include "data/competition/ArchivDaten.h"
#include "data/competition/QVWKDaten.h"
#include "data/export/QVExportCSV.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/NamedRecords.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/names/VakantClub.h"
#include "data/schema/QVTables.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/XMLImportIOFEntryRelay.h"
#include "entries/rules/KatLaeufer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "imports/FeeTexts.h"
#include "platform/files/IniFile.h"

TQVRptMldImportForm::TQVRptMldImportForm(QWidget* owner)
    : TQVRptMldImportForm(owner, "QVRptMldImportForm", {"Meldungen importieren", Command, 2140}) {
    HasFixedColumns = true;
    ColumnsPerGroup = CSVColumnsPerRunner;
}

TQVRptMldImportForm::TQVRptMldImportForm(QWidget* owner, const char* name, const TImportInfo& info)
    : TOLRptImportBaseForm(owner, name, info) {
    txImportResult = "Staffeln";
    AsksBeforeOverwriting = true;
    ImportsEntries = true;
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
    MldMitArchiv = MldMitArchiv && !AppCfg().LastArchivVerz.isEmpty();
    if (!MldMitArchiv) return;
    TArchivDaten archiv;
    archiv.Create(AppCfg().LastArchivVerz);
    archivTables_.Link(archiv);
}

void TQVRptMldImportForm::OpenTables() {
    if (MldMitArchiv) archivTables_.Open();
    TOLRptImportBaseForm::OpenTables();
}

void TQVRptMldImportForm::CloseTables() {
    kombis_.reset();
    Staffeln.reset();
    TOLRptImportBaseForm::CloseTables();
    archivTables_.Close();
}

void TQVRptMldImportForm::InitImportOptions() {
    if (ImportHandler.ImportIdentField.isEmpty()) ImportHandler.ImportIdentField = Teiln::StartNr;
    InsertOnly = ImportHandler.ImportAction == iaAdd || ImportHandler.ImportAction == iaAddAlle;
    ImportClubNeu = ImportClubNeu && DeletesFirst();
}

// --- Before the lines ---

TVerluste TQVRptMldImportForm::CountRecordsToDelete() {
    TVerluste verluste = StaffelVerluste(WKOrArchivDaten(), [](int) { return true; });
    if (ImportClubNeu) {
        for (ClubDB.First(); !ClubDB.Eof(); ClubDB.Next()) verluste += ClubVerluste(ClubDB);
        const int special =
            ClubDB.Locate(Club::ClubNr, VakantClubNr) + ClubDB.Locate(Club::ClubNr, BckClubNr);
        verluste[TVerluste::Vereine] = ClubDB.RecordCount() - special;
    }
    const auto kept = ImportClubNeu ? 0 : ClubAdressIdNrs(ClubDB).size();
    verluste[TVerluste::Adressen] = AdressDB.RecordCount() - static_cast<int>(kept);
    return verluste;
}

void TQVRptMldImportForm::DisableDeletion() {
    TOLRptImportBaseForm::DisableDeletion();
    ImportClubNeu = false;
}

// Counts the teams that iaAddAlle would enter a second time. Searches as iaAdd does, since
// iaAddAlle doesn't look for existing teams.
int TQVRptMldImportForm::CountAlreadyEnteredTeams() {
    TImportHandler settings = ImportHandler;
    settings.ImportAction = iaAdd;
    TTeamFinder finder(TeilnDB, TeilnStDB, settings);
    finder.MatchTeams(TeamsOfFile(), IsOwnExport());
    int doubles = 0;
    for (int line = 0; line < finder.Count(); ++line) doubles += finder.Team(line) != nullptr;
    return doubles;
}

QString TQVRptMldImportForm::AdviceFor(const QString& reason) const {
    if (reason == "Kategorie unbekannt") {
        return "Legen Sie die Kategorien der Datei zuerst an, oder importieren Sie eine "
               "Kategorienliste.";
    }
    const QStringList missing{"Startnummer fehlt", "Melde Id fehlt",
                              "Unter dieser Nummer ist eine andere Staffel"};
    const QStringList unknown{"Startnummer unbekannt", "Melde Id unbekannt"};
    if (missing.contains(reason)) return "Waehlen Sie \"Alle neu hinzufuegen\".";
    return unknown.contains(reason) ? AddMissingText : QString();
}

void TQVRptMldImportForm::InitImport() {
    TeilnStCounts = TeilnStAdrCounts = KatCounts = {};
    StartNrFehlerList = ChipNrFehlerList = KatKurzFehlerList = {};
    NewStartgeldList = PartialPaymentList = {};
    KatChangeList = OtherBahnList = {};
    Staffeln.emplace(WKOrArchivDaten());
    ClubImport.emplace(ClubDB, AdressDB, *this);
    if (!MldMitArchiv) return;
    ClubImport->ArchivClubDB = &ArchivClubDB;
    ClubImport->ArchivAdressDB = &ArchivAdressDB;
    ClubImport->UsearchivClubNr = UsearchivClubNr;
}

QString TQVRptMldImportForm::GetFehlerTitel() const {
    return "Fehler und weitere Informationen";
}

QString TQVRptMldImportForm::GetExportCSVColumns() const {
    return LoadExportCSVLabelTeiln();
}

std::unique_ptr<TXMLImport> TQVRptMldImportForm::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFEntryRelay>(XMLTempFileFolder(), AktWK()->ChipSystem);
}

std::vector<TImportLine> TQVRptMldImportForm::TeamLines() {
    std::vector<TImportLine> lines;
    // Skips the CSV header and club lines. In XML, a club line comes first and after each
    // EndOfRecord.
    for (qsizetype i = 1; i < Zeilen.size(); ++i) {
        if (Zeilen[i] != EndOfRecord && Zeilen[i - 1] != EndOfRecord) {
            lines.push_back(ParseLine(Zeilen[i]));
        }
    }
    return lines;
}

void TQVRptMldImportForm::CheckTeam(const TImportLine& line) {
    if (!LocateKatOfTeam(KatDB, line)) Reject("Kategorie unbekannt");
}

bool TQVRptMldImportForm::AcceptFile() {
    if (!DeletesFirst()) return true;
    std::vector<TImportLine> lines = TeamLines();
    std::erase_if(lines, [this](const TImportLine& line) { return !AcceptLine(line); });
    QStringList reasons;
    for (const TImportLine& line : lines) {
        reasons += CatchRejection("Staffel wurde nicht importiert", [&] { CheckTeam(line); });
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
    // Reserves the club numbers of the file, so that no other new club gets them.
    for (qsizetype i = 0; i < Zeilen.size(); ++i) {
        if (!IsXMLImport()) {
            ClubImport->ReserveClubNr(ParseLine(Zeilen[i]).Int(TeamFeld::ClubNr));
        } else if (i == 0 || Zeilen[i - 1] == EndOfRecord) {
            ClubImport->ReserveClubNr(ParseLine(Zeilen[i]).Int(TClubLineImport::NrField));
        }
    }
    raceBefore_ = ReadWKSnapshot(*AktWK());
    followUp_.emplace(TeilnDB);
    if (DeletesFirst()) {
        DeleteOldData();
        followUp_->KeepPlannedVakantCounts();
    }
    kombis_.emplace(*Staffeln);
    MatchTeamsAndClubs(TeamsOfFile());
}

// --- What is known of the teams ---

void TQVRptMldImportForm::MatchTeamsAndClubs(TFileTeams lines) {
    lastEntries_.reset();
    if (!IsOwnExport()) {
        lastEntries_.emplace(WKOrArchivDaten().aktWKVerz, IsXMLImport() ? Command : Info.ReportId,
                             lines,
                             [this](const TImportLine& line) { return TeamIdentityOf(line); });
    }
    finder_.MatchTeams(std::move(lines), IsOwnExport());
    if (!lastEntries_) return;
    // If the competition has no teams, as in a copy of last year's, all lines count as new.
    const auto isVakant = [](const TTeamIdentity& team) { return team.ClubNr == VakantClubNr; };
    if (DeletesFirst() || std::ranges::all_of(finder_.Teams(), isVakant)) lastEntries_->Clear();
    // Finds each club of the last import by its teams, since users may have renamed the club.
    constexpr int SeveralClubs = -1;
    const int first = IsXMLImport() ? TClubLineImport::NrField : TeamFeld::ClubNr;
    for (int line = 0; line < finder_.Count(); ++line) {
        const TTeamIdentity* const team = finder_.Team(line);
        if (!team || !lastEntries_->WasListed(line)) continue;
        const TImportLine club = lastEntries_->FormerClubLine(line);
        const QString key = TClubLineImport::ClubKeyOf(club, first);
        const bool isAlone =
            ClubImport->FormerClubs.value(key, {team->ClubNr.toInt(), club}).ClubNr ==
            team->ClubNr.toInt();
        ClubImport->FormerClubs[key] = {isAlone ? team->ClubNr.toInt() : SeveralClubs, club};
    }
}

TTeamIdentity TQVRptMldImportForm::TeamIdentityOf(const TImportLine& line) {
    const auto numberOf = [](std::optional<int> found, const QStringList& texts) -> QVariant {
        if (found) return *found;
        return texts.join(QString()).isEmpty() ? QVariant() : TTeamIdentity::UnknownNr;
    };
    const QStringList club = line.Texts(TeamFeld::ClubNr, 3), kat = line.Texts(TeamFeld::KatNr, 3);
    const bool isByEntry = ImportHandler.ImportIdentField == Teiln::EntryIdNr;
    TTeamIdentity identity{
        .ClubNr = numberOf(LocateNamedClub(ClubDB, line.Int(TeamFeld::ClubNr), club[1], club[2]),
                           club[0] == "0" ? club.mid(1) : club),
        .KatNr = numberOf(LocateKatOfTeam(KatDB, line), kat),
        .StBez = AsStored(TeilnDB.FieldByName(Teiln::StBez), line.Text(TeamFeld::StBez)),
        .Number = line.Int(isByEntry ? TeamFeld::EntryIdNr : TeamFeld::StartNr),
        .IsNumberEntryId = isByEntry,
        // In a list from this program, club, class and designation identify a team even if all its
        // runners were replaced. This doesn't apply if the import only adds teams.
        .IsFromOwnExport = line.IsFromOwnExport() && !InsertOnly};
    if (IsVakantName(club[2])) identity.ClubNr = VakantClubNr; // in any language
    for (const TRunnerFields& runner : RunnersOf(line, FirstRunnerField())) {
        identity.AddRunner(::IdentityInStoredForm(runner, TeilnStDB));
    }
    return identity;
}

TFileTeams TQVRptMldImportForm::TeamsOfFile() {
    TFileTeams teams;
    for (const TImportLine& line : TeamLines()) {
        teams.push_back(AcceptLine(line) ? std::optional(TeamIdentityOf(line)) : std::nullopt);
    }
    return teams;
}

void TQVRptMldImportForm::DeleteOldData() {
    Wartebox->WriteLabel("Import: Loesche alte Daten ...");
    for (TeilnDB.First(); !TeilnDB.Eof(); TeilnDB.Next()) {
        const bool isEntered = TeilnDB.FieldByName(Teiln::KatNr).Value() != ReserveKatNr;
        if (isEntered) LogDeletion("Staffeln", TeamText());
    }
    DeleteAllStaffelnAndRaceData(*AktWK());
    for (TKarteiTable* table : {&TeilnDB, &TeilnStDB, &ChipDB, &AdressDB}) table->Refresh();
    if (ImportClubNeu) DeleteAllClubs();
}

// Called after all teams were deleted. Deletes the clubs' addresses too.
void TQVRptMldImportForm::DeleteAllClubs() {
    const QVariantList adressen = ClubAdressIdNrs(ClubDB);
    QVariantList clubNrs;
    for (ClubDB.First(); !ClubDB.Eof(); ClubDB.Next()) {
        const QVariant clubNr = ClubDB.FieldByName(Club::ClubNr).Value();
        clubNrs += clubNr;
        if (clubNr != VakantClubNr && clubNr != BckClubNr) {
            LogDeletion("Vereine", GetClubText(clubNr, ClubDB, false));
        }
    }
    DeleteRecords(ClubDB, clubNrs);
    DeleteRecords(AdressDB, adressen);
    RunStepsInBatches(1, [this](int) { EnsureVakantClub(ClubDB); });
}

// Includes the class, since a club may use a designation in two classes.
QString TQVRptMldImportForm::TeamText() {
    const QVariant katNr = TeilnDB.FieldByName(Teiln::KatNr).Value();
    return ::TeamText(TeilnDB, ClubDB) + " (" +
           KatDB.Lookup(Kat::KatNr, katNr, Kat::KatKurz).toString() + ')';
}

// --- The lines ---

void TQVRptMldImportForm::ImportTempLines() {
    enum { NextIsClub, ClubAccepted, ClubRefused } state = NextIsClub;
    RunStepsInBatches(static_cast<int>(Zeilen.size()), [&](int index) {
        const TImportLine line = ParseLine(Zeilen[index]);
        if (line.Raw() == EndOfRecord) {
            state = NextIsClub;
        } else if (state == NextIsClub) {
            clubLine_ = line.Raw();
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
    if (line.IsEmpty()) return; // an empty row of a spreadsheet
    const std::optional<TImportLine> former = FormerLineToCompare();
    const TImportLine news = former ? line.ChangesSince(*former) : line;
    if (LogIfDeletedAtDesk(line)) return;
    if (news.IsEmpty()) return;
    TTeamFinder::TTarget target = TTeamFinder::ttSkipped;
    const bool isAccepted = TryLine(line.Raw(), "Staffel wurde nicht importiert", [&] {
        if (!LocateKat(line, former)) {
            ++KatCounts.Fehler;
            Reject("Kategorie unbekannt");
        }
        ++KatCounts.Updates;
        if (!IsXMLImport() && !ClubImport->ImportClubFields(line, TeamFeld::ClubNr)) {
            Reject("Verein unbekannt");
        }
        target = LocateTeamOrReject();
        if (target != TTeamFinder::ttSkipped) {
            EditOrAppendTeam(TeilnDB, target == TTeamFinder::ttNew);
            SetStatedTeamFields(TeilnDB, news);
            SetTeamIdentClubAndKat(line, former);
            LogChangedTeamFields();
            SetStartgeld(line, line.IsFromOwnExport() ||
                                   (former && !news.Text(TeamFeld::Startgeld).isEmpty()));
            MarkIfFullyPaid(line, !former || !news.Text(TeamFeld::Bezahlt).isEmpty());
            PostTeam(TeilnDB);
        }
        ++(target == TTeamFinder::ttNew ? ImportInserts : ImportUpdates);
    });
    if (!isAccepted || target == TTeamFinder::ttSkipped) return;
    RememberLineForComparison(
        line, ImportRunnersAndGetRejected(line, former, target == TTeamFinder::ttNew));
}

void TQVRptMldImportForm::RememberLineForComparison(const TImportLine& line,
                                                    const std::vector<int>& rejectedRunners) {
    if (!lastEntries_) return;
    QStringList fields = line.Texts(1, line.Count());
    for (const int runner : rejectedRunners) {
        fields[FirstRunnerField() + runner * CSVColumnsPerRunner + TRunnerFields::FamilyField - 1] =
            "N.N.";
    }
    QStringList lines{JoinFields(fields)};
    if (IsXMLImport()) lines += clubLine_;
    lastEntries_->SetTeamLines(ImportAnz - 1, lines);
}

// --- The team ---

std::optional<TImportLine> TQVRptMldImportForm::FormerLineToCompare() const {
    const int line = ImportAnz - 1;
    if (!lastEntries_ || ImportHandler.ImportAction != iaAddUpdate ||
        !lastEntries_->WasListed(line))
        return {};
    return finder_.Team(line) ? std::optional(lastEntries_->FormerTeamLine(line)) : std::nullopt;
}

bool TQVRptMldImportForm::LogIfDeletedAtDesk(const TImportLine& line) {
    const bool hasTeams = !finder_.Teams().empty(); // otherwise all lines are new
    const bool isKnown = lastEntries_ && hasTeams && ImportHandler.ImportAction == iaAddUpdate;
    if (!isKnown || !lastEntries_->WasListed(ImportAnz - 1) || finder_.Team(ImportAnz - 1))
        return false;
    QStringList team = line.Texts(TeamFeld::ClubTexts + 1, 1) + line.Texts(TeamFeld::StBez, 1) +
                       line.Texts(TeamFeld::KatKurz, 2);
    // A deleted team is on no bill. So the protocol reports what it has paid since the last import.
    const TImportLine former = lastEntries_->FormerTeamLine(ImportAnz - 1);
    const double paid = ParseXMLAmount(line.Text(TeamFeld::Bezahlt)) -
                        ParseXMLAmount(former.Text(TeamFeld::Bezahlt));
    if (paid > 0) team += "(" + MLText("Bezahlt") + ' ' + FeeText(paid) + ')';
    const bool isOld = line.ChangesSince(former).IsEmpty();
    LogChange("Staffeln",
              isOld ? "hier nicht mehr da, bleibt weg"
                    : "hier nicht mehr da, vielleicht neu gemeldet",
              team.join(' ').simplified());
    RememberLineForComparison(line); // so that it is reported only once
    return true;
}

// Moves KatDB to the class of the line's team. If the line names the same class as
// `lineOfLastImport`, uses the stored team's class, since users may have renamed or merged classes.
bool TQVRptMldImportForm::LocateKat(const TImportLine& line,
                                    const std::optional<TImportLine>& lineOfLastImport) {
    const bool isOld = lineOfLastImport && line.Texts(TeamFeld::KatNr, 3) ==
                                               lineOfLastImport->Texts(TeamFeld::KatNr, 3);
    if (isOld) return KatDB.Locate(Kat::KatNr, finder_.Team(ImportAnz - 1)->KatNr);
    return LocateKatOfTeam(KatDB, line).has_value();
}

TTeamFinder::TTarget TQVRptMldImportForm::LocateTeamOrReject() {
    const TTeamFinder::TTarget target = finder_.Find(ImportAnz - 1);
    teamText_ = target == TTeamFinder::ttNew ? QString() : TeamText();
    return target;
}

// If the line lacks the number that identifies the team (bib number or entry id), the team keeps
// its stored number.
void TQVRptMldImportForm::SetTeamIdentClubAndKat(
    const TImportLine& line, const std::optional<TImportLine>& lineOfLastImport) {
    const bool isNew = TeilnDB.State() == dsInsert;
    const bool isByEntry = ImportHandler.ImportIdentField == Teiln::EntryIdNr;
    if (!isNew && line.Int(isByEntry ? TeamFeld::EntryIdNr : TeamFeld::StartNr) < 1) {
        TField& number = TeilnDB.FieldByName(ImportHandler.ImportIdentField);
        number.SetValue(number.OldValue());
    }
    const bool isClubStated = ClubImport->aktClubNr >= 0 ||
                              (line.IsFromOwnExport() && line.OverwritesField(TeamFeld::ClubNr));
    const bool isClubNews = !lineOfLastImport || line.Texts(TeamFeld::ClubNr, 3) !=
                                                     lineOfLastImport->Texts(TeamFeld::ClubNr, 3);
    if (isNew || (isClubStated && isClubNews)) {
        TeilnDB.FieldByName(Teiln::ClubNr).SetValue(ClubImport->TeamClubNr());
    }
    TeilnDB.FieldByName(Teiln::KatNr).SetValue(KatDB.FieldByName(Kat::KatNr).Value());
}

void TQVRptMldImportForm::LogTeamChange(const char* what, const QString& item) {
    if (!teamText_.isEmpty()) LogChange("Staffeln", what, teamText_ + ": " + item);
}

void TQVRptMldImportForm::LogChangedTeamFields() {
    if (TeilnDB.State() == dsInsert) return;
    const auto logChange = [&](const char* name, const char* what, const auto& textOf) {
        const TField& field = TeilnDB.FieldByName(name);
        if (field.Value() == field.OldValue()) return;
        LogTeamChange(what, textOf(field.OldValue()) + " -> " + textOf(field.Value()));
    };
    if (TeilnDB.FieldByName(Teiln::StartNr).OldValue().toInt() > 0) {
        logChange(Teiln::StartNr, "Startnummer geaendert", [](const QVariant& startNr) {
            return startNr.isNull() ? QString("-") : startNr.toString();
        });
    }
    logChange(Teiln::KatNr, "Kategorie geaendert",
              [this](const QVariant& katNr) { return GetKatKurz(katNr, KatDB); });
    logChange(Teiln::ClubNr, "Verein geaendert",
              [this](const QVariant& clubNr) { return GetClubText(clubNr, ClubDB, true); });
    logChange(Teiln::AKKen, "AK geaendert",
              [](const QVariant& ak) { return QString(ak.toBool() ? "X" : "-"); });
    logChange(Teiln::StBez, "Bezeichnung geaendert",
              [](const QVariant& stBez) { return '"' + stBez.toString() + '"'; });
    KatDB.Locate(Kat::KatNr, TeilnDB.FieldByName(Teiln::KatNr).Value());
}

// --- Its runners ---

// Adds an empty runner for each leg that had a runner in the last import and has none now.
static void AddVacatedLegs(std::vector<TRunnerFields>& runners,
                           const std::vector<TRunnerFields>& former, int legs) {
    if (runners.empty()) return; // the line contains no runners at all
    for (const TRunnerFields& formerRunner : former) {
        const auto isThere = [&](const TRunnerFields& runner) {
            return runner.Leg == formerRunner.Leg;
        };
        const bool hadPlace = formerRunner.XtraNr == 0 && IsInRange(formerRunner.Leg, 1, legs);
        if (!hadPlace || std::ranges::any_of(runners, isThere)) continue;
        TRunnerFields& emptyRunner = runners.emplace_back();
        emptyRunner.Leg = formerRunner.Leg;
        emptyRunner.Name = MLText("N.N.");
    }
}

std::vector<int> TQVRptMldImportForm::ImportRunnersAndGetRejected(
    const TImportLine& line, const std::optional<TImportLine>& lineOfLastImport, bool isNew) {
    std::vector<TRunnerFields> runners = RunnersOf(line, FirstRunnerField()), formerRunners;
    const auto listed = std::ssize(runners);
    if (lineOfLastImport) formerRunners = RunnersOf(*lineOfLastImport, FirstRunnerField());
    AddVacatedLegs(runners, formerRunners, KatDB.FieldByName(Kat::AnzL).AsInteger());
    const auto isWritten = [&](const QString& runner, const std::function<void()>& write) {
        const QString reason = CatchRejection("Laeufer wurde nicht importiert", write);
        if (reason.isEmpty()) return true;
        Tables.Cancel();
        ++TeilnStCounts.Fehler;
        WriteErrorLine((runner.isEmpty() ? QString() : runner + ": ") + line.Raw(), reason);
        return false;
    };
    std::optional<TRunnerWriter> writer;
    isWritten({}, [&] {
        writer.emplace(KatDB, TeilnDB, TeilnStDB, *Staffeln, *this, isNew ? QString() : teamText_,
                       runners);
        if (lineOfLastImport) writer->SetFormerRunners(formerRunners);
        writer->AdjustTeamToKatAndListOrder();
    });
    std::vector<int> rejected;
    for (int i = 0; i < std::ssize(runners); ++i) {
        const TRunnerFields& runner = runners[i];
        if (writer && isWritten(NameAndChipNr(runner, runner.ChipNr),
                                [&] { ImportRunner(*writer, runner); })) {
            ++(isNew ? TeilnStCounts.Inserts : TeilnStCounts.Updates);
        } else if (i < listed) {
            rejected.push_back(i);
        }
    }
    ImportFehler += !rejected.empty();
    return rejected;
}

void TQVRptMldImportForm::ImportRunner(TRunnerWriter& writer, const TRunnerFields& runner) {
    if (writer.Write(runner)) UpdateChipNr(ChipDB, TeilnStDB);
}

// --- Afterwards ---

void TQVRptMldImportForm::LogMissingTeams() {
    if (!lastEntries_) return;
    std::set<int> listed;
    for (int line = 0; line < finder_.Count(); ++line) {
        if (finder_.Team(line)) listed.insert(finder_.Team(line)->IdNr);
    }
    std::vector<TTeamIdentity> others = finder_.Teams();
    std::erase_if(others, [&](const TTeamIdentity& team) {
        return team.ClubNr == VakantClubNr || listed.contains(team.IdNr);
    });
    for (const int index : FindTeams(lastEntries_->MissingTeamsIfFew(), others)) {
        if (index < 0 || !TeilnDB.Locate(Teiln::IdNr, others[index].IdNr)) continue;
        // Adds a runner's name, since several teams of a club may have the same designation.
        const bool hasRunner = TeilnStDB.Locate(TeilnSt::StIdNr, others[index].IdNr);
        LogChange("Staffeln", "nicht mehr in der Liste, bleibt",
                  TeamText() + (hasRunner ? ": " + LastAndFirstName(TeilnStDB) : QString()));
    }
}

void TQVRptMldImportForm::CollectKatChangeWarnings() {
    for (TeilnDB.First(); !TeilnDB.Eof(); TeilnDB.Next()) {
        const int katNr = TeilnDB.FieldByName(Teiln::KatNr).AsInteger();
        const auto* const former =
            raceBefore_.Race.Team(TeilnDB.FieldByName(Teiln::IdNr).AsInteger());
        if (!former || katNr == former->KatNr) continue;
        const QString team = GetStartNrAndTeamBez(TeilnDB, ClubDB) + ": ";
        if (former->Legs.HasAnyZiel()) {
            const TRaceKat* const kat = raceBefore_.Race.Kat(katNr); // nullptr for a new class
            KatChangeList += team + KatAndStartText(former->KatNr, KatDB) + " -> " +
                             KatAndStartText(katNr, KatDB);
            if (kat && kat->HatRestart()) {
                KatChangeList.back() += ". " + MLText(NeustartBerechnenText);
            }
        }
        if (WouldRunOtherBahnInKat(raceBefore_, *former, katNr)) {
            OtherBahnList += team + former->KatKurz() + " -> " + GetKatKurz(katNr, KatDB);
        }
    }
}

void TQVRptMldImportForm::AfterImport() {
    LogMissingTeams();
    if (lastEntries_) WriteLastLinesFile(*lastEntries_);
    RunStepsInBatches(1, [this](int) {
        followUp_->Apply(TeilnDB, KatDB);
        // A team with a new bib number gets the forkings of that number.
        kombis_->RestoreKombisOfStartNrs();
    });
    for (TKarteiTable* table : {&TeilnDB, &TeilnStDB}) table->Refresh();
    CollectKatChangeWarnings();
    StartNrFehlerList = DuplicateStartNrs(TeilnDB);
    ChipNrFehlerList = DuplicateChipNrs(TeilnStDB);
}

void TQVRptMldImportForm::WriteTotals() {
    WriteCountLine("Laeufers", TeilnStCounts);
    WriteCountLine("Teilnehmer-Adressen", TeilnStAdrCounts);
    ReportWriter.WriteLeer();
    WriteCaptionLine("Eingefuegt", "Gefunden", "Fehlers");
    WriteCountLine("Vereine", ClubImport->ClubCounts);
    WriteCountLine("Vereins-Adressen", ClubImport->AdressCounts);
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
    WriteTeamWarnings();
}

void TQVRptMldImportForm::WriteTeamWarnings() {
    if (!KatChangeList.isEmpty()) {
        WriteTextList("Staffeln mit Zielzeiten in einer anderen Kategorie", KatChangeList,
                      AllItems);
    }
    if (!OtherBahnList.isEmpty()) {
        WriteTextList("Staffeln, deren gedruckte Karten und Kombinationen in der neuen Kategorie "
                      "nicht gelten",
                      OtherBahnList, AllItems);
    }
    if (!NewStartgeldList.isEmpty()) {
        WriteTextList("Staffeln: Startgeld geaendert", NewStartgeldList, AllItems);
    }
    if (!PartialPaymentList.isEmpty()) {
        WriteTextList("Staffeln: In der Datei ist erst ein Teil des Startgelds bezahlt",
                      PartialPaymentList, AllItems);
    }
}
