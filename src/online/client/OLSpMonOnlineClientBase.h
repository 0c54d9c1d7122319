// Base of the online monitor's clients. Stores received punches in this PC's log, sends them to the
// server, and displays them. If the server can't be reached, retries every few seconds.
//
// A client keeps its punches until they are stored:
//
//     void ProcessPunches() override {
//         if (DoNotReceive || !StorePunchesForSending(waiting_)) return; // will be called again
//         waiting_.clear();
//     }
#pragma once

#include "chips/punches/OnlineStempel.h"
#include "online/client/ControlHours.h"
#include "online/client/PunchLog.h"
#include "online/controls/Funkposten.h"
#include "online/network/OnlineMonitorForm.h"

class TOLSpMonOnlineClientBaseForm : public TOnlineMonitorForm {
public:
    TZNMenuItem* miPunchLogDB;
    TZNMenuItem *miPunchLogDBClear, *miPunchLogDBSend, *miPunchLogDBSendExt;

    void OpenTables() override;

protected:
    TOLSpMonOnlineClientBaseForm(QWidget* owner, const char* name, const TListInfo& info);

    // --- What a client provides ---

    virtual void InitClient() = 0;     // starts the source when the window is visible
    virtual void ProcessPunches() = 0; // stores the waiting punches
    virtual int WaitingCount() const = 0;

    // --- For the client. None of these throws, shows a message box or processes events ---

    // Stores the punches in one transaction, except those with an error value instead of a time. If
    // this fails, logs the error and returns false. ProcessPunches() is then called again later.
    bool StorePunchesForSending(std::span<const TOnlineStempelRec> punches);

    // Sets the day of a live punch from the present time, since the control's date may be wrong.
    // Reports wrong dates. Punches from a station's memory keep their day.
    void CorrectPunchDay(TOnlineStempelRec& punch);
    void LogWrongDateOnce(int codeNr, const QString& date); // once for each control
    static bool IsRecent(int uhrzeit);                      // within the accuracy of the clocks

    QSet<int> StoredTimes(int codeNr) { return log_.TimesAtControl(codeNr); } // throws

    int DefinedOpTypOrControl(int codeNr);
    int DefinedOrDazeOpTyp(int codeNr); // also knows the competition's Daze finish codes

    void ShowSourceInTitle(const QString& source);

    // Messages are German and get translated.
    void WritePunchLogLine(const TOnlineStempelRec& punch, const QString& message = {});
    void WriteMsgLogLine(const QString& message);
    virtual void ShowStatusMsg(const QString& message);

    bool DoNotReceive = false; // set it to interrupt storing, then call ProcessPunches()
    bool IsDaze = false;
    // Whether InitClient() starts receiving punches. If the user starts it instead, a missing
    // server is reported only then.
    bool StartsSource = true;

    // --- Hooks of the base ---

    void CreateObjects() override;
    void DoRefresh() override;
    void AfterVisible() override;
    void BeforeClose() override;
    void DoPeriodicWork() override;
    int StoreAndCountRemaining() override;
    void ReportReceiveError(const QString& text) override;
    void LogSilentPeer(const QString& text) override;

private:
    void BuildLogMenu();
    TTransferQueue::TSend SendFunction();
    void ConnectPunchLog(TPunchLog& log);
    void ReadOpTypen();
    void HandleServerTest(bool ok);
    void ResendPunchLog();
    void miPunchLogDBSendExtClick();
    void miPunchLogDBClearClick();

    TPunchLog log_;
    std::unique_ptr<TPunchLog> extLog_; // another PC's log, while it is being sent
    QString aktExtLogDateiname;
    std::vector<TOpTypRow> opTypen_;
    QSet<int> wrongDates_; // codes of the reported controls
    TControlHours hours_;
    QDeadlineTimer opTypenRead_;   // until then opTypen_ is up to date
    bool isServerMissing_ = false; // result of the last test
    bool isStoreFailing_ = false;
};
