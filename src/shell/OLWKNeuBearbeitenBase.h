// The base of the dialogs in which a competition gets its name, day, zero time and chip system: for
// a new one and for the settings of the open one.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/edits/ZNEditControls.h"
#include "framework/dialogs/BaseDlg.h"

class TOLWKNeuBearbeitenBaseForm : public TBaseDlgForm {
public:
    TZNTextEdit* fld_aktDatenVerz; // the root folder
    TZNTextEdit* fld_aktWKVerz;
    TZNTextEdit* fld_WKBez;
    TZNDateEdit* fld_nzDatum;
    TZNWKZeitEdit* fld_Nullzeit;
    TZNCombobox* fld_ChipSystem;
    TZNTextEdit* fld_RptZus1;
    TZNTextEdit* fld_RptZus2;
    TZNCheckbox* fld_RptPrintExtraLine;

protected:
    TOLWKNeuBearbeitenBaseForm(QWidget* owner, const char* name);

    void TranslateForm() override;
    void AfterShow() override;

    void ShowValues(const TQVWKDaten& wk);
    void CheckValues(); // marks what is missing or wrong, and aborts
    void ApplyValuesTo(TQVWKDaten& wk) const;
};
