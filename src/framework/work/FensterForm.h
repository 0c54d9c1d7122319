// What work and report windows have in common: the windows that the main window lists.
//
// It brings the title bar with the menus "Formate" and "Ansicht", the panels at the left and at the
// bottom, the status line and the marks of wrong input, and it makes, shows and closes the window
// in a fixed order of hooks. Windows derive from TBaseWorkForm or TBaseReportForm, which build
// their frame from these parts and fill in the steps at the end.
#pragma once

#include "base/Errors.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/ZNSlidePanel.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/controls/edits/ZNSettingCombos.h"
#include "framework/controls/edits/ZNSpinEdit.h"
#include "framework/dialogs/TitleForm.h"
#include "framework/grid/ZNGrid.h"
#include "framework/work/MainMessages.h"
#include "framework/work/WorkMarks.h"
#include "framework/work/WorkServices.h"

// A window lacks an operation that was asked of it. The user is told so, and the step is left out.
class EAbstractError : public EError {
public:
    using EError::EError;
};

class TFensterForm : public TZNTitleForm, public IFensterForm {
public:
    // --- Title bar, with the sub-menus that its items open ---
    TZNMenuItem* miFormate;
    TZNMenuItem* miAnsicht;

    TZNSubMenu* smFormate;
    TZNGroupbox* gb_NameLayout;
    TZNNameLayoutCombo* fld_NameLayout;
    TZNGroupbox* gb_ZeitFormat;
    TZNWKZeitFormatCombo* fld_ZeitFormat;
    TZNWKZeitAbsCombo* fld_ZeitAbs;

    TZNSubMenu* smAnsicht;
    TZNCheckbox* fld_ShowLeftSlider;
    TZNCheckbox* fld_ShowStatusbar;
    TZNCheckbox* fld_ShowBottomSlider;

    TZNMenuPanel* fld_MT; // in the menu bar; hidden unless the window shows it
    TZNSpinEdit* fld_Etappe;

    // --- Work area ---
    TZNGroupbox* gb_Settings;
    TZNMenuPanel* WorkPanel;
    TZNMenuPanel* TopPanel; // both are hidden
    TZNMenuPanel* BottomPanel;

    TZNTextPanel* stf_Geaendert;
    TZNMenuSeparator* sep_Geaendert;
    TZNTextPanel* stf_Hint;

    QString FormCaption; // translated

    void FocusForm();
    void ShowInStatusLine(const QString& text); // translates; also where the line was hidden
    bool ConfirmClose() override;
    void ResetCloseConfirmation() override;

    void CheckEingabe(QWidget* control); // marks it when it is empty
    void CheckControls();                // aborts when a control can't read what was typed

protected:
    // The name is that of the window's section in its settings file.
    TFensterForm(QWidget* owner, const char* name);

    // --- Hooks while the window is made, in this order. Overriding ones call the base's first. ---
    virtual void BeforeCreate() {}
    // HelpContext, the window's number, and what else is set below.
    virtual void InitForm() {}
    virtual void StoreOrgGridLayout(); // the designed one
    virtual void ReadSettings();
    virtual void InitStatusLine();
    virtual void TranslateForm() {} // what the translation of the form misses
    // Then the tables are linked and opened.

    // --- When it is shown for the first time, in this order ---
    virtual void ReadGridLayout();
    virtual void CheckSlidePanels(); // neither takes more than three quarters; also at Refresh
    virtual void AdjustLayout() {}
    virtual void AfterShow() {}
    virtual void AfterVisible() {} // on the main window's message; the window can't close meanwhile

    // --- When it closes, in this order ---
    virtual void CloseQuery(bool& canClose) {}
    virtual void BeforeClose() {} // windows that run something stop it
    virtual void SaveGridLayout();
    virtual void WriteSettings();
    // All of them. Windows that run for hours also do so when they begin: a crash must not cost
    // what was set. It shows no box.
    void SaveAllSettings();
    virtual void FreeObjects() {} // also when the window couldn't be made to its end

    virtual void SaveOrgSizes() {} // the first time that it comes to another screen

    // --- Times ---
    virtual TZNGridColumn* GetZeitColumn() { return nullptr; }
    virtual void EtappeChanged() {}
    // The window's time format, and the zero time of its stage.
    void SetZeitColumnFormat(TZNGridColumn* column);

    // --- Title and status line ---
    virtual void SetFormCaption();       // FormCaption is another one
    IFensterListe* FensterListe() const; // null for a window that stands alone
    void UpdateFensterListeCaption();    // the present title, to that list
    static void ShowText(TZNTextPanel* field, const QString& text); // translates

