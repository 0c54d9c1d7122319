// The list "Notstart - Startliste": the runners of each mass start. Includes runners who still wait
// for their handover, which may come before the mass start.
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
