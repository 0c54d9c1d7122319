// What the windows of the finish time taking share: the finish log in a grid, the start numbers
// that wait for the next times, corrections, the chip device, the transfer to another PC and the
// emergency mode. A derived window adds its source of times. TFinishLog has the rules.
//
// A time goes from its source into the waiting list, where it takes the next start number, and from
// there into the log. Those of a device are held before it while people have stopped them. What
// can't be stored stays in the list, shows in the red counters and is tried again. No box comes up
// unless the user has asked for something: it would take the space bar from him.
//
// What other PCs and windows do to the log shows here a second later. A correction is about the row
// as it was seen when it began; if it is another one by then, it is only shown anew.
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

    // --- Above it ---
    TZNButton *btn_StopCS, *btn_StartCS;
    TZNTextPanel *fld_AnzStempel, *fld_AnzZeiten;
    TStationPanel* SIPanel;
    TZNMenuPanel* NotfallPanel;
    TZNLabel *lbl_NotfallModus, *fld_NotfallLogDateiName;
    TZNTextPanel* fld_AnzNotfallZeiten;

    // --- Below it ---
    TZNIntegerEdit *fld_StartNr, *fld_LNr;
    TZNTextPanel* fld_TimeOfEnter; // the time to which Enter gives the number
    TZNWKZeitEdit* fld_Manuellzeit;
    TZNMenuItem* btn_Manuellzeit;
    TZNLabel* lbl_ClockDifference; // by which the space bar goes on behind a device
    TZNLabel* lbl_ClockWarning;    // shown when the clock that takes the times is wrong
    TZNCSLed *ZnLED, *CSLed;

    // --- Beside it: the corrections and the start numbers ---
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

    // Of that runner or of nobody, else of the next start number that waits. It is stored at once,
    // also while devices are held.
    void TakeTime(int zeit, int flags, std::optional<TStartNrListe::TEntry> runner = {});
    // Of the start number that stands in the entry bar, if there is one.
    void TakeTimeOfTyped(int zeit, int flags);
    void FocusStartNr();
    // A time of day as competition time, as exact as the window shows or the competition needs it.
    int ToWKZeit(const QDateTime& moment) const;
    // See TFinishLog; people are told. The emergency log lacks the device's times: then it stays.
    int PCAhead();
    int ToFormats(int exact) const;
    void SetZeitEditFormat(TZNWKZeitEdit& edit) const;
    // Devices are read and times shown by the settings as they were read last, by whatever window.
    void TakeSettings();
    // Somebody types in a row, or chooses its runner: nothing moves under his hand.
    bool IsBusy() const { return Geaendert() || xtraRow_; }
    void ShowStatus(const QString& text); // native, with the time of day; empty clears it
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
    // Why a SportIdent station in that mode is of no use here; empty when it is.
    virtual QString GetStationModeFehler(int mode) const;
    // Its punches are wanted here, though it is set up wrongly. Others are left to other windows.
    virtual bool IsOwnStation() const { return false; }
    int StationMode() const { return stationMode_; } // 0 when there is none, or it doesn't answer

    // Nobody has asked for it: what is wrong goes to the status line.
    void ConnectByItself(const std::function<void()>& connect);
    bool IsConnectingByItself() const { return isConnectingByItself_; }
    virtual void ShowDeviceFehler(const QString& text);
    void ReadDevices(); // moves what the drivers have into the lists
    // Each second. By a wrong clock people win or lose time against others, and no row looks wrong.
    virtual void WatchClock();
    void WarnOfClock(const QString& text, qint64 ms); // native; 0 when it is right
    TDazeTreiber* DazeChipTreiber() const;            // null with SportIdent

