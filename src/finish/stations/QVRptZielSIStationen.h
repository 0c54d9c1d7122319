// "SI-Stationen": lists each reading of a control station, with the number of its punches.
#pragma once

#include "reports/window/ListForm.h"

class TQVRptZielSIStationenForm : public TListForm {
public:
    explicit TQVRptZielSIStationenForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    void AfterWrite() override;

private:
    TKarteiTable& SIStationDB = AddTable(SIStation::Table);
    QHash<int, int> punchCounts_; // by Boardnumber
};
