#include "courses/windows/QVKombiAuto.h"

#include "framework/controls/AddControls.h"

TQVKombiAutoForm::TQVKombiAutoForm(QWidget* owner) : TBaseDlgForm(owner, "QVKombiAutoForm") {
    setWindowTitle("Kombinationen verteilen");
    miHilfe->hide();
    fld_Kat = AddControl<TZNTextEdit>(Items, "fld_Kat");
    fld_Kat->setReadOnly(true);
    fld_Kat->setAlignment(Qt::AlignCenter);
    fld_Anz = AddRow<TZNIntegerEdit>(AddFormRows(), "fld_Anz",
                                     "Wieviele Staffeln ab der ersten sollen als Vorlage dienen?");
    fld_Anz->MaxLength = 5;
    fld_Anz->setAlignment(Qt::AlignRight);
}

void TQVKombiAutoForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    fld_Anz->setFocus();
    fld_Anz->selectAll();
}
