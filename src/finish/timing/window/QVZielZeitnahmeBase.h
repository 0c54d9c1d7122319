// The base of the timing windows. Derived windows add a source of times. The log's rules are in
// TFinishLog.
//
// A time goes from its source to the waiting list, where it gets the next bib number, and then to
// the log. If a device is stopped, its times enter the waiting list once it is started again. Items
// that can't be stored stay in the list and are tried again. No message box opens by itself,
// because it would receive the keys that the user is typing.
//
// Changes by other PCs and windows show within a second. If somebody else has changed a row that
// the user is correcting, his correction is discarded.
#pragma once

#include "chips/card/ChipSatz.h"
#include "finish/timing/WaitingTimes.h"
#include "finish/timing/window/DazeGroup.h"
#include "finish/timing/window/GeraetGroup.h"
#include "finish/timing/window/StartNrListe.h"
#include "finish/timing/window/StationPanel.h"
#include "finish/transfer/TransferGroup.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/grid/GridEditors.h"
#include "framework/work/BaseWork.h"
#include "platform/system/AwakeScope.h"

#include <QElapsedTimer>

class TDazeTreiber;
struct TDazeOnlineStempel;

class TQVZielZeitnahmeBaseForm : public TBaseWorkForm {
public:
    ~TQVZielZeitnahmeBaseForm() override;

    // --- The log, and the runners of a leg to choose from ---
    TZNGridView* tvFinishLog;
    TZNGrid* TeilnAuswGrid;
    TZNGridView* tvTeilnAusw;
    TZNMenuItem* btn_SaveXtra;
    TZNSpinEdit* fld_FontSize;

    // --- Above the log ---
    TZNButton *btn_StopCS, *btn_StartCS;
    TZNTextPanel *fld_AnzStempel, *fld_AnzZeiten;
    TStationPanel* SIPanel;
    TZNMenuPanel* NotfallPanel;
    TZNLabel *lbl_NotfallModus, *fld_NotfallLogDateiName;
    TZNTextPanel* fld_AnzNotfallZeiten;

    // --- Below the log ---
    TZNIntegerEdit *fld_StartNr, *fld_LNr;
    TZNTextPanel* fld_TimeOfEnter; // the time that gets the typed number on Enter
    TZNWKZeitEdit* fld_Manuellzeit;
    TZNMenuItem* btn_Manuellzeit;
    TZNLabel* lbl_ClockDifference; // difference by which space bar times are corrected
    TZNLabel* lbl_ClockWarning;    // shown when the clock that takes the times is wrong
    TZNCSLed *ZnLED, *CSLed;

    // --- Beside the log: corrections and bib numbers ---
    TZNMenuPanel* mp_Zeitnahme;
    TZNMenuItem *btn_First, *btn_Last, *btn_ZeitUp, *btn_ZeitDown, *btn_ZeitUpTausch,
        *btn_ZeitDownTausch, *btn_CancelTime, *btn_InsertTime, *btn_DeleteTime, *btn_ResendTime;
    TZNSlidePanel* gb_AssignStartNr;
    TStartNrListe* fld_AssignStartnr;
    TZNMenuItem *btn_ClearAssignStartNr, *btn_CloseAssignStartNr;
    TZNCheckbox* fld_ShowAssignStartNr;

    // --- Settings ---
    TZNCheckbox* fld_ScrollAuto;
    TZNTextPanel* fld_CalcZeitFormat;
    TZNButton* btn_CSCfg;
    TDazeGroup* gb_Daze;
    TGeraetGroup* gb_CSDevice;
    TTransferGroup* gb_Server;
    TZNGroupbox* gb_NotfallModus;
    TZNButton* btn_StartNotfallModus;
    TZNLabel* lbl_NotfallInfo;

protected:
    TQVZielZeitnahmeBaseForm(QWidget* owner, const char* name);

    void InitForm() override;
    void StoreOrgGridLayout() override;
    void ReadSettings() override;
    void InitStatusLine() override;
    void LinkTables() override {}
    void OpenTables() override;
    void AfterCreate() override;
    void ReadGridLayout() override;
    void AfterShow() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;
    void BeforeClose() override;
    void SaveGridLayout() override;
    void WriteSettings() override;
    void CloseTables() override {}
    void FreeObjects() override;

    void PostRecord() override;
    void CancelRecord() override;
    void FocusWorkGrid() override;
    void RefreshData() override;
    void SetGeaendert(bool geaendert) override;
    void EnableOwnControls() override;
    void RestoreOrgGridLayout() override;
    void OptimizeWorkGrid() override;
    void UpdateZeitColumn() override;
    void SetFormCaption() override;
    void HandleMessage(TZNMessage& message) override;

