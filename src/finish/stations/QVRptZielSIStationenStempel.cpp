/*
 * Offers the punches of the stations as a selection list held in memory, and writes the chosen
 * ones to a report. FillMemAuswahl builds the rows from the same columns and cells as the other
 * punch grids. For a row, WriteRecord uses the punch's key and the runner id in the row to move
 * the tables to the matching records, and WriteStempelZeile then takes its data from those
 * records, not from the grid.
 */
#include "finish/stations/QVRptZielSIStationenStempel.h"

#include "chips/card/ChipSatz.h"
#include "data/competition/QVWKDaten.h"
#include "finish/protocol/CourseColumns.h"
#include "finish/protocol/RunnerColumns.h"
#include "finish/stations/PunchRows.h"
#include "framework/formats/ReportValues.h"
#include "reports/window/WithoutLabels.h"

static std::vector<TFieldDef> PunchRowFields() {
    constexpr int LongestText = 50;
    std::vector<TFieldDef> fields;
    for (const TGridColumnDef& column : PunchRowColumns()) {
        // Whatever isn't text is stored as an integer of size 0, the times included. IdNr thus
        // becomes an integer field, and Name a text field of length 50.
        const bool isText = column.Cells.Type == ftString;
        fields.push_back({column.Field, isText ? ftString : ftInteger, isText ? LongestText : 0});
    }
    return fields;
}

TQVRptZielSIStationenStempelForm::TQVRptZielSIStationenStempelForm(QWidget* owner)
    : TListForm(owner, "QVRptZielSIStationenStempelForm",
                {.Title = "SI-Stationen auswerten",
                 .ReportId = 5090001,
                 .Help = 5090,
                 .Size = {1300, 700}}) {
    HideLabels(*this);
    miExport->hide();
    gb_ZeitFormat->show();
    DefineMemAuswahl(PunchRowFields(),
                     {.Key = PunchRow::IdNr,
                      .SortBy = {PunchRow::IdNr},
                      .Name = PunchRow::Name,
                      .Vorname = PunchRow::Vorname},
                     PunchRowColumns());
    SetUpPunchRowTexts(*tvReportAuswahl);
}

void TQVRptZielSIStationenStempelForm::FillMemAuswahl() {
    const TChipHolders holders(*AktWK());
    const std::vector<TGridColumnDef> columns = PunchRowColumns();
    for (const TStationPunch& punch : ReadStationPunches(*AktWK())) {
        TAuswahlValues values;
        for (const QVariant& cell : PunchRowCells(punch, holders)) {
            // The number of values so far is the index of the next column: the first cell goes to
            // columns[0], IdNr, and the sixth to columns[5], Name.
            values.emplace_back(columns[values.size()].Field, cell);
        }
        AppendAuswahlRow({}, values);
    }
}

void TQVRptZielSIStationenStempelForm::RestoreSelections() {
    // Starts with every row selected, so the report covers the whole list unless the user narrows
    // it.
    SelectRows([](TGridRecord) { return true; });
}

void TQVRptZielSIStationenStempelForm::ApplyZeitFormat() {
    for (const char* column : PunchRow::Times) {
        SetZeitColumnFormat(&tvReportAuswahl->Column(column));
    }
}

void TQVRptZielSIStationenStempelForm::WriteRecord(int idNr, TGridRecord row) {
    const QVariant runner = tvReportAuswahl->Value(row, PunchRow::TeilnstIdNr);
    // The order matters: StIdNr can be read only after TeilnStDB stands on the runner. If a lookup
    // fails, for example because the punch was deleted after the list was filled, the row gets no
    // line.
    if (!runner.isNull() && SIPunchDB.FindKey({idNr}) && TeilnStDB.Locate(TeilnSt::IdNr, runner) &&
        TeilnDB.Locate(Teiln::IdNr, TeilnStDB.FieldByName(TeilnSt::StIdNr).Value())) {
        WriteStempelZeile();
    }
}

void TQVRptZielSIStationenStempelForm::WriteStempelZeile() {
    // Reads the punch from the record that FindKey has just made current.
    const TStationPunch punch = ReadStationPunch(SIPunchDB, TChipSatz(*AktWK()));
    const TQVExportDBs dbs{TeilnDB, TeilnStDB, ClubDB, KatDB, &BahnTeilDB};
    TListFormats formats = Formats();
    TReportFelder zeile(ReportWriter, 1);
    WriteRunnerColumns(zeile, dbs, formats, {TLegColumn::PlainNoReserve});
    WriteCourseColumns(zeile, dbs, BahnenDB);
    // Set after the runner columns are written with the same formats, so that it affects the punch
    // time alone. `formats` is a local copy, and the form's own settings stay as they are.
    formats.Anzeige.ShowSIErrText = true;
    zeile.WriteFeld(IntFeldToRptStr(punch.ChipNr), Feld::ChipNr);
    zeile.WriteFeld(formats.ZeitText(punch.WKZeit), Feld::Stempel);
    zeile.WriteFeld(QString::number(punch.Boardnumber), Feld::Boardnumber);
    zeile.WriteFeld(QString::number(punch.CodeNr), Feld::CodeNr);
    zeile.WriteFeld(GetSIStationModeName(punch.ModeId), Feld::StationMode);
    zeile.WriteList(punch.IdNr);
}

void TQVRptZielSIStationenStempelForm::AfterWrite() {
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(MLText("Anzahl Stempel") + ":  " + fld_Anz->Caption());
    ReportWriter.WriteLeer();
}
