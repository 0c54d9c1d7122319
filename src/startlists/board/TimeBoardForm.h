// Base of the windows in which classes or their legs get a time. They have a board, a list of the
// classes without a time, and a panel for the focused class.
//
// Only the fields that the user has changed are stored, since another PC may change the same class.
// If the other PC has changed the same field or deleted the class, the user has to decide again.
//
// While the panel has unsaved changes or a time is being moved, only Save and Cancel are possible.
#pragma once

#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/grid/GridDrag.h"
#include "startlists/board/BoardForm.h"
#include "startlists/rules/StartPlan.h"

struct TTimeBoardInfo { // German texts; translated when shown
    QString Title;
    int Help;
    QString ListCaption;
    QString NoTimesText; // shown on the empty board
    QString MoveHint;    // of the command "Verschieben"
    QString MoveRequest; // shown in move mode
    int BoxWidth = 120;
};

class TTimeBoardForm : public TBoardForm {
public:
    TZNGrid* const KatGrid = ListGrid;
    TZNGridView* const tvKat = ListView;
    TZNMenuItem* miMoveStartZ1;

    // The panel that edits a class. A derived window adds its fields to KatRow or further rows,
    // then calls AddPanelButtons().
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
    void RegisterPanelEdit(TZNCustomEdit* edit); // typing marks the panel as changed

    // --- What is shown ---

    // Call this in RefreshViews(). The cells of `inList` need only Key and Left.
    void ShowCells(std::vector<TBoardCell> onBoard, std::vector<TBoardCell> inList,
                   const std::vector<int>& furtherTimes = {});
    const TBoardCell& ListedCell(TGridRecord row) const; // of tvKat
    // Loads the derived window's fields for the current class of KatDB.
    virtual void LoadKatPanel(TBoardKey key) = 0;
    virtual void ClearKatPanel() = 0;
    // Returns the time in KatDB, which another PC may have changed.
    virtual int StoredZeitOfCurrentKat(TBoardKey key) = 0;
    // In move mode, the user types the new time in this edit.
    virtual TZNCustomEdit* TimeEdit() = 0;
    virtual int CountResultsChangedByInput();
    virtual int CountResultsChangedByDrop(const TBoardCell& cell, int zeit) {
        return CountAffectedFinishedTeams(cell.Key);
    }
    virtual int CountResultsChangedByTimeRemoval(TBoardKey key) {
        return CountAffectedFinishedTeams(key);
    }

    // --- Storing ---

    // When these functions are called, the class is KatDB's current record and has just been read.
    // The caller shows engine errors, and then rebuilds the board.

    // Stores the panel's validated values. If IsInMoveMode(), all classes with the same old time
    // get the new time. Runs in a transaction, so it must not show messages.
    virtual void WriteKatPanel() = 0;
    // Removes the time of the key's leg. The mass restart board removes those of all legs.
    virtual void RemoveStoredTimes(TBoardKey key) = 0;
    virtual QString RemovalWarning(TBoardKey key); // translated; about times that get lost
    // `zeit` is the cell's new time. cell.Zeit is the old one, or Zeit::Keine.
    virtual void StoreDroppedCell(const TBoardCell& cell, int zeit) = 0;
    virtual void CheckPanelAfterDrop() {} // called when the panel shows the cell
    // Returns a translated warning if moving a start from `formerZeit` to `newZeit` changes other
    // starts too.
    virtual QString WarningBeforeMove(TBoardKey key, int formerZeit, int newZeit) { return {}; }
    // Returns a warning to confirm before the panel is saved, or an empty text.
    virtual QString WarningBeforeSave(int formerZeit, int newZeit) {
        return IsInMoveMode() ? WarningBeforeMove(panelCell_.Key, formerZeit, newZeit) : QString();
    }
    // Returns the mass restarts that change, with their former times: "H21/3 (12:30:00)".
    QStringList TextsOfNotstartsToChange(const TRaceKat& kat, const TRaceKat& changedKat) const;
    // Returns the later starts that can move together with the start at `formerZeit`:
    // "H21 (12:30:00)".
    virtual QStringList FollowingStartTexts(TBoardKey key, int formerZeit, int newZeit) {
        return {};
    }
    virtual void LockKatsForDrag() {} // throws to refuse dragging
    // Called when a drag ends, before errors are shown. May be called several times.
    virtual void UnlockKatsAfterDrag() {}
    virtual QString DragText() { return fld_KatKurz->text(); }
    virtual void EnableOnlyTimeEdit() {}