    // --- Times ---

    // Stores a time at once, even while devices are stopped. By default, the time gets the next
    // waiting bib number. With an empty TEntry, it gets none.
    void StoreTime(int zeit, int flags, std::optional<TStartNrListe::TEntry> runnerOrNext = {});
    void StoreTimeWithTypedStartNr(int zeit, int flags);
    void FocusStartNr();
    // Shown beside the bib number field while no time waits for its number.
    const char* NextTimeText = "Eingabe: fuer die naechste Zeit";
    // Cuts the result to the time format of the window or the competition, whichever is finer.
    int ToWKZeit(const QDateTime& moment) const;
    // Returns and shows TFinishLog::PCClockAhead(). In the emergency mode, keeps the former value,
    // since the emergency log has no times of the device.
    int UpdatePCClockAhead();
    int CutZeitToFinerFormat(int exact) const;
    void SetZeitEditFormat(TZNWKZeitEdit& edit) const;
    // Applies the competition's settings if any window has read new ones.
    void ApplyChangedSettings();
    // The user edits a row or chooses its runner, so the grid must not move.
    bool IsBusy() const { return Geaendert() || xtraRow_; }
    // Translates the text and adds the time of day. An empty text clears the status line.
    void ShowStatus(const QString& text);
    void ShowStatus(TStartNrListe::TEntry runner, const QString& text);
    QString ZeitText(int zeit) const;
    void ShowLastTime(int zeit);

    // --- Devices ---

    const bool IsDaze;
    std::unique_ptr<TBaseChipTreiber> ChipTreiber;
    std::unique_ptr<TBaseChipTreiber> ZeitnahmeTreiber; // a second device, only for times

    virtual void InitZnTreiber() {}
    virtual void ConnectDevices() { ConnectCSDevice(); } // when the window opens
    virtual void ConnectCSDevice();
    virtual void ConnectZnDevice() {}
    virtual void StopDevices();
    virtual void CheckStation();
    virtual void StartReceiveOnly();
    // Returns why this window can't use a SportIdent station with this mode, else an empty text.
    virtual QString GetStationModeFehler(int mode) const;
    // Returns whether the window uses the punches even of a station that is set up wrongly.
    virtual bool UsesStationDespiteFehler() const { return false; }
    int StationMode() const { return stationMode_; } // 0 if there is none or it doesn't answer

    // Errors go to the status line, because the user hasn't asked for the connection.
    void ConnectUnattended(const std::function<void()>& connect);
    bool IsConnectingUnattended() const { return isConnectingUnattended_; }
    virtual void HandleDeviceFehler(const QString& text);
    void ProcessDeviceItems(); // moves what the drivers have into the lists
    // Called each second. Warns if the clock that takes the times is wrong.
    virtual void CheckClock();
    // Translates the text. Hides the warning if `clockErrorMs` is 0.
    void UpdateClockWarning(const QString& text, qint64 clockErrorMs);
    TDazeTreiber* DazeChipTreiber() const; // null with SportIdent

private:
    // ZeitnahmeFrame.cpp
    void BuildLogGrid();
    void BuildStatusPanel();
    void BuildNotfallPanel();
    void BuildEntryBar();
    void BuildCorrectionButtons();
    void BuildStartNrListPanel();
    void BuildXtraPanel();
    void BuildSettings();

    // ZeitnahmeGrid.cpp
    void ConnectLogGrid();
    void FillFinishLogGrid();
    void FillFinishLogRow(const TLogRow& row, const TFinishLog::TTimedRunners* timed = nullptr);
    QVariantList CellsOf(const TLogRow& row, const TFinishLog::TTimedRunners* timed) const;
    const TLogRow* LogRowOf(TGridRecord record) const;
    const TLogRow* FocusedLogRow() const { return LogRowOf(tvFinishLog->FocusedRecord()); }
    void FocusLogRow(int idNr);
    void EndTypingInDeletedRow();
    void StyleLogCell(TGridCell& cell) const;
    void ApplyZoom(); // changes the font; the widths are in the layout
    void ZoomChanged();

    // ZeitnahmeIntake.cpp
    bool AllowReceive() const;
    void StoreDeviceItemsIfIdle(); // in the log if AllowReceive(), else on the disk
    bool IsUserWorkingInLog() const;
    void StoreAndSendWaiting(bool isRetry = false, bool keepsFocus = false);
    void AddTime(TWaitingTimes& list, int zeit, int flags, TStartNrListe::TEntry runner,
                 const QDateTime& lesezeit);
    void AssignAndReleaseHeldItems();
    void HoldChipPunch(const TBaseOnlineStempel& punch);
    void HoldDazePunch(const TDazeOnlineStempel& punch);
    void ShowCounters();
    void SetStoringStopped(bool stopped);

