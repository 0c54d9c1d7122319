// Stores the layouts of a dialog's grids in its settings file.
#include "framework/dialogs/BaseDlg.h"
#include "framework/grid/GridLayout.h"
#include "platform/files/Files.h"

// If the settings file can't be written, the dialog opens all the same.
void TBaseDlgForm::StoreOrgGridLayout(const TZNGrid& grid) {
    try {
        ::StoreOrgGridLayout(grid, GetFormIniName());
    } catch (const EFileError& e) {
        qWarning("%s", e.what());
    }
}

void TBaseDlgForm::ReadGridLayout(TZNGrid& grid) {
    ::ReadGridLayout(grid, GetFormIniName(), objectName(), NewGridRelDate, OldGridRelDate);
}

void TBaseDlgForm::WriteGridLayout(const TZNGrid& grid) {
    ::WriteGridLayout(grid, GetFormIniName(), objectName(), OldGridRelDate);
}
