#include "entries/import/QVRptImportTeilnehmer.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/XtraLNr.h"
#include "entries/import/QVImportTeilnehmer.h"
#include "entries/import/QVMldImport.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/DatasetTexts.h"
#include "imports/NumberedRecords.h"
#include "imports/StatedFields.h"
#include "platform/files/IniFile.h"

TQVRptImportTeilnehmerForm::TQVRptImportTeilnehmerForm(QWidget* owner)
    : TQVRptMldImportForm(owner, "QVRptImportTeilnehmerForm",
                          {"Staffeln importieren", 7040001, 7040}) {
    txImportResult = "Teilnehmers";
    HasFixedColumns = true;
    ColumnsPerGroup = CSVColumnsPerRunner;
}

void TQVRptImportTeilnehmerForm::ReadSettings() {
    TQVRptMldImportForm::ReadSettings();
    MldMitArchiv = false;
    const IniFile ini(GetReportIniDateiName());
    ImportKatNeu = ini.ReadBool(MldImportKey::Section, MldImportKey::ClassNew, false);
    ZeitFormat = ReadImportZeitFormat(ini);
}

void TQVRptImportTeilnehmerForm::InitImportOptions() {
    TQVRptMldImportForm::InitImportOptions();
    ImportKatNeu = ImportKatNeu && DeletesFirst();
}

// --- Before the lines ---

TVerluste TQVRptImportTeilnehmerForm::CountRecordsToDelete() {
    TVerluste verluste = TQVRptMldImportForm::CountRecordsToDelete();
    if (ImportKatNeu) {
        const int reserve = KatDB.Locate(Kat::KatNr, ReserveKatNr);
        verluste[TVerluste::Kategorien] = KatDB.RecordCount() - reserve;
        verluste[TVerluste::Funkposten] = SpKatDB.RecordCount();
    }
    return verluste;
}

void TQVRptImportTeilnehmerForm::DisableDeletion() {
    TQVRptMldImportForm::DisableDeletion();
    ImportKatNeu = false;
}

void TQVRptImportTeilnehmerForm::InitImport() {
    TQVRptMldImportForm::InitImport();
    katLegs_.clear();
    ClubCounts = {};
    TeilnZeitFehler = 0;
}

static constexpr std::array Zeitkorrekturen{std::pair(Teiln::GutZeit, TeamFeld::GutZeit),
                                            std::pair(Teiln::StrafZeit, TeamFeld::StrafZeit)};

static QStringList TeamZeiten(const TImportLine& line) {
    return {line.Text(TeamFeld::Start), line.Text(TeamFeld::Zeit), line.Text(TeamFeld::GutZeit),
            line.Text(TeamFeld::StrafZeit)};
}

void TQVRptImportTeilnehmerForm::CheckTeam(const TImportLine& line) {
    const QScopedValueRollback uncounted(TeilnZeitFehler);
    if (line.Texts(TeamFeld::KatNr, 3).join(QString()).isEmpty()) Reject("Kategorie unbekannt");
    CheckZeiten(TeamZeiten(line));
}

void TQVRptImportTeilnehmerForm::BeforeImport() {
    for (const QString& text : Zeilen.mid(1)) {
        const TImportLine line = ParseLine(text);
        katLegs_[line.Int(TeamFeld::KatNr)].CollectFromTeam(line, ZeitFormat);
    }
    TQVRptMldImportForm::BeforeImport();
}

void TQVRptImportTeilnehmerForm::DeleteOldData() {
    TQVRptMldImportForm::DeleteOldData();
    if (!ImportKatNeu) return;
    QVariantList katNrs;
    for (KatDB.First(); !KatDB.Eof(); KatDB.Next()) {
        if (KatDB.FieldByName(Kat::KatNr).Value() == ReserveKatNr) continue;
        katNrs += KatDB.FieldByName(Kat::KatNr).Value();
        LogDeletion("Kategorien", KatDB.FieldByName(Kat::KatKurz).AsString());
    }
    RunStepsInBatches(static_cast<int>(katNrs.size()), [&](int index) {
        if (KatDB.Locate(Kat::KatNr, katNrs[index])) DeleteKatAndFunkposten(KatDB);
    });
}

