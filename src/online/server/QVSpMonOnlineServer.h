// "Online-Monitor Server": receives punches from the clients on other PCs, stores them for the
// speaker and the results, and forwards them to a second receiver.
//
// A punch stays in the queue until it is stored or rejected.
#pragma once

#include "online/network/OnlineMonitorForm.h"
#include "online/server/PunchForwarding.h"
#include "online/server/PunchIntake.h"

#include <deque>

class TQVSpMonOnlineServerForm : public TOnlineMonitorForm {
public:
    explicit TQVSpMonOnlineServerForm(QWidget* owner);

    TZNCheckbox* fld_CalcZielzeit; // shows the competition's setting
    TZNButton* btn_CSCfg;
    TZNMenuItem* miSpPunchDBExtSend;

    void OpenTables() override;

protected:
    void DoRefresh() override;
    void AfterVisible() override;
    void BeforeClose() override;

    void DoPeriodicWork() override;
    int StoreAndCountRemaining() override;
    void ReportReceiveError(const QString& text) override;
    void LogSilentPeer(const QString& text) override;

private:
    struct TWaiting {
        TOnlineStempelRec Punch;
        bool IsErrorLogged = false;
    };

    // --- Receiving and storing: QVSpMonOnlineServer.cpp ---
    bool HasReceiver() const { return !gb_Transfer->Servername().isEmpty(); }
    void CheckZielFunkposten();
    void btn_CSCfgClick();
    void Receive(const TOnlineStempelRec& punch);
    void InsertPunches();
    void InsertPunchesOneByOne();
    TOutcome Insert(std::size_t first, std::size_t count, std::chrono::milliseconds lockWait);
    void CountSpPunches();
    void miSpPunchDBExtSendClick();
    void HandleForwardingFailure(const std::set<int>& idNrs);

    // --- The log: ServerLines.cpp ---
    TReportFelder BuildPunchLine(const TOnlineStempelRec& punch, const TPunchResult& result,
                                 const TQVExportDBs& runner);
    QString RunningTimeText(const TPunchResult& result, int wkZeit) const;
    void WriteOutcome(const TOnlineStempelRec& punch, const TPunchResult& result);
    void WriteReplacedTimeAndBeep(const TOnlineStempelRec& punch, const TPunchResult& result);
    // The messages are German, for MLText.
    void ShowMsgLine(const QString& message);
    void ShowMsgLine(const QString& message, const TOnlineStempelRec& punch);

    TPunchIntake intake_;
    TPunchForwarding forwarding_;
    std::deque<TWaiting> OnlineStempelListe;
    QTimer insert_;          // delay before the next punches are stored
    bool isFailing_ = false; // the last attempt failed; only DoPeriodicWork() retries
    bool isCounted_ = false;
    bool isResending_ = false;
    std::set<int> loggedUnforwarded_; // rows whose failure the log already shows
    std::set<int> stored_;            // own rows since the last call of QueueNewRowsOfOthers()
};
