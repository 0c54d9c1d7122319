#include "finish/lists/QVRptZielReportsBase.h"

TQVRptZielReportsBaseForm::TQVRptZielReportsBaseForm(QWidget* owner, const char* name,
                                                     const TListInfo& info)
    : TZielListForm(owner, name, info) {
    Describe({.Help = 5060});
    AuswahlLaeufer(WithoutReserve);
}

void TQVRptZielReportsBaseForm::AfterWrite() {
    WriteBetweenBlanks(MLText("Anzahl ausgewaehlte Teilnehmer") + ":  " + fld_Anz->Caption());
}
