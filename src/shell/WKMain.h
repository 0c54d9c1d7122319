// The main window starts and ends the program, opens all other windows and lists them. Other
// modules send it messages (framework/work/MainMessages.h).
//
// The derived class TQVMainForm adds the menu and the open competition.
#pragma once

#include "framework/basics/ZNML.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/dialogs/TitleForm.h"
#include "framework/work/MainMessages.h"
#include "framework/work/WorkServices.h"
#include "shell/MenuKeys.h"

class TSplashForm;
class TWKMainFensterForm;

class TWKMainForm : public TZNTitleForm, public IFensterListe {
public:
    ~TWKMainForm() override;

    TEvent<> OnEnd; // the main window has closed, and the program ends

    // --- Opening windows ---
    //
    // Pass the name of the window's class (framework/work/WindowRegistry.h), and the menu item
    // whose picture the window gets, or nullptr.

    // Returns the dialog's result, or mrNone if the user refused to close other windows first.
    int OpenModalDlg(const QString& windowClass, const TZNGraphicButton* item,
                     bool needAllClosed = false);
    // After OK, opens the protocol of the import and returns true.
    bool OpenImportDlg(const QString& windowClass, const TZNGraphicButton* item, int code);
    // With `reusesOpenForm`, shows an open window of this class instead, and returns false.
    bool OpenWorkForm(const QString& windowClass, TZNMenuItem* item, TFensterArt art,
                      bool reusesOpenForm);
    bool OpenReportForm(const QString& windowClass, TZNMenuItem* item, int reportCode);
    bool OpenSendMailsForm(const QString& windowClass, QWidget* report, bool isClubReport);

    // --- Open work and report windows ---

    // Closes all windows if the user agrees. Returns false if any window stays open.
    bool AskAllFormsClosed();
    bool ActivateOpenForm(const QString& windowClass);
    void CloseFormOfClass(const QString& windowClass);
    std::vector<QPointer<QWidget>> FindOpenForms(const QString& windowClass = {}) const;

    // Both functions also close the sub-menus of the main window.
    void CloseMenusOfActiveWindow();
    void CloseMenusOfInactiveWindows();

    void ChangeFensterItemStatus(QWidget* form, TFensterArt art, bool minimized) override;
    void ChangeFensterItemCaption(QWidget* form, TFensterArt art, const QString& caption) override;
    void RemoveFensterFromItems(QWidget* form, TFensterArt art) override;

    // --- The open competition, as the main window shows it ---

    // Opens the competition that the settings name, if any. Aborts with a message on failure.
    virtual void OpenWK() = 0;
    bool IsWKOpen() const;
    void SetMainCaption();           // also updates the status line
    virtual void SetMenuState() = 0; // updates which menu entries are visible and enabled

    // Translates the main window and the list of windows.
    void ApplyLanguage();
    // Lists the favourite windows. If a competition is open, also reopens the last session's work
    // windows.
    void LoadFensterListe();

    // Returns false if any shipped competition or archive can't be unpacked.
    bool CopyDemoWettkaempfe(bool replacesExisting = false);

    // --- Controls ---

    TZNMenuBar* mnHauptMenue;
    TZNMenuItem* miCfg;
    TZNTextPanel* lbl_Init; // shown while the program starts
    TZNStatusLine* MainStatusLine;
    TZNTextPanel* stf_ChipSystem;
    TZNLabel* stf_WKVerz;
    TZNLabel* stf_IsRemote;
    TZNTextPanel* stf_CopyRight;
    TZNTextPanel* stf_AppDatum;
    TWKMainFensterForm* Fenster = nullptr; // the list of windows beside the main window

    // Returns a menu or a menu entry, or nullptr.
    TZNMenuItem* MenuItem(const QString& name) const { return menuItems_.value(name); }

protected:
    explicit TWKMainForm(QWidget* owner, TSplashForm* splash = nullptr);

    // --- Hooks ---

    virtual void InitMenus() = 0; // must call AddMenuItem for each menu item
    // Opens the window that FindFollowUpWindow() returns for `code`. Returns false if there is
    // none.
    virtual bool AfterDlgReport(int code) = 0;
    virtual bool SendMailsReport(int code, QWidget* report) = 0;

    void AddMenuItem(TZNMenuItem* item) { menuItems_.insert(item->objectName(), item); }

    bool Creating = true; // false once the program has started

    void AfterConstruction() override;
    void HandleMessage(TZNMessage& message) override;
    void FormCloseQuery(bool& canClose) override;
    void FormClose(TCloseAction& action) override;
    void FormDeactivate() override;
    bool EventFilter(QObject* watched, QEvent* e) override;
    void FormActivate() override;
    void ChangeEvent(QEvent* e) override;
    void ResizeEvent(QResizeEvent* e) override;
    bool FormKeyDown(QKeyEvent* e) override;
    Qt::Edges ResizeEdges() const override { return TZNStyledPanel::AllSides; }
    // A maximised main window would hide all others with each click.
    bool CanMaximize() const override { return false; }

private:
    // --- Building the window: WKMainFrame.cpp ---
    void BuildTitleBar();
    void BuildLogoArea();
    void BuildStatusLine();

    // --- Starting and ending the program: WKMainStart.cpp ---
    void PositionMainForms();
    int NeededMenuWidth() const;
    void ShowMenuPictures(bool show);
    void ShowMenuPicturesIfRoom();
    void RunStartup();
    bool CanWriteSettingsOrReport();
    void AssignHelpFileOrReport();
    void OpenLastOrLocalWK();
    void FinishStartup();
    bool HasBuildChanged() const;
    bool IsBusy() const;
    void HandleShutdownRequest(QSessionManager& session);
    void HandleShutdownCancelled();

    // --- Opening windows: WKMain.cpp ---
    void SaveOpenWindows() const;
    bool CloseAllForms(); // false if any window stays open
    bool ConfirmCloseForms();
    void ResetCloseConfirmations();
    void ShowNewForm(QWidget* form, const TZNGraphicButton* item);
    void FitBelowMenu(QWidget* form) const;
    void CascadeForm(QWidget* form) const;

    QHash<QString, TZNMenuItem*> menuItems_;
    std::optional<TMenuKeys> menuKeys_;
    std::vector<QWidget*> wkFields_; // fields of the status line that need an open competition
    QPointer<TSplashForm> splash_;
    std::unique_ptr<TMLTranslator> translator_;
    // Work and report windows in the order of opening.
    std::vector<QPointer<QWidget>> forms_;
    QPointer<QWidget> justOpened_; // the last opened window, until the next click
    // The windows that were hidden when the main window was minimised.
    std::vector<QPointer<QWidget>> hiddenForms_;
    bool programEnds_ = false;  // the program ends because the settings can't be written
    bool isAsking_ = false;     // the windows are being asked whether they may close
    bool closeGranted_ = false; // all windows have agreed to close
    bool isReopening_ = false;
    bool awaitsShutdown_ = false; // all windows have agreed to a shutdown of the PC
};

// Handler for SetErrorHandler. The program continues after the message.
void ShowUnhandledError(std::exception_ptr error);
