// The box in which people say what the stations with a code below 31 are, for punches that don't
// tell it themselves.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/BoundSettings.h"

#include <optional>

class TRecModeGroup : public TZNGroupbox {
public:
    explicit TRecModeGroup(TBoundSettings& settings);

    TZNRadioButton *fld_RecModeFunkposten, *fld_RecModeFixed;
    TZNCombobox* fld_RecModeOpTyp;

    std::optional<int> FixedOpTyp(int codeNr) const; // none when the radio controls decide
};
