#include "services/oresults/QVRptOResultsUploadPunches.h"

#include "chips/punches/OnlineStempel.h"
#include "data/competition/QVWKDaten.h"
#include "finish/protocol/RunnerColumns.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/ReportValues.h"
#include "online/server/PunchForwarding.h"
#include "online/server/SplitLines.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "reports/window/WithoutLabels.h"
#include "services/link/EventPanel.h"
#include "services/oresults/OResultsWKDaten.h"

namespace {

constexpr std::chrono::milliseconds NameLockWait{20}; // other punches may be waiting

constexpr TListenerGroup::TKind Receiver{
    .Section = "Receiver",
    .DefaultPort = ForwardingPort,
    .IsEnciphered = false,
    .Caption = "Online-Transfer",
    .StartHint = "Online-Transfer starten",
    .StopHint = "Online-Transfer abbrechen",
    .Started = "Online-Transfer gestartet",
    .Stopped = "Online-Transfer angehalten",
    .NotStarted = "Online-Transfer konnte nicht gestartet werden.",
};

} // namespace

TQVRptOResultsUploadPunchesForm::TQVRptOResultsUploadPunchesForm(QWidget* owner)
    : TLogForm(owner, "QVRptOResultsUploadPunchesForm",
               {.Title = "Online-Stempel senden",
                .ReportId = 83560001,
                .Help = 83560,
                .Size = {1180, 700}}) {
    HideLabels(*this);
    fld_ZeitAbs->hide();
    ShowEventPanel(*this, OResWKDatenOrAbort());
    gb_Listener = Named("gb_Listener", new TListenerGroup(Receiver));
    gb_Listener->Items->addStretch();
    TopPanel->Items->addWidget(gb_Listener, 1);
    gb_Listener->OnStarted = [this] { SaveAllSettings(); };
    gb_Listener->Listener.OnPunch = [this](const auto& punch) { SendOnlineStempel(punch); };
    gb_Listener->Listener.UnstoredCount = [this] { return std::size_t(Sender.PendingCount()); };
    gb_Listener->Listener.OnError = [this](const QString& text) {
        WriteMessage(ErrorMark + GetTimeText() + ' ' + text);
    };
    Sender.OnDone = [this](const auto& punch, const auto& error) { WritePunchLog(punch, error); };
    Sender.OnHeldUp = [this](const QString& error) {
        WriteMessage(ErrorMark + GetTimeText() + ' ' +
                     MLText("Die Stempel warten und werden wieder gesendet.") + ' ' + error);
        ShowPendingCount();
    };
}

// --- Life cycle ---

void TQVRptOResultsUploadPunchesForm::ReadSettings() {
    TLogForm::ReadSettings();
    gb_Listener->ReadSettings(IniFile(ReportIniDateiName));
}

void TQVRptOResultsUploadPunchesForm::WriteSettings() {
    TLogForm::WriteSettings();
    IniFile ini(ReportIniDateiName);
    gb_Listener->WriteSettings(ini);
    ini.Save();
}

void TQVRptOResultsUploadPunchesForm::AfterVisible() {
    ReportWriter.WriteLog(" ");
    gb_Listener->Start();
}

void TQVRptOResultsUploadPunchesForm::CloseQuery(bool& canClose) {
    QString question = MLText("Wollen Sie wirklich das Fenster schliessen?");
    if (Sender.PendingCount() > 0) question += '\n' + stf_Hint->Caption();
    SystemBeep(Beep::Warning);
    canClose = FrageNein(this, FormCaption, question);
}

void TQVRptOResultsUploadPunchesForm::BeforeClose() {
    gb_Listener->Listener.Stop();
    Sender.Clear();
    TLogForm::BeforeClose();
}

// --- Punches ---

void TQVRptOResultsUploadPunchesForm::SendOnlineStempel(const TOnlineStempelRec& punch) {
    Sender.Send(punch, AktWK()->ChipOptions.WKCalcZeitFormat);
    ShowPendingCount();
}

// Doesn't use ShowStatusHint(), which repaints at once: hundreds of punches may arrive together.
void TQVRptOResultsUploadPunchesForm::ShowPendingCount() {
    const int count = Sender.PendingCount();
    stf_Hint->SetCaption(count > 0 ? MLText("Nicht gesendet") + ": " + QString::number(count)
                                   : QString());
    stf_Hint->updateGeometry();
}

void TQVRptOResultsUploadPunchesForm::WritePunchLog(const TOnlineStempelRec& punch,
                                                    const QString& error) {
    TReportFelder zeile(ReportWriter, 1);
    // The punch gets its line even if the tables can't be read.
    (void)RunUnattended(NameLockWait, [&] { WriteRunner(zeile, punch.ChipNr); });
    TWKZeit zeit;
    zeit.Init(punch.CodeZeit, fld_ZeitFormat->WKZeitFormat()).ShowSIErrText = true;
    WriteSenderAndTime(zeile, punch.ClientName);
    zeile.WriteFeld(IntFeldToRptStr(punch.ChipNr), Feld::ChipNr);
    zeile.WriteFeld(zeit.RptText(), Feld::Stempel);
    zeile.WriteFeld(GetOpTypName(punch.opTyp), Feld::OpTyp);
    zeile.WriteFeld(IntFeldToRptStr(punch.CodeNr), Feld::Posten);
    zeile.WriteFeld(error, Feld::Text);
    zeile.WriteList(TReportZeile::KeinSatz);
    ScrollToNewestLine();
    ShowPendingCount();
}

void TQVRptOResultsUploadPunchesForm::WriteRunner(TReportFelder& zeile, int chipNr) {
    OpenTables();
    if (chipNr <= 0 || !TeilnStDB.Locate(TeilnSt::ChipNr, chipNr)) {
        WriteIntoEachNameColumn(zeile, MLText("Chip nicht gefunden"));
    } else if (!TeilnDB.Locate(Teiln::IdNr, TeilnStDB.FieldByName(TeilnSt::StIdNr).Value())) {
        zeile.WriteFeld("???", Feld::Staffel);
    } else {
        WriteRunnerColumns(zeile, {TeilnDB, TeilnStDB, ClubDB, KatDB}, Formats());
    }
}
