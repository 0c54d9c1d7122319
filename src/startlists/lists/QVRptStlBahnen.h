// The list "Startliste nach Bahnen": the teams of the classes that run a course on all their legs.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlBahnenForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlBahnenForm(QWidget* owner);

protected:
    void WriteRecord(int bahnNr, TGridRecord row) override;
};
