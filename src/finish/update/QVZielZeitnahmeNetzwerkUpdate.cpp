#include "finish/update/QVZielZeitnahmeNetzwerkUpdate.h"

#include "chips/card/ChipSatz.h"
#include "data/race/RaceReader.h"
#include "data/rules/ReserveTeiln.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "finish/protocol/RunnerColumns.h"
#include "framework/formats/ReportValues.h"
#include "framework/grid/GridCells.h"
#include "framework/tabledb/DBTables.h"

namespace {

constexpr std::size_t BatchSize = 25; // times in a transaction, while other PCs wait
constexpr char OrtAbk[] = "OrtAbk";

// The protocol shows Status in its narrow first column, and Reason in the last one.
struct TStateText {
    const char *Status, *Reason;
};
const std::map<TFinishLogImport::TState, TStateText> StateTexts{
    {TFinishLogImport::stInserted, {"Eingefuegt", ""}},
    {TFinishLogImport::stFound, {"+++ Gefunden", ""}},
    {TFinishLogImport::stChanged, {"+++ Gefunden", "Inzwischen geaendert"}},
    {TFinishLogImport::stKeepsFinish, {"!!! Bleibt", "Hat eine andere Zielzeit, die bleibt"}},
    {TFinishLogImport::stOtherDay, {"!!! Bleibt", "Von einem anderen Tag, ueberschreibt nichts"}},
};

QString LegTextWithXtraStar(int lNr, bool hasXtras = false) {
    const bool isStarred = lNr > 0 && (hasXtras || lNr >= LNrsPerLeg);
    return (isStarred ? "*" : "") + LegText(SplitLNr(lNr).Leg);
}

int PunchTime(const TLogRow& row, const TChipSatz& timeConverter) {
    return timeConverter.GetWKZeitsc6(row.ChipStempelTag.value_or(-1), row.ChipStempel);
}

} // namespace

TQVZielZeitnahmeNetzwerkUpdateForm::TQVZielZeitnahmeNetzwerkUpdateForm(QWidget* owner)
    : TLogDateiForm(owner, "QVZielZeitnahmeNetzwerkUpdateForm",
                    {.Title = "Zeitnahme - Netzwerk-Update",
                     .ReportId = 5270001,
                     .Help = 5270,
                     .Size = {1240, 700}},
                    {.Instruction = "Falls noetig, waehlen Sie die gewuenschten Zeiten aus der "
                                    "Notfall-Log-Datei.\\\\nKlicken Sie dann auf Start!",
                     .NoneSelected = "Keine Zeiten aus der Log-Datei ausgewaehlt",
                     .OneRecord = "1 Zeit",
                     .Records = "%1 Zeiten"}) {
    DefineMemAuswahl(
        {
            {FinishLog::IdNr, ftInteger},        {FinishLog::ChipLesezeit, ftDateTime},
            {FinishLog::Zeit, ftInteger},        {FinishLog::StartNr, ftInteger},
            {FinishLog::LNr, ftInteger},         {FinishLog::CodeNr, ftInteger},
            {FinishLog::ChipStempel, ftInteger}, {FinishLog::ChipNr, ftInteger},
            {FinishLog::FCode, ftInteger},       {TeilnSt::Name, ftString, 24},
            {TeilnSt::Vorname, ftString, 16},    {TeilnSt::Start, ftInteger},
            {TeilnSt::Ziel, ftInteger},          {TeilnSt::Xtra, ftBoolean},
            {Teiln::KatNr, ftInteger},           {Kat::KatKurz, ftString, 20},
            {Teiln::ClubNr, ftInteger},          {OrtAbk, ftString, 50},
            {Teiln::StBez, ftString, 16},
        },
        {.Key = FinishLog::IdNr,
         .SortBy = {FinishLog::IdNr},
         .Name = TeilnSt::Name,
         .Vorname = TeilnSt::Vorname},
        {
            {FinishLog::IdNr, "Eingabereihenfolge", 125},
            {FinishLog::ChipLesezeit, "Gelesen um", 155},
            {FinishLog::Zeit, "Zeit", 75, cvShown, ZeitCells()},
            {FinishLog::StartNr, "Startnr", 60},
            {FinishLog::LNr, "QV_Strecke", 60},
            {FinishLog::CodeNr, "Codenr", 65},
            {FinishLog::ChipStempel, "Stempel", 70, cvShown, ZeitCells()},
            {FinishLog::ChipNr, "Chipnr", 70},
            {OrtAbk, "Verein", 100},
            {Teiln::StBez, "Bez", 80},
            {TeilnSt::Name, "Nachname", 90},
            {TeilnSt::Vorname, "", 80},
            {TeilnSt::Start, "", 70, cvShown, ZeitCells()},
            {TeilnSt::Ziel, "", 70, cvShown, ZeitCells()},
            {FinishLog::FCode, "Fehlertext", 110},
            {Kat::KatKurz, "Kategorie", 75},
            {Teiln::ClubNr, "Clubnr", 60, cvHidden},
            {Teiln::KatNr, "Katnr", 60, cvHidden},
            {TeilnSt::Xtra, "", 60, cvInternal},
        });
    TZNAuswahlView& view = *tvReportAuswahl;
    view.NoDataText = "Keine Zeiten in der Log-Datei";
    SetUpLesezeitColumn();
    view.Column(FinishLog::LNr).OnGetDisplayText = [&view](TGridRecord row, QString& text) {
        text = LegTextWithXtraStar(view.Value(row, FinishLog::LNr).toInt(),
                                   view.Value(row, TeilnSt::Xtra).toBool());
    };
    view.Column(FinishLog::FCode).Alignment = Qt::AlignLeft;
    view.Column(FinishLog::FCode).OnGetDisplayText = [&view](TGridRecord row, QString& text) {
        text = GetZeitnahmeFehlerTextQV(view.Value(row, FinishLog::FCode).toInt());
    };
}