// --- Classes. New classes and clubs stay, even if their line is rejected later ---

void TQVRptImportTeilnehmerForm::AppendKat(const TImportLine& line, int katNr,
                                           const QString& katKurz) {
    const int anzL = line.Int(TeamFeld::AnzL);
    if (!IsInRange(anzL, 1, MaxLegs)) Reject("Kategorie unbekannt");
    KatDB.Append();
    InitKatRec(KatDB);
    const std::pair<const char*, QVariant> values[]{
        {Kat::KatNr, katNr},
        {Kat::KatKurz, katKurz},
        {Kat::KatLang, line.Text(TeamFeld::KatLang)},
        {Kat::AnzL, anzL},
        {Kat::StartZ1, ParseZeit(line.Text(TeamFeld::Start), ZeitFormat).value_or(Zeit::Keine)},
    };
    for (const auto& [field, value] : values) KatDB.FieldByName(field).SetValue(value);
    katLegs_[line.Int(TeamFeld::KatNr)].WriteTo(KatDB);
    KatDB.Post();
    if (katKurz != line.Text(TeamFeld::KatKurz)) {
        KatKurzFehlerList += QString::number(katNr) + ' ' + katKurz;
    }
}

// --- The lines ---

// If a runner is rejected, the team and its other runners are still imported.
void TQVRptImportTeilnehmerForm::ImportLine(const TImportLine& line) {
    TTeamFinder::TTarget target = TTeamFinder::ttSkipped;
    const bool isAccepted = TryLine(line.Raw(), "Staffel wurde nicht importiert", [&] {
        ClubImport->aktClubNr =
            FindOrAppendClubOrReject(ClubDB, InitClubRec, line, TeamFeld::ClubNr, ClubCounts, *this)
                .value_or(-1);
        const int katNr = FindOrAppendKatOrReject(
            KatDB, LocateKatOfTeam(KatDB, line).value_or(line.Int(TeamFeld::KatNr)),
            line.Text(TeamFeld::KatKurz), line.Text(TeamFeld::KatLang), KatCounts,
            [&](int neuNr, const QString& katKurz) { AppendKat(line, neuNr, katKurz); });
        CheckZeiten(TeamZeiten(line));
        target = LocateTeamOrReject();
        KatDB.Locate(Kat::KatNr, katNr);
        if (target != TTeamFinder::ttSkipped) ImportTeam(line, target == TTeamFinder::ttNew);
        ++(target == TTeamFinder::ttNew ? ImportInserts : ImportUpdates);
    });
    if (!isAccepted || target == TTeamFinder::ttSkipped) return;
    if (ImportRunnersAndGetRejected(line, {}, target == TTeamFinder::ttNew).empty())
        CheckGesamtzeit(line);
}

void TQVRptImportTeilnehmerForm::CheckZeiten(const QStringList& texts) {
    for (const QString& text : texts) {
        if (ParseZeit(text, ZeitFormat)) continue;
        ++TeilnZeitFehler;
        Reject("Zeitformat fehlerhaft");
    }
}

// An empty credit or penalty doesn't clear the stored one, since the file may be older than the
// jury's decision.
void TQVRptImportTeilnehmerForm::ImportTeam(const TImportLine& line, bool isNew) {
    EditOrAppendTeam(TeilnDB, isNew);
    SetStatedTeamFields(TeilnDB, line);
    SetTeamIdentClubAndKat(line, {});
    LogChangedTeamFields();
    for (const auto& [name, field] : Zeitkorrekturen) {
        TField& zeit = TeilnDB.FieldByName(name);
        const int former = zeit.AsInteger();
        if (line.Text(field).isEmpty() || IsSameZeit(line.Text(field), ZeitFormat, former))
            continue;
        zeit.SetValue(ParseZeit(line.Text(field), ZeitFormat).value());
        if (isNew || former == Zeit::Keine) continue;
        const auto text = [this](int wert) { return TWKZeit().Init(wert, ZeitFormat).RptText(); };
        LogChange("Zielzeiten", "Ersetzt",
                  ::TeamText(TeilnDB, ClubDB) + ": " + text(former) + " -> " +
                      text(zeit.AsInteger()));
    }
    const TStatedFields stated(TeilnDB, line);
    if (!line.Text(TeamFeld::NCKommentar).isEmpty()) {
        stated.WriteText(Teiln::NCKommentar, TeamFeld::NCKommentar);
    }
    if (isNew) {
        stated.WriteAmount(Teiln::IstStartgeld, TeamFeld::Startgeld);
    } else {
        SetStartgeld(line, true);
    }
    PostTeam(TeilnDB);
}

