// "Zuordnung der Xtra-Strecken": whether each team has the fastest of the runners whom it sent over
// a leg with extra runners.
#pragma once

#include "finish/checks/FinishCheck.h"
#include "finish/lists/ZielListForm.h"

class TQVRptZielReportsXtraForm : public TZielListForm {
public:
    explicit TQVRptZielReportsXtraForm(QWidget* owner);

    TZNGroupbox* gb_Staffeln;
    TZNCheckbox* fld_ErrorsOnly;

protected:
    void AppendAuswahlRows() override;
    void AfterShow() override { spReportLeft->SetIsOpen(true); }
    void WriteRecord(int key, TGridRecord row) override; // the key is made of team and leg

private:
    void WriteTeamZeile(const TZielStaffel& staffel, int leg, TXtraVerdict verdict);
    void WriteLaeuferZeile(const TZielLaeufer& laeufer);
};
