#include "reports/labels/LabelSheetEdits.h"

#include "framework/controls/AddControls.h"
#include "framework/dialogs/BaseDlg.h"
#include "reports/model/ZNLabelLayout.h"
#include "reports/print/MarginEdits.h"

TLabelSheetEdits::TLabelSheetEdits(QBoxLayout* items) {
    Group = AddGroup(items, "gb_Etikett", "Etiketten-Einstellungen");
    Group->SetUserCanFold(false);
    fld_LabelName = AddControl<TZNTextPanel>(Group, "fld_LabelName");
    fld_LabelName->setToolTip("Name des Etiketts");

    auto* line = new QHBoxLayout;
    Group->Items->addLayout(line);
    line->addWidget(new TZNLabel("Spalten"));
    line->addWidget(fld_AnzSpalten = CreateTwoDigitSpinEdit("fld_AnzSpalten", 1));
    line->addStretch();
    line->addWidget(new TZNLabel("Reihen"));
    line->addWidget(fld_AnzReihen = CreateTwoDigitSpinEdit("fld_AnzReihen", 1));
}

void TLabelSheetEdits::Show(const TZNLabelLayout& layout) {
    fld_LabelName->SetCaption(layout.aktLayoutName);
    fld_AnzSpalten->SetValue(layout.AnzSpalten);
    fld_AnzReihen->SetValue(layout.AnzReihen);
}

void TLabelSheetEdits::CheckEingabe(TBaseDlgForm& dialog) const {
    dialog.CheckEingabe(fld_AnzSpalten);
    dialog.CheckEingabe(fld_AnzReihen);
}

// An edit may contain 0 while the user is typing, so the values are at least 1.
void TLabelSheetEdits::ApplyTo(TZNLabelLayout& layout) const {
    layout.AnzSpalten = std::max(1, fld_AnzSpalten->IntValue());
    layout.AnzReihen = std::max(1, fld_AnzReihen->IntValue());
}
