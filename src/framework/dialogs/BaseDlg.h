// The base class of all modal dialogs.
//
// It provides the title bar, help, OK and Cancel, and stores the dialog's size. A dialog creates
// its controls in its constructor, with untranslated texts, and overrides the virtual functions:
//
//     TZNSampleForm::TZNSampleForm(QWidget* owner) : TBaseDlgForm(owner, "ZNSampleForm") {
//         setWindowTitle("Wettkampf bearbeiten");
//         fld_Name = AddRow<TZNTextEdit>(AddFormRows(), "fld_Name", "Name");
//     }
//
//     const TFormPtr dialog(CreateForm<TZNSampleForm>(this));
//     CopyFormIcon(miSample, dialog.get());
//     if (dialog->ShowModal() != mrOk) return;
//
// If an overridden function throws while the dialog is created, the user gets a message, and the
// caller's command is aborted (EAbort).
#pragma once

#include "framework/dialogs/TitleForm.h"

class TZNGrid;

class TBaseDlgForm : public TZNTitleForm {
public:
    TZNMenuItem* miView; // hidden, like miCfg
    TZNMenuItem* miCfg;
    TZNMenuPanel* BottomPanel; // further buttons go into its Items, at index 0 for the left end
    TZNButton* btn_OK;
    TZNButton* btn_Cancel;

    int ShowModal() override;
    // Places the left edge of the dialog at the middle of the owner. Call it before ShowModal().
    void AlignWindow();

    virtual void btn_OKClick(); // checks, saves and closes; marks invalid input and throws EAbort

    // --- For ValidateData ---
    void CheckEingabe(QWidget* control);                   // marks the control if it is empty
    void SetFehler(QWidget* control, const QString& text); // marks the control; translates the text
    // If controls are marked as invalid, focuses the first one and throws EAbort. Runs after
    // ValidateData(), which can also call it before checks that need valid values.
    void CheckFehler();
    void ResetFehler();
    void CheckControls(); // throws EAbort if a control contains invalid text

    // --- Layouts of the dialog's grids ---
    void StoreOrgGridLayout(const TZNGrid& grid); // call it in InitData()
    void ReadGridLayout(TZNGrid& grid);           // call it in AfterShow()
    void WriteGridLayout(const TZNGrid& grid);    // call it in FreeObjects()

    QString GetFormIniName() const;

    bool FormKeyDown(QKeyEvent* e) override;

protected:
    // `name` is also the section of the settings file in which the dialog stores its size.
    TBaseDlgForm(QWidget* owner, const char* name);

    // --- Hooks, in the order in which they run. Override only those that you need. ---

    // Set HelpContext and options such as AllowResize here.
    virtual void InitForm() {}
    // Translates texts that MLTranslateForm() doesn't find, such as tabs and lists.
    virtual void TranslateForm() {}
    // Shows the data in the controls.
    virtual void InitData() {}

    virtual void AfterShow(); // calls the next two functions
    virtual void AdjustLayout() {}
    virtual void RealignControls() {}

    virtual void ValidateData() = 0; // marks invalid input
    virtual void SaveData() = 0;     // called only if nothing is marked
    virtual void CloseOK();          // closes the dialog; one that stays open overrides this
    virtual void DoClose() {}        // called after the dialog has closed, even by Cancel

    // Called when the dialog is destroyed, even if its construction has failed.
    virtual void FreeObjects() {}

    // Called after the dialog has moved to another screen, before AdjustLayout() and
    // RealignControls(). oldDpi always equals newDpi, because Qt scales the controls.
    virtual void SaveOrgSizes() {} // the first time only
    virtual void BeforeRescale() {}
    virtual void RescaleControls(int oldDpi, int newDpi) {}

    // --- What InitForm sets ---
    bool AllowResize = false;             // the size is stored; otherwise it follows the content
    bool AllowResizeVerticalOnly = false; // only together with AllowResize
    bool IsDarkLayer = true;              // darkens the owner while the dialog is open
    QString NewGridRelDate = "20160101";  // release date of the grids' design; see GridLayout.h

    bool Creating = true; // until InitData(); events of controls don't come from the user yet
    QString FormCaption;  // translated

    // --- The dialog's content, between title bar and buttons ---
    QVBoxLayout* Items;
    // Adds rows of captions and their controls, aligned with each other.
    QFormLayout* AddFormRows() { return AddFormRows(Items); }
    static QFormLayout* AddFormRows(QBoxLayout* parentLayout);

    void AfterConstruction() override;
    void BeforeDestruction() override;
    void FormClose(TCloseAction& action) override;
    void ScreenChanged() override;
    Qt::Edges ResizeEdges() const override;
    void HandleMessage(TZNMessage& message) override;
    bool Event(QEvent* e) override;
    void ShowEvent(QShowEvent* e) override;
    void KeyPressEvent(QKeyEvent* e) override;

private:
    TZNButton* AddButton(const char* name, const QString& caption, int image);
    void InitControls();
    void InitFormCaption();
    void ShowCreationError();
    void CopyOwnerIcon();
    void AcceptFocusedInputOrAbort();
    void WriteFormSettings();

    void RestoreSize();
    QRect AvailableScreenArea() const;
    void FitSize();
    void EnableContentScrolling();
    void FitSizeAndCenter();
    void MoveOntoScreen();

    TFormPtr<QWidget> Layer;
    QString OldGridRelDate = "20160101";
    int DlgFehlerAnz = 0;
    QPointer<QWidget> FirstFehlerFeld;
    bool IsIconLocked = false;
    bool AlignedOK = false;
    bool FOrgSaved = false;
    bool created_ = false;
    QWidget* content_;
    bool scrolls_ = false; // the content scrolls, because the screen is too small
};
