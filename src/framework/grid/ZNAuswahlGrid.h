// The list in which the user selects classes, clubs or runners to print.
#pragma once

#include "framework/grid/ZNGrid.h"

class TZNAuswahlView : public TZNGridView {
public:
    // The tag of columns in which a click doesn't select the row, because the window handles it.
    static constexpr int ActionColumnTag = 99;

    TZNAuswahlView(TZNGrid* grid, const QString& name);

    // Whether all rows are selected, including future ones. The window sets this when it selects
    // rows. UnsetAllSelectedFlagIfPartial() clears it if a row isn't selected.
    bool AllSelected = true;
    void UnsetAllSelectedFlagIfPartial();

    // The layout is the user's if `customized` is set, otherwise the designed one. If a function
    // fails, nothing changes.
    void StoreToIni(const QString& iniFile, bool customized);
    void RestoreFromIni(const QString& iniFile, bool customized);

protected:
    Qt::KeyboardModifiers SelectionModifiers(Qt::KeyboardModifiers pressed) const override;
    bool SelectsAt(const TGridHit& hit) const override;

private:
    QString LayoutName(bool customized) const;
};

class TZNAuswahlGrid : public TZNGrid {
public:
    using TZNGrid::TZNGrid;

protected:
    TZNGridView* CreateView(const QString& name) override;
};
