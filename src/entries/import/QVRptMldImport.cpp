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
#include "entries/rules/Meldungen.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "framework/tabledb/DBKeys.h"
#include "imports/FeeTexts.h"
#include "imports/StatedFields.h"
#include "platform/files/IniFile.h"
#include "tables/dataset/RecordReader.h"

TQVRptMldImportForm::TQVRptMldImportForm(QWidget* owner)
    : TQVRptMldImportForm(owner, "QVRptMldImportForm", {"Meldungen importieren", Command, 2140}) {
    HasFixedColumns = true;
    GroupColumns = TRunnerFields::Count;
}

TQVRptMldImportForm::TQVRptMldImportForm(QWidget* owner, const char* name, const TImportInfo& info)
    : TOLRptImportBaseForm(owner, name, info) {
    txImportResult = "Staffeln";
    AsksReplaced = true;
    HasEntries = true;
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

TVerluste TQVRptMldImportForm::CountDeletion() {
    TVerluste verluste = StaffelVerluste(Daten(), [](int) { return true; });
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

void TQVRptMldImportForm::ForgetDeletion() {
    TOLRptImportBaseForm::ForgetDeletion();
    ImportClubNeu = false;
}

int TQVRptMldImportForm::CountDoubles() {
    const std::vector<int> teams = TeamsOfLines();
    return static_cast<int>(std::ranges::count_if(teams, [](int team) { return team != 0; }));
}

// Also where the action doesn't look for them.
std::vector<int> TQVRptMldImportForm::TeamsOfLines() {
    TImportHandler settings = ImportHandler;
    settings.ImportAction = iaAdd;
    TTeamFinder finder(TeilnDB, TeilnStDB, settings);
    const std::vector<std::optional<TTeamSigns>> lines = FileSigns();
    finder.Begin(lines);
    std::vector<int> teams;
    for (int line = 0; line < std::ssize(lines); ++line) teams.push_back(finder.TeamOf(line));
    return teams;
}

QString TQVRptMldImportForm::WayOut(const QString& reason) const {
    if (reason == "Kategorie unbekannt") {
        return "Legen Sie die Kategorien der Datei zuerst an, oder importieren Sie eine "
               "Kategorienliste.";
    }
    const QStringList missing{"Startnummer fehlt", "Melde Id fehlt"};
    const QStringList unknown{"Startnummer unbekannt", "Melde Id unbekannt"};
    if (missing.contains(reason)) return "Waehlen Sie \"Alle neu hinzufuegen\".";
    return unknown.contains(reason) ? AddMissingText : QString();
}

void TQVRptMldImportForm::InitImport() {
    TeilnStCounts = TeilnStAdrCounts = KatCounts = {};
    Adressen = {};
    unchanged_ = 0;
    formerKats_.clear();
    StartNrFehlerList = ChipNrFehlerList = KatKurzFehlerList = {};
    StartgeldBleibtList = StartgeldNeuList = TeilzahlungList = {};
    KatWechselList = AndereBahnList = {};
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

std::vector<TImportLine> TQVRptMldImportForm::TeamLines() {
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
    if (!FindKatOfTeam(KatDB, line)) Reject("Kategorie unbekannt");
}

bool TQVRptMldImportForm::AcceptFile() {
    if (!DeletesFirst()) return true;
    std::vector<TImportLine> lines = TeamLines();
    std::erase_if(lines, [this](const TImportLine& line) { return !AcceptLine(line); });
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
    deletedTeams_.clear();
    movedLines_.reset();
    former_ = ReadWettkampfStand(*AktWK());
    folgen_.emplace(TeilnDB, DeletesFirst() ? std::set<int>() : TeamsWithRun());
    if (DeletesFirst()) {
        deletedTeams_ = TeamsOfLines();
        if (IsOwnList()) movedLines_.emplace(Daten().aktWKVerz, Command);
        DeleteOldData();
        folgen_->ForgetVakant();
    }
    kombis_.emplace(*Staffeln);
    ReadLastLines();
    if (lastLines_ && DeletesFirst()) lastLines_->Clear();
    finder_.Begin(FileSigns(), FormerSigns());
    if (lastLines_) ClubImport->Former = lastLines_->Clubs(finder_, TeamLines(), TeilnDB, ClubDB);
}

// --- What is known of the teams ---

// Their results may be others in another class, or be there only then.
std::set<int> TQVRptMldImportForm::TeamsWithRun() {
    std::set<int> readers, teams;
    for (TRecordReader card(ChipDB, QStringList{Chip::IdNr}); card.Next();) {
        readers.insert(card.Value(0).toInt());
    }
    for (const auto& [idNr, team] : former_.Race.Teams) {
        const bool isRead = std::ranges::any_of(
            team.Runners, [&](const auto& runner) { return readers.contains(runner.IdNr); });
        if (isRead || team.Legs.HasZiel()) teams.insert(idNr);
    }
    return teams;
}

void TQVRptMldImportForm::ReadLastLines() {
    lastLines_.reset();
    if (IsOwnList()) return;
    lastLines_.emplace(Daten().aktWKVerz, Info.ReportId, IsXMLImport(), TeilnStDB);
}

// Also of a line whose class or club isn't here.
TTeamSigns TQVRptMldImportForm::SignsOf(const TImportLine& line) {
    const auto numberOf = [](std::optional<int> found, const QStringList& said) -> QVariant {
        if (found) return *found;
        return said.join(QString()).isEmpty() ? QVariant() : TTeamSigns::NotHere;
    };
    TTeamSigns signs{.IsVakant = IsVakantName(line.Text(TeamFeld::ClubTexts + 1)),
                     .IsOwn = line.IsOwn(),
                     .HasStartNrs = line.States(TeamFeld::StartNr)};
    const QStringList club = line.Texts(TeamFeld::ClubNr, 3), kat = line.Texts(TeamFeld::KatNr, 3);
    signs.ClubNr = numberOf(FindNamedClub(ClubDB, line.Int(TeamFeld::ClubNr), club[1], club[2]),
                            club[0] == "0" ? club.mid(1) : club);
    // A vacant place waits for any team.
    if (signs.ClubNr == VakantClubNr || signs.IsVakant) signs.ClubNr = {};
    signs.KatNr = numberOf(FindKatOfTeam(KatDB, line), kat);
    signs.StBez = AsStored(TeilnDB.FieldByName(Teiln::StBez), line.Text(TeamFeld::StBez));
    signs.EntryIdNr = line.Int(TeamFeld::EntryIdNr);
    signs.StartNr = line.Int(TeamFeld::StartNr);
    for (const TRunnerFields& runner : RunnersOf(line, FirstRunner())) {
        signs.AddRunner(::SignsOf(runner, TeilnStDB));
    }
    return signs;
}

std::vector<std::optional<TTeamSigns>> TQVRptMldImportForm::FileSigns() {
    std::vector<std::optional<TTeamSigns>> signs;
    for (const TImportLine& line : TeamLines()) {
        signs.push_back(AcceptLine(line) ? std::optional(SignsOf(line)) : std::nullopt);
    }
    return signs;
}

std::map<TLastTeam, TTeamSigns> TQVRptMldImportForm::FormerSigns() {
    std::map<TLastTeam, TTeamSigns> signs;
    if (!lastLines_) return signs;
    for (const auto& [team, lines] : lastLines_->All()) {
        signs[team] = SignsOf(TImportLine(lines.front()));
        signs[team].HasGone = lastLines_->HasGone(team);
    }
    return signs;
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
    return ::TeamText(TeilnDB, ClubDB);
}

// --- The lines ---

void TQVRptMldImportForm::ImportTempLines() {
    enum { NextIsClub, ClubAccepted, ClubRefused } state = NextIsClub;
    RunSteps(static_cast<int>(Zeilen.size()), [&](int index) {
        const TImportLine line = Split(Zeilen[index]);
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
    if (line.IsEmpty()) return; // spreadsheets leave such rows
    TTeamFinder::TTarget target = TTeamFinder::ttUntouched;
    std::optional<TImportLine> former;
    const bool isAccepted = TryLine(line.Raw(), "Staffel wurde nicht importiert", [&] {
        if (!FindKat(line)) {
            ++KatCounts.Fehler;
            Reject("Kategorie unbekannt");
        }
        ++KatCounts.Updates;
        if (!IsXMLImport() && !ClubImport->ImportClubFields(line, TeamFeld::ClubNr)) {
            Reject("Verein unbekannt");
        }
        target = FindTeam(line);
        if (target == TTeamFinder::ttNew || target == TTeamFinder::ttFound) {
            former = FormerLine();
            const TImportLine news = former ? line.NewsSince(*former) : line;
            EditTeam(TeilnDB, target == TTeamFinder::ttNew);
            SetTeamFields(TeilnDB, news);
            SetTeamKeys(line, former);
            SetStartgeld(line, former && IsFeeNews(news, *former));
            SetBezahlt(line);
            PostTeam(TeilnDB);
        }
        ++(target == TTeamFinder::ttNew ? ImportInserts : ImportUpdates);
    });
    const bool isWritten = target == TTeamFinder::ttNew || target == TTeamFinder::ttFound;
    if (isAccepted && isWritten) WriteRunners(line, former, target == TTeamFinder::ttNew);
}

// --- The team ---

// A class that the desk has renamed since, or merged with another, is where all its teams were
// before this list, which may take some out of it.
int TQVRptMldImportForm::KatOfTeams(const QStringList& kat) const {
    std::set<int> katNrs;
    for (const auto& [idNr, last] : finder_.TeamsWithFormer()) {
        const TRaceTeam* const team = former_.Race.Team(idNr);
        if (team && lastLines_->Team(last).Texts(TeamFeld::KatNr, 3) == kat) {
            katNrs.insert(team->KatNr);
        }
    }
    return katNrs.size() == 1 ? *katNrs.begin() : 0;
}

bool TQVRptMldImportForm::FindKat(const TImportLine& line) {
    if (FindKatOfTeam(KatDB, line)) return true;
    if (!lastLines_) return false;
    const QStringList kat = line.Texts(TeamFeld::KatNr, 3);
    const auto [known, isFirst] = formerKats_.try_emplace(kat);
    if (isFirst) known->second = KatOfTeams(kat);
    if (!KatDB.Locate(Kat::KatNr, known->second)) return false;
    if (isFirst) {
        TellChange("Kategorien", StaysHere,
                   GetKatKurz(known->second, KatDB) + " (" + kat.mid(1).join(' ').trimmed() + ')');
    }
    return true;
}

TTeamFinder::TTarget TQVRptMldImportForm::FindTeam(const TImportLine& line) {
    const TTeamFinder::TTarget target = finder_.Find(ImportAnz - 1);
    teamText_ = target == TTeamFinder::ttNew ? QString() : TeamText();
    formerRecords_ = {};
    if (target == TTeamFinder::ttFound) {
        formerRecords_ = RecordsOf(TeilnDB.FieldByName(Teiln::IdNr).AsInteger());
    }
    if (target == TTeamFinder::ttWithdrawn) {
        ++unchanged_;
        QString club = GetClubText(ClubImport->TeamClubNr(), ClubDB, true);
        // No bill has what was paid after it.
        const TLastTeam last = finder_.LastOf(ImportAnz - 1);
        const TImportLine former = lastLines_->Team(last);
        const double news =
            AmountOf(line.Text(TeamFeld::Bezahlt)) - AmountOf(former.Text(TeamFeld::Bezahlt));
        if (news > 0) club += ", " + MLText("Bezahlt") + ' ' + FeeText(news);
        TellWithdrawn(*this, TeilnDB, ClubDB, last.IdNr, club);
    }
    return target;
}

std::optional<TImportLine> TQVRptMldImportForm::FormerLine() const {
    const bool onlyNewsCount = lastLines_ && ImportHandler.ImportAction == iaAddUpdate;
    if (!onlyNewsCount || !finder_.FormerOf(ImportAnz - 1)) return {};
    return lastLines_->Team(finder_.LastOf(ImportAnz - 1));
}

// A team that was found without its number keeps it.
void TQVRptMldImportForm::SetTeamKeys(const TImportLine& line,
                                      const std::optional<TImportLine>& former) {
    const bool isNew = TeilnDB.State() == dsInsert;
    const bool isByEntry = ImportHandler.ImportIdentField == Teiln::EntryIdNr;
    if (!isNew && line.Int(isByEntry ? TeamFeld::EntryIdNr : TeamFeld::StartNr) < 1) {
        TField& number = TeilnDB.FieldByName(ImportHandler.ImportIdentField);
        number.SetValue(number.OldValue());
    }
    // Whoever was entered anew has none.
    if (TeilnDB.FieldByName(Teiln::EntryIdNr).IsNull()) {
        TStatedFields(TeilnDB, line).Int(Teiln::EntryIdNr, TeamFeld::EntryIdNr);
    }
    CheckStartNr(line);
    const QVariant fileKatNr = KatDB.FieldByName(Kat::KatNr).Value();
    // Other numbers or names of the same club or class are none.
    const auto isNews = [&](int first, QVariant TTeamSigns::*record) {
        if (!former || line.Texts(first, 3) == former->Texts(first, 3)) return !former;
        const QStringList names = line.Texts(first + 1, 2);
        if (names == former->Texts(first + 1, 2) && !names.join(QString()).isEmpty()) return false;
        const QVariant now = SignsOf(line).*record;
        return now == TTeamSigns::NotHere || now != finder_.FormerOf(ImportAnz - 1)->*record;
    };
    TField& clubNr = TeilnDB.FieldByName(Teiln::ClubNr);
    const bool isClubStated =
        ClubImport->aktClubNr >= 0 || (line.IsOwn() && line.States(TeamFeld::ClubNr));
    if (isNew || (isClubStated && isNews(TeamFeld::ClubNr, &TTeamSigns::ClubNr))) {
        clubNr.SetValue(ClubImport->TeamClubNr());
    } else if (isClubStated && clubNr.Value() != ClubImport->TeamClubNr()) {
        TellTeam(StaysHere, GetClubText(clubNr.Value(), ClubDB, true) + " (" +
                                GetClubText(ClubImport->TeamClubNr(), ClubDB, true) + ')');
    }
    const QString katKurz = line.Text(TeamFeld::KatKurz); // a misspelt one, or a former one
    if (line.IsOwn() && !katKurz.isEmpty() && !IsKatCalled(KatDB, katKurz, {})) {
        TellTeam(StaysHere, GetKatKurz(fileKatNr, KatDB) + " (" + katKurz + ')');
    }
    TField& katNr = TeilnDB.FieldByName(Teiln::KatNr);
    if (isNew || isNews(TeamFeld::KatNr, &TTeamSigns::KatNr)) {
        katNr.SetValue(fileKatNr);
    } else if (katNr.Value() != fileKatNr) {
        TellTeam(StaysHere,
                 GetKatKurz(katNr.Value(), KatDB) + " (" + GetKatKurz(fileKatNr, KatDB) + ')');
    }
    const TField& stBez = TeilnDB.FieldByName(Teiln::StBez);
    const QString fileBez = AsStored(stBez, line.Text(TeamFeld::StBez));
    if (!line.IsOwn() && !fileBez.isEmpty() && fileBez != stBez.AsString()) {
        TellTeam(StaysHere, stBez.AsString() + " (" + fileBez + ')');
    }
    TellTeamChanges();
    KatDB.Locate(Kat::KatNr, katNr.Value());
}

// One that another team has isn't given twice.
void TQVRptMldImportForm::CheckStartNr(const TImportLine& line) {
    TField& startNr = TeilnDB.FieldByName(Teiln::StartNr);
    const bool isNew = TeilnDB.State() == dsInsert;
    const int wanted = startNr.AsInteger(), old = isNew ? 0 : startNr.OldValue().toInt();
    if (wanted < 1 || wanted == old || finder_.TakeStartNr(wanted)) return;
    startNr.SetValue(isNew ? QVariant() : startNr.OldValue());
    if (isNew || (old > 0 && !finder_.TakeStartNr(old))) {
        startNr.SetValue(GetNextIdNr(TeilnDB, Teiln::StartNr, 1));
        finder_.TakeStartNr(startNr.AsInteger());
    }
    WriteErrorLine(line.Raw(), "Startnummer geaendert");
}

void TQVRptMldImportForm::TellTeam(const char* what, const QString& item) {
    if (!teamText_.isEmpty()) TellChange("Staffeln", what, teamText_ + ": " + item);
}

void TQVRptMldImportForm::TellTeamChanges() {
    if (TeilnDB.State() == dsInsert) {
        if (finder_.LastOf(ImportAnz - 1).IdNr > 0) {
            TellChange("Staffeln", "hier geloescht, wieder da", TeamText());
        }
        if (finder_.HasStartNrs() && TeilnDB.FieldByName(Teiln::StartNr).AsInteger() < 1) {
            TellChange("Staffeln", "neu, noch ohne Startnummer", TeamText());
        }
        return;
    }
    const auto tell = [&](const char* name, const char* what, const auto& textOf) {
        const TField& field = TeilnDB.FieldByName(name);
        if (field.Value() == field.OldValue()) return;
        TellTeam(what, textOf(field.OldValue()) + " -> " + textOf(field.Value()));
    };
    if (TeilnDB.FieldByName(Teiln::StartNr).OldValue().toInt() > 0) {
        tell(Teiln::StartNr, "Startnummer geaendert", [](const QVariant& startNr) {
            return startNr.isNull() ? QString("-") : startNr.toString();
        });
    }
    tell(Teiln::KatNr, "Kategorie geaendert",
         [this](const QVariant& katNr) { return GetKatKurz(katNr, KatDB); });
    tell(Teiln::ClubNr, "Verein geaendert",
         [this](const QVariant& clubNr) { return GetClubText(clubNr, ClubDB, true); });
    tell(Teiln::AKKen, "AK geaendert",
         [](const QVariant& ak) { return QString(ak.toBool() ? "X" : "-"); });
    tell(Teiln::StBez, "Bezeichnung geaendert",
         [](const QVariant& stBez) { return '"' + stBez.toString() + '"'; });
}

// --- Its runners ---

// One who is refused costs nobody else his place.
void TQVRptMldImportForm::WriteRunners(const TImportLine& line,
                                       const std::optional<TImportLine>& former, bool isNew) {
    const int team = TeilnDB.FieldByName(Teiln::IdNr).AsInteger();
    const int deleted = movedLines_ ? deletedTeams_.at(ImportAnz - 1) : 0;
    if (deleted > 0) movedLines_->Renumber(deleted, team);
    const std::vector<TRunnerFields> runners = RunnersOf(line, FirstRunner());
    std::vector<TPlacedRunner> placed;
    TLastEntries::TPlaces refused; // in the line
    std::optional<TRunnerWriter> writer;
    const auto refuse = [&](const QString& reason) {
        Tables.Cancel();
        ++TeilnStCounts.Fehler;
        WriteErrorLine(line.Raw(), reason);
    };
    QString reason = TryImport("Laeufer wurde nicht importiert", [&] {
        writer.emplace(KatDB, TeilnDB, TeilnStDB, *Staffeln, Adressen, *this,
                       isNew ? QString() : teamText_, runners);
        placed =
            writer->Place(former ? std::optional(RunnersOf(*former, FirstRunner())) : std::nullopt);
    });
    bool areAccepted = reason.isEmpty();
    if (!areAccepted) refuse(reason);
    for (int i = 0; i < std::ssize(placed); ++i) {
        reason = TryImport("Laeufer wurde nicht importiert",
                           [&] { WriteRunner(*writer, placed[i], isNew); });
        if (reason.isEmpty()) {
            TeilnStCounts.Inserts += isNew;
        } else {
            refused.insert(i);
            refuse(reason);
        }
    }
    writer.reset();
    if (!isNew) CountChanges(team);
    areAccepted = areAccepted && refused.empty();
    if (!areAccepted) ++ImportFehler;
    // Those who were refused are still news the next time.
    if (lastLines_ && (!placed.empty() || runners.empty())) {
        lastLines_->TellTeam(finder_, ImportAnz - 1, team, line, refused, clubLine_);
    }
}

TQVRptMldImportForm::TTeamRecords TQVRptMldImportForm::RecordsOf(int team) {
    TTeamRecords records;
    if (TeilnDB.Locate(Teiln::IdNr, team)) records[0] = TeilnDB.RecordHash();
    TeilnStDB.SetRange({team}, {team});
    for (TeilnStDB.First(); !TeilnStDB.Eof(); TeilnStDB.Next()) {
        records[TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger()] = TeilnStDB.RecordHash();
    }
    TeilnStDB.CancelRange();
    return records;
}

// Most of a list that comes again is as it was.
void TQVRptMldImportForm::CountChanges(int team) {
    const TTeamRecords records = RecordsOf(team);
    if (records == formerRecords_) ++unchanged_;
    for (const auto& [idNr, hash] : records) {
        if (idNr > 0 && formerRecords_[idNr] != hash) ++TeilnStCounts.Updates;
    }
}

void TQVRptMldImportForm::WriteRunner(TRunnerWriter& writer, const TPlacedRunner& runner,
                                      bool isNew) {
    const bool isWritten = writer.Write(runner).has_value();
    if (isWritten && !isNew) UpdateChipNr(ChipDB, TeilnStDB);
}

// --- Afterwards ---

void TQVRptMldImportForm::TellMissing() {
    for (const TLastTeam team : finder_.MissingTeams()) {
        if (finder_.HasWithdrawn(team) || !TeilnDB.Locate(Teiln::IdNr, team.IdNr)) continue;
        // Before there are start numbers a club may have the same team in two classes.
        const QString kat = GetKatKurz(TeilnDB.FieldByName(Teiln::KatNr).Value(), KatDB);
        TellChange("Staffeln", "nicht mehr in der Liste, bleibt", TeamText() + " (" + kat + ')');
    }
}

void TQVRptMldImportForm::ListKatWechsel() {
    for (TeilnDB.First(); !TeilnDB.Eof(); TeilnDB.Next()) {
        const int katNr = TeilnDB.FieldByName(Teiln::KatNr).AsInteger();
        const auto* const former = former_.Race.Team(TeilnDB.FieldByName(Teiln::IdNr).AsInteger());
        if (!former || katNr == former->KatNr) continue;
        const QString team = GetStaffelText(TeilnDB, ClubDB) + ": ";
        if (former->Legs.HasZiel()) {
            KatWechselList +=
                team + KatStartText(former->KatNr, KatDB) + " -> " + KatStartText(katNr, KatDB);
        }
        if (HasAndereBahn(former_, *former, katNr)) {
            AndereBahnList += team + former->KatKurz() + " -> " + GetKatKurz(katNr, KatDB);
        }
    }
}

void TQVRptMldImportForm::AfterImport() {
    TellMissing();
    ImportUpdates -= unchanged_;
    if (lastLines_) SaveLastLines(lastLines_->Finish(finder_));
    if (movedLines_) SaveLastLines(*movedLines_);
    RunSteps(1, [this](int) {
        kombis_->Follow();
        folgen_->Follow(TeilnDB, KatDB);
    });
    for (TKarteiTable* table : {&TeilnDB, &TeilnStDB}) table->Refresh();
    ListKatWechsel();
    RunSteps(1, [this](int) { Adressen.Follow(TeilnStDB, *Staffeln, *this); });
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
    WriteTeamWarnings();
}

void TQVRptMldImportForm::WriteTeamWarnings() {
    if (!KatWechselList.isEmpty()) {
        WriteTextList("Staffeln mit Zielzeiten in einer anderen Kategorie", KatWechselList,
                      AllItems);
    }
    if (!AndereBahnList.isEmpty()) {
        WriteTextList("Staffeln, deren gedruckte Karten in der neuen Kategorie nicht gelten",
                      AndereBahnList, AllItems);
    }
    if (!StartgeldNeuList.isEmpty()) {
        WriteTextList("Staffeln: Startgeld geaendert", StartgeldNeuList, AllItems);
    }
    if (!StartgeldBleibtList.isEmpty()) {
        WriteTextList("Staffeln: Startgeld bleibt, die Datei hat ein anderes", StartgeldBleibtList,
                      AllItems);
    }
    if (!TeilzahlungList.isEmpty()) {
        WriteTextList("Staffeln: In der Datei ist erst ein Teil des Startgelds bezahlt",
                      TeilzahlungList, AllItems);
    }
}
