// The main window: it starts the program and ends it, opens all other windows and knows which are
// open.
//
// Here is what has nothing to do with relays; the menu, the open competition and what follows on
// what are TQVMainForm's. Whoever needs it from elsewhere sends it messages
// (framework/work/MainMessages.h).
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

    TEvent<> OnEnd; // the main window has closed: the program ends

    // --- Opening windows. They are named by their class (framework/work/WindowRegistry.h) and get
    // the picture of the menu item, which may be null. ---

    // Returns the dialog's answer; mrNone when windows had to be closed first and weren't.
    int OpenModalDlg(const QString& windowClass, const TZNGraphicButton* item,
                     bool needAllClosed = false);
    // After OK the protocol of the import opens too. True then.
    bool OpenImportDlg(const QString& windowClass, const TZNGraphicButton* item, int code);
    // With single an open window of exactly that class comes to the front instead; false then.
    bool OpenWorkForm(const QString& windowClass, TZNMenuItem* item, TFensterArt art, bool single);
    bool OpenReportForm(const QString& windowClass, TZNMenuItem* item, int reportCode);
    bool OpenSendMailsForm(const QString& windowClass, QWidget* report, bool isClubReport);

    // --- Open work and report windows ---

    // Closes them if the user agrees; false when any stays open.
    bool AskAllFormsClosed();
    bool ActivateOpenForm(const QString& windowClass);
    void CloseFormOfClass(const QString& windowClass);
    std::vector<QPointer<QWidget>> FindOpenForms(const QString& windowClass = {}) const;

    // Closes open sub-menus at once: here, and in the active window or in all the others.
    void CloseMenus(bool ofAll);

    void ChangeFensterItemStatus(QWidget* form, TFensterArt art, bool minimized) override;
    void ChangeFensterItemCaption(QWidget* form, TFensterArt art, const QString& caption) override;
    void RemoveFensterFromItems(QWidget* form, TFensterArt art) override;

    // --- The open competition, as the main window shows it ---

    // Opens the one that the settings name, or none. The user is told what goes wrong, and it
    // aborts.
    virtual void OpenWK() = 0;
    bool IsWKOpen() const;
    void SetMainCaption();           // also the status line
    virtual void SetMenuState() = 0; // enables and shows the entries that make sense now

    // All texts of the main window and of the list of windows, in the language of the settings.
    void ApplyLanguage();
    // Shows the favourites and, with a competition, opens the work windows of the last time.
    void LoadFensterListe();

    // Unpacks the shipped competitions and archives into the data folder; false when not all could
    // be.
    bool CopyDemoWettkaempfe(bool replace = false); // else those stay that are there

    // --- Controls ---

    TZNMenuBar* mnHauptMenue;
    TZNMenuItem* miCfg;
    TZNTextPanel* lbl_Init; // while the program starts
    TZNStatusLine* MainStatusLine;
    TZNTextPanel* stf_ChipSystem;
    TZNLabel* stf_WKVerz;
    TZNLabel* stf_IsRemote;
    TZNTextPanel* stf_CopyRight;
    TZNTextPanel* stf_AppDatum;
    TWKMainFensterForm* Fenster = nullptr; // the list of windows beside the main window

    // A menu or an entry of one; null when there is none of that name.
    TZNMenuItem* MenuItem(const QString& name) const { return menuItems_.value(name); }

protected:
    // The splash window may be null.
    explicit TWKMainForm(QWidget* owner, TSplashForm* splash = nullptr);

    // --- Hooks ---

    virtual void InitMenus() = 0; // calls AddMenuItem for each
    // Opens what belongs to the window code: the protocol of an import, the check of a work window.
    // False for an unknown code.
    virtual bool AfterDlgReport(int code) = 0;
    virtual bool SendMailsReport(int code, QWidget* report) = 0;

    void AddMenuItem(TZNMenuItem* item) { menuItems_.insert(item->objectName(), item); }

    bool Creating = true; // until the program is ready for its user

    void Construct() override;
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
    bool CanMaximize() const override { return false; } // each click would hide all other windows

private:
    // Its parts: WKMainFrame.cpp
    void BuildTitle();
    void BuildWorkArea();
    void BuildStatusLine();

    // Start and end: WKMainStart.cpp
    void PositionMainForms();
    int MenuWidth() const;
    void ShowMenuPictures(bool show);
    void FitMenu();
    void RunStartup();
    bool CheckWriteAccess();
    void CheckHelpFile();
    void OpenLastWK();
    void FinishStartup();
    bool IsNewBuild() const;
    bool IsBusy() const;
    void HandleShutdownRequest(QSessionManager& session);
    void EndShutdownWait(); // there was no shutdown

    // Opening: WKMain.cpp
    void SaveOpenWindows() const;
    bool CloseAllForms(); // false when one stays open
    bool ConfirmCloseForms();
    void ResetCloseConfirmations(); // although they have agreed
    void ShowForm(QWidget* form, const TZNGraphicButton* item);
    void MoveBelowMenu(QWidget* form) const;
    void CascadeForm(QWidget* form) const;

    QHash<QString, TZNMenuItem*> menuItems_;
    std::optional<TMenuKeys> menuKeys_;
    std::vector<QWidget*> wkFields_; // of the status line; only with an open competition
    QPointer<TSplashForm> splash_;
    std::unique_ptr<TMLTranslator> translator_;
    std::vector<QPointer<QWidget>> forms_; // work and report windows in the order of their opening
    QPointer<QWidget> justOpened_;         // until the next click
    std::vector<QPointer<QWidget>> hiddenForms_; // while this window is minimised
    bool programEnds_ = false;                   // the settings can't be written
    bool isAsking_ = false;                      // the windows, whether they may close
    bool closeGranted_ = false;                  // all have agreed
    bool isReopening_ = false;
    bool awaitsShutdown_ = false; // they have, to a shutdown of the PC
};

// For SetErrorHandler: what nobody expected is told, and the program goes on.
void ShowInternalError(std::exception_ptr error);
