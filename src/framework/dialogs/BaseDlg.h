// The base of all modal dialogs.
//
// It brings title bar, help, OK and Cancel, the place on the owner and the remembered size, and
// runs the hooks in their order. A dialog lays out its controls in its constructor, in the native
// language, and fills in the hooks:
//
//     TZNSampleForm::TZNSampleForm(QWidget* owner) : TBaseDlgForm(owner, "ZNSampleForm") {
//         setWindowTitle("Wettkampf bearbeiten");
//         fld_Name = AddRow<TZNTextEdit>(AddFields(), "fld_Name", "Name");
//     }
//
//     const TFormPtr dialog(CreateForm<TZNSampleForm>(this));
//     CopyFormIcon(miSample, dialog.get());
//     if (dialog->ShowModal() != mrOk) return;
//
// What a hook raises while the dialog is made is told in one message and ends the caller's command.
#pragma once

#include "framework/dialogs/TitleForm.h"

class TZNGrid;

class TBaseDlgForm : public TZNTitleForm {
public:
    TZNMenuItem* miView; // both are hidden
    TZNMenuItem* miCfg;
    TZNMenuPanel* BottomPanel; // further buttons go into its Items, at 0 for the left end
    TZNButton* btn_OK;
    TZNButton* btn_Cancel;

    int ShowModal() override;
    // Beside the middle of the owner instead of on it, the first time the dialog is shown.
    void AlignWindow();

    virtual void btn_OKClick(); // checks, saves and closes, or marks what is wrong and aborts

    // --- For ValidateData ---
    void CheckEingabe(QWidget* control);                   // marks it when it is empty
    void SetFehler(QWidget* control, const QString& text); // marks it; translates
    // Goes to the first marked field and aborts; nothing without one. The base calls it after
    // ValidateData; call it earlier where further checks need sound values.
    void CheckFehler();
    void ResetFehler();
    void CheckControls(); // aborts when a control can't read what was typed

    // --- Layouts of the dialog's grids ---
    void StoreOrgGridLayout(const TZNGrid& grid); // in InitData
    void ReadGridLayout(TZNGrid& grid);           // in AfterShow
    void WriteGridLayout(const TZNGrid& grid);    // in FreeObjects

    QString GetFormIniName() const; // the dialog's settings file

    bool FormKeyDown(QKeyEvent* e) override;

protected:
    // The name is that of the section with its size in the settings file.
    TBaseDlgForm(QWidget* owner, const char* name);

    // --- The hooks, in the order in which they run. What a dialog needn't do it leaves out. ---

    // HelpContext and the flags below.
    virtual void InitForm() {}
    // Texts that the translation of the form misses, such as those of tabs and lists.
    virtual void TranslateForm() {}
    // The data into the controls. The size is restored and the form is translated.
    virtual void InitData() {}

    virtual void AfterShow(); // the base runs the next two
    virtual void AdjustLayout() {}
    virtual void RealignControls() {}

    virtual void ValidateData() = 0; // marks what is wrong
    virtual void SaveData() = 0;     // only when nothing is
    virtual void CloseOK();          // a dialog that stays open does nothing here
    virtual void DoClose() {}        // however it was closed

    // Before the size is stored. Runs too when the dialog couldn't be made to its end.
    virtual void FreeObjects() {}

    // On another screen, followed by AdjustLayout and RealignControls. Qt scales the controls, so
    // both resolutions are the same.
    virtual void SaveOrgSizes() {} // the first time only
    virtual void BeforeRescale() {}
    virtual void RescaleControls(int oldDpi, int newDpi) {}

    // --- What InitForm sets ---
    bool AllowResize = false;             // the size is remembered; else it follows the content
    bool AllowResizeVerticalOnly = false; // with AllowResize
    bool IsDarkLayer = true;              // over the owner
    QString NewGridRelDate = "20160101";  // of the present design of the grids; see GridLayout.h

    bool Creating = true; // until InitData: what controls tell is not the user's doing
    QString FormCaption;  // translated

    // --- The dialog's content, between title bar and buttons ---
    QVBoxLayout* Items;
    // Adds rows of captions and their controls, aligned with each other.
    QFormLayout* AddFields() { return AddFields(Items); }
    static QFormLayout* AddFields(QBoxLayout* to);

    void Construct() override;
    void Destruct() override;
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
    void AcceptFocusedInput();
    void WriteFormSettings();

    void ReadSize();
    QRect WorkArea() const;
    void FitSize();
    void EnableContentScrolling();
    void CenterOnOwner();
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
    bool scrolls_ = false; // the content, because the screen is too small
};
