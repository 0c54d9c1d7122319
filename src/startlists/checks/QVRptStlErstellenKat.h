// The list "Startliste erstellen - Uebersicht": classes with start time, team count and bib
// numbers.
#pragma once

#include "startlists/checks/StartPlanList.h"

class TQVRptStlErstellenKatForm : public TStartPlanListForm {
public:
    explicit TQVRptStlErstellenKatForm(QWidget* owner);

private:
    QString StartNrRangeText() const;
};
