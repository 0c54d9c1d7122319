// The list "Startliste nach Vereinen". It can be mailed to each club.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlClubsForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlClubsForm(QWidget* owner);

protected:
    void WriteRecord(int clubNr, TGridRecord row) override;
};