void TQVRptImportTeilnehmerForm::ImportRunner(TRunnerWriter& writer, const TRunnerFields& runner) {
    CheckZeiten({runner.Start, runner.Ziel, runner.Zeit});
    TQVRptMldImportForm::ImportRunner(writer, runner);
    const TRaceLauf former = ReadLauf(TeilnStDB, TeilnDB, KatDB);
    WriteImportedResult(runner, ZeitFormat, KatDB, TeilnDB, TeilnStDB, ChipDB);
    const TRaceLauf current = ReadLauf(TeilnStDB, TeilnDB, KatDB);
    LogReplacedTime("Startzeiten", {former.Start, 0}, {current.Start, 0});
    LogReplacedTime("Zielzeiten", former.Ziel, current.Ziel);
}

void TQVRptImportTeilnehmerForm::LogReplacedTime(const char* kind, const TRaceZeit& former,
                                                 const TRaceZeit& current) {
    if (former == TRaceZeit() || current == former) return;
    const QString runnerText = QString("%1-%2 %3: ")
                                   .arg(TeilnDB.FieldByName(Teiln::StartNr).AsString(),
                                        LegText(TeilnStDB.FieldByName(TeilnSt::LNr).AsInteger()),
                                        GetNameStr(TeilnStDB, 0));
    LogChange(kind, "Ersetzt", runnerText + ResultText(former) + " -> " + ResultText(current));
}

// Example: "10:30:00 Disqu"
QString TQVRptImportTeilnehmerForm::ResultText(const TRaceZeit& ziel) const {
    const QString zeit = TWKZeit().Init(ziel.Wert, ZeitFormat, AktWK()->NullZeit, true).RptText();
    const QString code =
        ziel.NCKen == Wertung::OK ? QString() : TWKZeit().Init(Zeit::Keine, ziel.NCKen).RptText();
    const QString text = (zeit + ' ' + code).trimmed();
    return text.isEmpty() ? "-" : text;
}

// Reports if the total time in the file differs from the calculated one. A typical reason is that
// the class has a wrong start time.
void TQVRptImportTeilnehmerForm::CheckGesamtzeit(const TImportLine& line) {
    const int expected = ParseZeit(line.Text(TeamFeld::Zeit), ZeitFormat).value();
    if (expected == Zeit::Keine) return;
    TWKZeit gesamt = ReadLegsOfTeam(TeilnDB, KatDB).Last().Gesamt.ToWKZeit(ZeitFormat);
    gesamt.RoundTime();
    if (gesamt.Wert != expected) WriteErrorLine(line.Raw(), "Gesamtzeit weicht von der Datei ab");
}

// --- Afterwards ---

void TQVRptImportTeilnehmerForm::WriteTotals() {
    WriteCountLine("Zeitformat fehlerhaft", -1, -1, TeilnZeitFehler);
    ReportWriter.WriteLeer();
    WriteCaptionLine("Eingefuegt", "Gefunden", "Fehlers");
    WriteCountLine("Vereine", ClubCounts);
    WriteCountLine("Kategorien", KatCounts);
    ReportWriter.WriteLeer();
}

void TQVRptImportTeilnehmerForm::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteNumberList("Staffeln: doppelte Startnummern", StartNrFehlerList);
    WriteNumberList("Doppelte Chipnummern", ChipNrFehlerList);
    WriteTextList("Kategorien: Kurzbezeichnung geaendert", KatKurzFehlerList);
    WriteTeamWarnings();
}
