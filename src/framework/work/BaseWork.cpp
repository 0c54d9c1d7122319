#include "framework/work/BaseWork.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/grid/EditRefused.h"
#include "framework/grid/GridRoutines.h"
#include "framework/grid/RowsOutdated.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"

TBaseWorkForm::~TBaseWorkForm() = default;

QString TBaseWorkForm::GetFormIniName() const {
    return GetFormIniDateiName(HelpContext);
}

// --- Construction ---

const char* TBaseWorkForm::CannotOpenWindowText() const {
    return "Diese Funktion kann nicht aufgerufen werden, weil die dafuer benoetigten Daten nicht "
           "vorhanden oder fehlerhaft sind.";
}

void TBaseWorkForm::HideEmptyPanelsAndNameIniFile() {
    if (gb_Settings->Items->isEmpty()) gb_Settings->hide();
    if (gb_Settings->isHidden() && tbWorkLeft->Items->count() == 1) spWorkLeft->hide();
    if (spWorkBottom->Items->isEmpty()) spWorkBottom->hide();
    FormIniDateiName = GetFormIniName();
}

void TBaseWorkForm::TranslateForm() {
    for (TZNMenuItem* item : {miRefresh, miInsert, miDelete, miPost, miCancel}) {
        item->setToolTip(item->toolTip() + " (" + MLText(item->ShortCutText) + ")");
    }
    for (int i = 0; WorkGrid->LevelCount() > 1 && i < WorkGrid->LevelCount(); ++i) {
        if (i >= WorkTabs->count()) WorkTabs->addTab(WorkGrid->Levels(i).Caption);
        WorkTabs->show();
    }
    for (int i = 0; i < WorkTabs->count(); ++i) {
        WorkTabs->setTabText(i, MLText(WorkTabs->tabText(i)));
    }
}

void TBaseWorkForm::OpenData() {
    if (txDeleteConfirm.isEmpty()) txDeleteConfirm = MLText("Datensatz wirklich loeschen?");
    BeforeLinkTables();
    LinkTables();
    OpenTables();
}

void TBaseWorkForm::AfterOpening() {
    AfterCreate();
    EnableControls();
}

// --- Value formats ---

std::optional<TFensterForm::TFormate> TBaseWorkForm::GetSharedFormate() const {
    const TQVAppCfg& cfg = AppCfg();
    if (!cfg.UseWorkStdFormat) return {};
    return TFormate{cfg.WorkStdZeitFormat, cfg.WorkStdZeitAbs, cfg.WorkStdNameLayout};
}

void TBaseWorkForm::ReadSettings() {
    if (!miFormate->isHidden()) TFensterForm::ReadSettings();
}

void TBaseWorkForm::WriteSettings() {
    if (!miFormate->isHidden()) TFensterForm::WriteSettings();
}

// --- Tables ---

void TBaseWorkForm::LinkTables() {
    if (AktWKDaten()) AktWKDaten()->LinkDB(WorkDB);
}

void TBaseWorkForm::OpenTables() {
    OpenTable(WorkDB);
}

void TBaseWorkForm::CloseTables() {
    CloseTable(WorkDB);
}

void TBaseWorkForm::SaveSettingsAndCloseTables() {
    RunQuietly(this, [] { AppCfg().WriteAppCfg(); });
    RunQuietly(this, [this] { CloseTables(); });
}

// Does nothing if WorkDB is open, unless the previous call failed: then other tables may still be
// closed.
void TBaseWorkForm::ReopenClosedTables() {
    if (Closing || (WorkDB.Active() && (!isReopening_ || Geaendert()))) return;
    isReopening_ = true;
    try {
        OpenTables();
        isReopening_ = false;
    } catch (...) {
        RunQuietly(this, [this] { EnableControls(); }); // enables at least Refresh
        throw;
    }
    EnableControls();
}

void TBaseWorkForm::miRefreshClick() {
    const TWaitCursor wait;
    CheckSlidePanels();
    ReopenClosedTables();
    RefreshData();
    WorkGrid->ActiveView()->ReapplyOrder();
    FocusWorkGrid();
}

void TBaseWorkForm::RefreshData() {
    try {
        if (AktWKDaten()) AktWKDaten()->ReadWKCfg();
        if (TDataSet* const table = ActiveDataSet()) table->Refresh();
    } catch (const EKarteiEngineError& error) {
        ShowKarteiError(this, error, WorkDB.TableName());
    } catch (...) {
        // Ignores errors from outside the table engine. The window keeps its former data.
    }
}

// --- Showing ---

void TBaseWorkForm::FormShow() {
    setMinimumWidth(FormTitle->minimumSizeHint().width()); // so that the title bar isn't cut off
    const int designedWidth = width();
    TFensterForm::FormShow();
    resize(designedWidth, height());
}

void TBaseWorkForm::PrepareGridForFirstShow() {
    RunQuietly(this, [this] {
        if (TDataSet* const table = ActiveDataSet()) table->First();
    });
    RealignGrid();
    UpdateZeitColumn();
}

void TBaseWorkForm::RealignGrid() {
    RefreshGridAlign(*WorkGrid);
}

void TBaseWorkForm::FocusWorkGrid() {
    WorkGrid->ActiveView()->setFocus();
}

void TBaseWorkForm::Rescale(int dpi) {
    BeforeRescale();
    ScaleGridViews(dpi, dpi);
    ScaleScrollbars();
    AdjustLayout();
    CheckSlidePanels();
    RealignGrid();
    AfterRescale();
}

void TBaseWorkForm::PopupSubMenu(TZNSubMenu* subMenu) {
    subMenu->PopupFromPos({mapFromGlobal(QCursor::pos()).x(), height()});
}

void TBaseWorkForm::HandleMessage(TZNMessage& message) {
    TFensterForm::HandleMessage(message);
    if (message.As<TColumnFilterMsg>()) FilterByFocusedRecord();
    if (const auto* refused = message.As<TEditRefusedMsg>()) {
        ClearFehler();
        if (refused->Column) {
            SetSpalteFehler(*refused->Column,
                            "Nicht uebernommen. Klicken Sie in die Zelle, die Sie "
                            "meinen, oder druecken Sie F2.");
        }
    }
    if (message.As<TRowsOutdatedMsg>()) RefreshData();
}
