// The group box in which users set the type of the stations with codes below 31, for punches that
// don't contain their type.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/BoundSettings.h"

#include <optional>

class TRecModeGroup : public TZNGroupbox {
public:
    explicit TRecModeGroup(TBoundSettings& settings);

    TZNRadioButton *fld_RecModeFunkposten, *fld_RecModeFixed;
    TZNCombobox* fld_RecModeOpTyp;

    // Returns the control's type (OpTyp) if the user has fixed it here, or std::nullopt if the
    // radio controls determine it.
    std::optional<int> OpTypFixedByUser(int codeNr) const;
};
