// The base class of the dialogs for a new and for the open competition: name, day, zero time and
// punching system.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/edits/ZNEditControls.h"
#include "framework/dialogs/BaseDlg.h"

class TOLWKNeuBearbeitenBaseForm : public TBaseDlgForm {
public:
    TZNTextEdit* fld_aktDatenVerz; // the folder that contains all competitions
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
    void CheckValues(); // marks missing and wrong values, and aborts if there are any
    void ApplyValuesTo(TQVWKDaten& wk) const;
};
