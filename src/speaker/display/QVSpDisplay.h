// The window that feeds the display board with one class and leg at one point.
//
// The board's updates, the class's clock and the clock of day are three timers; switching the board
// off stops only the first. Of several windows the first one opened chooses library and folder.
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
    void HandleKatsChange() override;
    void AfterTick() override;
    void UpdateKatzeitClocks() override;
    bool FindStartNr(int startNr) override;

private:
    // Controls and columns: QVSpDisplayFrame.cpp
    void BuildButtons();
    void BuildBoardGroup();
    void BuildFilePanel();
    void BuildGrid();

    bool IsOtherDisplayOpen() const;
    void CheckOutputFolder();
    void LoadChosenLibrary();
    void SaveFileChoice();
    int ChosenPoint() const;
    QString PointText() const; // of the standings
    TRaceScope Scope(int katNr) const;
    quint8 Mode() const { return quint8(standings_.Point); }

    void ActivateDisplayBoard();
    void DeactivateDisplayBoard();
    void ClearBoardFields();
    void ShowBoardDescription();
    void ShowLeader();
    void ShowClock();
    void RestartBoardClocks(); // to those of the board, or back
    void ShowList();
    TOutcome WriteListFile(const QString& fileName);

    TDisplayStandings standings_;
    TRowGrid<TDisplayRow> grid_;
    QTimer ClockTimer;
    TDisplayHold board_;
    QString DLLName;
    int LastPostenIndex = -1; // from the settings, until the points are known
    bool IsFirstDisplay = false;
    bool BoardActive = false;

    // What the board still has to be told.
    bool isRebuilt_ = false; // to forget the former class, leg or point
    bool isListDue_ = false;
    bool KatzeitStarted = false; // its own clock runs
    int drawnGeneration_ = -1;   // the number of the board that was drawn
};
