// "Zuordnung der Xtra-Strecken": checks for each leg with extra runners whether the fastest runner
// counts for his team.
#pragma once

#include "finish/checks/FinishCheck.h"
#include "finish/lists/ZielListForm.h"

class TQVRptZielReportsXtraForm : public TZielListForm {
public:
    explicit TQVRptZielReportsXtraForm(QWidget* owner);

    TZNGroupbox* gb_Staffeln;
    TZNCheckbox* fld_ErrorsOnly;

protected:
    void FillMemAuswahl() override;
    void AfterShow() override { spReportLeft->SetIsOpen(true); }
    void WriteRecord(int key, TGridRecord row) override; // `key` is made of team and leg

private:
    void WriteTeamZeile(const TZielStaffel& staffel, int leg, TXtraVerdict verdict);
    void WriteLaeuferZeile(const TZielLaeufer& laeufer);
};
