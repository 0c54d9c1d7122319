// The automatic report of result lists.
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "reports/upload/BackgroundUploads.h"
#include "results/window/QVRptErgBase.h"

#include <QScopeGuard>
#include <QScrollBar>

using namespace std::chrono_literals;

namespace {

constexpr auto Section = "Automatic";
constexpr int ShortIntervall = 10 * Zeit::Sekunde;
constexpr qint64 RetryTime = 5000; // ms, until the next refresh if the tables couldn't be read
constexpr auto ScrollTick = 40ms;
constexpr int ScrollPause = 4s / ScrollTick; // ticks, at both ends of the list
constexpr int TicksPerLine = 16;

} // namespace

struct TQVRptErgBaseForm::TAutoAktion {
    TZNCheckbox* TQVRptErgBaseForm::*Box;
    const char* Name;
    const char* Caption;
    const char* Key;
    void (TQVRptErgBaseForm::*Run)();
    bool TQVRptErgBaseForm::*ShowDialog;
    bool TQVRptErgBaseForm::*LastOK;
};

const std::vector<TQVRptErgBaseForm::TAutoAktion>& TQVRptErgBaseForm::AutoAktionen() {
    using F = TQVRptErgBaseForm;
    static const std::vector<TAutoAktion> aktionen{
        {&F::fld_AutoPrint, "fld_AutoPrint", "Drucken", "Print", &F::DoPrint, &F::ShowPrintDialog,
         &F::LastDruckerOK},
        {&F::fld_AutoPDF, "fld_AutoPDF", "PDF", "PDF", &F::DoPdf, &F::ShowPdfDialog, &F::LastPdfOK},
        {&F::fld_AutoLabels, "fld_AutoLabels", "Etiketten", "Labels", &F::DoLabels,
         &F::ShowLabelPrintDialog, &F::LastLabelOK},
        {&F::fld_AutoPDFLabel, "fld_AutoPDFLabel", "Etiketten PDF", "PDFLabel", &F::DoLabelsPdf,
         &F::ShowLabelPdfDialog, &F::LastLabelPdfOK},
        {&F::fld_AutoPublish, "fld_AutoPublish", "Publizieren", "Publish", &F::DoPublish,
         &F::ShowPublishDialog, &F::LastPublishOK},
        {&F::fld_AutoExport, "fld_AutoExport", "Exportieren", "Export", &F::DoExport,
         &F::ShowExportDialog, &F::LastExportOK},
    };
    return aktionen;
}

// --- Controls and settings ---

void TQVRptErgBaseForm::AddAutoControls() {
    gb_Automatik = AddGroup(tbReportLeft, "gb_Automatik", "Automatischer Bericht");
    fld_AutoIntervall =
        AddLabeled<TZNWKZeitEdit>(gb_Automatik, "fld_AutoIntervall", "Intervall [SS:MM:ss]");
    fld_AutoIntervall->SetWKNullzeit(0);
    gb_AutoAktionen = AddGroup(gb_Automatik, "gb_AutoAktionen", "Aktionen");
    for (const TAutoAktion& aktion : AutoAktionen()) {
        this->*aktion.Box = AddCheckbox(gb_AutoAktionen, aktion.Name, aktion.Caption);
    }
    fld_AutoScroll = AddCheckbox(gb_Automatik, "fld_AutoScroll", "Automatisch rollen");
    auto* buttons = new QHBoxLayout;
    gb_Automatik->Items->addLayout(buttons);
    btn_AutoStart = AddPushButton(buttons, "btn_AutoStart", "Starten", "Automatik starten",
                                  [this] { btn_AutoStartClick(); });
    btn_AutoStop = AddPushButton(buttons, "btn_AutoStop", "Stoppen", "Automatik beenden",
                                 [this] { btn_AutoStopClick(); });
    UpdateAutoControls();

    ErgAutoTimer.setInterval(1s);
    AutoScrollTimer.setInterval(ScrollTick);
    Connect(&ErgAutoTimer, &QTimer::timeout, this, [this] { ErgAutoTimerTick(); });
    Connect(&AutoScrollTimer, &QTimer::timeout, this, [this] { AutoScrollTimerTick(); });
}

