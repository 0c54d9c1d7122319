#include "finish/transfer/TransferGroup.h"

#include "finish/ZielImages.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

static const QString ServerSection = "Server";
static const QString ServerListSection = "ServerList";
static const QString StatusHint = "Status der Transfer-Verbindung";

TTransferGroup::TTransferGroup(const QString& caption, const QString& noneText, int usualPort)
    : TZNGroupbox(caption), noneText_(noneText), usualPort_(usualPort) {
    fld_ServernameExt = AddControl<TZNCombobox>(this, "fld_ServernameExt");
    fld_ServernameExt->setToolTip("Empfaenger auswaehlen");
    fld_ServernameExt->setEditable(true);
    fld_ServernameExt->setInsertPolicy(QComboBox::NoInsert);
    fld_ServernameExt->setCompleter(nullptr); // a completer would turn "ZIEL" into "ZIEL2"
    FillServerList({}, {});
    fld_PortExt = AddLabeled<TZNIntegerEdit>(this, "fld_PortExt", "Winsock-Port");
    fld_PortExt->MaxLength = 5;
    fld_PortExt->MinValue = 1;
    fld_PortExt->MaxValue = 0xFFFF;
    fld_PortExt->SetValue(usualPort_);

    auto* const buttons = new QHBoxLayout;
    Items->addLayout(buttons);
    btn_ConnectExt = AddMenuItem(buttons, "btn_ConnectExt", {}, "Manuell verbinden zum Empfaenger",
                                 ZielImage(TZielImage::Connect), [this] { ConnectExt(); });
    btn_DisConnectExt =
        AddMenuItem(buttons, "btn_DisConnectExt", {}, "Verbindung manuell abbrechen",
                    ZielImage(TZielImage::Disconnect), [this] {
                        isEnded_ = true;
                        Disconnect();
                        ShowServerStatus(stInterrupted);
                    });
    buttons->addStretch(1);

    fld_ServerStatusExt = AddControl<TZNLabel>(this, "fld_ServerStatusExt");
    fld_ServerStatusExt->setToolTip(StatusHint);
    fld_ServerStatusExt->setWordWrap(true);
    sender_.OnConnected = [this] { ShowServerStatus(stConnected); };
    sender_.OnBroken = [this] { ShowServerStatus(stInterrupted); };
    Connect(fld_ServernameExt, &QComboBox::activated, this, [this] { ApplyReceiverChoice(); });
    for (const QLineEdit* edit :
         {fld_ServernameExt->lineEdit(), static_cast<QLineEdit*>(fld_PortExt)})
        Connect(edit, &QLineEdit::editingFinished, this, [this] { ApplyReceiverChoice(); });
}

// --- The receiver ---

QString TTransferGroup::Servername() const {
    const QString name = fld_ServernameExt->currentText();
    return name == fld_ServernameExt->itemText(0) ? QString()
                                                  : QString(name).remove('\\').trimmed();
}

// Records that wait for the former receiver are sent to the new one.
void TTransferGroup::ApplyReceiverChoice() {
    if (std::exchange(chosen_, Receiver()) == Receiver()) return;
    if (!ChangesWithTest) {
        sender_.SetReceiver(Servername(), Port());
    } else if (!Servername().isEmpty()) {
        ApplyReceiverAndTest(false);
    }
    OnReceiverChosen();
}

QStringList TTransferGroup::Servernames() const {
    QStringList names;
    for (int i = 1; i < fld_ServernameExt->count(); ++i) names += fld_ServernameExt->itemText(i);
    if (!Servername().isEmpty() && !names.contains(Servername())) names += Servername();
    return names;
}

void TTransferGroup::FillServerList(const QStringList& names, const QString& chosen) {
    QStringList entries = names + QStringList(chosen);
    entries.removeAll(QString());
    entries.removeDuplicates();
    fld_ServernameExt->clear();
    fld_ServernameExt->addItem(MLText(noneText_));
    fld_ServernameExt->addItems(entries);
    fld_ServernameExt->setCurrentIndex(static_cast<int>(entries.indexOf(chosen)) + 1);
}

int TTransferGroup::Port() const {
    return fld_PortExt->IsNull() ? usualPort_ : fld_PortExt->Value().toInt();
}

void TTransferGroup::ReadSettings(const IniFile& ini) {
    QStringList names;
    ReadIniStringList(ini, ServerListSection, names);
    FillServerList(names, ini.ReadString(ServerSection, "Name"));
    fld_PortExt->SetValue(ini.ReadInteger(ServerSection, "Port", usualPort_));
    chosen_ = Receiver();
}

void TTransferGroup::WriteSettings(IniFile& ini) const {
    ini.WriteString(ServerSection, "Name", Servername());
    ini.WriteInteger(ServerSection, "Port", Port());
    WriteIniStringList(ini, ServerListSection, Servernames());
}

// --- The connection ---

void TTransferGroup::Send(const QByteArray& record, TRecordSender::TStateHandler report) {
    isEnded_ = false;
    if (!ChangesWithTest) sender_.SetReceiver(Servername(), Port());
    sender_.Send(record, [this, report = std::move(report)](TRecordSender::TState state) {
        if (state == TRecordSender::Failed) ShowServerStatus(stInterrupted);
        if (report) report(state);
    });
}

void TTransferGroup::Disconnect() {
    sender_.Disconnect();
}

void TTransferGroup::ConnectExt() {
    if (Servername().isEmpty()) {
        return ShowFehler(this, "Bitte definieren Sie den Empfaenger fuer den Transfer!");
    }
    ApplyReceiverAndTest(true);
}

// If the test wasn't started by the user, he may be typing elsewhere, so no message box opens.
void TTransferGroup::ApplyReceiverAndTest(bool byUser) {
    fld_PortExt->SetValue(Port());
    chosen_ = Receiver();
    if (const QString objection = Objection ? Objection() : QString(); !objection.isEmpty()) {
        if (byUser) ShowFehlerAbort(this, objection);
        return ShowStatusText(MLText(objection), false);
    }
    isEnded_ = false;
    sender_.SetReceiver(Servername(), Port());
    sender_.TestAndResumeSending([this, byUser](bool ok) {
        ShowServerStatus(ok ? stConnected : stNotFound);
        PostCall(this, [this, ok] { OnTested(ok); });
        if (ok || !byUser) return;
        SystemBeep();
        SystemBeep();
        PostCall(this, [this] {
            ShowNetzwerkFehler(this, "Empfaenger/Port nicht gefunden.\\\\nUeberpruefen Sie, ob der "
                                     "passende Empfaenger-Prozess auf dem richtigen PC und Port "
                                     "aktiviert ist!");
        });
    });
}

void TTransferGroup::ShowServerStatus(TStatus status) {
    const QString host = sender_.Host();
    ShowStatusText(status == stConnected  ? MLText("Verbindung aktiv") + ' ' + host
                   : status == stNotFound ? host + ": " + MLText("Empfaenger/Port nicht gefunden.")
                                          : MLText("Verbindung unterbrochen") + ' ' + host,
                   status == stConnected);
}

void TTransferGroup::ShowStatusText(const QString& status, bool isGood) {
    const QString text = GetTimeText() + ' ' + status;
    QPalette colors = fld_ServerStatusExt->palette();
    colors.setColor(QPalette::WindowText, isGood ? Qt::darkGreen : Qt::red);
    fld_ServerStatusExt->setPalette(colors);
    fld_ServerStatusExt->setText(text);
    fld_ServerStatusExt->setToolTip(text);
}
