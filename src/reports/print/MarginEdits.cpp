#include "reports/print/MarginEdits.h"

#include "framework/dialogs/BaseDlg.h"

TZNSpinEdit* CreateTwoDigitSpinEdit(const QString& name, int minimum) {
    constexpr int Most = 99;
    constexpr int Width = 80;
    auto* edit = new TZNSpinEdit;
    edit->setObjectName(name);
    edit->SetRange(minimum, Most);
    edit->SetValue(minimum);
    edit->setFixedWidth(Width);
    return edit;
}

TMarginEdits::TMarginEdits(const QString& prefix, const QString& caption) {
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(0, 8, 0, 6);
    grid->setSpacing(6);
    const auto add = [&](const char* name, const char* hint, int row, int column) {
        TZNSpinEdit* edit = CreateTwoDigitSpinEdit(prefix + name, 0);
        edit->setToolTip(hint);
        grid->addWidget(edit, row, column, Qt::AlignCenter);
        return edit;
    };
    ORand = add("ORand", "Rand oben", 0, 1);
    LRand = add("LRand", "Rand links", 1, 0);
    RRand = add("RRand", "Rand rechts", 1, 2);
    URand = add("URand", "Rand unten", 2, 1);
    grid->addWidget(new TZNLabel(caption), 1, 1, Qt::AlignCenter);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void TMarginEdits::SetValues(int oRand, int lRand, int rRand, int uRand, int perMM) {
    ORand->SetValue(oRand / perMM);
    LRand->SetValue(lRand / perMM);
    RRand->SetValue(rRand / perMM);
    URand->SetValue(uRand / perMM);
}

void TMarginEdits::GetValues(int& oRand, int& lRand, int& rRand, int& uRand, int perMM) const {
    oRand = ORand->IntValue() * perMM;
    lRand = LRand->IntValue() * perMM;
    rRand = RRand->IntValue() * perMM;
    uRand = URand->IntValue() * perMM;
}

void TMarginEdits::CheckEingabe(TBaseDlgForm& dialog) const {
    for (TZNSpinEdit* edit : Edits()) dialog.CheckEingabe(edit);
}
