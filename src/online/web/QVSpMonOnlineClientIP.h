// "Online-Monitor Client Web": requests new radio punches from a web service at an interval.
//
// A cycle sends one request, or one for each Daze unit. Punches count as fetched only when they are
// in the punch log, so after a failure they are requested again.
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

    // How long a request waits for a connection or data. The user can't stop the client meanwhile.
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
    // --- Controls and settings: QVSpMonOnlineClientIP.cpp ---
    std::array<TServiceGroup*, 3> Groups() const { return {gb_ROC, gb_SIC, gb_Daze}; }
    TServiceGroup& ChosenGroup() const;
    const TWebService& Service() const { return ChosenGroup().Service; }
    static QString CfgFileName();
    // If `cfg` is from another race or event, resets its start time and last id, so that no punch
    // of this race is left out.
    static TWebCfg ResetIfOtherRace(TWebCfg cfg);
    void ApplyStartingPoint(const TWebCfg& cfg);
    void ShowChosenGroup();
    void CheckWebSettings();
    void StartWebClient();
    void StopWebClient();
    void UpdateWebControls();
    void ShowWebStatusMsg(const QString& text, bool resetsProgress); // German, for MLText

    // --- Requests and answers: WebCycle.cpp ---
    void StartRequestCycle();
    void SendNextRequest();
    void HandleAnswer(int resultCode, const QString& errorText, const QString& fileName);
    void ProcessAnswer(const QString& text);
    bool IsRacePastMidnight(const QDateTime& now) const;
    TOnlineStempelRec ToRecord(const TWebPunch& punch);
    std::optional<TOnlineStempelRec> AcceptOtherDayPunch(const TWebPunch& punch);
    void LogUnreadableOnce(const QStringList& parts);
    void ReportFailure(const QString& text);
    void LogIfLongSilent(TNoPunchClock& clock, const QString& messageSuffix);
    QString UnitIdForMessage() const;
    void EndRequestCycle();
    void WriteWebCfg();

    TWebCfg cfg_; // while the client is running
    std::optional<TWebCfg> writtenCfg_;
    bool isWriteFailing_ = false;
    QTimer RefreshAutoTimer;
    TNoPunchClock clock_;
    std::vector<TNoPunchClock> unitClocks_;
    QSet<QString> loggedUnreadable_;
    std::set<std::tuple<int, int, QDateTime>> seenOtherDays_; // code, card and moment
    std::map<int, bool> loggedOtherDays_;                     // by code
    bool hasAnswered_ = false; // a cycle has succeeded since the start

    // State of the current cycle of requests.
    bool IsWebReading = false;
    std::unique_ptr<TBackgroundRequest> request_;
    int unitIndex_ = 0;
    int anzPunches_ = 0;
    QString failure_; // translated
};
