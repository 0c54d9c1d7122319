// Functions for a combo box in which users select "Alle" (all) or some of the legs 1 to 10.
#pragma once

#include "data/schema/QVTables.h"
#include "framework/controls/edits/ZNCheckCombobox.h"

inline void FillLegSelection(TZNCheckCombobox& box) {
    box.ClearCheckItems();
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) box.AddCheckItem(QString::number(lNr), false);
}

// Call this when the list of the box closes.
inline void ChooseAllLegsIfNone(TZNCheckCombobox& box) {
    if (box.IsNull()) box.SetChecked(0, true);
}

inline bool IsLegChosen(const TZNCheckCombobox& box, int lNr) {
    return box.IsChecked(0) || (lNr >= 1 && lNr <= MaxLegs && box.IsChecked(lNr));
}
