// The list "Neustart - Startliste Staffeln einzeln": the selected runners of restarted legs.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlRestartTeilnehmerForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlRestartTeilnehmerForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    void WriteRecord(int idNr, TGridRecord row) override;
    void AfterWrite() override;
    void FillMemAuswahl() override;

private:
    std::vector<TStlStart> written_;
};
