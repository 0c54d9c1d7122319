// The list "Startliste erstellen - Uebersicht": the classes with start time, number of teams and
// start numbers.
#pragma once

#include "startlists/checks/StartPlanList.h"

class TQVRptStlErstellenKatForm : public TStartPlanListForm {
public:
    explicit TQVRptStlErstellenKatForm(QWidget* owner);

private:
    QString StartNrRangeText() const;
};
