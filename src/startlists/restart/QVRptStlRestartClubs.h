// The list "Neustart - Startliste nach Vereinen": the runners of restarted legs, by club.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlRestartClubsForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlRestartClubsForm(QWidget* owner);

protected:
    void WriteRecord(int clubNr, TGridRecord row) override;
};
