// The check box "Notstart hinten klassieren" of result lists, speaker and board. All of them share
// one setting of the competition, so that spectators never see two rankings.
//
//     fld_NotstartAmEnde = AddNotstartChoiceOfWK(panel);
//     UpdateNotstartChoice(*fld_NotstartAmEnde);      // whenever the settings have been read again
#pragma once

#include "framework/controls/AddControls.h"

#include <functional>

// Adds the check box. A click stores the competition's setting, and then calls onChange.
TZNCheckbox* AddNotstartChoiceOfWK(TControlPlace place, std::function<void()> onChange = {});
void UpdateNotstartChoice(TZNCheckbox& choice);
