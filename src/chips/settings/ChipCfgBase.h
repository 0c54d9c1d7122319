// What the settings dialogs of both chip systems share: from when times count, how exact they are
// and where the finish comes from. They are opened by TQVWKDaten::EditChipOptions.
//
// OK confirms the settings, stores them and brings the stored times into line with them.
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

    bool DoCheckFps =
        false; // after OK: the finish comes from radio controls, which must be defined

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
