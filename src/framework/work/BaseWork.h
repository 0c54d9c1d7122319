// The base class of work windows, in which the user edits a table of the competition in a grid.
//
// It provides menus and panels, the table WorkDB in the view tvWorkGridDB, and the editing of
// records. A window adds its controls and columns in its constructor, with untranslated texts, and
// overrides virtual functions:
//
//     TQVBahnenForm::TQVBahnenForm(QWidget* owner) : TBaseWorkForm(owner, "QVBahnenForm") {
//         setWindowTitle("Bahnen");
//         WorkDB.SetTableName("Bahnen");
//         tvWorkGridDB->AddColumns({{"BahnNr", "Nr", 60}, {"Bez", "Bezeichnung", 200}});
//     }
//     void TQVBahnenForm::InitForm() {
//         TBaseWorkForm::InitForm();
//         HelpContext = 3020;
//     }
//
//     auto* window = CreateForm<TQVBahnenForm>(this); // by the main window
//     window->show();
//     SendMsg(window, TAfterVisibleMsg());
//
// A changed record is saved only by Save or Enter. Anything else that would leave the record, such
// as closing the window, is refused, and the user is asked to save or cancel. The window deletes
// itself when it closes.
#pragma once

#include "framework/controls/ZNPageControl.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/EditNote.h"
#include "framework/work/FensterForm.h"
#include "tables/engine/KarteiTable.h"

class TWorkColumnChooser;

class TBaseWorkForm : public TFensterForm {
public:
    ~TBaseWorkForm() override;

    // --- Title bar, with the sub-menus that its items open ---
    TZNMenuItem* miWorkGridLayout;
    TZNMenuItem* miWorkGridColumns;

    TZNSubMenu* smWorkGridLayout;
    TZNMenuItem* miOptimizeWorkGrid;
    TZNMenuItem* miRestoreWorkGrid;
    TZNGroupbox* miGroupBy; // hidden unless the window shows it and fills fld_GroupBy
    TZNCombobox* fld_GroupBy;

    TWorkColumnChooser* smWorkGridColumns;

    TZNCheckbox* fld_ShowWorkMenue; // hidden
    TZNCheckbox* fld_ShowWorkMenueCaptions;

    // --- Work menu; further items go into its Items ---
    TZNMenuBar* mnWorkMenue;
    TZNMenuItem* miRefresh;
    TZNMenuItem* miInsert;
    TZNMenuItem* miDelete;
    TZNMenuItem* miPost;
    TZNMenuItem* miCancel;
    TZNMenuPanel* mpSuchen;
    TZNTextEdit* miSuchen;

    // --- Work area. The slide panels and gb_Settings can only be seen with something in them ---
    TZNSlidePanel* spWorkLeft;
    TZNToolBar* tbWorkLeft;
    TZNWorkTab* WorkTabs; // one for each level of the grid; hidden if there is only one
    TZNGrid* WorkGrid;
    TZNGridView* tvWorkGridDB;
    TZNSlidePanel* spWorkBottom;
    TZNStatusLine* WorkStatusLine;

    // --- The window's table ---
    TKarteiTable WorkDB;
    TDataSource WorkSrc;

    bool Geaendert() const { return FGeaendert; } // the current record has unsaved changes
    // Like Geaendert(), but returns false for a new record in which nothing was typed.
    bool HasUnsavedInput() const;

    void WriteHint(const QString& text) { ShowText(stf_Hint, text); } // translates
    void WriteGeaendert(const QString& text) { ShowText(stf_Geaendert, text); }
    void ChangeFensterCaption() { UpdateCaptionInFensterListe(); }
    void PopupSubMenu(TZNSubMenu* subMenu); // opens it at the lower edge, below the mouse

    QString GetFormIniName() const;

    // --- Marks of what is wrong, for ValidateRecord; texts are untranslated ---
    // Marks the cell of the focused record if it is empty.
    void CheckSpalteEingabe(TZNGridColumn& column);
    void SetFehler(QWidget* control, const QString& text) { Marks.SetFehler(control, text); }
    void SetSpalteFehler(TZNGridColumn& column, const QString& text) {
        Marks.SetSpalteFehler(column, text);
    }
    // If input is marked as invalid, goes to the first mark and throws EAbort. Runs after
    // ValidateRecord(), which can also call it before checks that need valid values.
    void CheckFehler() { Marks.CheckFehler(); }
    void ClearFehler() { Marks.ClearFehler(); }