    // ZeitnahmeCorrections.cpp
    // Aborts if the typed bib number or leg is missing or unknown.
    TStartNrListe::TEntry TypedRunnerOrAbort(int zeit);
    bool IsStartNrSurelyUnknown(int startNr);
    int FindLeg(int startNr, int typedLeg, int zeit, int displayedLeg = 0);
    bool HaveAllPossibleRunnersFinished(TStartNrListe::TEntry runner) const;
    void QueueStartNr();
    // Adds the runner to those who get the next times. A warning makes his entry red and beeps.
    void QueueRunner(TStartNrListe::TEntry runner, const QString& warning, bool atFront = false);
    // Returns the time for which the user enters the next bib number: the first recent time without
    // a number, or nullptr.
    const TLogRow* FindTimeAwaitingStartNr();
    void ShowTimeForNextStartNr();
    bool AssignAndSendTime(const TLogRow& seen, TStartNrListe::TEntry runner,
                           bool isRunnerChosen = false);
    void ShowStartNrPanel(bool show);
    void btn_ManuellzeitClick();
    void btn_InsertTimeClick();
    void btn_DeleteTimeClick();
    void btn_CancelTimeClick();
    void MoveAssignmentToFreeTime(bool toNext);
    void SwapTimes(bool withNext);
    std::optional<TLogRow> FindNeighbourOrReport(bool isNext, bool (*accepts)(const TLogRow& row));
    bool RunCorrectionOrReport(const std::function<bool()>& correction);
    void SaveAssignment(const TLogRow& seen, int startNr, int lNr, bool isRunnerChosen);
    // Lets the user choose the runner who gets the time. Returns false if the leg has no runners.
    bool ShowXtraSelection(const TLogRow& seen, int startNr, int lNr);
    void TakeXtraSelection();
    void EndXtraSelection();

    // ZeitnahmeTransfer.cpp
    QByteArray RecordToSend(const TLogRow& row) const;
    bool IsSent(const TLogRow& row) const; // with its present values
    void HandleSendState(int idNr, const QByteArray& record, TRecordSender::TState state);
    void UpdateSentColumn();
    void SendZeitExt(int idNr);
    void SendDeleteExt(int chipNr);
    void btn_ResendTimeClick();

    // ZeitnahmeDevice.cpp
    void InitChipTreiber();
    QString CheckSIStationAndReadMissed();
    void FollowStationAndReadMissed(int boardnumber);
    void ForgetFollowedStation();
    void HandleChipTreiberError();
    void StopAndSwitchDazeTyp();
    void OfferDeviceToOtherWindows();

    // QVZielZeitnahmeBase.cpp
    void HandleRefreshTimer();
    void ShowCalcZeitFormat();
    void StartNotfallModus();

    const TAwakeScope awake_;
    TFinishLog log_;
    int pcAhead_ = 0;
    TWaitingTimes waiting_;
    TWaitingTimes held_;                   // from the devices, while they are stopped
    std::optional<TChipSatz> ChipTeilnRpt; // converts punch times to competition times
    QHash<int, TGridRecord> records_;      // by IdNr of the row
    QHash<int, QByteArray> sentRecords_;   // what was last sent for a row, by IdNr
    TGridButtonProperties xtraButton_;
    TGridRecord edited_ = TGridRecord::None; // the record that the user is editing
    std::optional<TLogRow> editedRow_;       // its row when he began
    std::optional<TLogRow> xtraRow_;         // the row for which the user is choosing a runner
    QFont gridFont_;                         // at 100 %
    QMetaObject::Connection focusWatch_;
    QTimer retryTimer_, refreshTimer_, BlinkTimer;
    int aktFontSize = 100;
    int LetzteECardNr = -1;
    int stationMode_ = 0;
    QString followedStation_;      // its board number
    int deviceClockAhead_ = 0;     // by which the station's clock is ahead of the PC's
    int timesAhead_ = 0;           // the same, computed only from the station's times
    int appliedSettingsMark_ = -1; // LastTimeBasisVersion of the settings in use
    int shownSettingsMark_ = -1;   // the same when the grid was filled
    bool isCorrecting_ = false;
    std::vector<int> unnumberedTimes_; // IdNrs of recent space bar times without a number
    QDateTime lastNumberedAt_;         // when such a time last got its number
    QElapsedTimer sinceMouseUse_;      // since the mouse was used over the log
    bool isConnecting_ = false;
    bool isConnectingUnattended_ = false;
    bool isLogShown_ = false; // the grid shows the log; nothing is stored before
};
