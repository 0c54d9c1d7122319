// The list "Neustart - Startliste nach Vereinen": the runners that each club has in restarts.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlRestartClubsForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlRestartClubsForm(QWidget* owner);

protected:
    void WriteRecord(int clubNr, TGridRecord row) override;
};
