// Base of the server and the clients of the online monitor. It has a log of punches, the connection
// to a receiver, and two counters.
//
// These windows run unattended. Code that handles punches must not show message boxes or process
// events.
#pragma once

#include "chips/card/ChipSatz.h"
#include "finish/transfer/TransferGroup.h"
#include "online/network/ListenerGroup.h"
#include "platform/system/AwakeScope.h"
#include "reports/window/LogForm.h"

class TOnlineMonitorForm : public TLogForm {
public:
    TTransferGroup* gb_Transfer;
    TListenerGroup* gb_Listener = nullptr; // nullptr if the window has none
    TZNGroupbox* gb_Status;                // its first row has the counters
    TZNTextPanel *fld_Punches, *fld_Nottransferred;

protected:
    // The texts are German, for MLText.
    struct TTexts {
        QString TransferCaption, NoReceiver, PunchesHint;
        int ReceiverPort = TTransferGroup::DefaultPort;
    };
    TOnlineMonitorForm(QWidget* owner, const char* name, const TListInfo& info,
                       const TTexts& texts);

    // Call it in the constructor. The derived window has to start the listener and handle its
    // punches.
    void AddListenerGroup(const TListenerGroup::TKind& kind);

    virtual void DoPeriodicWork() = 0; // called twice a second, for retries
    // Stores as many waiting punches as possible.
    virtual int StoreAndCountRemaining() = 0;
    virtual void ReportReceiveError(const QString& text) = 0; // translated
    virtual void LogSilentPeer(const QString& text) = 0;      // translated

    void ShowCounts(int punches, int notTransferred);
    // Writes time, type, code and card number as received.
    void WritePunchColumns(TReportFelder& zeile, const TOnlineStempelRec& punch) const;
    QString StempelText(int wkZeit) const;

    void ReadSettings() override;
    void WriteSettings() override;
    void AfterShow() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;
    void BeforeClose() override;

private:
    QString EqualPortsErrorText(bool isOtherInUse) const;

    const TAwakeScope awake_;
    QTimer tick_;
};
