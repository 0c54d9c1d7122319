#include "entries/window/OLMoveKat.h"

#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"
#include "tables/dataset/RecordReader.h"

TOLMoveKatForm::TOLMoveKatForm(QWidget* owner, const TKarteiTable& katDB)
    : TBaseDlgForm(owner, "OLMoveKatForm") {
    setWindowTitle("Kategorien zusammenlegen");
    AssignTableLink(katDB, KatDB);
    Items->addWidget(
        new TZNLabel("Verschieben Sie die Teilnehmer aus der ersten in die zweite Kategorie"));
    QFormLayout* fields = AddFormRows();
    fld_KatVon = Named("fld_KatVon", new TZNCombobox);
    fld_KatNach = Named("fld_KatNach", new TZNCombobox);
    fields->addRow(new TZNLabel("von"), fld_KatVon);
    fields->addRow(new TZNLabel("nach"), fld_KatNach);
}

void TOLMoveKatForm::InitData() {
    KatDB.SetIndexName(Kat::ByKatKurz);
    OpenTable(KatDB);
    FillKatListe(fld_KatVon);
    FillKatListe(fld_KatNach);
}

// Leaves out the reserve class, whose teams only hold cards.
void TOLMoveKatForm::FillKatListe(TZNCombobox* list) {
    for (TRecordReader kat(KatDB); kat.Next();) {
        if (kat[Kat::KatNr].toInt() != ReserveKatNr) list->addItem(kat[Kat::KatKurz].toString());
    }
    list->setCurrentIndex(-1);
}

void TOLMoveKatForm::ValidateData() {
    CheckEingabe(fld_KatVon);
    CheckEingabe(fld_KatNach);
    CheckFehler();
    if (fld_KatVon->currentIndex() == fld_KatNach->currentIndex()) {
        ShowFehlerAbort(this, "Die beiden Kategorien muessen unterschiedlich sein.");
    }
}

void TOLMoveKatForm::SaveData() {
    KatDB.Refresh();
    KatNrVon = ChosenKatNrOrAbort(fld_KatVon);
    KatNrNach = ChosenKatNrOrAbort(fld_KatNach);
}

int TOLMoveKatForm::ChosenKatNrOrAbort(const TZNCombobox* list) {
    if (!KatDB.Locate(Kat::KatKurz, list->currentText()))
        ShowRecordDeletedAbort(this, list->currentText());
    return KatDB.FieldByName(Kat::KatNr).AsInteger();
}

void TOLMoveKatForm::FreeObjects() {
    CloseTable(KatDB);
}
