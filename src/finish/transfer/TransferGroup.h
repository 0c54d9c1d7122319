// The settings box in which the user chooses the PC that receives the records, and sees the state
// of the connection. No function makes the window wait.
#pragma once

#include "finish/transfer/RecordSender.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"

class IniFile;

class TTransferGroup : public TZNGroupbox {
public:
    static constexpr int DefaultPort = 10000;

    // `noneText` is the list's first entry, for no receiver. Translates both texts.
    explicit TTransferGroup(const QString& caption, const QString& noneText = "- Nicht verwendet -",
                            int usualPort = DefaultPort);

    // Set this if records are sent automatically. A new receiver is then used and tested only when
    // the user has left its field, so that no record goes to a half-typed name.
    bool ChangesWithTest = false;
    std::function<QString()> Objection; // why the receiver can't be used, or empty
    TEvent<bool /*ok*/> OnTested;
    TEvent<> OnReceiverChosen; // another receiver, or none

    TZNCombobox* fld_ServernameExt; // names can be typed
    TZNIntegerEdit* fld_PortExt;
    TZNLabel* fld_ServerStatusExt;
    TZNMenuItem *btn_ConnectExt, *btn_DisConnectExt;

    void ReadSettings(const IniFile& ini);
    void WriteSettings(IniFile& ini) const;

    QString Servername() const; // empty if none is used
    // Like TRecordSender::Send(), but also shows a failure in this group box.
    void Send(const QByteArray& record, TRecordSender::TStateHandler report = {});
    // Call this if the window doesn't store its records. The group box then keeps them and retries.
    void EnableRetries() { sender_.KeepsTrying = true; }
    int UnsentCount() const { return Servername().isEmpty() ? 0 : sender_.WaitingCount(); }
    void ClearStateHandlers() { sender_.ClearStateHandlers(); }
    void Disconnect(); // reports records as failed if they may not have arrived
    bool IsEndedByUser() const { return isEnded_; } // and nothing was sent since
    void ConnectExt();                              // tests the connection and reports a failure
    void ApplyReceiverAndTest(bool byUser); // without byUser, only the status shows a failure
    bool IsConnected() const { return sender_.IsConnected(); }
    int Port() const;

private:
    enum TStatus { stConnected, stNotFound, stInterrupted };

    QStringList Servernames() const; // includes a typed name
    QString Receiver() const { return Servername() + ':' + QString::number(Port()); }
    void ApplyReceiverChoice();
    void FillServerList(const QStringList& names, const QString& chosen);
    void ShowServerStatus(TStatus status);
    void ShowStatusText(const QString& status, bool isGood); // `status` must be translated

    const QString noneText_;
    const int usualPort_;
    TRecordSender sender_;
    bool isEnded_ = false;
    QString chosen_;
};