    // Asks before results change or if there is a warning. Aborts if the user refuses.
    void ConfirmResultChange(int count, const QString& warning = {});

    // --- State ---

    // Returns the cell that the panel shows, or one with an empty Key.
    const TBoardCell& PanelCell() const { return panelCell_; }
    bool IsInMoveMode() const { return altMoveStartZ1 != Zeit::Keine; }
    // Keeps other PCs from writing to the classes. If another PC has locked them, the constructor
    // shows a message and aborts.
    class TKatLock {
    public:
        explicit TKatLock(TTimeBoardForm& form);
        ~TKatLock();
        TKatLock(const TKatLock&) = delete;

    private:
        TKarteiTable& table_;
    };

    // The user's choice whether the later starts of a class move with its first one.
    TFollowingStarts FollowingChoice = TFollowingStarts::Stay;
    // Returns the time in the edit. A time of day gets the day of `formerZeit`, the time that it
    // replaces.
    static int TypedZeitWithDay(const TZNWKZeitEdit& edit, int formerZeit);

    int altMoveStartZ1 = Zeit::Keine; // the time being moved; Zeit::Keine outside move mode
    bool KatOrgUpdating = false;      // true while the program fills the panel

    // Returns false if the cell is neither on the board nor in the list.
    bool FocusCell(TBoardKey key);
    void SelectKat(); // shows the focused cell of the active view in the panel
    // Returns whether the board had the focus last, not the list.
    bool IsBoardActive() const { return activeView_ == tvOrg; }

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
    void BeforeDestruction() override;

private:
    void ConnectView(TZNGridView& view);
    void HandleViewFocused(TZNGridView& view);
    const TBoardCell* ActiveCell() const;
    void ShowCellInPanel(const TBoardCell* cell);
    // While the user moves a start time, returns whether the class has a start at this time, and so
    // moves along.
    bool IsMovedAlong(int katNr) const;
    void SetMoveMode(int movedZeit);

    // These three functions tell the user and abort if the class isn't as the panel shows it.
    void DiscardAndAbortIfSettingsChanged();
    void LocateKatOrReject(TBoardKey key);
    void LocateUnchangedKatOrReject(TBoardKey key);
    void LoadPanel();
    bool TryMergeStoredChanges();
    bool StorePanel(TBoardKey key);
    [[noreturn]] void RejectAsOutdatedAndAbort(TBoardKey key);

    // Counts the teams that have finished the key's leg or a later one, in the key's class and all
    // classes for which IsMovedAlong() is true.
    int CountAffectedFinishedTeams(TBoardKey key) const;
    void AskAboutFollowingStartsOrAbort(TBoardKey key, int formerZeit, int newZeit);

    void miMoveStartZ1Click();
    void btn_ResetKatClick();
    void HandleDragStart(QString& text);
    void HandleDragOver(const TGridDragPlace& at, bool& accept);
    void HandleDrop(const TGridDragPlace& at);
    void HandleDragEnd();

    const QString moveRequest_;
    std::vector<TBoardCell> listed_; // tvKat's records hold indexes into it
    std::vector<TZNCustomEdit*> edits_;
    TZNGridView* activeView_ = tvOrg;
    TBoardCell panelCell_;
    QStringList loadedTexts_; // texts of the edits before the user typed
    bool isDestructing_ = false;
};
