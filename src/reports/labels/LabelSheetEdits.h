// The name of a label layout with its columns and rows, as both dialogs for labels show them.
#pragma once

#include "framework/controls/ZNPanels.h"
#include "framework/controls/edits/ZNSpinEdit.h"

class TBaseDlgForm;
class TZNLabelLayout;

struct TLabelSheetEdits {
    // Adds their group to the dialog's content.
    explicit TLabelSheetEdits(QBoxLayout* items);

    TZNGroupbox* Group;
    TZNTextPanel* fld_LabelName;
    TZNSpinEdit* fld_AnzSpalten;
    TZNSpinEdit* fld_AnzReihen;

    void Show(const TZNLabelLayout& layout);
    void CheckEingabe(TBaseDlgForm& dialog) const;
    void ApplyTo(TZNLabelLayout& layout) const;
};
