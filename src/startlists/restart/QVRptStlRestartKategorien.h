// The list "Neustart - Startliste nach Kategorien": the runners of each restarted leg.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlRestartKategorienForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlRestartKategorienForm(QWidget* owner);

    TZNRadioButton* rb_ZeitenAlle;
    TZNRadioButton* rb_ZeitenNormal;
    TZNRadioButton* rb_ZeitenNotstart;

protected:
    void WriteRecord(int, TGridRecord row) override;

private:
    bool PassesStartFilter(const TRaceLeg& strecke) const;
};
