#include "entries/import/QVRptImportTeilnehmer.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/QVZeiten.h"
#include "data/rules/ReserveTeiln.h"
#include "entries/import/QVImportTeilnehmer.h"
#include "entries/import/QVMldImport.h"
#include "framework/basics/AllgemeinText.h"
#include "imports/NumberedRecords.h"
#include "platform/IniFile.h"

using TRun = TQVRptImportTeilnehmerForm;

TRun::TQVRptImportTeilnehmerForm(QWidget* owner)
    : TQVRptMldImportForm(owner, "QVRptImportTeilnehmerForm",
                          {"Staffeln importieren", 7040001, 7040}) {
    txImportResult = "Teilnehmers";
    HasFixedColumns = true;
    GroupColumns = TRunnerFields::Count;
}

void TRun::ReadSettings() {
    TQVRptMldImportForm::ReadSettings();
    MldMitArchiv = false;
    const IniFile ini(GetReportIniDateiName());
    ImportKatNeu = ini.ReadBool(MldImportKey::Section, MldImportKey::ClassNew, true);
    ZeitFormat = ReadImportZeitFormat(ini);
}

// --- Before the lines ---

void TRun::InitImport() {
    TQVRptMldImportForm::InitImport();
    katLegs_.clear();
    ClubCounts = {};
    TeilnZeitFehler = 0;
    ClubAbkFehlerList.clear();
}

bool TRun::DeletesOldData() const {
    return ImportKatNeu || TQVRptMldImportForm::DeletesOldData();
}

static QStringList TeamZeiten(const TImportLine& line) {
    return {line.Text(TeamFeld::Start), line.Text(TeamFeld::Zeit), line.Text(TeamFeld::GutZeit),
            line.Text(TeamFeld::StrafZeit)};
}

void TRun::CheckTeam(const TImportLine& line) {
    const QScopedValueRollback uncounted(TeilnZeitFehler);
    if (line.Int(TeamFeld::ClubNr) < 0) Reject("Verein unbekannt");
    if (line.Int(TeamFeld::KatNr) < 0) Reject("Kategorie unbekannt");
    CheckZeiten(TeamZeiten(line));
    FindTeamFor(TeilnDB, ImportHandler, line);
}

void TRun::BeforeImport() {
    for (const QString& text : Zeilen.mid(1)) {
        const TImportLine line = Split(text);
        katLegs_[line.Int(TeamFeld::KatNr)].AddTeam(line, ZeitFormat);
    }
    DeleteOldData(ImportKatNeu ? QStringList{Kat::Table} : QStringList());
    if (ImportKatNeu && TeilnDB.Locate(Teiln::KatNr, ReserveKatNr)) CheckReserveKat(KatDB);
}

// --- Classes. As clubs do, they stay when their line is refused later ---

void TRun::AppendKat(const TImportLine& line) {
    const int katNr = line.Int(TeamFeld::KatNr);
    const int anzL = line.Int(TeamFeld::AnzL);
    if (!IsInRange(anzL, 1, MaxLegs)) Reject("Kategorie unbekannt");
    const QString named = line.Text(TeamFeld::KatKurz);
    const bool isRenamed = !IsKatKurzFree(KatDB, named);
    const QString kurz = isRenamed ? ImportName(katNr) : named;
    KatDB.Append();
    InitKatRec(KatDB);
    const std::pair<const char*, QVariant> values[]{
        {Kat::KatNr, katNr},
        {Kat::KatKurz, kurz},
        {Kat::KatLang, line.Text(TeamFeld::KatLang)},
        {Kat::AnzL, anzL},
        {Kat::StartZ1, ReadZeit(line.Text(TeamFeld::Start), ZeitFormat).value_or(Zeit::Keine)},
    };
    for (const auto& [field, value] : values) KatDB.FieldByName(field).SetValue(value);
    katLegs_[katNr].WriteTo(KatDB);
    KatDB.Post();
    if (isRenamed) KatKurzFehlerList += QString::number(katNr) + ' ' + kurz;
}

// --- The lines ---

