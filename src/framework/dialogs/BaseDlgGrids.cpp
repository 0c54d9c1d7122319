// The layouts of a dialog's grids, in its settings file.
#include "framework/dialogs/BaseDlg.h"
#include "framework/grid/GridLayout.h"

void TBaseDlgForm::StoreOrgGridLayout(const TZNGrid& grid) {
    ::StoreOrgGridLayout(grid, GetFormIniName());
}

void TBaseDlgForm::ReadGridLayout(TZNGrid& grid) {
    ::ReadGridLayout(grid, GetFormIniName(), objectName(), NewGridRelDate, OldGridRelDate);
}

void TBaseDlgForm::WriteGridLayout(const TZNGrid& grid) {
    ::WriteGridLayout(grid, GetFormIniName(), objectName(), OldGridRelDate);
}
