// The program's message box. Captions and texts are native texts: the box translates them.
//
// A text with names or numbers in it is translated before it is put together; the box doesn't find
// the whole in the text table and shows it as it is. An owner that is null or can't be seen stands
// for the window the user works in.
#pragma once

#include "framework/controls/GraphicButton.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/look/StyledPanel.h"

enum TZNMsgDlgTyp {
    mdtFehler,
    mdtMeldung,
    mdtFrage,            // Yes or No, Yes being the usual answer
    mdtFrageNein,        // Yes or No, No being the usual answer
    mdtFrageIstOK,       // OK or Cancel
    mdtFrageAbbruch,     // Yes, No or Cancel
    mdtFrageAbbruchAlle, // Yes, No, All or Cancel; none is usual
};

// Shows a box and returns its answer: mrOk, mrCancel, mrYes, mrNo or mrAll. Closing it is mrCancel.
int ZNMsgDlg(QWidget* owner, TZNMsgDlgTyp typ, const QString& caption, const QString& text);

void ShowMeldung(QWidget* owner, const QString& caption, const QString& text);
// Beside the work, until it is clicked away: whoever types on isn't interrupted. All that isn't
// read yet stands in one box. The text is translated.
void ShowNonModalMeldung(QWidget* owner, const QString& caption, const QString& text);
void ShowFehler(QWidget* owner, const QString& text);
[[noreturn]] void ShowFehlerAbort(QWidget* owner, const QString& text);
void ShowFehlerCaption(QWidget* owner, const QString& caption, const QString& text);
[[noreturn]] void ShowFehlerCaptionAbort(QWidget* owner, const QString& caption,
                                         const QString& text);
// The file name may be empty.
void ShowDBFehler(QWidget* owner, const QString& message, const QString& fileName);
void ShowNetzwerkFehler(QWidget* owner, const QString& text);

bool FrageJaNein(QWidget* owner, const QString& caption, const QString& text); // with a beep
bool FrageNein(QWidget* owner, const QString& caption, const QString& text);
bool FrageIstOK(QWidget* owner, const QString& caption, const QString& text);

// Code below the controls tells its errors through the box from now on.
void InstallErrorBox();

// The box itself, for boxes with more on them: further lines go into TextColumn.
class TZNMessageDlgForm : public TZNForm {
public:
    explicit TZNMessageDlgForm(QWidget* owner);

    TZNMsgDlgTyp MsgDlgTyp = mdtMeldung;
    void SetTexts(const QString& caption, const QString& text); // as they are to be read

    int ShowModal() override;
    void ShowNonModal(); // frees itself when it is closed

protected:
    void Construct() override;
    void Destruct() override;
    bool FormKeyDown(QKeyEvent* e) override;

    // Buttons, icon and caption colour of the kind.
    virtual void ApplyMsgDlgTyp();
    // As wide as the buttons and the text ask for; long texts wrap.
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
