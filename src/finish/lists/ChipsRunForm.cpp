#include "finish/lists/ChipsRunForm.h"

#include "data/rules/XtraWertung.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/formats/RptFontStyle.h"

TChipsRunForm::TChipsRunForm(QWidget* owner, const char* name, const TListInfo& info)
    : TQVRptZielChipsBaseForm(owner, name, info) {
    miRefresh->setText("Wiederholen_Rep");
    FixedIconImages = &ImageModul().imlWorkZiel;
    Progressbar = Named("Progressbar", new TZNProgressbar(ReportStatusLine));
    ReportStatusLine->show();
    fld_ShowStatusbar->show();
}

void TChipsRunForm::InitStatusLine() {
    for (QWidget* part : std::initializer_list<QWidget*>{stf_Geaendert, sep_Geaendert, stf_Hint}) {
        part->hide();
    }
    ReportStatusLine->InitLayout({Progressbar});
}

void TChipsRunForm::CloseTables() {
    tables_.reset();
    TQVRptZielChipsBaseForm::CloseTables();
}

void TChipsRunForm::WriteBeginLine(const QString& text, const QString& rest) {
    WriteBetweenBlankLines(RptMark::Bold + ("+++++ " + MLText(text) + ' ' +
                                            TimeOfDayText(QDateTime::currentDateTime()) + rest));
}

void TChipsRunForm::WriteSelectedRecords() {
    Anz = 0;
    queued_.clear();
    queuedXtras_.clear();
    Progressbar->setRange(0, tvReportAuswahl->SelectedCount() + 1);
    Progressbar->setValue(1);
    if (IsCancelled) return;
    TQVRptZielChipsBaseForm::WriteSelectedRecords();
    for (const int idNr : std::exchange(queuedXtras_, {})) QueueCorrection(idNr);
    CorrectQueuedRunners();
}

void TChipsRunForm::ProcessLaeufer(const TZielLaeufer& laeufer) {
    Progressbar->setValue(Progressbar->value() + 1);
    if (!LoadChipTeilnRpt(laeufer)) return;
    if (InspectForCorrection(laeufer))
        laeufer.Xtra ? queuedXtras_.push_back(laeufer.IdNr) : QueueCorrection(laeufer.IdNr);
    ProcessMessages();
}

void TChipsRunForm::QueueCorrection(int idNr) {
    queued_.push_back(idNr);
    if (queued_.size() >= CorrectionBatchSize) CorrectQueuedRunners();
}

// Lists a runner in the report only after his correction is stored.
void TChipsRunForm::CorrectQueuedRunners() {
    const std::vector<int> idNrs = std::exchange(queued_, {});
    if (idNrs.empty()) return;
    if (!tables_) tables_.emplace(*AktWK());
    // Finds the runners' current IdNrs: a card that was read meanwhile may have changed them.
    std::map<int, const TZielLaeufer*> runners;
    std::vector<int> currentIdNrs;
    tables_->TeilnSt.Refresh();
    for (const int idNr : idNrs) {
        const TZielLaeufer* const laeufer = Snapshot().FindLaeufer(idNr);
        currentIdNrs.push_back(
            LocateRunnerAndGetCurrentIdNr(PersonKeyOf(*laeufer), idNr, tables_->TeilnSt));
        runners[currentIdNrs.back()] = laeufer;
    }
    for (const TCorrectedRunner& corrected : CorrectRunners(*tables_, currentIdNrs)) {
        TZielLaeufer laeufer = *runners.at(corrected.IdNr);
        laeufer.Ziel = corrected.Lauf.Ziel.Wert;
        laeufer.Einzel = corrected.Lauf.Einzel;
        WriteTeilnZeile(laeufer);
        ++Anz;
    }
}

void TChipsRunForm::AfterWrite() {
    WriteBetweenBlankLines(IsCancelled ? MLText("+++ Aktion abgebrochen")
                                       : MLText("+++ Anzahl korrigierte Teilnehmer:") + ' ' +
                                             QString::number(Anz));
    ReportWriter.WriteLeer();
    Progressbar->setValue(Progressbar->maximum());
}

// The next report will be appended to this one. Sends TCheckUpdateMsg even if the report has
// failed, since some runners may have been corrected before the failure.
void TChipsRunForm::AfterRefresh() {
    if (std::exchange(IsAppendingReport, true)) ReportGrid->ScrollToEnd();
    if (!IsCancelled) SendMsg(MainForm(), TCheckUpdateMsg());
}