// The team stays when a runner is refused, and so do the runners before him.
void TRun::ImportLine(const TImportLine& line) {
    TTeamTarget target = ttUntouched;
    const bool isAccepted = TryLine(line.Raw(), "Staffel wurde nicht importiert", [&] {
        FindOrAppend(
            ClubDB, Club::ClubNr, line.Int(TeamFeld::ClubNr), ClubCounts, "Verein unbekannt", [&] {
                ClubAbkFehlerList += AppendNamedClub(ClubDB, InitClubRec, line, TeamFeld::ClubNr);
            });
        FindOrAppend(KatDB, Kat::KatNr, line.Int(TeamFeld::KatNr), KatCounts, "Kategorie unbekannt",
                     [&] { AppendKat(line); });
        CheckZeiten(TeamZeiten(line));
        target = FindTeamFor(TeilnDB, ImportHandler, line);
        if (target != ttUntouched) WriteTeam(line, target == ttNew);
        ++(target == ttNew ? ImportInserts : ImportUpdates);
    });
    if (!isAccepted || target == ttUntouched) return;
    const auto runners = [&] { WriteRunners(line, target == ttNew); };
    if (TryLine(line.Raw(), "Laeufer wurde nicht importiert", runners)) CompareGesamtzeit(line);
}

void TRun::CheckZeiten(const QStringList& texts) {
    for (const QString& text : texts) {
        if (ReadZeit(text, ZeitFormat)) continue;
        ++TeilnZeitFehler;
        Reject("Zeitformat fehlerhaft");
    }
}

void TRun::WriteTeam(const TImportLine& line, bool isNew) {
    EditTeam(TeilnDB, isNew);
    SetTeamFields(TeilnDB, line);
    const std::pair<const char*, QVariant> values[]{
        {Teiln::ClubNr, line.Int(TeamFeld::ClubNr)},
        {Teiln::KatNr, line.Int(TeamFeld::KatNr)},
        {Teiln::GutZeit, ReadZeit(line.Text(TeamFeld::GutZeit), ZeitFormat).value()},
        {Teiln::StrafZeit, ReadZeit(line.Text(TeamFeld::StrafZeit), ZeitFormat).value()},
        {Teiln::NCKommentar, line.Text(TeamFeld::NCKommentar)},
    };
    for (const auto& [field, value] : values) TeilnDB.FieldByName(field).SetValue(value);
    PostTeam(TeilnDB);
}

void TRun::WriteRunners(const TImportLine& line, bool isNew) {
    TRunnerWriter writer(KatDB, TeilnDB, TeilnStDB);
    for (const TRunnerFields& runner : RunnersOf(line)) {
        CheckZeiten({runner.Start, runner.Ziel, runner.Zeit});
        writer.Write(runner);
        WriteImportedResult(runner, ZeitFormat, KatDB, TeilnDB, TeilnStDB);
        if (!isNew) UpdateChipNr(ChipDB, TeilnStDB);
    }
}

// It is calculated, and comes out wrong when the class here lacks a restart or starts at another
// time.
void TRun::CompareGesamtzeit(const TImportLine& line) {
    const int expected = ReadZeit(line.Text(TeamFeld::Zeit), ZeitFormat).value();
    if (expected == Zeit::Keine) return;
    bool notstart;
    TWKZeit gesamt =
        TQVZeiten(AktWK()->NullZeit, TeilnDB, KatDB).CalcGesamtzeit(MaxLegs, notstart, ZeitFormat);
    gesamt.RoundTime();
    if (gesamt.Wert != expected) WriteErrorLine(line.Raw(), "Gesamtzeit weicht von der Datei ab");
}

// --- Afterwards ---

void TRun::WriteTotals() {
    WriteCountLine("Zeitformat fehlerhaft", -1, -1, TeilnZeitFehler);
    ReportWriter.WriteLeer();
    WriteCaptionLine("Eingefuegt", "Gefunden", "Fehlers");
    WriteCountLine("Vereine", ClubCounts);
    WriteCountLine("Kategorien", KatCounts);
    ReportWriter.WriteLeer();
}

void TRun::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteNumberList("Staffeln: doppelte Startnummern", StartNrFehlerList);
    WriteNumberList("Doppelte Chipnummern", ChipNrFehlerList);
    WriteTextList("Vereine: Bezeichnung geaendert", ClubAbkFehlerList);
    WriteTextList("Kategorien: Kurzbezeichnung geaendert", KatKurzFehlerList);
}
