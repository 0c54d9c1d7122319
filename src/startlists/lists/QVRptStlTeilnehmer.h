// The list "Startliste - Staffeln einzeln": the selected teams, in the order of the selection.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlTeilnehmerForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlTeilnehmerForm(QWidget* owner);

protected:
    void WriteRecord(int idNr, TGridRecord row) override;
    void FillMemAuswahl() override;
};