private:
    // ZeitnahmeFrame.cpp
    void BuildLogGrid();
    void BuildStatusPanel();
    void BuildNotfallPanel();
    void BuildEntryBar();
    void BuildTimeBar();
    void BuildStartNrPanel();
    void BuildXtraPanel();
    void BuildSettings();

    // ZeitnahmeGrid.cpp
    void ConnectLogGrid();
    void FillFinishLogGrid();
    void FillFinishLogRow(const TLogRow& row, const TFinishLog::TTimed* timed = nullptr);
    QVariantList CellsOf(const TLogRow& row, const TFinishLog::TTimed* timed) const;
    const TLogRow* RowOf(TGridRecord record) const;
    const TLogRow* FocusedLogRow() const { return RowOf(tvFinishLog->FocusedRecord()); }
    void FocusLogRow(int idNr);
    void LeaveDeletedRow();
    void DrawLogCell(TGridCell& cell) const;
    void ApplyZoom(); // to the font; the widths are in the layout
    void ZoomChanged();

    // ZeitnahmeIntake.cpp
    bool AllowReceive() const;
    void TakeOver(); // if it is allowed
    bool IsAiming() const;
    void StoreWaiting(bool isRetry = false, bool keepsFocus = false);
    void AddTime(TWaitingTimes& to, int zeit, int flags, TStartNrListe::TEntry runner,
                 const QDateTime& lesezeit);
    void ReleaseHeld();
    void ReadChipPunch(const TBaseOnlineStempel& punch);
    void ReadDazePunch(const TDazeOnlineStempel& punch);
    void ShowCounters();
    void SetStopped(bool stopped);

    // ZeitnahmeCorrections.cpp
    TStartNrListe::TEntry TypedRunner(int zeit); // marks what is missing or unknown, and aborts
    bool IsUnknown(int startNr);
    int LegOf(int startNr, int typed, int zeit, int shown = 0);
    bool HasFinish(TStartNrListe::TEntry runner) const;
    void QueueStartNr();
    // In the list, for the next times. With a warning people have to look at it.
    void Wait(TStartNrListe::TEntry runner, const QString& warning, bool isFirst = false);
    // That gets a number with Enter: of the last ones that lack theirs the first. Null: the next.
    const TLogRow* OpenTime();
    void ShowTimeOfEnter();
    bool GiveTime(const TLogRow& seen, TStartNrListe::TEntry runner, bool isChosen = false);
    void ShowStartNrPanel(bool show);
    void btn_ManuellzeitClick();
    void btn_InsertTimeClick();
    void btn_DeleteTimeClick();
    void btn_CancelTimeClick();
    void ShiftAssignment(bool toNext);
    void SwapTimes(bool withNext);
    std::optional<TLogRow> FindNeighbour(bool isNext, bool (*isIt)(const TLogRow& row));
    bool Correct(const std::function<bool()>& correction);
    void SaveAssignment(const TLogRow& seen, int startNr, int lNr, bool isChosen);
    // False when there is nobody to choose from.
    bool ShowXtraSelection(const TLogRow& seen, int startNr, int lNr);
    void TakeXtraSelection();
    void HideXtraSelection();

    // ZeitnahmeTransfer.cpp
    QByteArray SentRecord(const TLogRow& row) const;
    bool IsSent(const TLogRow& row) const; // as it is now
    void SendingChanged(int idNr, const QByteArray& record, TRecordSender::TState state);
    void ShowWhatIsSent();
    void SendZeitExt(int idNr);
    void SendDeleteExt(int chipNr);
    void btn_ResendTimeClick();

    // ZeitnahmeDevice.cpp
    void CreateChipDevice();
    QString CheckSIStation();
    void FetchMissed(int boardnumber);
    void LeaveStation();
    void ChipTreiberError();
    void DazeTypChanged();
    void LeaveDeviceToOthers();

    // QVZielZeitnahmeBase.cpp
    void CatchUp();
    void ShowCalcZeitFormat();
    void StartNotfallModus();

    TFinishLog log_;
    int pcAhead_ = 0;
    TWaitingTimes waiting_;
    TWaitingTimes held_;                   // from the devices, until they may go on
    std::optional<TChipSatz> ChipTeilnRpt; // turns the times of punches into competition times
    QHash<int, TGridRecord> records_;      // by the IdNr of the row
    QHash<int, QByteArray> written_;       // what has gone out for a row
    TGridButtonProperties xtraButton_;
    TGridRecord edited_ = TGridRecord::None; // while the window is changed,
    std::optional<TLogRow> editedRow_;       // as it was when that began
    std::optional<TLogRow> xtraRow_;         // for which a runner is being chosen
    QFont gridFont_;                         // at 100 %
    QMetaObject::Connection focusWatch_;
    QTimer retryTimer_, watchTimer_, BlinkTimer;
    int aktFontSize = 100;
    int LetzteECardNr = -1;
    int stationMode_ = 0;
    QString followed_;    // the number of the station
    int deviceAhead_ = 0; // of this PC's clock, as it has said itself or its times have shown since
    int timesAhead_ = 0;  // as its times show
    int takenMark_ = -1;  // of the settings (TQVWKDaten::WKCfgMark), and as the rows show it
    int shownMark_ = -1;
    bool isCorrecting_ = false;
    std::vector<int> open_;   // IdNrs: the last times of the space bar that lack their numbers
    QDateTime numbered_;      // when the last of them got one
    QElapsedTimer mouseUsed_; // over the log
    bool isConnecting_ = false;
    bool isConnectingByItself_ = false;
    bool isFilled_ = false; // the grid shows the log; nothing is stored before
};