void TQVRptErgBaseForm::ReadAutoSettings(const IniFile& ini) {
    if (gb_Automatik->isHidden()) return;
    fld_AutoIntervall->SetWert(ini.ReadInteger(Section, "Interval", DefaultIntervall));
    fld_AutoScroll->setChecked(ini.ReadBool(Section, "Scroll", DefaultScroll));
    if (gb_AutoAktionen->isHidden()) return;
    for (const TAutoAktion& aktion : AutoAktionen()) {
        TZNCheckbox* const box = this->*aktion.Box;
        box->setChecked(box->isEnabledTo(gb_AutoAktionen) &&
                        ini.ReadBool(Section, aktion.Key, false));
    }
}

void TQVRptErgBaseForm::WriteAutoSettings(IniFile& ini) const {
    if (gb_Automatik->isHidden()) return;
    ini.WriteInteger(Section, "Interval", fld_AutoIntervall->Wert());
    ini.WriteBool(Section, "Scroll", fld_AutoScroll->isChecked());
    if (gb_AutoAktionen->isHidden()) return;
    for (const TAutoAktion& aktion : AutoAktionen()) {
        ini.WriteBool(Section, aktion.Key, (this->*aktion.Box)->isChecked());
    }
}

void TQVRptErgBaseForm::UpdateAutoControls() {
    btn_AutoStart->setEnabled(!IsAutoReport);
    btn_AutoStop->setEnabled(IsAutoReport);
    fld_AutoIntervall->setEnabled(!IsAutoReport);
    // During an automatic report, a new action would open its dialog when nobody is at the PC.
    gb_AutoAktionen->setEnabled(!IsAutoReport);
}

// --- Start and stop ---

void TQVRptErgBaseForm::btn_AutoStartClick() {
    CheckControls();
    const int intervall = fld_AutoIntervall->Wert();
    if (intervall <= 0 || intervall > Zeit::Max) {
        ShowFehler(this, "Bitte geben Sie ein Intervall fuer die Automatik ein!");
        return;
    }
    if (intervall < ShortIntervall &&
        !FrageIstOK(this, FormCaption,
                    "Das Intervall ist kuerzer als 10 Sekunden.\\\\nBitte bestaetigen!")) {
        return;
    }
    SaveAllSettings();
    EnterAutoReportMode();
    DoAutoReport();
}

void TQVRptErgBaseForm::EnterAutoReportMode() {
    IsAutoReport = true;
    awake_.emplace();
    scrollPause_ = ScrollPause;
    UpdateAutoControls();
    ReportStatusLine->show();
    stf_Geaendert->hide();
    sep_Geaendert->hide();
}

void TQVRptErgBaseForm::btn_AutoStopClick() {
    ErgAutoTimer.stop();
    AutoScrollTimer.stop();
    IsAutoReport = false;
    awake_.reset();
    for (const TAutoAktion& aktion : AutoAktionen()) this->*aktion.ShowDialog = true;
    UpdateAutoControls();
    ShowStatusHint({});
}

bool TQVRptErgBaseForm::HasAutoUploads() const {
    return IsAutoReport && ((fld_AutoPDF->isChecked() && ReportWriter.PdfToWeb) ||
                            (fld_AutoPDFLabel->isChecked() && LabelLayout.PdfToWeb) ||
                            (fld_AutoPublish->isChecked() && ReportWriter.PublishToWeb) ||
                            (fld_AutoExport->isChecked() && ReportWriter.ExportToWeb));
}

bool TQVRptErgBaseForm::ConfirmEndUploads() {
    SystemBeep(Beep::Warning);
    return FrageNein(this, FormCaption, "Wollen Sie wirklich die automatischen Uploads beenden?");
}

void TQVRptErgBaseForm::CloseQuery(bool& canClose) {
    // Asks the user even if the automatic report was stopped, since its last upload may still be
    // running.
    if (HasAutoUploads() || TBackgroundUploads::EnsureFor(*this).AreRunning())
        canClose = ConfirmEndUploads();
}

