// The list "Archiv - Teilnehmer einzeln": the selected runners with their addresses, in the order
// of the selection.
#pragma once

#include "archive/lists/OLRptArchivTeilnBase.h"

class TOLRptArchivTeilnehmerForm : public TOLRptArchivTeilnBaseForm {
public:
    explicit TOLRptArchivTeilnehmerForm(QWidget* owner);

    TZNButton* btn_SelectAdressen;

protected:
    void FillMemAuswahl() override;

private:
    void DefineAuswahl();
    void btn_SelectAdressenClick();
};
