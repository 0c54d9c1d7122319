// The check box "Notstart hinten klassieren" of result lists, speaker and board. It is a setting of
// the competition: spectators must not see two rankings.
//
//     fld_NotstartAmEnde = AddNotstartChoice(panel);
//     UpdateNotstartChoice(*fld_NotstartAmEnde);      // whenever the settings have been read again
#pragma once

#include "framework/controls/AddControls.h"

#include <functional>

// A click stores the choice, and then calls the window.
TZNCheckbox* AddNotstartChoice(TControlPlace to, std::function<void()> onChange = {});
void UpdateNotstartChoice(TZNCheckbox& choice);
