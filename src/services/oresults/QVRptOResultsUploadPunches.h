// "Online-Stempel senden": receives the punches that the server of the online monitor forwards,
// sends each one to OResults, and logs the outcome. Stores nothing.
#pragma once

#include "online/network/ListenerGroup.h"
#include "platform/system/AwakeScope.h"
#include "reports/window/LogForm.h"
#include "services/oresults/PunchSender.h"

class TQVRptOResultsUploadPunchesForm : public TLogForm {
public:
    explicit TQVRptOResultsUploadPunchesForm(QWidget* owner);

    TListenerGroup* gb_Listener;
    TPunchSender Sender;

protected:
    void ReadSettings() override;
    void WriteSettings() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;
    void BeforeClose() override;

private:
    void SendOnlineStempel(const TOnlineStempelRec& punch);
    void WritePunchLog(const TOnlineStempelRec& punch, const QString& error);
    void WriteRunner(TReportFelder& zeile, int chipNr);
    void ShowPendingCount();

    const TAwakeScope awake_;
    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
};