void TQVRptErgBaseForm::BeforeClose() {
    btn_AutoStopClick();
}

// --- Automatic rounds ---

void TQVRptErgBaseForm::ErgAutoTimerTick() {
    const QDateTime now = QDateTime::currentDateTime();
    // Also refreshes if the planned time is more than an interval away: the PC's clock was put
    // back.
    const bool isDue =
        now >= ErgAutoZeit || now.msecsTo(ErgAutoZeit) > qint64(fld_AutoIntervall->Wert()) * 10;
    // Waits while a dialog of this window is open, since it may be changing the layout.
    const QWidget* const modal = QApplication::activeModalWidget();
    const bool isBusy = !mnReportMenue->isEnabled() || (modal && modal->parentWidget() == this);
    if (isDue && !isBusy && !Closing) DoAutoReport();
}

void TQVRptErgBaseForm::DoAutoReport() {
    if (!IsAutoReport) return;
    ErgAutoTimer.stop();
    QString error;
    const auto plan = qScopeGuard([&] { Guarded([&] { ScheduleAutoReport(error); }); });
    // An incomplete list isn't printed, published or exported.
    const TOutcome refreshed = RefreshUnattendedInPlace();
    if (refreshed) {
        error = RunAutoAktionen();
    } else if (error = refreshed.Error; error.isEmpty()) {
        error = MLText("Bericht konnte nicht vollstaendig erzeugt werden");
    }
}

TOutcome TQVRptErgBaseForm::RefreshUnattendedInPlace() {
    QScrollBar& bar = ReportGrid->VerticalScrollBar();
    const int position = bar.value();
    const TOutcome outcome = RefreshUnattended(RoundLockWait);
    isOutdated_ = !outcome;
    bar.setValue(position);
    return outcome;
}

QString TQVRptErgBaseForm::RunAutoAktionen() {
    QString error;
    for (const TAutoAktion& aktion : AutoAktionen()) {
        TZNCheckbox* const box = this->*aktion.Box;
        if (!box->isChecked()) {
            this->*aktion.ShowDialog = true; // for the next start by hand
            continue;
        }
        const bool isAsking = this->*aktion.ShowDialog;
        const TOutcome outcome = RunUnattended(RoundLockWait, [&] {
            EnableControls(false);
            const auto enable = qScopeGuard([this] { EnableControls(true); });
            (this->*aktion.Run)();
        });
        if (error.isEmpty()) error = outcome.Error;
        // If the user cancels the dialog, doesn't run this action again.
        if (isAsking && !(this->*aktion.LastOK) && outcome.Error.isEmpty()) box->setChecked(false);
    }
    return error;
}

void TQVRptErgBaseForm::ScheduleAutoReport(const QString& error) {
    if (!IsAutoReport) return;
    const qint64 interval = qint64(fld_AutoIntervall->Wert()) * 10;
    ErgAutoZeit = QDateTime::currentDateTime().addMSecs(isOutdated_ ? std::min(interval, RetryTime)
                                                                    : interval);
    const QString next = MLText("Naechste automatische Aktualisierung") + ": " +
                         TWKZeit().Init(ErgAutoZeit.time(), SSMMSS, 0).RptText();
    ShowStatusHint(error.isEmpty() ? next : "*** " + error + "  -  " + next);
    ErgAutoTimer.start();
    AutoScrollTimer.start();
}

// Scrolls to the end, pauses, and begins at the top again.
void TQVRptErgBaseForm::AutoScrollTimerTick() {
    if (!fld_AutoScroll->isChecked()) return;
    QScrollBar& bar = ReportGrid->VerticalScrollBar();
    if (scrollPause_ > 0) {
        --scrollPause_;
    } else if (bar.value() >= bar.maximum()) {
        bar.setValue(0);
        scrollPause_ = ScrollPause;
    } else {
        bar.setValue(bar.value() + std::max(1, bar.singleStep() / TicksPerLine));
        if (bar.value() >= bar.maximum()) scrollPause_ = ScrollPause;
    }
}
