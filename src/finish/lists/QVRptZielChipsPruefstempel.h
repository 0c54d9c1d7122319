// "Pruefstempel ueberpruefen": lists the runners whose check punch was too long or too shortly
// before their start. A punch in the memory of a check station takes precedence over that of the
// card, and is marked with "#".
#pragma once

#include "finish/checks/Sightings.h"
#include "finish/lists/QVRptZielChipsBase.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"

class TQVRptZielChipsPruefStempelForm : public TQVRptZielChipsBaseForm {
public:
    explicit TQVRptZielChipsPruefStempelForm(QWidget* owner);

    TZNGroupbox* gb_Toleranz;
    TZNWKZeitEdit* fld_MinDiff;
    TZNWKZeitEdit* fld_MaxDiff;

protected:
    void ReadSettings() override;
    void RestoreSelections() override { SelectEverybody(); }
    void CreateObjects() override { spReportLeft->SetIsOpen(true); }
    void BeforeWrite() override;
    void ProcessLaeufer(const TZielLaeufer& laeufer) override;
    void AfterWrite() override;

private:
    void FillEmptyLimits();

    std::optional<TSightings> sightings_;
    int Anz = 0;
};