    // Call this before a change outside of the grid, as in a panel. If the record isn't what the
    // user sees any more, shows a message and throws EAbort.
    void EditRecordOrAbort(TDataSet& table);
    // If another record has replaced the one that the user saw, shows a message and throws EAbort.
    // The next call accepts the new record. EditRecordOrAbort() includes this check.
    void AbortOnceIfRecordReplaced(const TDataSet& table);

    // --- Columns ---
    // Shows or hides a column, moves it to `position`, and increases `position`. Accepts nullptr.
    void SetColumnOrder(TZNGridColumn* column, bool visible, int& position);

    // --- The commands of the work menu ---
    virtual void miRefreshClick();
    virtual void miInsertClick();
    virtual void miDeleteClick();
    void miPostClick();
    void miCancelClick();

protected:
    // `name` also names the window's section in its settings file.
    TBaseWorkForm(QWidget* owner, const char* name);

    // Connect further tables and views to the handlers below.
    void AttachTable(TKarteiTable& table);
    void AttachView(TZNGridView& view);
    // Creates a view for LookupCells() in a grid of its own, and stores the layout of this grid.
    TZNGridView* AddLookupView(const char* name, TDataSet& table);

    // --- Details: records in BottomPanel that belong to the focused one of WorkDB ---
    // For the user, a detail and its master are one record. Editing a detail puts the master into
    // edit state. Save, or moving to another detail, saves both. F8 moves between the two grids.

    // Creates a splitter with WorkGrid above BottomPanel. Add the splitter to the window's layout.
    TZNSplitter* CreateDetailSplitter(const char* name);
    bool IsOnNewRecord() const; // not stored yet
    virtual bool IsOnEmptyNewRecord() const;
    void LeaveNewRecordIfEmpty(); // cancels it
    // Shows the records of `table` as details. Set table.BeforePost to check them.
    void AttachDetail(TKarteiTable& table, TZNGridView& view);
    virtual void RefreshDetailsAndPostMaster();
    // Shows the details whose `field` contains the master's key. Returns false and does nothing
    // while a detail is being edited, or if no stored master has the focus.
    bool TryFilterAndRefreshDetails(const QString& field, const QString& masterKeyField);
    // Shows the details only while a stored master has the focus.
    void UpdateDetailsVisibility();
    bool IsEditingDetail() const;
    void FocusDetails(); // does nothing if no details are visible
    void SetBottomHeight(int wantedHeight);
    void RestoreOrgDetailLayout();

    // --- Hooks beside those of TFensterForm: behind TranslateForm, in this order ---
    virtual void BeforeLinkTables() {}
    virtual void LinkTables();
    virtual void OpenTables(); // also after a lock conflict has closed all tables
    virtual void AfterCreate() {}

    virtual void RealignGrid(); // called after AdjustLayout()
    virtual void CloseTables(); // the last hook when the window closes

    // --- On another screen, in this order ---
    virtual void BeforeRescale() {}
    virtual void ScaleGridViews(int oldDpi, int newDpi) {}
    // Called after AdjustLayout(), CheckSlidePanels() and RealignGrid().
    virtual void AfterRescale() {}

    // --- Records. They act on the dataset of the active view ---
    virtual void AppendRecord();
    virtual void PostRecord();
    virtual void CancelRecord();
    virtual void DeleteFocusedRecord();
    virtual void RefreshData(); // never throws; shows engine errors in a message
    // Returns a short name of the record for messages.
    virtual QString FocusedRecordText(const TDataSet& table) const;

    virtual void BeforeInsert() {}
    virtual void InitNewRecord() {}
    virtual void ValidateRecord() {} // marks invalid values before the record is saved
    virtual void BeforeDelete() {}   // after the user's consent; may throw to refuse
    // Translated texts for the question before a record is deleted: the record's first columns, and
    // what is lost with it ("3 Laeufer"; see ConfirmVerluste.h).
    virtual QString CurrentRecordText() const;
    virtual QString VerlusteIfDeleted() const { return {}; }
    virtual void FocusAfterCheck(); // after ValidateRecord and BeforeDelete
    virtual void FocusWorkGrid();

    // --- The changed state and what it allows ---
    virtual void SetGeaendert(bool geaendert);
    // If the record has unsaved changes, returns false, and marks the focused cell with a request
    // to save or cancel them.
    virtual bool CheckGeaendert();
    virtual void EnableControls(); // calls the next two functions
    virtual void EnableOwnControls() {}
    virtual void EnableViewTabs();
    virtual void ShowDefaultHint() { WriteHint({}); }

