// The common base class of work and report windows.
//
// It provides the title bar with the menus "Formate" and "Ansicht", the slide panels, the status
// line and the marks of invalid input. It calls its virtual functions in a fixed order. Windows
// derive from TBaseWorkForm or TBaseReportForm, which implement the private functions.
#pragma once

#include "base/Errors.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/ZNSlidePanel.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/controls/edits/ZNSettingCombos.h"
#include "framework/controls/edits/ZNSpinEdit.h"
#include "framework/dialogs/TitleForm.h"
#include "framework/grid/ZNGrid.h"
#include "framework/work/FehlerMarks.h"
#include "framework/work/MainMessages.h"
#include "framework/work/WorkServices.h"

// Thrown if a window doesn't implement an operation that it needs.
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
    TZNMenuPanel* TopPanel; // hidden at first, like BottomPanel
    TZNMenuPanel* BottomPanel;

    TZNTextPanel* stf_Geaendert;
    TZNMenuSeparator* sep_Geaendert;
    TZNTextPanel* stf_Hint;

    QString FormCaption; // translated

    void FocusForm();
    // Translates the text, and shows the status line.
    void ShowInStatusLine(const QString& text);
    bool ConfirmClose() override;
    void ResetCloseConfirmation() override;

    void CheckEingabe(QWidget* control); // marks the control if it is empty
    void CheckControls();                // throws EAbort if a control contains invalid text