void TQVZielZeitnahmeNetzwerkUpdateForm::LinkInitialLog(TKarteiTable& table) {
    AktWK()->CheckNotfallFinishLogDB(-1, table);
}

void TQVZielZeitnahmeNetzwerkUpdateForm::LinkReferenceLog(TKarteiTable& table) {
    table.SetTableName(FinishLog::Table);
    AktWK()->LinkDB(table);
}

void TQVZielZeitnahmeNetzwerkUpdateForm::ApplyZeitFormat() {
    for (const char* column :
         {FinishLog::Zeit, FinishLog::ChipStempel, TeilnSt::Start, TeilnSt::Ziel}) {
        SetZeitColumnFormat(&tvReportAuswahl->Column(column));
    }
}

void TQVZielZeitnahmeNetzwerkUpdateForm::AfterVisible() {
    TKarteiTable katDB(AktWK()->aktWKVerz, Kat::Table);
    OpenTable(katDB);
    CheckReserveKat(katDB);
}

// --- The list ---

bool TQVZielZeitnahmeNetzwerkUpdateForm::LocateTeam(const TLogRow& row) {
    return row.StartNr > 0 && row.LNr > 0 && TeilnDB.Locate(Teiln::StartNr, row.StartNr);
}

bool TQVZielZeitnahmeNetzwerkUpdateForm::LocateRunnerOfCurrentTeam(const TLogRow& row) {
    return TeilnStDB.FindKey({TeilnDB.FieldByName(Teiln::IdNr).Value(), row.LNr});
}

void TQVZielZeitnahmeNetzwerkUpdateForm::FillMemAuswahl() {
    if (!LogDB.Active()) return;
    const TChipSatz timeConverter(*AktWK());
    const auto team = [this](const char* field) { return TeilnDB.FieldByName(field).Value(); };
    const auto runner = [this](const char* field) { return TeilnStDB.FieldByName(field).Value(); };
    for (LogDB.First(); !LogDB.Eof(); LogDB.Next()) {
        const TLogRow row = TLogRow::ReadFrom(LogDB);
        TAuswahlValues values{{FinishLog::ChipStempel, PunchTime(row, timeConverter)},
                              {TeilnSt::Start, Zeit::Keine},
                              {TeilnSt::Ziel, Zeit::Keine}};
        const bool hasTeam = LocateTeam(row);
        if (hasTeam) {
            values.insert(values.end(),
                          {{Teiln::ClubNr, team(Teiln::ClubNr)},
                           {Teiln::KatNr, team(Teiln::KatNr)},
                           {Teiln::StBez, team(Teiln::StBez)},
                           {Kat::KatKurz, GetKatKurz(team(Teiln::KatNr), KatDB)},
                           {OrtAbk, GetClubText(team(Teiln::ClubNr), ClubDB, false)}});
        }
        if (hasTeam && LocateRunnerOfCurrentTeam(row)) {
            const TRaceLauf lauf = ReadLauf(TeilnStDB, TeilnDB, KatDB);
            values.insert(values.end(),
                          {{TeilnSt::Name, runner(TeilnSt::Name)},
                           {TeilnSt::Vorname, runner(TeilnSt::Vorname)},
                           {TeilnSt::Start, lauf.Start},
                           {TeilnSt::Ziel, lauf.Ziel.Wert},
                           {TeilnSt::Xtra, KatDB.FieldByName(Kat::Xtra(lauf.Leg)).AsBoolean()}});
        }
        AppendAuswahlRow({&LogDB}, values);
    }
}

