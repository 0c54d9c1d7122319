#include "finish/lists/QVRptZielReportsBase.h"

TQVRptZielReportsBaseForm::TQVRptZielReportsBaseForm(QWidget* owner, const char* name,
                                                     const TListInfo& info)
    : TZielListForm(owner, name, info) {
    SetListInfo({.Help = 5060});
    DefineLaeuferAuswahl(WithoutReserve);
}

void TQVRptZielReportsBaseForm::AfterWrite() {
    WriteBetweenBlankLines(MLText("Anzahl ausgewaehlte Teilnehmer") + ":  " + fld_Anz->Caption());
}
