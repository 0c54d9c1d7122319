// The list "Startliste nach Kategorien". The forms for uploads derive from it and pass their own
// names.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlKategorienForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlKategorienForm(QWidget* owner, const char* name = "QVRptStlKategorienForm");

protected:
    void WriteRecord(int katNr, TGridRecord row) override;
};
