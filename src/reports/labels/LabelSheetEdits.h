// The controls for a label layout's name, columns and rows.
#pragma once

#include "framework/controls/ZNPanels.h"
#include "framework/controls/edits/ZNSpinEdit.h"

class TBaseDlgForm;
class TZNLabelLayout;

struct TLabelSheetEdits {
    explicit TLabelSheetEdits(QBoxLayout* items);

    TZNGroupbox* Group;
    TZNTextPanel* fld_LabelName;
    TZNSpinEdit* fld_AnzSpalten;
    TZNSpinEdit* fld_AnzReihen;

    void Show(const TZNLabelLayout& layout);
    void CheckEingabe(TBaseDlgForm& dialog) const;
    void ApplyTo(TZNLabelLayout& layout) const;
};
