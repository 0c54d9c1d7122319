// The base of the clients of the online monitor. A client takes punches from a source of its own;
// the base keeps each in the log of this PC, sends it to the server, and shows it. While the server
// can't be reached it tries again every few seconds.
//
// A client keeps its punches waiting until they are stored:
//
//     void ProcessPunches() override {
//         if (DoNotReceive || !StorePunches(waiting_)) return; // it is called again by itself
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

    virtual void InitClient() = 0;     // the window can be seen: start the source
    virtual void ProcessPunches() = 0; // takes over what waits
    virtual int WaitingCount() const = 0;

    // --- What it calls. None of them raises, shows a box or lets events through ---

    // True when they are on the disk, all in one transaction; those with a mark instead of a time
    // are left out. False: none is, the log has said so, and ProcessPunches is called again later.
    bool StorePunches(std::span<const TOnlineStempelRec> punches);

    // A punch that has just come gets the day on which that must have been, whatever the date of
    // the control's clock; the log names one that is wrong once. What comes from a memory keeps its
    // day.
    void SetPunchDay(TOnlineStempelRec& punch);
    void LogWrongDate(int codeNr, const QString& date); // once for each control
    static bool IsRecent(int uhrzeit);                  // as far as clocks can be trusted

    QSet<int> StoredTimes(int codeNr) { return log_.TimesAtControl(codeNr); } // raises

    // Of the station with that code among the radio controls; else it is a control.
    int DefinedOpTyp(int codeNr);
    int DefinedOrDazeOpTyp(int codeNr); // the competition's Daze finish codes count too

    // The window's caption with that behind it, wherever it is shown.
    void ShowSourceInTitle(const QString& source);

    // Texts are native.
    void WritePunchLogLine(const TOnlineStempelRec& punch, const QString& message = {});
    void WriteMsgLogLine(const QString& message);
    virtual void ShowStatusMsg(const QString& message);

    bool DoNotReceive = false; // nothing is to be taken over now; ProcessPunches follows
    bool IsDaze = false;
    // InitClient starts the source, so a missing server is told at once; else people start it, and
    // are told then.
    bool StartsSource = true;

    // --- Hooks of the base ---

    void CreateObjects() override;
    void DoRefresh() override;
    void AfterVisible() override;
    void BeforeClose() override;
    void Tick() override;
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
    std::unique_ptr<TPunchLog> extLog_; // of another PC, while it is sent
    QString aktExtLogDateiname;
    std::vector<TOpTypRow> opTypen_;
    QSet<int> wrongDates_; // the codes of controls that were named
    TControlHours hours_;
    QDeadlineTimer opTypenRead_;   // until then they are recent
    bool isServerMissing_ = false; // at the last test
    bool isStoreFailing_ = false;
};
