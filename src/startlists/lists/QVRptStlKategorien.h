// The list "Startliste nach Kategorien". Uploads derive from it under names of their own.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlKategorienForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlKategorienForm(QWidget* owner, const char* name = "QVRptStlKategorienForm");

protected:
    void WriteRecord(int katNr, TGridRecord row) override;
};
