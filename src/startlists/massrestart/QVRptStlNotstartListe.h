// The list "Notstart - Startliste": the runners of each mass restart, also those who may still get
// their handover before it.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlNotstartListeForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlNotstartListeForm(QWidget* owner);

protected:
    void WriteRecord(int zeit, TGridRecord row) override;
    void WriteStartColumns(ILabelFields& zeile, const TStlStart& start, int lfdNr) override;
    int StartZeitForLabel(int lNr) override;
};
