// The list "Startliste nach Bahnen". For each course it lists the teams of classes that run the
// course on all legs.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlBahnenForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlBahnenForm(QWidget* owner);

protected:
    void WriteRecord(int bahnNr, TGridRecord row) override;
};
