// Edits the time shift (sign, hours and minutes) that corrects the times exchanged with Eventor.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"

// Returns a negative number if `hours` or `minutes` is negative.
int TimeShiftSeconds(int hours, int minutes);

// The window that owns the controls must outlive this object.
struct TTimeShiftEdit {
    void AddTo(TControlPlace row); // adds the controls and their caption

    void Show(int hours, int minutes);
    // Returns the error to show at fld_TimeShift, in German for MLText, or an empty text.
    QString Fehler() const;
    void SaveToAppCfg(int& hours, int& minutes) const; // of AppCfg(), which is then stored

    TZNCombobox* fld_TimeShiftVorz = nullptr;
    TZNWKZeitEdit* fld_TimeShift = nullptr;
};
