#include "courses/lists/QVRptBahnPosReserv.h"

#include "courses/rules/BahnChecks.h"

TQVRptBahnPosReservForm::TQVRptBahnPosReservForm(QWidget* owner)
    : TBahnListForm(owner, "QVRptBahnPosReservForm", "Ersatzposten", 5110001) {
    DefineTableAuswahl(PosReserv::Table, {.Key = PosReserv::IdNr, .SortBy = {PosReserv::CodeNr}},
                       {{PosReserv::IdNr, "Eingabereihenfolge", 130},
                        {PosReserv::CodeNr, "Original-Codenr", 130},
                        {PosReserv::ReserveCodeNr, "Ersatz-Codenr", 130}});
    SetRecordTable(PosreservDB, PosReserv::IdNr);
    Line(1).Add({{Feld::LfdNr, PositiveNumber(PosreservDB, PosReserv::CodeNr)},
                 {Feld::Posten, PositiveNumber(PosreservDB, PosReserv::ReserveCodeNr)}});
}

// Always selects all spare controls, since the list serves to check them.
void TQVRptBahnPosReservForm::SelectAuswahlRows(const QString&) {
    TBahnListForm::SelectAuswahlRows({});
}

void TQVRptBahnPosReservForm::WriteRecord(int idNr, TGridRecord) {
    if (!LocateRecord(idNr)) return;
    QStringList texts;
    for (const QString& finding : CurrentPosReservFindings(PosreservDB, PosbesDB)) {
        texts += "*** " + MLText(finding);
    }
    if (texts.isEmpty()) texts += MLText("OK");
    if (texts.size() > 1) ReportWriter.WriteCondFF(static_cast<int>(texts.size()));
    for (qsizetype i = 0; i < texts.size(); ++i) {
        TReportFelder zeile = i == 0 ? BuildLine(1) : TReportFelder(ReportWriter, 1);
        zeile.WriteFeld(texts[i], Feld::Text);
        zeile.WriteList(idNr);
    }
}

void TQVRptBahnPosReservForm::AfterWrite() {
    WriteTotal("Anzahl ausgewaehlte Posten:", fld_Anz->Caption());
}
