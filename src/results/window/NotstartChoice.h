// The check box "Notstart hinten klassieren" of result lists, speaker and board. They share one
// setting of the competition, so that spectators never see two rankings.
//
//     fld_NotstartAmEnde = AddNotstartAmEndeChoiceSavedInWK(panel);
//     SetNotstartAmEndeChoiceFromWK(*fld_NotstartAmEnde);      // after reading the settings again
#pragma once

#include "framework/controls/AddControls.h"

#include <functional>

// Adds the check box that ranks teams with a mass restart last. A click stores its state for the
// competition and calls onChange.
TZNCheckbox* AddNotstartAmEndeChoiceSavedInWK(TControlPlace place,
                                              std::function<void()> onChange = {});
void SetNotstartAmEndeChoiceFromWK(TZNCheckbox& choice);
