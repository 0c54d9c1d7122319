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

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNPageControl.h"
#include "framework/controls/ZNSlidePanel.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/controls/edits/ZNSettingCombos.h"
#include "framework/controls/edits/ZNSpinEdit.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/dialogs/TitleForm.h"
#include "framework/grid/ZNGrid.h"
#include "framework/tabledb/EditNote.h"
#include "framework/work/MainMessages.h"
#include "framework/work/WorkMarks.h"
#include "framework/work/WorkServices.h"
#include "tables/engine/KarteiTable.h"

class TWorkColumnChooser;

class TBaseWorkForm : public TZNTitleForm, public IFensterForm {
public:
    ~TBaseWorkForm() override;

    // --- Title bar, with the sub-menus that its items open ---
    TZNMenuItem* miWorkGridLayout;
    TZNMenuItem* miWorkGridColumns;
    TZNMenuItem* miFormate;
    TZNMenuItem* miAnsicht;

    TZNSubMenu* smWorkGridLayout;
    TZNMenuItem* miOptimizeWorkGrid;
    TZNMenuItem* miRestoreWorkGrid;
    TZNGroupbox* miGroupBy; // hidden unless the window shows it; fills fld_GroupBy
    TZNCombobox* fld_GroupBy;

    TWorkColumnChooser* smWorkGridColumns;

    TZNSubMenu* smFormate;
    TZNGroupbox* gb_Namen;
    TZNNAmeLayoutCombo* fld_NameLayout;
    TZNGroupbox* gb_Zeitformat;
    TZNWKZeitFormatCombo* fld_ZeitFormat;
    TZNWKZeitAbsCombo* fld_ZeitAbs;

    TZNSubMenu* smAnsicht;
    TZNCheckbox* fld_ShowWorkMenue; // hidden
    TZNCheckbox* fld_ShowLeftSlider;
    TZNCheckbox* fld_ShowStatusbar;
    TZNCheckbox* fld_ShowBottomSlider;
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
    TZNMenuPanel* fld_MT; // hidden unless the window shows it
    TZNSpinEdit* fld_Etappe;

    // --- Work area. The slide panels and gb_Settings can only be seen with something in them ---
    TZNSlidePanel* spWorkLeft;
    TZNToolBar* tbWorkLeft;
    TZNGroupbox* gb_Settings;
    TZNMenuPanel* WorkPanel;
    TZNMenuPanel* TopPanel; // these three are hidden
    TZNWorkTab* WorkTabs;   // a tab for each level of the grid
    TZNMenuPanel* BottomPanel;
    TZNGrid* WorkGrid;
    TZNGridView* tvWorkGridDB;
    TZNSlidePanel* spWorkBottom;
    TZNStatusLine* WorkStatusLine;
    TZNTextPanel* stf_Geaendert;
    TZNMenuSeparator* sep_Geaendert;
    TZNTextPanel* stf_Hint;

    // --- The window's table ---
    TKarteiTable WorkDB;
    TDataSource WorkSrc;

    bool Geaendert() const { return FGeaendert; } // the current record has unsaved changes

    virtual void FocusForm();
    virtual void WriteHint(const QString& text); // in the status line; translates
    virtual void WriteGeaendert(const QString& text);
    void ChangeFensterCaption();            // tells the main window's list the present title
    void PopupSubMenu(TZNSubMenu* subMenu); // at the mouse, on the lower edge

    QString GetFormIniName() const; // of the window's settings file

    bool AskClose() override;
    void AskAgain() override;

    // --- Marks of what is wrong, for ValidateRecord; texts are native ---
    void CheckEingabe(QWidget* control);            // marks it when it is empty
    void CheckSpalteEingabe(TZNGridColumn& column); // the same in the focused record
    void SetFehler(QWidget* control, const QString& text);
    void SetSpalteFehler(TZNGridColumn& column, const QString& text);
    // Goes to the first mark and aborts; nothing without one. The base calls it after
    // ValidateRecord; call it earlier where further checks need sound values.
    void CheckFehler();
    void ClearFehler();
    void CheckControls(); // aborts when a control can't read what was typed

    // For changes that begin beside the grid, as in a panel: puts the active record into edit state
    // when it still is what people see of it, else tells them and aborts.
    void EditRecord(TDataSet& table);
    // The part of it for what only shows the record: nobody has gone to it since another PC has
    // deleted the one that was there.
    void CheckReplaced(const TDataSet& table);

    // --- Columns ---
    // For windows that lay out their columns in code. A null column is left out.
    void SetColumnOrder(TZNGridColumn* column, bool visible, int& position);
    // The window's time format, and the zero time of its stage.
    void SetZeitColumnFormat(TZNGridColumn* column);

