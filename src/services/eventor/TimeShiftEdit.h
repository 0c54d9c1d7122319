// Edits the difference by which times are corrected when they are exchanged with Eventor: a sign
// and "[SS:MM]". Settings store it as hours and minutes. It is negative if either of them is.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"

int TimeShiftSeconds(int hours, int minutes);

// Declare it as a member of a window. The window owns the controls.
struct TTimeShiftEdit {
    void AddTo(TControlPlace row); // adds the controls and their caption

    void Show(int hours, int minutes);
    // Returns the error to show at fld_TimeShift, in German for MLText, or an empty text.
    QString Fehler() const;
    void SaveToAppCfg(int& hours, int& minutes) const; // of AppCfg(), which is then stored

    TZNCombobox* fld_TimeShiftVorz = nullptr;
    TZNWKZeitEdit* fld_TimeShift = nullptr;
};
