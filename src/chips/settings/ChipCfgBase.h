// Base of the settings dialogs for both chip systems: zero time, precision of times and source of
// the finish times. OK stores the settings, and adapts the stored times to them.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNDateEdit.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/dialogs/BaseDlg.h"

class TChipCfgBaseForm : public TBaseDlgForm {
public:
    TZNGroupbox* gb_Nullzeit;
    TZNDateEdit* fld_nzDatum;
    TZNWKZeitEdit* fld_Nullzeit;
    TZNCombobox* fld_WKDauer;
    TZNCombobox* fld_Genauigkeit;
    TZNGroupbox* gb_Ziel;
    TZNCheckbox* fld_PunchZielzeit;
    TZNRadioButton* rb_ZielChip;
    TZNRadioButton* rb_ZielFunk;

    // True after OK if finish times come from radio controls, which the caller must check.
    bool DoCheckFps = false;

    void AllowNullzeit(bool allow);

protected:
    TChipCfgBaseForm(QWidget* owner, const char* name);

    void TranslateForm() override;
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

    virtual void CopyOptionsTo(TChipOptions& options) const;
    virtual void EnableControls();

private:
    TQVWKDaten::TSettings shown_;
};
