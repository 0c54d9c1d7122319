// The list "Startliste nach Startzeiten": the teams whose first runners start together.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlStartzeitenForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlStartzeitenForm(QWidget* owner);

protected:
    void WriteRecord(int zeit, TGridRecord row) override;
};
