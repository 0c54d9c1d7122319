// The list in which people pick classes, clubs or runners to print: each click takes a row into the
// choice or out of it, and so does the space bar.
#pragma once

#include "framework/grid/ZNGrid.h"

class TZNAuswahlView : public TZNGridView {
public:
    // A click there doesn't choose the row: the window itself does something with it.
    static constexpr int ActionColumnTag = 99;

    TZNAuswahlView(TZNGrid* grid, const QString& name);

    // People chose all rows, not just those that there are. Windows set it; it ends with the first
    // row that isn't chosen any more.
    bool AllSelected = true;
    void UpdateAllSelected(); // brings it up to date

    // The layout that the user made, or the designed one. Errors leave file and view as they are.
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
