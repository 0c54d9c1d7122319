// The list "Neustart - Startliste Staffeln einzeln": the selected runners of restarts.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlRestartTeilnehmerForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlRestartTeilnehmerForm(QWidget* owner);

protected:
    void WriteRecord(int idNr, TGridRecord row) override;
    void AppendAuswahlRows() override;
};
