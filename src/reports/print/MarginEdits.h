// Edits for the four margins of a page in whole millimetres, arranged like the sides of the page.
#pragma once

#include "framework/controls/edits/ZNSpinEdit.h"

class TBaseDlgForm;

class TMarginEdits : public QWidget {
public:
    // The prefix "fld_Dr" gives edits such as fld_DrORand. The caption is German, for MLText.
    TMarginEdits(const QString& prefix, const QString& caption);

    TZNSpinEdit *ORand, *LRand, *RRand, *URand;
    std::array<TZNSpinEdit*, 4> Edits() const { return {ORand, LRand, RRand, URand}; }

    // The values are in the unit of the layout: perMM units are one millimetre.
    void SetValues(int oRand, int lRand, int rRand, int uRand, int perMM);
    void GetValues(int& oRand, int& lRand, int& rRand, int& uRand, int perMM) const;
    void CheckEingabe(TBaseDlgForm& dialog) const;
};

TZNSpinEdit* CreateTwoDigitSpinEdit(const QString& name, int minimum);
