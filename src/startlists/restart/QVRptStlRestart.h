// The list "Startlisten-Organisation Neustart": the legs that restart at each time, with warnings.
#pragma once

#include "startlists/lists/StartAuswahl.h"

class TQVRptStlRestartForm : public TStartAuswahlForm {
public:
    explicit TQVRptStlRestartForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    void WriteRecord(int zeit, TGridRecord row) override;

private:
    void WriteLeg(const TRaceKat& kat, int lNr);

    TRaceKats kats_;
};
