#include "entries/reports/QVRptMldTeilnehmerzahlen.h"

#include "data/race/ListClub.h"
#include "reports/window/WithoutLabels.h"

void WriteTotalLine(TZNReportWriter& report, TFeld column, const QString& text,
                    const QString& anzahl, const QString& laeufer) {
    report.WriteLeer();
    TReportFelder zeile(report, 1);
    zeile.WriteFeld(MLText(text), column);
    zeile.WriteFeld(anzahl, Feld::Anzahl);
    zeile.WriteFeld(laeufer, Feld::AnzL);
    zeile.WriteList(TReportZeile::KeinSatz);
}

void TTeilnehmerzahlen::WriteCountLine(TReportFelder zeile, int idNr,
                                       const TMldStaffeln& staffeln) {
    int laeufer = 0;
    for (const TMldStaffel* staffel : staffeln)
        laeufer += static_cast<int>(staffel->Laeufer.size());
    zeile.WriteFeld(QString::number(staffeln.size()), Feld::Anzahl);
    zeile.WriteFeld(QString::number(laeufer), Feld::AnzL);
    zeile.WriteList(idNr);
    staffeln_ += static_cast<int>(staffeln.size());
    laeufer_ += laeufer;
    groups_ += idNr != TReportZeile::KeinSatz;
}

void TTeilnehmerzahlen::WriteTotals(TZNReportWriter& report, TFeld column,
                                    const QString& groupsText, int allGroups) const {
    WriteTotalLine(report, column, "Gesamt", QString::number(staffeln_), QString::number(laeufer_));
    WriteTotalLine(report, column, groupsText, QString("%1/%2").arg(groups_).arg(allGroups));
}

// --- By club ---

TQVRptMldTeilnehmerzahlenClubForm::TQVRptMldTeilnehmerzahlenClubForm(QWidget* owner)
    : TQVRptMldClubsForm(owner, "QVRptMldTeilnehmerzahlenClubForm") {
    SetListInfo({.Title = "Teilnehmerzahlen nach Vereinen", .ReportId = 2010007});
    spReportLeft->hide();
    HideLabels(*this);
    miExport->setEnabled(false);
    DefineOhneVereinRow();
}

void TQVRptMldTeilnehmerzahlenClubForm::WriteRecord(int clubNr, TGridRecord) {
    const TMldClub* const club = zahlen_->Meldungen.FindClub(clubNr);
    if (!club) return;
    if (clubNr == NoClubGroupNr) {
        TReportFelder zeile(ReportWriter, 1);
        zeile.WriteFeld(club->Ort, Feld::Verein);
        zahlen_->WriteCountLine(std::move(zeile), TReportZeile::KeinSatz, club->Staffeln);
    } else if (LocateRecord(clubNr)) {
        zahlen_->WriteCountLine(BuildLine(1), clubNr, club->Staffeln);
    }
}

void TQVRptMldTeilnehmerzahlenClubForm::AfterWrite() {
    zahlen_->WriteTotals(ReportWriter, Feld::Verein, "Anzahl Vereine", ClubDB.RecordCount());
}

// --- By class ---

TQVRptMldTeilnehmerzahlenKatForm::TQVRptMldTeilnehmerzahlenKatForm(QWidget* owner)
    : TQVRptMldKategorienForm(owner, "QVRptMldTeilnehmerzahlenKatForm") {
    SetListInfo({.Title = "Teilnehmerzahlen nach Kategorien", .ReportId = 2010008});
    HideLabels(*this);
    miExport->setEnabled(false);
    miFormate->setEnabled(false);
}

void TQVRptMldTeilnehmerzahlenKatForm::WriteRecord(int katNr, TGridRecord) {
    const TMldKat* const kat = zahlen_->Meldungen.FindKat(katNr);
    if (kat && LocateRecord(katNr)) zahlen_->WriteCountLine(BuildLine(1), katNr, kat->Staffeln);
}

void TQVRptMldTeilnehmerzahlenKatForm::AfterWrite() {
    const int reserve = KatDB.Locate(Kat::KatNr, ReserveKatNr) ? 1 : 0; // not counted
    zahlen_->WriteTotals(ReportWriter, Feld::KatLang, "Anzahl Kategorien",
                         KatDB.RecordCount() - reserve);
}
