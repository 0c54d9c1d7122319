// The base of all result lists: their tables and options, and the automatic report, which
// refreshes the list at an interval and prints, publishes or exports it.
//
// The lists of the menu "Ergebnisse" derive from TErgListForm. If a constructor hides a group box,
// the settings in it are neither read nor written.
#pragma once

#include "chips/card/ChipSatz.h"
#include "data/export/QVExport.h"
#include "framework/controls/ZNButtons.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "platform/system/AwakeScope.h"
#include "reports/window/ListForm.h"

class TQVRptErgBaseForm : public TListForm {
public:
    TZNGroupbox* gb_Staffeln;
    TZNCheckbox* fld_MitNamen;
    TZNCheckbox* fld_NotstartAmEnde; // set for the competition, so all lists rank alike

    TZNGroupbox* gb_Automatik;
    TZNWKZeitEdit* fld_AutoIntervall;
    TZNGroupbox* gb_AutoAktionen;
    TZNCheckbox* fld_AutoPrint;
    TZNCheckbox* fld_AutoPDF;
    TZNCheckbox* fld_AutoLabels;
    TZNCheckbox* fld_AutoPDFLabel;
    TZNCheckbox* fld_AutoPublish;
    TZNCheckbox* fld_AutoExport;
    TZNCheckbox* fld_AutoScroll;
    TZNButton* btn_AutoStart;
    TZNButton* btn_AutoStop;

    QDateTime ErgAutoZeit; // of the next automatic refresh

protected:
    // reportCode identifies the report and, unless SetListInfo() sets a LabelId, its label layouts.
    TQVRptErgBaseForm(QWidget* owner, const char* name, int reportCode);

    const int ReportCode;
    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);
    TQVExportDBs ExportDBs();
    TWKZeitFormat ZeitFormat() const { return fld_ZeitFormat->WKZeitFormat(); }

    // --- State of the last build ---

    QString ZeitStr;            // when the last build began
    int AnzRptKat = 0;          // groups that were written
    bool IsProvisional = false; // the race is still running: see IsDisquForMissingFinish

    TChipSatz ChipTeilnRpt; // for exports with split times

    virtual void SetErgListTitel();

    // --- The automatic report: QVRptErgBaseAuto.cpp ---

    virtual void btn_AutoStartClick(); // refreshes the list at once
    virtual void btn_AutoStopClick();
    // Refreshes the list, runs the chosen actions and schedules the next refresh. The first time,
    // each action shows its dialog. Errors appear only in the status line.
    virtual void DoAutoReport();
    void EnterAutoReportMode(); // asks nothing, and leaves the first refresh to the caller
    bool ConfirmEndUploads();   // before the window closes
    void ScheduleAutoReport(const QString& error = {});
    TOutcome RefreshUnattendedInPlace(); // keeps the scroll position
    // An automatic refresh waits only briefly for a lock, since the next refresh tries again.
    static constexpr std::chrono::milliseconds RoundLockWait{500};

    QTimer ErgAutoTimer; // checks whether ErgAutoZeit is reached
    QTimer AutoScrollTimer;
    int DefaultIntervall = 5 * Zeit::Minute;
    bool DefaultScroll = false;

    // --- Hooks of the base class ---

    void ReadSettings() override;
    void WriteSettings() override;
    void AfterReadConfig() override;
    void CloseQuery(bool& canClose) override;
    void BeforeClose() override;
    void SetListTitel() override;
    void BeforeWrite() override;

private:
    struct TAutoAktion;
    static const std::vector<TAutoAktion>& AutoAktionen();
    void AddAutoControls();
    void ReadAutoSettings(const IniFile& ini);
    void WriteAutoSettings(IniFile& ini) const;
    void UpdateAutoControls();
    QString RunAutoAktionen(); // returns the first error
    bool HasAutoUploads() const;
    void ErgAutoTimerTick();
    void AutoScrollTimerTick();

    std::optional<TAwakeScope> awake_; // during the automatic report
    int scrollPause_ = 0;              // ticks until the list scrolls on
    bool isOutdated_ = false;          // the last automatic refresh failed
};
