// The list "Startliste nach Bahnen": for each course, the teams of classes that run it on all legs.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlBahnenForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlBahnenForm(QWidget* owner);

protected:
    void WriteRecord(int bahnNr, TGridRecord row) override;
};
