/*
 * Lays out one table row per punch and fills it with the punch and the runner who holds its card.
 * PunchRowColumns gives the columns and PunchRowCells the values; the two are joined by position
 * alone, so a change to one list needs the same change in the other. SetUpPunchRowTexts comes
 * after the columns are in the view, and makes the view show words for the stored mode and leg
 * numbers.
 */
#include "finish/stations/PunchRows.h"

#include "data/rules/XtraLNr.h"
#include "framework/basics/ZNML.h"
#include "framework/grid/GridCells.h"
#include "framework/grid/ZNDXWKZeitEdit.h"

static constexpr char ModeId[] = "ModeId", LNr[] = "LNr";

std::vector<TGridColumnDef> PunchRowColumns() {
    const auto [zeit, start, ziel] = PunchRow::Times;
    return {
        {PunchRow::IdNr, "Eingabereihenfolge", 125, cvShown, ftInteger},
        {"ChipStempelP", "Codenr", 65, cvShown, ftInteger},
        {ModeId, "Funktion", 90, cvShown, ftInteger},
        {zeit, "Zeit", 70, cvShown, ZeitCells()},
        {"ChipNr", "Chip", 70, cvShown, ftInteger},
        {PunchRow::Name, "Nachname", 140, cvShown, ftString},
        {PunchRow::Vorname, "", 80, cvShown, ftString},
        {"OrtAbk", "Verein", 100, cvShown, ftString},
        {"StBez", "Bez", 75, cvShown, ftString},
        {"KatKurz", "Kategorie", 75, cvShown, ftString},
        {"StartNr", "Startnr", 65, cvShown, ftInteger},
        {LNr, "QV_Strecke", 65, cvShown, ftInteger},
        {start, "", 70, cvShown, ZeitCells()},
        {ziel, "", 70, cvShown, ZeitCells()},
        {PunchRow::Boardnumber, "SI-Station", 80, cvShown, ftInteger},
        {PunchRow::TeilnstIdNr, "", 60, cvInternal, ftInteger},
    };
}

QVariantList PunchRowCells(const TStationPunch& punch, const TChipHolders& holders) {
    // Both branches must add the same number of cells: five come from the punch here and eleven
    // follow, which makes the sixteen of PunchRowColumns.
    QVariantList cells{punch.IdNr, punch.CodeNr, punch.ModeId, punch.WKZeit, punch.ChipNr};
    if (const std::optional<TRaceTeamRunner> holder = holders.FindByChipNr(punch.ChipNr)) {
        const auto& [staffel, laeufer] = *holder;
        cells << laeufer->Nachname << laeufer->Vorname << staffel->Club->Text(false)
              << staffel->StBez << staffel->KatKurz() << staffel->StartNr << SortLNr(laeufer->LNr)
              << staffel->Leg(laeufer->Leg()).Start << laeufer->Ziel << punch.Boardnumber
              << laeufer->IdNr;
    } else {
        // The unknown card keeps its punch data and serial number. The null in the last cell is
        // what marks the row as having no runner.
        cells << "--- " + MLText("Chip nicht gefunden") << ""
              << ""
              << ""
              << "" << QVariant() << QVariant() << Zeit::Keine << Zeit::Keine << punch.Boardnumber
              << QVariant();
    }
    return cells;
}

void ShowAsStationMode(TZNGridColumn& column) {
    column.Alignment = Qt::AlignLeft;
    // The cell keeps the number and just its text changes, so Value() still returns the mode id.
    column.OnGetDisplayText = [&column](TGridRecord row, QString& text) {
        text = GetSIStationModeName(column.View().Value(row, column).toInt());
    };
}

void SetUpPunchRowTexts(TZNGridView& view) {
    view.NoDataText = "Keine Stempel gefunden";
    ShowAsStationMode(view.Column(ModeId));
    view.Column(LNr).OnGetDisplayText = [&view](TGridRecord row, QString& text) {
        text = LegText(view.Value(row, LNr).toInt());
    };
    TGridEditProperties& zeit = view.Column(PunchRow::Times.front()).Properties();
    // The cast to a reference throws std::bad_cast if the WKZeit column has other edit properties.
    // The start and finish columns don't get this setting.
    dynamic_cast<TZNDXWKZeitEditProperties&>(zeit).ShowSIErrText = true;
}
