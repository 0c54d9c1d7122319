// The program's message box, which translates captions and texts. If a text contains names or
// numbers, translate it before you insert them.
//
// If the owner is null or invisible, the window in which the user is working becomes the owner.
#pragma once

#include "framework/controls/GraphicButton.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/look/StyledPanel.h"

enum TZNMsgDlgTyp {
    mdtFehler,
    mdtMeldung,
    mdtFrage,            // Yes or No; Yes is the default
    mdtFrageNein,        // Yes or No; No is the default
    mdtFrageIstOK,       // OK or Cancel
    mdtFrageAbbruch,     // Yes, No or Cancel
    mdtFrageAbbruchAlle, // Yes, No, All or Cancel; without a default
};

// Returns mrOk, mrCancel, mrYes, mrNo or mrAll. Closing the box gives mrCancel.
int ZNMsgDlg(QWidget* owner, TZNMsgDlgTyp typ, const QString& caption, const QString& text);

void ShowMeldung(QWidget* owner, const QString& caption, const QString& text);
// Shows a message until the user closes it, without interrupting typing. All unread messages share
// a box. Pass `text` translated.
void ShowNonModalMeldung(QWidget* owner, const QString& caption, const QString& text);
void ShowFehler(QWidget* owner, const QString& text);
[[noreturn]] void ShowFehlerAbort(QWidget* owner, const QString& text);
void ShowFehlerCaption(QWidget* owner, const QString& caption, const QString& text);
[[noreturn]] void ShowFehlerCaptionAbort(QWidget* owner, const QString& caption,
                                         const QString& text);
// Shows an error of the table engine. `fileName` may be empty.
void ShowDBFehler(QWidget* owner, const QString& message, const QString& fileName);
void ShowNetzwerkFehler(QWidget* owner, const QString& text);

bool FrageJaNein(QWidget* owner, const QString& caption, const QString& text); // with a beep
bool FrageNein(QWidget* owner, const QString& caption, const QString& text);
bool FrageIstOK(QWidget* owner, const QString& caption, const QString& text);

// Makes ShowErrorBox() use the message box instead of the log (ErrorBox.h).
void InstallErrorBox();

// A message box. Derived boxes add further lines to TextColumn.
class TZNMessageDlgForm : public TZNForm {
public:
    explicit TZNMessageDlgForm(QWidget* owner);

    TZNMsgDlgTyp MsgDlgTyp = mdtMeldung;
    void SetTexts(const QString& caption, const QString& text); // both must be translated already

    int ShowModal() override;
    void ShowNonModal(); // the box deletes itself when it is closed

protected:
    void AfterConstruction() override;
    void BeforeDestruction() override;
    bool FormKeyDown(QKeyEvent* e) override;

    // Sets the buttons, the icon and the caption colour.
    virtual void ApplyMsgDlgTyp();
    // Fits the width of the box to its buttons and its text. Long texts wrap.
    virtual void AdjustLayout();

    TZNStyledPanel* CaptionText;
    QWidget* MsgPanel;
    QLabel* imgIcon;
    QLabel* lblText;
    QVBoxLayout* TextColumn;
    TZNStyledPanel* BottomPanel;
    TZNGraphicButton* btn_Yes;
    TZNGraphicButton* btn_No;
    TZNGraphicButton* btn_OK;
    TZNGraphicButton* btn_Cancel;

private:
    TZNGraphicButton* AddButton(const char* name, const QString& caption, int image, int result);
    TZNGraphicButton* FindDefaultButton() const;

    TFormPtr<QWidget> Layer;
};