protected:
    // `name` also names the window's section in its settings file.
    TFensterForm(QWidget* owner, const char* name);

    // --- Hooks while the window is made, in this order. Overriding ones call the base's first. ---
    virtual void BeforeCreate() {}
    // Sets HelpContext, which is the window's number, and other members below.
    virtual void InitForm() {}
    virtual void StoreOrgGridLayout(); // stores the designed layout
    virtual void ReadSettings();
    virtual void InitStatusLine();
    virtual void TranslateForm() {} // translates texts that MLTranslateForm() doesn't find

    // --- When it is shown for the first time, in this order ---
    virtual void ReadGridLayout();
    // Reduces slide panels that take more than three quarters of the window.
    virtual void CheckSlidePanels();
    virtual void AdjustLayout() {}
    virtual void AfterShow() {}
    virtual void AfterVisible() {} // called on TAfterVisibleMsg; the window can't close meanwhile

    // --- When it closes, in this order ---
    virtual void CloseQuery(bool& canClose) {}
    virtual void BeforeClose() {} // stops what the window is running
    virtual void SaveGridLayout();
    virtual void WriteSettings();
    // Shows no message boxes. Windows that run for hours also call this when they begin, in case of
    // a crash.
    void SaveAllSettings();
    virtual void FreeObjects() {} // also called if the construction has failed

    virtual void SaveOrgSizes() {} // before the window's first move to another screen

    // --- Times ---
    virtual TZNGridColumn* GetZeitColumn() { return nullptr; }
    virtual void EtappeChanged() {}
    // Gives the column the window's time format, and the zero time of the window's stage.
    void SetZeitColumnFormat(TZNGridColumn* column);

    // --- Title and status line ---
    virtual void SetFormCaption();       // shows FormCaption as the title
    IFensterListe* FensterListe() const; // nullptr for a window without a main window
    void UpdateCaptionInFensterListe();
    static void ShowText(TZNTextPanel* field, const QString& text); // translates

    // --- Grids ---
    void EnableLayoutStorage(TZNGrid& grid);
    void ScaleScrollbars(); // of all attached grids
    // Sorts by NameCol and VornameCol on a click on the header of NameCol.
    void ConnectNameSorting(TZNGridView& view);

    // --- What the constructor, InitForm or a later hook sets ---
    QString NewGridRelDate = "20160101"; // release date of the grid's design; see GridLayout.h
    TZNGridColumn* NameCol = nullptr;    // see ConnectNameSorting()
    TZNGridColumn* VornameCol = nullptr;
    bool CanCloseQuery = true; // false: CloseQuery() has agreed and isn't called again
    // The window shows planned times, which are in whole seconds even if finish times are more
    // exact.
    bool HasPlannedTimes = false;

    // --- What the window knows of itself ---
    bool Creating = true; // events of controls don't come from the user yet
    bool Closing = false; // the user has agreed to close the window
    bool DoingAfterVisible = false;
    bool IsMainForm; // the window isn't in the list of a main window
    int OrgHelpContext = 0;
    int FormEtappe = 1;
    QString strEt = "1";
    QString OldGridRelDate = "20160101";
    bool SettingsVisible = false; // the window has the left slide panel
    bool AuswahlVisible = false;  // the window has the bottom slide panel
    TFehlerMarks Marks{this};     // of invalid input

    // --- Parts of the frame, for the constructors of the two bases: FensterFrame.cpp ---
    void AddTitleMenues(); // after the window's own items
    void AddEtappeField(TZNMenuBar* bar);
    // Adds a panel with margins to a menu bar, for controls in it.
    static TZNMenuPanel* AddBarPanel(TZNMenuBar* bar, const char* name);
    // Creates the slide panel at the left with gb_Settings, and beside it WorkPanel with TopPanel.
    // The window adds BottomPanel itself.
    std::pair<TZNSlidePanel*, TZNToolBar*> AddWorkArea(const char* leftSlider, const char* toolBar,
                                                       const QString& settings);
    TZNSlidePanel* AddBottomSlider(const char* name, int minHeight, int height);
    TZNStatusLine* AddStatusLine(const char* name);
    void BuildSubMenues();
    // Add check boxes to the menu "Ansicht", which show and hide parts of the window.
    TZNCheckbox* AddPartCheckbox(const char* name, const QString& caption, QWidget* part);
    void AddPanelCheckboxes(const QString& leftCaption, const QString& bottomCaption);
    TZNCheckbox* AddCaptionsCheckbox(const char* name, const QString& caption, TZNMenuBar* bar,
                                     bool shown = true);

    void AfterConstruction() override;
    void BeforeDestruction() override;
    void FormCloseQuery(bool& canClose) override;
    void FormClose(TCloseAction& action) override;
    void FormActivate() override;
    void FormDeactivate() override;
    void HandleMessage(TZNMessage& message) override;
    void ScreenChanged() override;
    Qt::Edges ResizeEdges() const override;
    void ShowEvent(QShowEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
    virtual void FormShow(); // only the first time

    // The formats that apply to all windows of a kind.
    struct TFormate {
        TWKZeitFormat ZeitFormat;
        bool ZeitAbs;
        int NameLayout;
    };

private:
    // --- Steps and answers that differ between the two bases ---
    // Called after InitForm().
    virtual void HideEmptyPanelsAndNameIniFile() = 0;
    virtual void ReadLayoutsAndKatTypen() {} // called after ReadSettings()
    virtual void OpenData() = 0;             // after TranslateForm(); links and opens the tables
    virtual void AfterOpening() = 0;
    virtual void ReopenClosedTables() = 0; // after a lock conflict has closed them
    virtual void PrepareGridForFirstShow() = 0;
    virtual void FocusInput() = 0;
    virtual void BecameVisible() { AfterVisible(); }
    virtual void ZeitFormatChanged() = 0; // the stage or the format of times has changed
    // After a move to another screen, adjusts what Qt doesn't scale, such as scroll bars.
    virtual void Rescale(int dpi) = 0;
    virtual void SaveSettingsAndCloseTables() = 0;

    virtual const char* CannotOpenWindowText() const = 0;
    virtual const QString& IniDateiName() const = 0;
    virtual IFensterListe::TFensterArt FensterArt() const = 0;
    // Returns std::nullopt if the user doesn't want the same formats in all windows.
    virtual std::optional<TFormate> GetSharedFormate() const = 0;

    void Create();
    TWKZeitFormat TimePrecision() const; // of the times that the window shows
    void btn_MinFormClick();
    void fld_EtappeChange();

    TZNSlidePanel* leftSlider_;
    TZNSlidePanel* bottomSlider_;
    TZNStatusLine* statusLine_;
    TZNGroupbox* ansicht_;
    std::vector<TZNGrid*> grids_;
    TWKZeitFormat timePrecision_ = SSMMSS; // TimePrecision() when fld_ZeitFormat was set
    bool orgSaved_ = false;
    bool shown_ = false;
};
