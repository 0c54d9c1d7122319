#include "framework/grid/ZNAuswahlGrid.h"

#include "framework/grid/GridLayout.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

TZNGridView* TZNAuswahlGrid::CreateView(const QString& name) {
    return new TZNAuswahlView(this, name);
}

TZNAuswahlView::TZNAuswahlView(TZNGrid* grid, const QString& name) : TZNGridView(grid, name) {
    Options.Editing = false;
    Options.CellSelect = false;
    Options.MultiSelect = true;
    Options.ColumnFiltering = false;
    Options.GridLines = false;
    ApplyOptions();
}

void TZNAuswahlView::UnsetAllSelectedFlagIfPartial() {
    AllSelected = AllSelected && SelectedCount() >= RecordCount();
}

Qt::KeyboardModifiers TZNAuswahlView::SelectionModifiers(Qt::KeyboardModifiers pressed) const {
    return pressed | Qt::ControlModifier;
}

bool TZNAuswahlView::SelectsAt(const TGridHit& hit) const {
    return !hit.Column || hit.Column->Tag != ActionColumnTag;
}

// --- Layout ---

QString TZNAuswahlView::LayoutName(bool customized) const {
    return customized ? Name() : Name() + OrgLayoutSuffix;
}

void TZNAuswahlView::StoreToIni(const QString& iniFile, bool customized) {
    try {
        IniFile ini(iniFile);
        WriteViewLayout(*this, ini, LayoutName(customized));
        ini.Save();
    } catch (const EFileError&) {
        // The layout isn't stored, so the list has its designed layout next time.
    }
}

void TZNAuswahlView::RestoreFromIni(const QString& iniFile, bool customized) {
    try {
        LoadViewLayout(*this, IniFile(iniFile), LayoutName(customized));
    } catch (const EFileError&) {
        // If the file can't be read, the list keeps its layout.
    }
}
