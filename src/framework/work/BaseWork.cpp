#include "framework/work/BaseWork.h"

#include "base/Abort.h"
#include "framework/config/FormPlacement.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridRoutines.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"
#include "platform/SavedTogether.h"

TBaseWorkForm::~TBaseWorkForm() = default;

IFensterListe* TBaseWorkForm::FensterListe() const {
    return dynamic_cast<IFensterListe*>(Owner());
}

QString TBaseWorkForm::GetFormIniName() const {
    return GetFormIniDateiName(HelpContext);
}

// --- Construction ---

void TBaseWorkForm::Construct() {
    const TWaitCursor wait;
    try {
        Create();
    } catch (const EAbort&) {
        throw; // the user knows already
    } catch (...) {
        qWarning().noquote() << objectName() << ErrorText(std::current_exception());
        ShowFehlerAbort(MainForm(), "Diese Funktion kann nicht aufgerufen werden, weil die dafuer "
                                    "benoetigten Daten nicht vorhanden oder fehlerhaft sind.");
    }
}

void TBaseWorkForm::Create() {
    BeforeCreate();
    InitFormFonts(this);
    InitForm();
    HideEmptyPanels();
    FormIniDateiName = GetFormIniName();
    StoreOrgLayoutSafely();
    SettingsVisible = !spWorkLeft->isHidden();
    AuswahlVisible = !spWorkBottom->isHidden();
    fld_ShowLeftSlider->setVisible(SettingsVisible);
    fld_ShowBottomSlider->setVisible(AuswahlVisible);
    RunQuietly(this, [this] { ReadFormPlacement(this, FormIniDateiName); });
    RunQuietly(this, [this] { FormSettings.Read(FormIniDateiName); });
    RunQuietly(this, [this] { ReadSettings(); });
    InitStatusLine();

    MLTranslateForm(this);
    FormCaption = windowTitle();
    FormTitleText->setText(FormCaption); // isn't translated once more
    TranslateForm();
    OrgHelpContext = HelpContext;
    if (txDeleteConfirm.isEmpty()) txDeleteConfirm = MLText("Datensatz wirklich loeschen?");

    if (AktWKDaten()) RunQuietly(this, [] { AktWKDaten()->ReadWKCfg(); });
    BeforeLinkTables();
    LinkTables();
    OpenTables();
    OnTablesClosed(this, [this] { ReopenTables(); });
    Creating = false;
    AfterCreate();
    EnableControls();
}

void TBaseWorkForm::HideEmptyPanels() {
    if (gb_Settings->Items->isEmpty()) gb_Settings->hide();
    if (gb_Settings->isHidden() && tbWorkLeft->Items->count() == 1) spWorkLeft->hide();
    if (spWorkBottom->Items->isEmpty()) spWorkBottom->hide();
}

// The designed layout has to be in the file before any stored one is read. A damaged file goes.
void TBaseWorkForm::StoreOrgLayoutSafely() {
    try {
        StoreOrgGridLayout();
    } catch (const std::exception&) {
        QFile::remove(FormIniDateiName);
        RunQuietly(this, [this] { StoreOrgGridLayout(); }); // without any file it goes too
    }
}

