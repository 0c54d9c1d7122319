// The window that shows one class and leg on the display board: the times at a radio control, the
// start or the finish.
//
// If several of these windows are open, the first window determines the board's driver library and
// folder.
#pragma once

#include "framework/dialogs/ZNDateiEdit.h"
#include "framework/dialogs/ZNVerzEdit.h"
#include "speaker/board/OLSpDisplayDriv.h"
#include "speaker/display/DisplayStandings.h"
#include "speaker/window/LegForm.h"
#include "speaker/window/RowGrid.h"

class TQVSpDisplayForm : public TLegForm {
public:
    explicit TQVSpDisplayForm(QWidget* owner);

    TZNGridView* const tvKat = tvWorkGridDB;
    TZNCombobox* fld_AuswPosten;
    TZNMenuItem* btn_TVActivate;
    TZNMenuItem* btn_TVRestart;
    TZNMenuItem* btn_ShowList;
    TZNSwitch* fld_ClockExtern;
    TZNDateiEdit* fld_DisplayDLLFilename;
    TZNVerzEdit* fld_CSVVerz;

    // What the board shows.
    TZNTextEdit *fld_Kat, *fld_LNr, *fld_Posten, *fld_Clock;
    TZNTextEdit *fld_LeaderPlatz, *fld_LeaderStartNr, *fld_LeaderZeit;
    TZNTextEdit *fld_LeaderName, *fld_LeaderClub, *fld_LeaderNat;

    bool FormKeyDown(QKeyEvent* e) override;

protected:
    void InitForm() override;
    void ReadSettings() override;
    void AfterCreate() override;
    void AfterVisible() override;
    void BeforeClose() override;
    void WriteSettings() override;
    void FreeObjects() override;
    void OptimizeWorkGrid() override { grid_.BestFit(Zoom()); }

    void Rebuild() override;
    void Update() override;
    void HandleChangedRaceKats() override;
    void AfterUpdate() override;
    void UpdateKatzeitClocks() override;
    bool FindStartNr(int startNr) override;

private:
    // --- Controls and columns: QVSpDisplayFrame.cpp ---
    void BuildButtons();
    void BuildBoardGroup();
    void BuildFilePanel();
    void BuildGrid();

    bool IsOtherDisplayOpen() const;
    void ReplaceMissingOutputFolder();
    void LoadChosenLibrary();
    void SaveSettingsAtOnce();
    int ChosenPointIndex() const;
    QString ShownPostenText() const;
    TRaceScope ScopeToRead(int katNr) const;
    quint8 Mode() const { return quint8(standings_.Point); }

    void ActivateDisplayBoard();
    void DeactivateDisplayBoard();
    void ClearBoardFields();
    void ShowBoardDescription();
    void ShowLeader();
    void ShowClock();
    void RestartBoardClocks();
    void ShowList();
    TOutcome WriteListFile(const QString& fileName);

    TDisplayStandings standings_;
    TRowGrid<TDisplayRow> grid_;
    QTimer ClockTimer;
    TBoardConnection board_;
    QString DLLName;
    int LastPostenIndex = -1; // from the settings, until the list of points is filled
    bool IsFirstDisplay = false;
    bool BoardActive = false;

    // What the board shows already, and what must still be sent.
    bool isRebuilt_ = false; // new class, leg or point: the board must be cleared
    bool isListDue_ = false;
    bool KatzeitStarted = false; // the board's own clock is running
    int drawnGeneration_ = -1;   // DisplayDriverChangeCount() of the last drawn board
};
