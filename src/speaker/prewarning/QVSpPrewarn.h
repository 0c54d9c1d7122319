// The window of the changeover staff. It shows who has just passed the prewarning point.
#pragma once

#include "framework/grid/ZNAuswahlGrid.h"
#include "speaker/board/OLSpDisplayDriv.h"
#include "speaker/prewarning/PrewarnList.h"
#include "speaker/window/RaceForm.h"
#include "speaker/window/RowGrid.h"

class TQVSpPrewarnForm : public TRaceForm {
public:
    explicit TQVSpPrewarnForm(QWidget* owner);

    TZNGridView* const tvPrewarn = tvWorkGridDB;
    TZNGridView* tvQR;
    TZNGridView* tvAuswKat;
    TZNCombobox* fld_Posten;
    TZNMenuItem* btn_TVActivate;
    TZNMenuItem* btn_TVRestart;
    TZNWKZeitEdit* fld_UpdateIntervall;
    TZNWKZeitEdit* fld_WatchTime;
    TZNCheckbox* fld_AutoScroll;
    TZNButton* btn_OKView;
    TZNGroupbox* gb_Kategorien;
    TZNButton* btn_AuswKatSelect;
    TZNCheckbox* fld_ShowQuickResult;
    TZNCheckbox* fld_AutoQuickResult;
    TZNIntegerEdit* fld_maxQuickResult;

protected:
    void InitForm() override;
    void ReadSettings() override;
    void WriteSettings() override;
    void AfterVisible() override;
    void FreeObjects() override;
    void RefreshData() override;
    void OptimizeWorkGrid() override;

    void Rebuild() override;
    void Update() override;
    void HandleChangedRaceKats() override { FillKatChoice(Race.Kats); }
    void AfterUpdate() override { SendPrewarnToBoard(); }

private:
    struct TKatRow {
        int KatNr = 0;
        QString KatKurz;

        int Key() const { return KatNr; }
    };

    // --- Controls, columns, texts and colours: QVSpPrewarnFrame.cpp ---
    void BuildTopPanel();
    void BuildSettings();
    void BuildKatChoice();
    void BuildGrid();
    void BuildQuickResultGrid();
    QString PlatzText(const TErgWert& zeit, bool imNotstart) const;

    void btn_OKViewClick();
    void StopAndApplyIntervals();
    void FillPrewarnPosten(const std::vector<TRaceControl>& controls);
    int ChosenCodeNr() const;
    void FillKatChoice(const TRaceKats& kats);
    std::set<int> KatListe() const;
    void ShowSelectedKatCount();
    TPrewarnRules Rules() const;
    TRaceScope ScopeToRead(int codeNr) const;
    void ShowRows();
    int QuickResultPlaceCount() const;
    void BuildQuickResult(bool scrolls = true); // scrolls to the runner whose ranking it is

    void ActivateBoard();
    void DeactivateBoard();
    void SendPrewarnToBoard();

    TPrewarnList list_;
    TRowGrid<TPrewarnRow> grid_;
    TRowGrid<TQuickRow> quickGrid_;
    TRowGrid<TKatRow> katGrid_;
    int aktWatchTime = TPrewarnRules().WatchTime;
    int aktQRTeilnStIdNr = -1; // the runner for whom the quick ranking was made

    // Values from the settings, used until the lists of controls and classes are filled.
    int storedCodeNr_ = ZielCodeNr;
    QString storedSelections_;

    TBoardConnection board_;
    bool BoardActive = false;
    int sentGeneration_ = -1; // DisplayDriverChangeCount() when rows were last sent
};
