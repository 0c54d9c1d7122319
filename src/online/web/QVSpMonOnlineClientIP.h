// "Online-Monitor Client Web": asks a web service for new radio punches at an interval.
//
// A cycle is one request, or one for each Daze unit; the program goes on while they run. The
// position at the service moves only when the punches of an answer are in the punch log. So nothing
// ever waits here: what has failed or couldn't be stored is simply fetched again.
#pragma once

#include "framework/web/ZNHttpNeu.h"
#include "online/client/OLSpMonOnlineClientBase.h"
#include "online/network/IntervalEdit.h"
#include "online/web/NoPunchClock.h"
#include "online/web/ServiceGroup.h"

class TQVSpMonOnlineClientIPForm : public TOLSpMonOnlineClientBaseForm {
public:
    explicit TQVSpMonOnlineClientIPForm(QWidget* owner);

    TZNCombobox* fld_IPName;
    TIntervalEdit* fld_AutoInterval;
    TZNButton *btn_StartWeb, *btn_StopWeb;
    TZNProgressbar* Progressbar;
    TServiceGroup *gb_ROC, *gb_SIC, *gb_Daze;

    // For the connection, and for silence. The querying can't be stopped during a cycle.
    std::chrono::milliseconds RequestTimeout = std::chrono::seconds(20);

protected:
    void ReadSettings() override;
    void WriteSettings() override;
    void InitStatusLine() override;
    void FreeObjects() override;

    void InitClient() override;
    void ProcessPunches() override {}
    int WaitingCount() const override { return 0; }

private:
    // QVSpMonOnlineClientIP.cpp
    std::array<TServiceGroup*, 3> Groups() const { return {gb_ROC, gb_SIC, gb_Daze}; }
    TServiceGroup& ChosenGroup() const;
    const TWebService& Service() const { return ChosenGroup().Service; }
    static QString CfgFileName();
    // A position that is left from another race, or another event of the service, would hide the
    // punches of this one.
    static TWebCfg ResetIfOtherRace(TWebCfg cfg);
    void ApplyPosition(const TWebCfg& cfg);
    void ShowServiceGroup();
    void CheckWebSettings();
    void StartWebClient();
    void StopWebClient();
    void UpdateWebControls();
    void ShowWebStatusMsg(const QString& text, bool reset); // native

    // WebCycle.cpp
    void StartCycle();
    void SendNextRequest();
    void HandleAnswer(int resultCode, const QString& errorText, const QString& fileName);
    void ProcessAnswer(const QString& text);
    bool IsPastMidnight(const QDateTime& now) const;
    TOnlineStempelRec ToRecord(const TWebPunch& punch);
    std::optional<TOnlineStempelRec> AcceptOtherDayPunch(const TWebPunch& punch);
    void LogUnreadable(const QStringList& parts);
    void ReportFailure(const QString& text);
    void LogMissingPunches(TNoPunchClock& clock, const QString& whose);
    QString UnitText() const;
    void EndCycle();
    void WriteWebCfg();

    TWebCfg cfg_; // while it is querying
    std::optional<TWebCfg> writtenCfg_;
    bool isWriteFailing_ = false;
    QTimer RefreshAutoTimer;
    TNoPunchClock clock_;
    std::vector<TNoPunchClock> unitClocks_;
    QSet<QString> loggedUnreadable_;
    std::set<std::tuple<int, int, QDateTime>> seenOtherDays_; // code, chip and moment
    std::map<int, bool> loggedOtherDays_;                     // by code
    bool hasAnswered_ = false;                                // in a whole cycle

    // Of the cycle that runs.
    bool IsWebReading = false;
    std::unique_ptr<TBackgroundRequest> request_;
    int unitIndex_ = 0;
    int anzPunches_ = 0;
    QString failure_; // the last one, translated
};
