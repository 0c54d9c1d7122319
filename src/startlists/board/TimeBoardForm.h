// The base of the windows in which classes, or their legs, get a time: the board, the list of those
// without one, and the panel of the focused one. It brings dragging, the search, the move mode and
// the changed state; a window says what is shown and stored. TQVStlOrganisationKatForm is a model.
//
// Another PC may change the same class meanwhile. Of the panel only what was typed is stored,
// beside what the other one has; when both have changed the same, or the class is gone, people are
// told and decide anew.
//
//     nothing changed    any cell can be chosen, dragged or removed
//     changed            only Save and Cancel lead on; the move mode is such a state
#pragma once

#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/grid/GridDrag.h"
#include "startlists/board/BoardForm.h"
#include "startlists/rules/StartPlan.h"

struct TTimeBoardInfo { // texts are native
    QString Title;
    int Help;
    QString ListCaption;
    QString NoTimesText; // on the empty board
    QString MoveHint;    // of the command
    QString MoveRequest; // shown in move mode
    int BoxWidth = 120;
};

class TTimeBoardForm : public TBoardForm {
public:
    TZNGrid* const KatGrid = ListGrid;
    TZNGridView* const tvKat = ListView;
    TZNMenuItem* miMoveStartZ1;

    // The panel. A window adds its fields to KatRow or further rows, then calls AddPanelButtons.
    QHBoxLayout* KatRow;
    TZNIntegerEdit* fld_KatNr;
    TZNTextEdit* fld_KatKurz;
    TZNTextEdit* fld_KatLang;
    TZNButton* btn_Post = nullptr;
    TZNButton* btn_Cancel = nullptr;
    TZNButton* btn_ResetKat = nullptr;
    TZNLabel* lbl_MoveStartZ1 = nullptr;

    TGridDrag Drag;

protected:
    TTimeBoardForm(QWidget* owner, const char* name, const TTimeBoardInfo& info);

    void AddPanelButtons();
    void ConnectEdit(TZNCustomEdit* edit); // typing in it changes the panel

    // --- What is shown ---

    // For FillViews. Of the cells in the list only the key and the left text count.
    void ShowCells(std::vector<TBoardCell> onBoard, std::vector<TBoardCell> inList,
                   const std::vector<int>& furtherTimes = {});
    const TBoardCell& ListedCell(TGridRecord row) const; // of tvKat
    // The window's own fields. KatDB stands on the class.
    virtual void LoadKatPanel(TBoardKey key) = 0;
    virtual void ClearKatPanel() = 0;
    // What KatDB holds where the cell stands: cell.Zeit, unless another PC has changed it.
    virtual int StoredZeit(TBoardKey key) = 0;
    // Where the request to save or cancel is shown, and where the move mode has the new time typed.
    virtual TZNCustomEdit* TimeEdit() = 0;
    // The teams whose results hang on a start that changes: by what was typed, by dragging the cell
    // there, and by removing its time.
    virtual int CountAffectedByInput();
    virtual int CountAffectedByDrop(const TBoardCell& cell, int zeit) {
        return CountAffectedTeams(cell.Key);
    }
    virtual int CountAffectedByRemoval(TBoardKey key) { return CountAffectedTeams(key); }

    // --- What is stored. KatDB stands on the class, just read. Errors of the engine are told, and
    // the board is built anew afterwards ---

    // Save: ValidateRecord marks what is wrong with the panel, then this stores it. In move mode
    // it moves the time for all classes. It runs in a transaction, so it neither asks nor tells.
    virtual void WriteKatPanel() = 0;
    virtual void RemoveTime(TBoardKey key) = 0;
    virtual QString RemovalWarning(TBoardKey key); // the times that are lost, translated
    virtual void StoreDroppedCell(const TBoardCell& cell,
                                  int zeit) = 0; // from the list cell.Zeit is none
    virtual void CheckDroppedCell() {}           // the panel shows the cell again
    // What else changes when a time is dragged or moved to another one, translated.
    virtual QString MoveWarning(TBoardKey key, int from, int to) { return {}; }
    // The same before a save.
    virtual QString SaveWarning(int from, int to) {
        return IsInMoveMode() ? MoveWarning(panelCell_.Key, from, to) : QString();
    }
    // The mass starts that become others, as "H21/3 (12:30:00)".
    QStringList ChangedNotstarts(const TRaceKat& kat, const TRaceKat& then) const;
    // Before a time becomes another one: the starts that could go along, "H21 (12:30:00)".
    virtual QStringList FollowingStartTexts(TBoardKey key, int from, int to) { return {}; }
    virtual void LockForDrag() {} // may refuse by raising
    virtual void UnlockAfterDrag() {
    } // on every way out, before errors are told; maybe more than once
    virtual QString DragText() { return fld_KatKurz->text(); }
    virtual void EnableOnlyMovedEdit() {}

