// The list "Meldungen - Staffeln einzeln": the selected teams, without groups.
#pragma once

#include "entries/lists/QVRptMldMeldungenBase.h"

class TQVRptMldMeldungenTeilnehmerForm : public TQVRptMldMeldungenBaseForm {
public:
    explicit TQVRptMldMeldungenTeilnehmerForm(QWidget* owner);

protected:
    TQVRptMldMeldungenTeilnehmerForm(QWidget* owner, const char* name, const TMldListe& liste);

    void FillMemAuswahl() override;
    TZNGridColumn* GetZeitColumn() override;
    void WriteRecord(int idNr, TGridRecord row) override;
};
