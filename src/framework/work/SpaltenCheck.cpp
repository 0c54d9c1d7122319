#include "framework/work/SpaltenCheck.h"

#include "base/Abort.h"
#include "framework/controls/forms/ZNMessageDlg.h"

void TSpaltenCheck::SetFehler(const QString& field, const QString& text) {
    form_.SetSpalteFehler(view_.Column(field), text);
}

void TSpaltenCheck::CheckFehler() {
    form_.CheckFehler();
}

bool TSpaltenCheck::Confirm(const QString& caption, const QString& text, bool beep) {
    const QString shown = caption.isEmpty() ? form_.windowTitle() : caption;
    return beep ? FrageJaNein(&form_, shown, text)
                : ZNMsgDlg(&form_, mdtFrage, shown, text) == mrYes;
}

bool TSpaltenCheck::FrageNein(const QString& caption, const QString& text) {
    return ::FrageNein(&form_, caption.isEmpty() ? form_.windowTitle() : caption, text);
}

void TSpaltenCheck::RejectAndAbort(const QString& text) {
    ShowFehlerAbort(&form_, text);
}

void TSpaltenCheck::FocusFieldAndAbort(const QString& field) {
    TZNGridColumn& column = view_.Column(field);
    if (column.Customizing) column.SetVisible(true);
    view_.FocusColumn(&column);
    view_.setFocus();
    view_.ShowEditor();
    Abort();
}
