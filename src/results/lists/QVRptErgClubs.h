// The results by club: each club's teams with their classes, and their places in the classes.
#pragma once

#include "results/window/ErgListForm.h"

class TQVRptErgClubsForm : public TErgListForm {
public:
    TQVRptErgClubsForm(QWidget* owner, int reportCode)
        : TQVRptErgClubsForm(owner, "QVRptErgClubsForm", reportCode) {}

protected:
    TQVRptErgClubsForm(QWidget* owner, const char* name, int reportCode);

    void WriteRecord(int clubNr, TGridRecord row) override;
};

// Results by club as short texts for the press.
class TQVRptErgClubsPresseForm : public TQVRptErgClubsForm {
public:
    TQVRptErgClubsPresseForm(QWidget* owner, int reportCode);
};