// --- The import ---

// Imports the times in the order in which they were taken, since a leg needs the previous leg's
// finish.
void TQVZielZeitnahmeNetzwerkUpdateForm::WriteSelectedRecords() {
    const std::vector<int> idNrs = SelectedIdNrs();
    const TChipSatz timeConverter(*AktWK());
    TFinishLogImport import(*AktWK());
    for (std::span<const int> rest = idNrs; !rest.empty();) {
        const auto batch = rest.first(std::min(rest.size(), BatchSize));
        rest = rest.subspan(batch.size());
        const auto imported = import.ImportRecords(LogDB, batch);
        TeilnDB.Refresh();
        TeilnStDB.Refresh();
        for (const auto& each : imported) {
            ++Anz[each.State];
            WriteLogZeitZeile(each, timeConverter);
        }
        StepProgress(static_cast<int>(batch.size()));
    }
}

void TQVZielZeitnahmeNetzwerkUpdateForm::WriteLogZeitZeile(
    const TFinishLogImport::TImported& imported, const TChipSatz& timeConverter) {
    const TLogRow& row = imported.Row;
    TListFormats formats = Formats();
    TReportFelder zeile(ReportWriter, 1);
    if (LocateTeam(row) && LocateRunnerOfCurrentTeam(row)) {
        WriteRunnerColumns(zeile, {TeilnDB, TeilnStDB, ClubDB, KatDB}, formats);
    }
    zeile.WriteFeld(QLocale::system().toString(row.Lesezeit, QLocale::ShortFormat), Feld::Lesezeit);
    const TStateText& state = StateTexts.at(imported.State);
    QString fehler = GetZeitnahmeFehlerTextQV(row.FCode);
    if (row.AssignedBy() == TAssignedBy::Guess && row.FCode == LogFehler::None && !*state.Reason) {
        fehler = "*** " + MLText("Nur vermutet: ist es seine Zeit?");
    }
    zeile.WriteFeld(fehler.isEmpty() ? MLText(state.Reason) : fehler, Feld::Text);
    zeile.WriteFeld(IntFeldToRptStr(row.StartNr), Feld::StartNr);
    zeile.WriteFeld(LegTextWithXtraStar(row.LNr), Feld::LNr);
    zeile.WriteFeld(IntFeldToRptStr(row.ChipNr), Feld::ChipNr);
    zeile.WriteFeld(IntFeldToRptStr(row.CodeNr), Feld::Posten);
    zeile.WriteFeld(formats.ZeitText(row.Zeit), Feld::Zeit);
    formats.Anzeige.ShowSIErrText = true;
    zeile.WriteFeld(formats.ZeitText(PunchTime(row, timeConverter)), Feld::Stempel);
    zeile.WriteFeld(MLText(state.Status), Feld::NCKommentar);
    zeile.WriteList(TReportZeile::KeinSatz);
}

void TQVZielZeitnahmeNetzwerkUpdateForm::WriteAndResetCounts() {
    using Import = TFinishLogImport;
    std::map<Import::TState, int> anz = std::exchange(Anz, {});
    const int found = anz[Import::stFound] + anz[Import::stChanged];
    WriteMessage(MLText("Eingefuegt") + ": " + QString::number(anz[Import::stInserted]));
    WriteMessage(MLText("Gefunden") + ": " + QString::number(found));
    for (const auto state : {Import::stChanged, Import::stKeepsFinish, Import::stOtherDay}) {
        if (anz[state] == 0) continue;
        WriteMessage(MLText(StateTexts.at(state).Reason) + ": " + QString::number(anz[state]));
    }
}
