// The list "Startliste nach Startzeiten": teams by the start of their first runners.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlStartzeitenForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlStartzeitenForm(QWidget* owner);

protected:
    void WriteRecord(int zeit, TGridRecord row) override;
};
