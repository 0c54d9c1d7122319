// The rows in which people choose the delimiters of CSV files, for the dialogs of exports and
// imports. They show and change the program's settings, which hold for all CSV files.
#pragma once

#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/edits/ZNCombobox.h"
#include "framework/controls/edits/ZNCustomEdit.h"

class TBaseDlgForm;

// A member of the dialog; the controls are the dialog's.
class TCSVDelimiterFields {
public:
    TCSVDelimiterFields() = default;
    TCSVDelimiterFields(const TCSVDelimiterFields&) = delete;

    TZNLabel* lbl_CSVDelimiter = nullptr;
    TZNCombobox* fld_CSVDelimiter = nullptr;
    TZNTextEdit* fld_CSVDelimiterChar = nullptr; // for "Anderes"
    TZNLabel* lbl_CSVStringDelimiter = nullptr;
    TZNCombobox* fld_CSVStringDelimiter = nullptr;

    void AddTo(QFormLayout* fields); // in the dialog's constructor
    void InitData();
    void SetEnabled(bool enabled); // while the format is CSV
    void ValidateData(TBaseDlgForm& dialog) const;
    void SaveData() const; // into the settings, which the dialog then writes

    QChar Delimiter() const; // as it is chosen now

private:
    bool IsOtherDelimiter() const;
};
