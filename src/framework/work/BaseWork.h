// The base of all work windows, in which people edit a table of the open competition in a grid.
//
// It brings the frame with its menus and panels, the table WorkDB in the view tvWorkGridDB, the
// editing of records, the layout of the grid and the window's settings file. A window adds its
// controls and columns in its constructor, in the native language, and overrides hooks:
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
// A changed record is only ever saved by Save or Enter. Whatever else would leave it is refused and
// the user asked to save or cancel; so is closing the window. It frees itself when it closes.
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
    TZNGroupbox* miGroupBy; // hidden unless the window shows it; fills fld_GroupBy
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
    TZNWorkTab* WorkTabs; // a tab for each level of the grid; hidden
    TZNGrid* WorkGrid;
    TZNGridView* tvWorkGridDB;
    TZNSlidePanel* spWorkBottom;
    TZNStatusLine* WorkStatusLine;

    // --- The window's table ---
    TKarteiTable WorkDB;
    TDataSource WorkSrc;

    bool Geaendert() const { return FGeaendert; } // the current record has unsaved changes
    bool HasUnsavedInput() const; // the same, but not for a new record in which nothing was typed

    void WriteHint(const QString& text) { ShowText(stf_Hint, text); } // translates
    void WriteGeaendert(const QString& text) { ShowText(stf_Geaendert, text); }
    void ChangeFensterCaption() { UpdateFensterListeCaption(); }
    void PopupSubMenu(TZNSubMenu* subMenu); // at the mouse, on the lower edge

    QString GetFormIniName() const; // of the window's settings file

    // --- Marks of what is wrong, for ValidateRecord; texts are native ---
    void CheckSpalteEingabe(TZNGridColumn& column); // as CheckEingabe, in the focused record
    void SetFehler(QWidget* control, const QString& text) { Marks.SetFehler(control, text); }
    void SetSpalteFehler(TZNGridColumn& column, const QString& text) {
        Marks.SetSpalteFehler(column, text);
    }
    // Goes to the first mark and aborts; nothing without one. The base calls it after
    // ValidateRecord; call it earlier where further checks need sound values.
    void CheckFehler() { Marks.CheckFehler(); }
    void ClearFehler() { Marks.ClearFehler(); }

    // For changes that begin beside the grid, as in a panel: puts the active record into edit state
    // when it still is what people see of it, else tells them and aborts.
    void EditRecord(TDataSet& table);
    // The part of it for what only shows the record: nobody has gone to it since another PC has
    // deleted the one that was there.
    void AbortIfReplaced(const TDataSet& table);

    // --- Columns ---
    // For windows that lay out their columns in code. A null column is left out.
    void SetColumnOrder(TZNGridColumn* column, bool visible, int& position);

    // --- The commands of the work menu ---
    virtual void miRefreshClick();
    virtual void miInsertClick();
    virtual void miDeleteClick();
    void miPostClick();
    void miCancelClick();