    // --- The commands of the work menu ---
    virtual void miRefreshClick();
    virtual void miInsertClick();
    virtual void miDeleteClick();
    virtual void miPostClick();
    virtual void miCancelClick();

protected:
    // The name is that of the window's section in its settings file.
    TBaseWorkForm(QWidget* owner, const char* name);

    // For further tables and views that the window edits: they get the handlers below.
    void AttachTable(TKarteiTable& table);
    void AttachView(TZNGridView& view);
    // For further grids: the layouts of their views are stored with that of WorkGrid.
    void AttachGrid(TZNGrid& grid);
    TZNGridView* AddListe(const char* name, TDataSet& table); // such a one, for LookupCells

    // --- Details: records in BottomPanel that belong to the focused one of WorkDB ---
    // To the user both are one record. Editing a detail edits its master, Save stores the detail
    // first, and going to another detail saves too. F8 goes from one grid to the other.

    // WorkGrid above BottomPanel; the window gives it its place.
    TZNSplitter* NewDetailSplitter(const char* name);
    // The window checks the detail in the table's BeforePost.
    void AttachDetail(TKarteiTable& table, TZNGridView& view);
    virtual void DetailAfterPost();
    // Shows those with the master's key in that field, as they are stored now. False, and nothing
    // happens, while one is being edited or no stored master has the focus.
    bool FilterDetails(const QString& field, const QString& masterKey);
    bool EnableDetails(); // they can be seen while a stored master has the focus; true: only now
    bool IsDetailEdited() const;
    void FocusDetails(); // nothing while there are none to be seen
    void SetBottomHeight(int wanted);
    void RestoreDetailLayout();

    // --- Hooks while the window is made, in this order. Overriding ones call the base's first. ---
    virtual void BeforeCreate() {}
    // HelpContext, the window's number, and what else is set below.
    virtual void InitForm() {}
    virtual void StoreOrgGridLayout(); // the designed one
    virtual void ReadSettings();
    virtual void InitStatusLine();
    virtual void TranslateForm(); // what the translation of the form misses
    virtual void BeforeLinkTables() {}
    virtual void LinkTables();
    virtual void OpenTables(); // also after a conflict of locks has closed all tables
    virtual void AfterCreate() {}

    // --- When it is shown for the first time, in this order ---
    virtual void ReadGridLayout();
    virtual void CheckSlidePanels(); // neither takes more than three quarters; also at Refresh
    virtual void AdjustLayout() {}
    virtual void RealignGrid();
    virtual void AfterShow() {}
    virtual void AfterVisible() {} // on the main window's message; the window can't close meanwhile

    // --- When it closes, in this order ---
    virtual void CloseQuery(bool& canClose);
    virtual void BeforeClose() {}
    virtual void SaveGridLayout();
    virtual void WriteSettings();
    virtual void CloseTables();
    virtual void FreeObjects() {} // also when the window couldn't be made to its end

    // --- On another screen, in this order. Qt scales the window: both resolutions are the same ---
    virtual void SaveOrgSizes() {} // the first time only
    virtual void BeforeRescale() {}
    virtual void ScaleGridViews(int oldDpi, int newDpi) {}
    virtual void ScaleScrollbars();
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
    // what people lose with it ("3 Laeufer"; see VerlustFrage.h).
    virtual QString DeletedRecord() const;
    virtual QString DeletedVerluste() const { return {}; }
    virtual void FocusAfterCheck(); // after the last two
    virtual void FocusWorkGrid();

    // --- The changed state and what it allows ---
    virtual void SetGeaendert(bool geaendert);
    // False, with the request to save or cancel at the focused cell, while something is changed.
    virtual bool CheckGeaendert();
    virtual void EnableControls(); // runs the next two
    virtual void EnableOwnControls() {}
    virtual void EnableViewTabs();

    // --- The grid ---
    virtual void GroupByChanged() {}
    virtual void SearchGrid(const QString& text, bool fromStart);
    virtual void RestoreOrgGridLayout();
    virtual void OptimizeWorkGrid();
    virtual TZNGridColumn* GetZeitColumn() { return nullptr; }
    virtual void EtappeChanged() {}
    virtual void UpdateZeitColumn(); // time format, clock times or stage have changed
    virtual void SetFormCaption();   // FormCaption is another one