    // Aborts unless the user agrees. The text, if any, comes first, and is reason to ask.
    void ConfirmResultChange(int count, const QString& before = {});

    // --- State ---

    const TBoardCell& PanelCell() const { return panelCell_; } // its key is false when it is empty
    bool IsInMoveMode() const { return altMoveStartZ1 != Zeit::Keine; }
    // Nobody else writes to the classes as long as it lives. Tells and aborts when somebody does.
    class TKatLock {
    public:
        explicit TKatLock(TTimeBoardForm& form);
        ~TKatLock();
        TKatLock(const TKatLock&) = delete;

    private:
        TKarteiTable& table_;
    };

    // What people want with the starts that could go along with the change.
    TFollowingStarts FollowingChoice = TFollowingStarts::Stay;
    // What the edit holds. A typed time of day is on the day of the time that it replaces.
    static int TypedZeit(const TZNWKZeitEdit& edit, int replaced);

    int altMoveStartZ1 = Zeit::Keine; // the time that is being moved
    bool KatOrgUpdating = false;      // the program fills the panel

    // On the board, else in the list, and gives that view the focus. False when it isn't shown.
    bool FocusCell(TBoardKey key);
    void SelectKat(); // the panel follows the focused cell of the view that had the focus last
    bool IsBoardActive() const { return activeView_ == tvOrg; } // that view

    // --- Hooks of the bases ---
    void AfterRebuild() override;
    void UpdateZeitColumn() override;
    void RefreshData() override;
    void PostRecord() override;
    void CancelRecord() override;
    bool CheckGeaendert() override;
    void EnableOwnControls() override;
    void FocusWorkGrid() override;
    void SearchGrid(const QString& text, bool fromStart) override;
    bool FormKeyDown(QKeyEvent* e) override;
    void Destruct() override;

private:
    void ConnectView(TZNGridView& view);
    void HandleViewEntered(TZNGridView& view);
    const TBoardCell* ActiveCell() const;
    void ShowPanel(const TBoardCell* cell);
    bool IsMovedAlong(int katNr) const; // in move mode, since it has that time too
    void SetMoveMode(int zeit);

    // Is the class still what the panel shows? If not, people are told and it aborts.
    void CheckSettingsUnchanged();
    void LocateKatOrReject(TBoardKey key);
    void CheckUnchanged(TBoardKey key);
    void LoadPanel();
    bool MergeStoredChanges();
    bool StorePanel(TBoardKey key);
    [[noreturn]] void RejectOutdatedChange(TBoardKey key);

    int CountAffectedTeams(TBoardKey key) const; // from that leg on; in move mode of all classes
    void AskToMoveFollowingStarts(TBoardKey key, int from,
                                  int to); // aborts when people want no change at all

    void miMoveStartZ1Click();
    void btn_ResetKatClick();
    void HandleDragStart(QString& text);
    void HandleDragOver(const TGridDragPlace& at, bool& accept);
    void HandleDrop(const TGridDragPlace& at);
    void HandleDragEnd();

    const QString moveRequest_;
    std::vector<TBoardCell> listed_; // tvKat holds their indexes
    std::vector<TZNCustomEdit*> edits_;
    TZNGridView* activeView_ = tvOrg;
    TBoardCell panelCell_;
    QStringList loadedTexts_; // the texts of the edits before anybody typed
    bool isDestructing_ = false;
};
