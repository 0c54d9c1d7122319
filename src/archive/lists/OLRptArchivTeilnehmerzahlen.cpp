#include "archive/lists/OLRptArchivTeilnehmerzahlen.h"

#include "entries/reports/QVRptMldTeilnehmerzahlen.h"
#include "reports/window/WithoutLabels.h"

int TArchivZahlen::Count(const QVariant& nr) {
    teilnDB_.SetRange({nr}, {nr});
    return teilnDB_.RecordCount();
}

void TArchivZahlen::BeginWithUngroupedLine(const QString& withoutText) {
    lfdNr = 0;
    Gesamt = Count(QVariant());
    if (Gesamt == 0) return;
    TReportFelder zeile(report_, 1);
    zeile.WriteFeld(MLText(withoutText), nameColumn_);
    zeile.WriteFeld(QString::number(Gesamt), Feld::Anzahl);
    zeile.WriteList(TReportZeile::KeinSatz);
}

void TArchivZahlen::WriteCountLine(TReportFelder zeile, int nr) {
    const int count = Count(nr);
    Gesamt += count;
    ++lfdNr;
    zeile.WriteFeld(QString::number(count), Feld::Anzahl);
    zeile.WriteList(nr);
}

void TArchivZahlen::WriteTotals(const QString& groupsText, int allGroups) const {
    WriteTotalLine(report_, nameColumn_, "Gesamt", QString::number(Gesamt));
    WriteTotalLine(report_, nameColumn_, groupsText, QString("%1/%2").arg(lfdNr).arg(allGroups));
}

// --- By club ---

TOLRptArchivTeilnehmerzahlenClubForm::TOLRptArchivTeilnehmerzahlenClubForm(QWidget* owner)
    : TOLRptArchivClubsForm(
          owner, "OLRptArchivTeilnehmerzahlenClubForm",
          {.Title = "Archiv - Teilnehmerzahlen nach Vereinen", .ReportId = 8010007}) {
    spReportLeft->hide();
    HideLabels(*this);
}

void TOLRptArchivTeilnehmerzahlenClubForm::WriteRecord(int clubNr, TGridRecord) {
    if (LocateRecord(clubNr)) zahlen_.WriteCountLine(BuildLine(1), clubNr);
}

// --- By class ---

TOLRptArchivTeilnehmerzahlenKatForm::TOLRptArchivTeilnehmerzahlenKatForm(QWidget* owner)
    : TOLRptArchivKategorienForm(
          owner, "OLRptArchivTeilnehmerzahlenKatForm",
          {.Title = "Archiv - Teilnehmerzahlen nach Kategorien", .ReportId = 8010008}) {
    HideLabels(*this);
}

void TOLRptArchivTeilnehmerzahlenKatForm::WriteRecord(int katNr, TGridRecord) {
    if (LocateRecord(katNr)) zahlen_.WriteCountLine(BuildLine(1), katNr);
}