void TBaseWorkForm::InitStatusLine() {
    WorkStatusLine->InitLayout({stf_Geaendert, sep_Geaendert, stf_Hint});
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

// After a conflict of locks. A try that has failed may have opened only some of them.
void TBaseWorkForm::ReopenTables() {
    if (Closing || (WorkDB.Active() && (!isReopening_ || Geaendert()))) return;
    isReopening_ = true;
    try {
        OpenTables();
        isReopening_ = false;
    } catch (...) {
        RunQuietly(this, [this] { EnableControls(); }); // at least Refresh
        throw;
    }
    EnableControls();
}

void TBaseWorkForm::miRefreshClick() {
    const TWaitCursor wait;
    CheckSlidePanels();
    ReopenTables();
    RefreshData();
    FocusWorkGrid();
}

void TBaseWorkForm::RefreshData() {
    try {
        if (AktWKDaten()) AktWKDaten()->ReadWKCfg();
        if (TDataSet* const table = ActiveDataSet()) table->Refresh();
    } catch (const EKarteiEngineError& error) {
        ShowKarteiError(this, error, WorkDB.TableName());
    } catch (...) {
        // The user knows already, or the window shows what it had.
    }
}

// --- Showing ---

void TBaseWorkForm::ShowEvent(QShowEvent* e) {
    TZNTitleForm::ShowEvent(e);
    // A window that comes back from the main window's list is as it was.
    if (!std::exchange(shown_, true)) FormShow();
}

void TBaseWorkForm::FormShow() {
    setMinimumWidth(FormTitle->minimumSizeHint().width()); // nothing in it is cut off
    const int designedWidth = width();
    RunQuietly(this, [this] { ReadGridLayout(); });
    CheckSlidePanels();
    RunQuietly(this, [this] {
        if (TDataSet* const table = ActiveDataSet()) table->First();
    });
    AdjustLayout();
    RealignGrid();
    UpdateZeitColumn();
    FocusWorkGrid();
    AfterShow();
    resize(designedWidth, height());
}

void TBaseWorkForm::CheckSlidePanels() {
    const auto check = [](TZNSlidePanel* panel, int room) {
        if (panel->isVisible() && panel->OpenedSize() > qRound(room * 0.75)) {
            panel->SetOpenedSize(panel->MinOpenedSize());
        }
    };
    check(spWorkBottom, WorkPanel->height());
    check(spWorkLeft, width());
}

void TBaseWorkForm::RealignGrid() {
    RefreshGridAlign(*WorkGrid);
}

void TBaseWorkForm::FocusWorkGrid() {
    WorkGrid->ActiveView()->setFocus();
}

void TBaseWorkForm::FocusForm() {
    if (Creating) return;
    activateWindow();
    FocusWorkGrid();
}

// --- Closing ---

void TBaseWorkForm::FormCloseQuery(bool& canClose) {
    // What was typed since the last question is worth another one.
    if (!CanCloseQuery && !Geaendert()) return;
    CloseQuery(canClose);
    CanCloseQuery = !canClose;
}

bool TBaseWorkForm::AskClose() {
    CanCloseQuery = true;
    bool canClose = true;
    return Guarded([&] { FormCloseQuery(canClose); }) && canClose;
}

void TBaseWorkForm::AskAgain() {
    CanCloseQuery = true;
    Closing = false;
}

void TBaseWorkForm::FormClose(TCloseAction& action) {
    const TWaitCursor wait;
    const TSavedTogether settings;
    HelpContext = OrgHelpContext;
    RunQuietly(this, [this] { BeforeClose(); });
    RunQuietly(this, [this] { SaveGridLayout(); });
    RunQuietly(this, [this] { FormSettings.Write(FormIniDateiName); });
    RunQuietly(this, [this] { WriteSettings(); });
    RunQuietly(this, [this] { WriteFormPlacement(this, FormIniDateiName); });
    RunQuietly(this, [] { AppCfg().WriteAppCfg(); });
    RunQuietly(this, [this] { CloseTables(); });
    RunQuietly(this, [this] {
        if (FensterListe()) FensterListe()->RemoveFensterFromItems(this, IFensterListe::faWork);
    });
    action = caFree;
}

void TBaseWorkForm::Destruct() {
    const TSavedTogether settings;
    RunQuietly(this, [this] { FreeObjects(); });
}

// --- The window among others ---

void TBaseWorkForm::FormActivate() {
    if (Closing) return;
    TZNTitleForm::FormActivate();
    if (!IsMainForm) PostMsg<TCloseSubMenusMsg>(MainForm(), true);
}

void TBaseWorkForm::FormDeactivate() {
    HideSubMenus(this);
    TZNTitleForm::FormDeactivate();
}

void TBaseWorkForm::MousePressEvent(QMouseEvent* e) {
    const QPointer<QWidget> self = this;
    const bool isFrame = FormTitle->geometry().contains(e->pos());
    TZNTitleForm::MousePressEvent(e);
    if (self && isFrame) FocusForm();
}

void TBaseWorkForm::HandleMessage(TZNMessage& message) {
    TZNTitleForm::HandleMessage(message);
    if (message.As<TAfterVisibleMsg>()) {
        const QScopedValueRollback doing(DoingAfterVisible, true);
        AfterVisible();
    } else if (message.As<TColumnFilterMsg>()) {
        FilterByFocusedValue();
    }
}

void TBaseWorkForm::btn_MinFormClick() {
    if (IsMainForm) {
        showMinimized();
        return;
    }
    hide();
    FensterListe()->ChangeFensterItemStatus(this, IFensterListe::faWork, true);
}

void TBaseWorkForm::SetFormCaption() {
    setWindowTitle(FormCaption);
}

void TBaseWorkForm::ChangeFensterCaption() {
    if (IsMainForm) return;
    FensterListe()->ChangeFensterItemCaption(this, IFensterListe::faWork, windowTitle());
}

void TBaseWorkForm::PopupSubMenu(TZNSubMenu* subMenu) {
    subMenu->PopupFromPos({mapFromGlobal(QCursor::pos()).x(), height()});
}

Qt::Edges TBaseWorkForm::ResizeEdges() const {
    return TZNStyledPanel::AllSides;
}

void TBaseWorkForm::ScreenChanged() {
    const TWaitCursor wait;
    const int dpi = logicalDpiX();
    if (!std::exchange(FOrgSaved, true)) SaveOrgSizes();
    BeforeRescale();
    ScaleGridViews(dpi, dpi);
    ScaleScrollbars();
    AdjustLayout();
    CheckSlidePanels();
    RealignGrid();
    AfterRescale();
}

void TBaseWorkForm::ScaleScrollbars() {
    for (int i = 0; i < WorkGrid->ViewCount(); ++i) ScaleGridScrollbars(WorkGrid->Views(i));
    for (const TZNGrid* grid : furtherGrids_) {
        for (int i = 0; i < grid->ViewCount(); ++i) ScaleGridScrollbars(grid->Views(i));
    }
}

// --- Status line ---

void TBaseWorkForm::WriteHint(const QString& text) {
    stf_Hint->SetCaption(MLText(text));
    stf_Hint->updateGeometry();
    stf_Hint->repaint(); // also while the window is busy
}

void TBaseWorkForm::WriteGeaendert(const QString& text) {
    stf_Geaendert->SetCaption(MLText(text));
    stf_Geaendert->repaint();
}
