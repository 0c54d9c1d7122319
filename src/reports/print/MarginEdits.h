// The four margins of a page in whole millimetres, each on its side.
#pragma once

#include "framework/controls/edits/ZNSpinEdit.h"

class TBaseDlgForm;

class TMarginEdits : public QWidget {
public:
    // With "fld_Dr" the edits are called fld_DrORand and so on. The caption is native.
    TMarginEdits(const QString& prefix, const QString& caption);

    TZNSpinEdit *ORand, *LRand, *RRand, *URand;
    std::array<TZNSpinEdit*, 4> Edits() const { return {ORand, LRand, RRand, URand}; }

    // Of the layout's values, of which so many make a millimetre.
    void SetValues(int oRand, int lRand, int rRand, int uRand, int perMM);
    void GetValues(int& oRand, int& lRand, int& rRand, int& uRand, int perMM) const;
    void CheckEingabe(TBaseDlgForm& dialog) const;
};

// For margins, copies, columns and rows: from the least value to 99.
TZNSpinEdit* CreatePageSpinEdit(const QString& name, int least);
