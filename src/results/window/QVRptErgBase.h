// The base of all result lists: their tables and options, and the automatic report, which
// refreshes the list at an interval and prints, publishes or exports it.
//
// The lists of the menu "Ergebnisse" derive from TErgListForm. A window that hides a group or an
// option in its constructor neither reads nor writes its settings.
#pragma once

#include "chips/card/ChipSatz.h"
#include "data/export/QVExport.h"
#include "framework/controls/ZNButtons.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "reports/window/ListForm.h"

class TQVRptErgBaseForm : public TListForm {
public:
    TZNGroupbox* gb_Staffeln;
    TZNCheckbox* fld_MitNamen;
    TZNCheckbox* fld_NotstartAmEnde; // the competition's: so all lists rank alike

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

    QDateTime ErgAutoZeit; // of the next automatic round

protected:
    // The code is the report id; labels have it too unless Describe says otherwise.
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

    // --- Of the last build ---

    QString ZeitStr;      // when it began
    int AnzRptKat = 0;    // groups that were written
    bool IsProvisional = false; // while the race goes on: LacksOnlyFinish

    TChipSatz ChipTeilnRpt; // for exports that write split times as a card's

    virtual void SetErgListTitel();

    // --- The automatic report: QVRptErgBaseAuto.cpp ---

    virtual void btn_AutoStartClick(); // the first round runs at once
    virtual void btn_AutoStopClick();
    // One round; it plans the next. It shows no box but the dialog of each output, once, and tells
    // in the status line what went wrong.
    virtual void DoAutoReport();
    void StartAutoReport(); // without questions and without a round
    bool ConfirmEndUploads(); // before the window closes
    void ScheduleAutoReport(const QString& error = {});
    TOutcome RefreshInPlace(); // unattended; the list stays scrolled as it is
    // What a round doesn't get comes only with the next one, which may be far away.
    static constexpr std::chrono::milliseconds RoundLockWait{500};

    QTimer ErgAutoTimer; // looks at ErgAutoZeit, while the window isn't busy
    QTimer AutoScrollTimer;
    int DefaultIntervall = 5 * Zeit::Minute;
    bool DefaultScroll = false;

    // --- Hooks of the base ---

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

    int scrollPause_ = 0;     // ticks that the list still rests
    bool isOutdated_ = false; // the last automatic one couldn't be read
};
