// The controls for a label layout's name, columns and rows. Both dialogs for labels use them.
#pragma once

#include "framework/controls/ZNPanels.h"
#include "framework/controls/edits/ZNSpinEdit.h"

class TBaseDlgForm;
class TZNLabelLayout;

struct TLabelSheetEdits {
    // Adds the group with these controls to the dialog's content.
    explicit TLabelSheetEdits(QBoxLayout* items);

    TZNGroupbox* Group;
    TZNTextPanel* fld_LabelName;
    TZNSpinEdit* fld_AnzSpalten;
    TZNSpinEdit* fld_AnzReihen;

    void Show(const TZNLabelLayout& layout);
    void CheckEingabe(TBaseDlgForm& dialog) const;
    void ApplyTo(TZNLabelLayout& layout) const;
};