protected:
    // The name is that of the window's section in its settings file.
    TBaseWorkForm(QWidget* owner, const char* name);

    // For further tables and views that the window edits: they get the handlers below.
    void AttachTable(TKarteiTable& table);
    void AttachView(TZNGridView& view);
    // With a grid of its own, whose layout is stored too; for LookupCells.
    TZNGridView* AddLookupView(const char* name, TDataSet& table);

    // --- Details: records in BottomPanel that belong to the focused one of WorkDB ---
    // To the user both are one record. Editing a detail edits its master, Save stores the detail
    // first, and going to another detail saves too. F8 goes from one grid to the other.

    // WorkGrid above BottomPanel; the window gives it its place.
    TZNSplitter* CreateDetailSplitter(const char* name);
    // A new record, as long as nothing is typed in it.
    virtual bool IsNewRecordEmpty() const;
    bool
    CancelEmptyNewRecord(); // goes back from it to the one before; false from any other new one
    // The window checks the detail in the table's BeforePost.
    void AttachDetail(TKarteiTable& table, TZNGridView& view);
    virtual void DetailAfterPost();
    // Shows those with the master's key in that field, as they are stored now. False, and nothing
    // happens, while one is being edited or no stored master has the focus.
    bool FilterDetails(const QString& field, const QString& masterKey);
    bool UpdateDetailsVisibility(); // they can be seen while a stored master has the focus; true:
                                    // only now
    bool IsDetailEdited() const;
    void FocusDetails(); // nothing while there are none to be seen
    void SetBottomHeight(int wanted);
    void RestoreDetailLayout();

    // --- Hooks beside those of TFensterForm: behind TranslateForm, in this order ---
    virtual void BeforeLinkTables() {}
    virtual void LinkTables();
    virtual void OpenTables(); // also after a conflict of locks has closed all tables
    virtual void AfterCreate() {}

    virtual void RealignGrid(); // behind AdjustLayout
    virtual void CloseTables(); // the last one when it closes

    // --- On another screen, in this order ---
    virtual void BeforeRescale() {}
    virtual void ScaleGridViews(int oldDpi, int newDpi) {}
    // Then AdjustLayout, CheckSlidePanels and RealignGrid.
    virtual void AfterRescale() {}

    // --- Records. They act on the dataset of the active view ---
    virtual void AppendRecord();
    virtual void PostRecord();
    virtual void CancelRecord();
    virtual void DeleteFocusedRecord();
    virtual void RefreshData(); // never raises; an engine error is told
    // As people call the active record of a table that a grid shows.
    virtual QString RecordText(const TDataSet& table) const;

    virtual void BeforeInsert() {}
    virtual void InitNewRecord() {}  // the values a new record starts with
    virtual void ValidateRecord() {} // marks what is wrong before the record is saved
    virtual void BeforeDelete() {}   // the user has agreed; may refuse by raising
    // What the question before it tells of the focused record, translated: its first columns, and
    // what people lose with it ("3 Laeufer"; see ConfirmVerluste.h).
    virtual QString DeletedRecordText() const;
    virtual QString DeletedVerluste() const { return {}; }
    virtual void FocusAfterCheck(); // after ValidateRecord and BeforeDelete
    virtual void FocusWorkGrid();

    // --- The changed state and what it allows ---
    virtual void SetGeaendert(bool geaendert);
    // False, with the request to save or cancel at the focused cell, while something is changed.
    virtual bool CheckGeaendert();
    virtual void EnableControls(); // runs the next two
    virtual void EnableOwnControls() {}
    virtual void EnableViewTabs();
    virtual void ShowHint() { WriteHint({}); } // when there is no news, as after each save

    // --- The grid ---
    virtual void GroupByChanged() {}
    virtual void SearchGrid(const QString& text, bool fromStart);
    virtual void RestoreOrgGridLayout();
    virtual void OptimizeWorkGrid();
    virtual void UpdateZeitColumn(); // time format, clock times or stage have changed

    // --- Handlers of tables and views, for windows that extend them ---
    virtual void WorkDBAfterPost(TDataSet& table);
    virtual void WorkDBAfterCancel(TDataSet& table);
    void WorkDBBeforeDelete(TDataSet& table);
    virtual void WorkSrcStateChange(TDataSet& table);
    virtual void WorkGridFocusedViewChanged();
    virtual void tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled);

    // --- What InitForm or a later hook sets ---
    bool UseAutoIncIdNr = false; // a new record gets the next number in its first field
    QString txDeleteConfirm;     // translated; "Datensatz wirklich loeschen?" unless set
    bool SaveLayout = true;      // the layouts of the grid, when the window closes

    // A save is wanted; any other one is refused. Save and Enter set it, and so does code that
    // saves by itself:
    //     const QScopedValueRollback wanted(PostPressed, true);
    //     WorkDB.Post();
    bool PostPressed = false;
    QString FormIniDateiName; // the window's settings file, from InitForm on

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
    void BuildTitle();
    void BuildWorkMenue();
    void BuildWorkArea();
    void BuildLayoutMenue();
    void BuildViewMenue();
    TZNMenuItem* AddWorkItem(const char* name, const QString& caption, const QString& hint,
                             const QString& shortCut, int image);

    // The steps of TFensterForm: BaseWork.cpp
    void PrepareFrame() override;
    void OpenData() override;
    void AfterOpening() override;
    void ReopenTables() override;
    void PrepareGrid() override;
    void FocusInput() override { FocusWorkGrid(); }
    void ZeitFormatChanged() override { UpdateZeitColumn(); }
    void Rescale(int dpi) override;
    void CloseData() override;
    const char* CreationErrorText() const override;
    const QString& IniDateiName() const override { return FormIniDateiName; }
    IFensterListe::TFensterArt FensterArt() const override { return IFensterListe::faWork; }
    std::optional<TFormate> GetStdFormate() const override;
    bool isReopening_ = false; // the tables; also after it has failed

    // The grid: WorkGrid.cpp
    void ConnectGrid();
    void WorkTabsChange(int tab);
    void miRestoreWorkGridClick();
    void FilterByFocusedValue(); // in the open drop-down list of a head
    TZNGridColumn* filterColumn_ = nullptr;

    // Details: WorkDetails.cpp
    void DetailKeyDown(QKeyEvent* e, bool& handled);
    void ReadBottomHeight();
    void WriteBottomHeight();
    TKarteiTable* detailDB_ = nullptr;
    TZNGridView* detailView_ = nullptr;
    TZNSplitter* detailSplitter_ = nullptr;
    int bottomHeight_ = 0; // also of a panel that has never been seen

    // Records: WorkRecords.cpp
    void WorkDBBeforeInsert();
    void WorkDBNewRecord(TDataSet& table);
    void WorkDBBeforePost(TDataSet& table);
    void WorkSrcUpdateData();
    TDataSet* ActiveDataSet() const;                  // of the active view; null without one
    TZNGridView* ViewOf(const TDataSet& table) const; // null without one
    bool IsRecordEdited() const;                      // in any attached table
    void HoldTyping(bool hold);
    void
    RunCheckAndFocus(const std::function<void()>& check); // FocusAfterCheck follows in any case
    bool WasInsert = false;                            // the record being saved is a new one
    bool isNextInsert_ = false; // another one begins behind it, not by the user

    bool FGeaendert = false;
    std::vector<std::unique_ptr<TDataSource>> sources_; // of the attached tables
    std::optional<TEditNote> editNote_;
};
