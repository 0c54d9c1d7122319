// What the server and the clients of the online monitor share: a log of punches, the receiver that
// they are passed on to, two counters, and the question before closing.
//
// Nobody sits at these windows. Whatever punches cause shows no box and lets no events through.
#pragma once

#include "chips/card/ChipSatz.h"
#include "finish/transfer/TransferGroup.h"
#include "online/network/ListenerGroup.h"
#include "reports/window/LogForm.h"

class TOnlineMonitorForm : public TLogForm {
public:
    TTransferGroup* gb_Transfer;
    TListenerGroup* gb_Listener = nullptr; // of windows that have one
    TZNGroupbox* gb_Status;                // its first row has the counters
    TZNTextPanel *fld_Punches, *fld_Nottransferred;

protected:
    // Native.
    struct TTexts {
        QString TransferCaption, NoReceiver, PunchesHint;
        int ReceiverPort = TTransferGroup::DefaultPort;
    };
    TOnlineMonitorForm(QWidget* owner, const char* name, const TListInfo& info,
                       const TTexts& texts);

    // In the constructor. The window starts it, and takes its punches.
    void AddListener(const TListenerGroup::TKind& kind);

    virtual void Tick() = 0; // twice a second, for what has to be tried again
    // Stores the punches that wait, as far as that is possible, and returns how many are left.
    virtual int StoreAndCountRemaining() = 0;
    virtual void ReportReceiveError(const QString& text) = 0; // translated
    virtual void LogSilentPeer(const QString& text) = 0;      // translated

    void ShowCounts(int punches, int notTransferred);
    // Time, type, code and chip, as they have come.
    void WritePunchColumns(TReportFelder& zeile, const TOnlineStempelRec& punch) const;
    QString StempelText(int wkZeit) const;

    void ReadSettings() override;
    void WriteSettings() override;
    void AfterShow() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;
    void BeforeClose() override;

private:
    QString PortConflictText(bool isOtherInUse) const;

    QTimer tick_;
};
