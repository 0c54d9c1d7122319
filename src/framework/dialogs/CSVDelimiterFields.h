// Controls in export and import dialogs with which the user chooses the delimiters for all CSV
// files.
#pragma once

#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/edits/ZNCombobox.h"
#include "framework/controls/edits/ZNCustomEdit.h"

class TBaseDlgForm;

// Make this object a member of the dialog. The dialog owns the controls.
class TCSVDelimiterFields {
public:
    TCSVDelimiterFields() = default;
    TCSVDelimiterFields(const TCSVDelimiterFields&) = delete;

    TZNLabel* lbl_CSVDelimiter = nullptr;
    TZNCombobox* fld_CSVDelimiter = nullptr;
    TZNTextEdit* fld_CSVDelimiterChar = nullptr; // enabled if "Anderes" is chosen
    TZNLabel* lbl_CSVStringDelimiter = nullptr;
    TZNCombobox* fld_CSVStringDelimiter = nullptr;

    void AddTo(QFormLayout* fields); // call it in the dialog's constructor
    void InitData();
    void SetEnabled(bool enabled); // true while the format is CSV
    void ValidateData(TBaseDlgForm& dialog) const;
    void SaveData() const; // changes AppCfg(), which the dialog then writes

    QChar Delimiter() const; // as currently chosen

private:
    bool IsOtherDelimiter() const;
};
