// The difference by which times are corrected on their way from or to Eventor: a sign and
// "[SS:MM]". Settings keep it as hours and minutes; it is negative when either of them is.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"

int TimeShiftSeconds(int hours, int minutes);

// A member of the window; the controls are the window's.
struct TTimeShiftEdit {
    void AddTo(TControlPlace row); // behind its caption

    void Show(int hours, int minutes);
    // Why it can't be taken, for a mark on fld_TimeShift; native. Empty when it can.
    QString Fehler() const;
    void SaveTo(int& hours, int& minutes) const; // of AppCfg(), whose section is then written

    TZNCombobox* fld_TimeShiftVorz = nullptr;
    TZNWKZeitEdit* fld_TimeShift = nullptr;
};