    // --- The grid ---
    virtual void GroupByChanged() {}
    virtual void SearchGrid(const QString& text, bool fromStart);
    virtual void RestoreOrgGridLayout();
    virtual void OptimizeWorkGrid();
    virtual void UpdateZeitColumn(); // called if the stage or the format of times has changed

    // --- Handlers of tables and views, for windows that extend them ---
    virtual void WorkDBAfterPost(TDataSet& table);
    virtual void WorkDBAfterCancel(TDataSet& table);
    void ConfirmDeletionOrAbort(TDataSet& table);
    virtual void WorkSrcStateChange(TDataSet& table);
    virtual void WorkGridFocusedViewChanged();
    virtual void tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled);

    // --- What InitForm or a later hook sets ---
    bool UseAutoIncIdNr = false; // a new record gets the next number in its first field
    QString txDeleteConfirm;     // translated; "Datensatz wirklich loeschen?" unless set
    bool SaveLayout = true;      // stores the layouts of the grid when the window closes

    // Records can only be saved while this is true:
    //     const QScopedValueRollback wanted(PostPressed, true);
    //     WorkDB.Post();
    bool PostPressed = false;
    QString FormIniDateiName; // set after InitForm()

    void StoreOrgGridLayout() override;
    void ReadSettings() override;
    void TranslateForm() override;
    void ReadGridLayout() override;
    void CloseQuery(bool& canClose) override;
    void SaveGridLayout() override;
    void WriteSettings() override;
    void FormCloseQuery(bool& canClose) override;
    void HandleMessage(TZNMessage& message) override;
    void FormShow() override;
    void KeyPressEvent(QKeyEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;

private:
    // Building the frame: BaseWorkFrame.cpp
    void BuildTitleMenue();
    void BuildWorkMenue();
    void BuildWorkArea();
    void BuildLayoutMenue();
    void BuildViewMenue();
    TZNMenuItem* AddWorkItem(const char* name, const QString& caption, const QString& hint,
                             const QString& shortCut, int image);

    // Steps of TFensterForm (in BaseWork.cpp)
    void HideEmptyPanelsAndNameIniFile() override;
    void OpenData() override;
    void AfterOpening() override;
    void ReopenClosedTables() override;
    void PrepareGridForFirstShow() override;
    void FocusInput() override { FocusWorkGrid(); }
    void ZeitFormatChanged() override { UpdateZeitColumn(); }
    void Rescale(int dpi) override;
    void SaveSettingsAndCloseTables() override;
    const char* CannotOpenWindowText() const override;
    const QString& IniDateiName() const override { return FormIniDateiName; }
    IFensterListe::TFensterArt FensterArt() const override { return IFensterListe::faWork; }
    std::optional<TFormate> GetSharedFormate() const override;
    bool isReopening_ = false; // the tables are being opened again; stays true after a failure

    // The grid: WorkGrid.cpp
    void ConnectGrid();
    void WorkTabsChange(int tab);
    void miRestoreWorkGridClick();
    // Selects the focused record's value in the open filter list of a column.
    void FilterByFocusedRecord();
    TZNGridColumn* filterColumn_ = nullptr;

    // Details: WorkDetails.cpp
    void DetailKeyDown(QKeyEvent* e, bool& handled);
    void RestoreBottomHeight();
    void WriteBottomHeight();
    TKarteiTable* detailDB_ = nullptr;
    TZNGridView* detailView_ = nullptr;
    TZNSplitter* detailSplitter_ = nullptr;
    int bottomHeight_ = 0; // of BottomPanel; kept while it is hidden

    // Records: WorkRecords.cpp
    void WorkDBBeforeInsert();
    void WorkDBNewRecord(TDataSet& table);
    void WorkDBBeforePost(TDataSet& table);
    void AbortIfUnsaved();
    TDataSet* ActiveDataSet() const;                  // of the active view; nullptr if it has none
    TZNGridView* ViewOf(const TDataSet& table) const; // nullptr if no view shows the table
    bool IsEditingRecord() const;                     // in any attached table
    void SetGridTypingBlocked(bool blocked);
    // Calls FocusAfterCheck() even if `check` throws.
    void RunCheckAndFocusGrid(const std::function<void()>& check);
    bool WasInsert = false;     // the record being saved is a new one
    bool isNextInsert_ = false; // the next new record begins automatically after a save

    bool FGeaendert = false;
    std::vector<std::unique_ptr<TDataSource>> sources_; // of the attached tables
    std::optional<TEditNote> editNote_;
};
