/*
 * Prints, for each selected time of a mass restart, one line per class with legs restarting then.
 * BeforeWrite() reads the classes into kats_, which WriteRecord() searches for each time, so it
 * has to run first.
 */
#include "startlists/massrestart/QVRptStlNotstart.h"

#include "reports/window/WithoutLabels.h"

TQVRptStlNotstartForm::TQVRptStlNotstartForm(QWidget* owner)
    : TStartAuswahlForm(
          owner, "QVRptStlNotstartForm",
          {.Title = "Startlisten-Organisation Notstart", .ReportId = 4160001, .Help = 4160}) {
    HideLabels(*this);
    miExport->hide();
    gb_NameLayout->hide();
    DefineZeitAuswahl(&TRaceKat::Notstart);
}

void TQVRptStlNotstartForm::BeforeWrite() {
    kats_ = ReadKats(KatDB);
}

void TQVRptStlNotstartForm::WriteRecord(int zeit, TGridRecord) {
    bool hasLines = false;
    for (const TRaceKat& kat : kats_) {
        // Legs of a class that share the time are put together in one line.
        const std::vector<int> legs = kat.LegsWithZeit(kat.Notstart, zeit);
        if (legs.empty()) continue;
        TReportFelder zeile(ReportWriter, 1);
        zeile.WriteFeld(Formats().ZeitText(zeit), Feld::Notstart);
        zeile.WriteFeld(Formats().ZeitText(kat.StartZ1), Feld::Startzeit);
        zeile.WriteFeld(QString::number(kat.KatNr), Feld::KatNr);
        zeile.WriteFeld(kat.KatKurz, Feld::KatKurz);
        zeile.WriteFeld(kat.KatLang, Feld::KatLang);
        zeile.WriteFeld(LegsText(legs), Feld::LNr);
        zeile.WriteList(kat.KatNr);
        hasLines = true;
    }
    // The empty line separates the times, and is left out if no class matched.
    if (hasLines) ReportWriter.WriteLeer();
}
