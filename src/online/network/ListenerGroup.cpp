#include "online/network/ListenerGroup.h"

#include "finish/ZielImages.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

TListenerGroup::TListenerGroup(const TKind& kind)
    : TZNGroupbox(kind.Caption), Listener(kind.IsEnciphered), kind_(kind) {
    auto* const row = new QHBoxLayout;
    Items->addLayout(row);
    fld_Port = AddControl<TZNIntegerEdit>(row, "fld_Port");
    fld_Port->setToolTip("Winsock-Port");
    fld_Port->setFixedWidth(70);
    fld_Port->MaxLength = 5;
    fld_Port->MinValue = 1;
    fld_Port->MaxValue = 0xFFFF;
    btn_Connect = AddMenuItem(row, "btn_Connect", {}, kind.StartHint,
                              ZielImage(TZielImage::Connect), [this] { Start(); });
    btn_DisConnect = AddMenuItem(row, "btn_DisConnect", {}, kind.StopHint,
                                 ZielImage(TZielImage::Disconnect), [this] { Stop(); });
    fld_ServerStatus = AddControl<TZNLabel>(row, "fld_ServerStatus");
    fld_ServerStatus->setToolTip("Status der Transfer-Verbindung");
    row->setStretchFactor(fld_ServerStatus, 1);
    Listener.OnOutOfFileHandlesChanged = [this] { ShowListenerStatus(); };
}

int TListenerGroup::Port() const {
    return fld_Port->IsNull() ? kind_.DefaultPort : fld_Port->Value().toInt();
}

void TListenerGroup::ReadSettings(const IniFile& ini) {
    fld_Port->SetValue(ini.ReadInteger(kind_.Section, "Port", kind_.DefaultPort));
}

void TListenerGroup::WriteSettings(IniFile& ini) const {
    ini.WriteInteger(kind_.Section, "Port", Port());
}

void TListenerGroup::Start() {
    OnStarting();
    fld_Port->SetValue(Port());
    const TPunchListener::TStartResult result = Listener.Start(Port());
    ShowListenerStatus();
    if (result == TPunchListener::Started) return OnStarted();
    QString text = MLText(kind_.NotStarted);
    if (result == TPunchListener::PortInUse) {
        text +=
            '\n' + MLText("Der Port wird schon von einem anderen Fenster oder Programm benutzt.");
    }
    SystemBeep(Beep::Warning);
    ShowFehler(this, text);
}

void TListenerGroup::Stop() {
    Listener.Stop();
    ShowListenerStatus();
}

void TListenerGroup::ShowListenerStatus() {
    const bool isRunning = Listener.IsRunning(), isLacking = Listener.IsOutOfFileHandles();
    QPalette colors = fld_ServerStatus->palette();
    colors.setColor(QPalette::WindowText, isRunning && !isLacking ? Qt::darkGreen : Qt::red);
    fld_ServerStatus->setPalette(colors);
    fld_ServerStatus->setText(
        GetTimeText() + ' ' +
        MLText(isLacking ? "Niemand kann sich verbinden: zu viele Dateien sind offen."
                         : (isRunning ? kind_.Started : kind_.Stopped)));
}
