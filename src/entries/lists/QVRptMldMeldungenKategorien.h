#pragma once

#include "entries/lists/QVRptMldMeldungenBase.h"

class TQVRptMldMeldungenKategorienForm : public TQVRptMldMeldungenBaseForm {
public:
    explicit TQVRptMldMeldungenKategorienForm(QWidget* owner);

protected:
    void FillMemAuswahl() override;
    void WriteRecord(int katNr, TGridRecord row) override;

private:
    TKarteiTable& KatTypDB = AddTable(KatTyp::Table);
};
