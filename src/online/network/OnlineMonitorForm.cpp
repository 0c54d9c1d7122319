#include "online/network/OnlineMonitorForm.h"

#include "chips/punches/OnlineStempel.h"
#include "data/competition/QVWKDaten.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/ReportValues.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "reports/window/WithoutLabels.h"

static constexpr int TickTime = 500; // ms

static TZNTextPanel* AddCounter(QBoxLayout* row, const char* name, const QString& caption,
                                const QString& hint) {
    auto* const counter = AddLabeled<TZNTextPanel>(row, name, caption, hint);
    counter->SetFill(Qt::white);
    return counter;
}

TOnlineMonitorForm::TOnlineMonitorForm(QWidget* owner, const char* name, const TListInfo& info,
                                       const TTexts& texts)
    : TLogForm(owner, name, info) {
    resize(1280, 700);
    HideLabels(*this);
    gb_Transfer = Named("gb_Transfer", new TTransferGroup(texts.TransferCaption, texts.NoReceiver,
                                                          texts.ReceiverPort));
    gb_Transfer->ChangesWithTest = true;
    tbReportLeft->Items->addWidget(gb_Transfer);

    TopPanel->show();
    auto* const row = new QHBoxLayout;
    gb_Status = AddGroup(TopPanel, "gb_Status", "Status");
    gb_Status->Items->addLayout(row);
    fld_Punches = AddCounter(row, "fld_Punches", "Stempels", texts.PunchesHint);
    fld_Nottransferred =
        AddCounter(row, "fld_Nottransferred", "Nicht gesendet", "Anzahl nicht gesendete Stempel");
    row->addStretch(1);
    Connect(&tick_, &QTimer::timeout, this, [this] { DoPeriodicWork(); });
}

void TOnlineMonitorForm::AddListenerGroup(const TListenerGroup::TKind& kind) {
    gb_Listener = Named("gb_Listener", new TListenerGroup(kind));
    TopPanel->Items->insertWidget(0, gb_Listener, 1);
    gb_Listener->OnStarting = [this] {
        const QString objection = EqualPortsErrorText(gb_Transfer->IsConnected());
        if (!objection.isEmpty()) ShowFehlerAbort(this, objection);
    };
    gb_Listener->OnStarted = [this] { SaveAllSettings(); };
    gb_Transfer->Objection = [this] {
        return EqualPortsErrorText(gb_Listener->Listener.IsRunning());
    };
    gb_Listener->Listener.OnError = [this](const QString& text) { ReportReceiveError(text); };
    gb_Listener->Listener.OnSilentPeer = [this](const QString& address) {
        LogSilentPeer(MLText("Verbindung ohne Daten (Test) von") + ' ' + address);
    };
}

// Returns an error if both ports are the same: the window could send its punches to itself
// endlessly.
QString TOnlineMonitorForm::EqualPortsErrorText(bool isOtherInUse) const {
    const bool isSame = isOtherInUse && gb_Listener->Port() == gb_Transfer->Port();
    return isSame ? "Die beiden Winsock-Ports muessen unterschiedlich sein!" : QString();
}

// --- Life cycle ---

void TOnlineMonitorForm::ReadSettings() {
    TLogForm::ReadSettings();
    const IniFile ini(ReportIniDateiName);
    gb_Transfer->ReadSettings(ini);
    if (gb_Listener) gb_Listener->ReadSettings(ini);
}

void TOnlineMonitorForm::WriteSettings() {
    TLogForm::WriteSettings();
    IniFile ini(ReportIniDateiName);
    gb_Transfer->WriteSettings(ini);
    if (gb_Listener) gb_Listener->WriteSettings(ini);
    ini.Save();
}

void TOnlineMonitorForm::AfterShow() {
    spReportLeft->SetIsOpen(true);
}

void TOnlineMonitorForm::AfterVisible() {
    ReportWriter.WriteLog(" ");
    tick_.start(TickTime);
}

void TOnlineMonitorForm::CloseQuery(bool& canClose) {
    QString question = MLText("Wollen Sie wirklich den Online-Monitor schliessen?");
    if (const int left = StoreAndCountRemaining(); left > 0) {
        question += QString("\n%1 %2 %3")
                        .arg(MLText("Noch nicht gespeichert und danach verloren:"))
                        .arg(left)
                        .arg(MLText(left == 1 ? "Stempel" : "Stempels"));
    }
    SystemBeep(Beep::Warning);
    canClose = FrageNein(this, FormCaption, question);
}

void TOnlineMonitorForm::BeforeClose() {
    tick_.stop();
    if (gb_Listener) gb_Listener->Listener.Stop();
    Guarded([this] { StoreAndCountRemaining(); });
    TLogForm::BeforeClose();
}

// --- What is shown ---

void TOnlineMonitorForm::ShowCounts(int punches, int notTransferred) {
    fld_Punches->SetCaption(QString::number(punches));
    fld_Nottransferred->SetCaption(QString::number(notTransferred));
}

QString TOnlineMonitorForm::StempelText(int wkZeit) const {
    TListFormats formats = Formats();
    formats.Anzeige.ShowSIErrText = true;
    return formats.ZeitText(wkZeit);
}

void TOnlineMonitorForm::WritePunchColumns(TReportFelder& zeile,
                                           const TOnlineStempelRec& punch) const {
    zeile.WriteFeld(StempelText(TChipSatz(*AktWK()).GetWKZeitsc6(punch.CodeTag, punch.CodeZeit)),
                    Feld::Stempel);
    zeile.WriteFeld(GetOpTypName(punch.opTyp), Feld::OpTyp);
    zeile.WriteFeld(QString::number(punch.CodeNr), Feld::Posten);
    zeile.WriteFeld(IntFeldToRptStr(punch.ChipNr), Feld::ChipNr);
}
