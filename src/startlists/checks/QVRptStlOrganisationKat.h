// The list "Startlisten-Organisation": classes with start time, entries and first course, and the
// number of places for each start time.
#pragma once

#include "startlists/checks/StartPlanList.h"

class TQVRptStlOrganisationKatForm : public TStartPlanListForm {
public:
    explicit TQVRptStlOrganisationKatForm(QWidget* owner);

protected:
    void FillAuswahl() override;
    void BeforeWrite() override;
    void AfterKatLine() override;
    void AfterGroup() override;

private:
    void ReadBahnNames();

    QHash<int, QString> bahnen_;
    int StartZAnz = 0;
};