    // --- Handlers of tables and views, for windows that extend them ---
    virtual void WorkDBBeforeInsert(TDataSet& table);
    virtual void WorkDBNewRecord(TDataSet& table);
    virtual void WorkDBBeforePost(TDataSet& table);
    virtual void WorkDBAfterPost(TDataSet& table);
    virtual void WorkDBAfterCancel(TDataSet& table);
    virtual void WorkDBBeforeDelete(TDataSet& table);
    virtual void WorkSrcStateChange(TDataSet& table);
    virtual void WorkSrcUpdateData(TDataSet& table);
    virtual void WorkGridFocusedViewChanged();
    virtual void tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled);

    // --- What InitForm or a later hook sets ---
    bool UseAutoIncIdNr = false;         // a new record gets the next number in its first field
    QString NewGridRelDate = "20160101"; // of the present design of the grid; see GridLayout.h
    TZNGridColumn* NameCol = nullptr;    // a click on the head of the first sorts by both
    TZNGridColumn* VornameCol = nullptr;
    QString txDeleteConfirm; // translated; "Datensatz wirklich loeschen?" unless set
    bool SAveLayout = true;  // the layouts of the grid, when the window closes

    // --- What the window knows of itself ---
    bool Creating = true; // what controls tell is not the user's doing
    bool Closing = false; // the window is asked to close
    bool IsMainForm;      // it is in no list of a main window
    // A save is wanted; any other one is refused. Save and Enter set it, and so does code that
    // saves by itself:
    //     const QScopedValueRollback wanted(PostPressed, true);
    //     WorkDB.Post();
    bool PostPressed = false;
    QString FormIniDateiName; // the window's settings file, from InitForm on
    QString FormCaption;      // translated
    int OrgHelpContext = 0;
    int FormEtappe = 1; // the present stage
    QString strEt = "1";
    QString OldGridRelDate = "20160101";
    bool SettingsVisible = false; // the left slide panel is part of this window
    bool AuswahlVisible = false;  // the bottom one is

    void Construct() override;
    void Destruct() override;
    void FormCloseQuery(bool& canClose) override;
    void FormClose(TCloseAction& action) override;
    void FormActivate() override;
    void FormDeactivate() override;
    void HandleMessage(TZNMessage& message) override;
    void ScreenChanged() override;
    Qt::Edges ResizeEdges() const override;
    void ShowEvent(QShowEvent* e) override;
    void KeyPressEvent(QKeyEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;

private:
    // Building the frame: BaseWorkFrame.cpp
    void BuildTitle();
    void BuildWorkMenue();
    void BuildWorkArea();
    void BuildLayoutMenue();
    void BuildFormatMenue();
    void BuildViewMenue();
    TZNMenuItem* AddWorkItem(const char* name, const QString& caption, const QString& hint,
                             const QString& shortCut, int image);

    // Life cycle: BaseWork.cpp
    void Create();
    void FormShow();
    void HideEmptyPanels();
    void StoreOrgLayoutSafely();
    void ReopenTables();
    IFensterListe* FensterListe() const;
    void btn_MinFormClick();
    void fld_EtappeChange();
    bool isReopening_ = false; // the tables; also after it has failed

    // The grid: WorkGrid.cpp
    void ConnectGrid();
    void WorkTabsChange(int tab);
    void miRestoreWorkGridClick();
    void SortByNames(Qt::KeyboardModifiers modifiers);
    void FilterByFocusedValue(); // in the open drop-down list of a head
    TZNGridColumn* filterColumn_ = nullptr;
    std::vector<TZNGrid*> furtherGrids_;

    // Details: WorkDetails.cpp
    void DetailKeyDown(QKeyEvent* e, bool& handled);
    void ReadBottomHeight();
    void WriteBottomHeight();
    TKarteiTable* detailDB_ = nullptr;
    TZNGridView* detailView_ = nullptr;
    TZNSplitter* detailSplitter_ = nullptr;
    int bottomHeight_ = 0; // also of a panel that has never been seen

    // Records: WorkRecords.cpp
    TDataSet* ActiveDataSet() const;                   // of the active view; null without one
    TZNGridView* ViewOf(const TDataSet& table) const;  // null without one
    bool IsRecordEdited() const;                       // in any attached table
    void RunCheck(const std::function<void()>& check); // FocusAfterCheck follows in any case
    bool WasInsert = false;                            // the record being saved is a new one
    bool isNextInsert_ = false; // another one begins behind it, not by the user

    bool FGeaendert = false;
    bool CanCloseQuery = true; // it isn't asked again once it has agreed
    bool DoingAfterVisible = false;
    bool FOrgSaved = false;
    bool shown_ = false;
    TWorkMarks marks_{this};
    std::vector<std::unique_ptr<TDataSource>> sources_; // of the attached tables
    std::optional<TEditNote> editNote_;
};
