// The box of a settings panel in which people choose the PC that records are sent to, and see how
// the connection is.
//
// The chosen receiver holds as soon as its field is left; the button tests it. Nothing here makes
// the window wait.
#pragma once

#include "finish/transfer/RecordSender.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"

class IniFile;

class TTransferGroup : public TZNGroupbox {
public:
    static constexpr int DefaultPort = 10000;

    // Native texts; noneText is the first entry of the list.
    explicit TTransferGroup(const QString& caption, const QString& noneText = "- Nicht verwendet -",
                            int usualPort = DefaultPort);

    // For windows that send by themselves while a name is half typed: the receiver of the last test
    // holds, and another one is tested when its field is left.
    bool ChangesWithTest = false;
    std::function<QString()> Objection; // to the receiver that is to be tested; native
    TEvent<bool /*ok*/> OnTested;
    TEvent<> OnReceiverChosen; // another receiver, or none

    TZNCombobox* fld_ServernameExt; // names can be typed
    TZNIntegerEdit* fld_PortExt;
    TZNLabel* fld_ServerStatusExt;
    TZNMenuItem *btn_ConnectExt, *btn_DisConnectExt;

    // The sections "Server" and "ServerList".
    void ReadSettings(const IniFile& ini);
    void WriteSettings(IniFile& ini) const;

    QString Servername() const; // empty: none is used
    // As TRecordSender::Send; a failure shows in the box.
    void Send(const QByteArray& record, TRecordSender::TStateHandler report = {});
    // For windows that don't keep their records: the box does, and goes on trying.
    void EnableRetries() { sender_.KeepsTrying = true; }
    int UnsentCount() const { return Servername().isEmpty() ? 0 : sender_.WaitingCount(); }
    void ClearStateHandlers() { sender_.ClearStateHandlers(); }
    void Disconnect(); // what may not have arrived has failed when it returns
    bool IsEndedByUser() const { return isEnded_; } // by a person, and nothing was sent since
    void ConnectExt();                        // the test; the user is told when it fails
    void TestConnection(bool isAsked);        // else the status says so
    bool IsConnected() const { return sender_.IsConnected(); }
    int Port() const;

private:
    enum TStatus { stConnected, stNotFound, stInterrupted };

    QStringList Servernames() const; // with a typed one
    QString Receiver() const { return Servername() + ':' + QString::number(Port()); }
    void ApplyReceiverChoice();
    void FillServerList(const QStringList& names, const QString& chosen);
    void ShowServerStatus(TStatus status);
    void ShowStatusText(const QString& what, bool isGood); // translated

    const QString noneText_;
    const int usualPort_;
    TRecordSender sender_;
    bool isEnded_ = false;
    QString chosen_; // Receiver
};
