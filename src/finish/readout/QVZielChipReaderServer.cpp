#include "finish/readout/QVZielChipReaderServer.h"

#include "framework/controls/ZNButtons.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"
#include "platform/system/Secrets.h"

static constexpr int MaxPort = 65535;
static constexpr char Section[] = "Server", PasswordKey[] = "Password";

TQVZielChipReaderServerForm::TQVZielChipReaderServerForm(QWidget* owner)
    : TQVZielChipsLesenForm(
          owner, "QVZielChipReaderServerForm",
          {.Title = "QV12 Chip Reader Server", .ReportId = 5040001, .Help = 5040}) {
    gb_CSDevice->hide();
    CSLed->OnClick = nullptr;
    auto* const group = Named("gb_Server", new TZNGroupbox("Server"));
    tbReportLeft->Items->insertWidget(0, group);
    fld_Port = AddLabeled<TZNIntegerEdit>(group, "fld_Port", "Port");
    fld_Port->MinValue = 1;
    fld_Port->MaxValue = MaxPort;
    FormSettings.Bind(fld_Port, "Port", TCardServer::DefaultPort, Section);
    fld_Passwort = AddLabeled<TZNPasswordEdit>(group, "fld_Passwort", "Passwort",
                                               "Jeder Sender muss dieses Passwort angeben");
    btn_StartServer =
        AddPushButton(group, "btn_StartServer", "Starten", {}, [this] { btn_StartServerClick(); });
    btn_StopServer =
        AddPushButton(group, "btn_StopServer", "Anhalten", {}, [this] { StopCardSource(); });

    server_.OnOutOfFileHandlesChanged = [this] {
        ShowStatus(server_.IsOutOfFileHandles()
                       ? "Niemand kann sich verbinden: zu viele Dateien sind offen."
                       : "Online");
    };
    server_.OnCard = [this] { PostMsg<TChipReadMsg>(this); };
    server_.OnLogin = [this](const QString& address, bool isAdmitted) {
        WriteMessage(isAdmitted ? NoticeMark + MLText("Sender verbunden:") + ' ' + address
                                : RefusedMark + MLText("Falsches Passwort von") + ' ' + address);
    };
    server_.OnRejected = [this](const QString& address) {
        WriteMessage(RefusedMark + MLText("Unlesbarer Chip von") + ' ' + address);
    };
}

void TQVZielChipReaderServerForm::ReadSettings() {
    TQVZielChipsLesenForm::ReadSettings();
    fld_Passwort->setText(
        RevealSecret(IniFile(GetReportIniDateiName()).ReadString(Section, PasswordKey)));
}

void TQVZielChipReaderServerForm::WriteSettings() {
    TQVZielChipsLesenForm::WriteSettings();
    IniFile ini(GetReportIniDateiName());
    ini.WriteString(Section, PasswordKey, ProtectSecret(fld_Passwort->text()));
    ini.Save();
}

void TQVZielChipReaderServerForm::InitCardSource() {
    server_.IsDaze = AktWK()->ChipSystem == TChipSystem::Daze;
    ShowServerState();
}

void TQVZielChipReaderServerForm::StopCardSource() {
    server_.Stop();
    ShowServerState();
}

void TQVZielChipReaderServerForm::btn_StartServerClick() {
    ClearDlgFehler();
    CheckControls();
    CheckEingabe(fld_Port);
    CheckEingabe(fld_Passwort);
    CheckDlgFehler();
    try {
        server_.Start(fld_Port->Value().toInt(), fld_Passwort->text());
    } catch (const EError& error) {
        ShowFehlerAbort(this, QString::fromUtf8(error.what()));
    }
    ShowServerState();
}

void TQVZielChipReaderServerForm::ShowServerState() {
    const bool runs = server_.IsRunning();
    for (QWidget* control :
         std::initializer_list<QWidget*>{fld_Port, fld_Passwort, btn_StartServer}) {
        control->setEnabled(!runs);
    }
    btn_StopServer->setEnabled(runs);
    CSLed->SetLedStatus(runs ? ChipLSReady : ChipLSClosed);
    ShowStatus(runs ? "Online" : "Offline");
    LastCard->Show(runs ? QColor(Qt::white) : TLastCardPanel::Bad,
                   MLText(runs ? "Bereit zum Einlesen" : "Offline"));
}
