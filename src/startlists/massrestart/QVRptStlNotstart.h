// The list "Startlisten-Organisation Notstart": the classes and legs of each mass restart.
#pragma once

#include "startlists/lists/StartAuswahl.h"

class TQVRptStlNotstartForm : public TStartAuswahlForm {
public:
    explicit TQVRptStlNotstartForm(QWidget* owner);

protected:
    void WriteRecord(int zeit, TGridRecord row) override;
    void BeforeWrite() override;

private:
    TRaceKats kats_;
};
