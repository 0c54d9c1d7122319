/*
 * Asks for one number and accepts it only between minWert and maxWert. The limits are public and
 * are read when the input is validated, so a caller sets them after creating the form and before
 * ShowModal().
 */
#include "framework/dialogs/ZNNummernDlg.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/AllgemeinForms.h"

TZNNummernForm::TZNNummernForm(QWidget* owner, const QString& title, const QString& label, int wert)
    : TBaseDlgForm(owner, "ZNNummernForm") {
    setWindowTitle(title);
    fld_Label = Named("fld_Label", new TZNLabel(label));
    fld_Nummer = Named("fld_Nummer", new TZNIntegerEdit);
    fld_Nummer->setToolTip("max. 99999!");
    if (wert >= 0) fld_Nummer->SetValue(wert);
    if (wert == 0) minWert = 0;
    AddFormRows()->addRow(fld_Label, fld_Nummer);
}

void TZNNummernForm::ValidateData() {
    CheckEingabe(fld_Nummer);
    CheckFehler();
    // Without a limit, the largest int is the maximum. With minWert 1 and maxWert 99999, an entry
    // of 0 is refused and the message ends with "1 - 99999".
    const int maximum = maxWert > 0 ? maxWert : std::numeric_limits<int>::max();
    if (fld_Nummer->CheckBereich(minWert, maximum)) return;
    SetFehler(fld_Nummer,
              QString("%1 %2 - %3").arg(MLText("Erlaubte Werte:")).arg(minWert).arg(maximum));
}

int ShowNummernDlg(QWidget* owner, const TZNGraphicButton* button, int wert) {
    const TFormPtr dialog(CreateForm<TZNNummernForm>(owner, "1. Startnummer",
                                                     "Geben Sie die 1. Startnummer ein:", wert));
    CopyFormIcon(button, dialog.get());
    dialog->maxWert = 99999;
    // -1 can't be mistaken for an entry, because minWert is 0 or 1 here.
    return dialog->ShowModal() == mrOk && dialog ? VarToInt(dialog->fld_Nummer->Value()) : -1;
}
