// The list "Startliste nach Kategorien", also the base of the forms for uploads.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlKategorienForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlKategorienForm(QWidget* owner, const char* name = "QVRptStlKategorienForm");

protected:
    void WriteRecord(int katNr, TGridRecord row) override;
};