    // --- Grids ---
    void AttachGrid(TZNGrid& grid);      // the layouts of its views are stored
    void ScaleScrollbars();              // of these grids
    void ConnectNameSorting(TZNGridView& view); // on a click on the head of NameCol

    // --- What the constructor, InitForm or a later hook sets ---
    QString NewGridRelDate = "20160101"; // of the present design of the grid; see GridLayout.h
    TZNGridColumn* NameCol = nullptr;    // a click on the head of the first sorts by both
    TZNGridColumn* VornameCol = nullptr;
    bool CanCloseQuery = true; // CloseQuery is asked; no more once it has agreed
    bool HasPlannedTimes = false; // starts: whole seconds do, whatever the finish is timed in

    // --- What the window knows of itself ---
    bool Creating = true; // what controls tell is not the user's doing
    bool Closing = false; // the window may close
    bool DoingAfterVisible = false;
    bool IsMainForm; // it is in no list of a main window
    int OrgHelpContext = 0;
    int FormEtappe = 1; // the present stage
    QString strEt = "1";
    QString OldGridRelDate = "20160101";
    bool SettingsVisible = false; // the left slide panel is part of this window
    bool AuswahlVisible = false;  // the bottom one is
    TWorkMarks Marks{this};       // of what is wrong

    // --- Parts of the frame, for the constructors of the two bases: FensterFrame.cpp ---
    void AddTitleMenues(); // behind the window's own items
    void AddEtappeField(TZNMenuBar* bar);
    // For controls in a menu bar, with some air around them.
    static TZNMenuPanel* AddBarPanel(TZNMenuBar* bar, const char* name);
    // The panel at the left with gb_Settings in its tool bar, and beside it WorkPanel, which begins
    // with TopPanel. The window puts BottomPanel where it belongs.
    std::pair<TZNSlidePanel*, TZNToolBar*> AddWorkArea(const char* leftSlider, const char* toolBar,
                                                       const QString& settings);
    TZNSlidePanel* AddBottomSlider(const char* name, int leastHeight, int height);
    TZNStatusLine* AddStatusLine(const char* name);
    void BuildSubMenues();
    // The entries of "Ansicht", in their order. The second one offers sliders and status line.
    TZNCheckbox* AddPartCheckbox(const char* name, const QString& caption, QWidget* part);
    void AddPanelCheckboxes(const QString& leftCaption, const QString& bottomCaption);
    TZNCheckbox* AddCaptionsCheckbox(const char* name, const QString& caption, TZNMenuBar* bar,
                                     bool shown = true);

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
    void MousePressEvent(QMouseEvent* e) override;
    virtual void FormShow(); // the first time

    // The value formats of all windows of a kind.
    struct TFormate {
        TWKZeitFormat ZeitFormat;
        bool ZeitAbs;
        int NameLayout;
    };

private:
    // --- Steps and answers that differ between the two bases ---
    virtual void PrepareFrame() = 0; // behind InitForm: hides empty panels, names the settings file
    virtual void ReadLayouts() {}  // behind ReadSettings
    virtual void OpenData() = 0;   // links and opens the tables
    virtual void AfterOpening() = 0;
    virtual void ReopenTables() = 0; // after a conflict of locks
    virtual void PrepareGrid() = 0;  // lays it out
    virtual void FocusInput() = 0;
    virtual void BecameVisible() { AfterVisible(); }
    virtual void ZeitFormatChanged() = 0; // or clock times or stage
    virtual void Rescale(int dpi) = 0;    // Qt scales the window: both resolutions are the same
    virtual void CloseData() = 0;

    virtual const char* CreationErrorText() const = 0;
    virtual const QString& IniDateiName() const = 0; // of the window's settings file
    virtual IFensterListe::TFensterArt FensterArt() const = 0;
    virtual std::optional<TFormate> GetStdFormate() const = 0; // if the user wants them

    void Create();
    TWKZeitFormat TimePrecision() const; // of the times that the window shows
    void btn_MinFormClick();
    void fld_EtappeChange();

    TZNSlidePanel* leftSlider_;
    TZNSlidePanel* bottomSlider_;
    TZNStatusLine* statusLine_;
    TZNGroupbox* ansicht_;
    std::vector<TZNGrid*> grids_;
    TWKZeitFormat timePrecision_ = SSMMSS; // for which fld_ZeitFormat was chosen
    bool orgSaved_ = false;
    bool shown_ = false;
};
