#include "reports/window/BaseReport.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "framework/config/FormPlacement.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridRoutines.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"
#include "platform/SavedTogether.h"
#include "reports/window/WithoutLabels.h"

TBaseReportForm::~TBaseReportForm() = default;

IFensterListe* TBaseReportForm::FensterListe() const {
    return dynamic_cast<IFensterListe*>(Owner());
}

IFensterListe::TFensterArt TBaseReportForm::FensterArt() const {
    return IsWorkReport ? IFensterListe::faWork : IFensterListe::faReport;
}

QString TBaseReportForm::GetReportIniDateiName() const {
    if (!ReportIniDateiName.isEmpty()) return ReportIniDateiName;
    const QString name = ::GetReportIniDateiName(ReportWriter.ReportIdStr);
    return IsSpecialFormat ? AddIniSuffix(name, AppCfg().GetSpecialIniText()) : name;
}

// --- Construction ---

void TBaseReportForm::Construct() {
    const TWaitCursor wait;
    try {
        Create();
    } catch (const EAbort&) {
        throw; // the user knows already
    } catch (const EAbstractError& error) {
        qWarning() << objectName() << error.what();
        ShowFehlerAbort(MainForm(), "Interner Fehler: Abstrakte Methode");
    } catch (...) {
        qWarning().noquote() << objectName() << ErrorText(std::current_exception());
        ShowFehlerAbort(MainForm(), "Bericht konnte nicht vollstaendig erzeugt werden");
    }
}

void TBaseReportForm::InitForm() {
    HelpContext = 10100;
}

void TBaseReportForm::Create() {
    WKTitel = AktWK() ? AktWK()->Bez : QString();
    BeforeCreate();
    InitFormFonts(this);
    InitForm();
    DefineLabelFields();
    CheckParts();
    // It stays when the window goes over to other layouts.
    ReportIniDateiName = GetReportIniDateiName();
    RunQuietly(this, [this] { ReadFormPlacement(this, ReportIniDateiName); });
    RunQuietly(this, [this] { StoreOrgGridLayout(); });
    RunQuietly(this, [this] { FormSettings.Read(ReportIniDateiName); });
    RunQuietly(this, [this] { ReadSettings(); });
    FormCaption = MLText(windowTitle());
    if (!ReadReportLayout()) reportLayouts_.ReadDefault();
    if (HasLabels(*this) && !ReadLabelLayout()) labelLayouts_.ReadDefault();
    fld_ZoomFaktor->SetValue(ReportWriter.ZoomFaktor);

    fld_KatTyp->ClearCheckItems();
    if (AktWK()) {
        for (const QString& typ : AktWK()->GetKatTypList()) fld_KatTyp->AddCheckItem(typ, false);
    }
    InitStatusLine();
    MLTranslateForm(this);
    FormTitleText->setText(FormCaption); // isn't translated once more
    TranslateForm();
    AuswahlCaption = spAuswahl->Caption();

    if (AktWK()) RunQuietly(this, [] { AktWK()->ReadWKCfg(); });
    AfterReadConfig();
    LinkTables();
    if (AuswahlVisible) {
        FillAuswahl();
        RestoreSelections();
    }
    OnTablesClosed(this, [this] { ReopenTables(); });
    Creating = false;
    CreateObjects();
}

// Those that ship since the user's files were made.
void TBaseReportForm::TakeNewLayouts() {
    if (reportLayouts_.TakeNewOnes()) ReadReportLayout();
    if (HasLabels(*this) && labelLayouts_.TakeNewOnes()) ReadLabelLayout();
}

bool TBaseReportForm::ReadReportLayout() {
    return reportLayouts_.Read();
}

bool TBaseReportForm::ReadLabelLayout() {
    return labelLayouts_.Read();
}

// Which panels this window has.
void TBaseReportForm::CheckParts() {
    const auto isEmpty = [](const QLayout* items) {
        for (int i = 0; i < items->count(); ++i) {
            const QWidget* part = items->itemAt(i)->widget();
            if (part && !part->isHidden()) return false;
        }
        return true;
    };
    if (isEmpty(pnSettingsTop->Items)) pnSettingsTop->hide();
    if (isEmpty(gb_Settings->Items)) gb_Settings->hide();
    if (isEmpty(tbReportLeft->Items)) spReportLeft->hide();
    if (tvReportAuswahl->ColumnCount() == 0) spAuswahl->hide();
    SettingsVisible = !spReportLeft->isHidden();
    AuswahlVisible = !spAuswahl->isHidden();
    fld_ShowLeftSlider->setVisible(SettingsVisible);
    fld_ShowBottomSlider->setVisible(AuswahlVisible);
    miAuswahlGridLayout->setVisible(AuswahlVisible);
}

void TBaseReportForm::InitStatusLine() {
    ReportStatusLine->InitLayout({stf_Geaendert, sep_Geaendert, stf_Hint});
}

void TBaseReportForm::TranslateForm() {
    miRefresh->setToolTip(miRefresh->toolTip() + " (" + MLText(miRefresh->ShortCutText) + ")");
}

void TBaseReportForm::LinkTables() {
    throw EAbstractError("LinkTables");
}

void TBaseReportForm::HoldTable(TKarteiTable& table) {
    OpenTable(table);
    if (std::count(heldTables_.begin(), heldTables_.end(), &table) == 0)
        heldTables_.push_back(&table);
}

// After a conflict of locks has closed all tables.
void TBaseReportForm::ReopenTables() {
    if (Closing) return;
    for (TKarteiTable* table : heldTables_) {
        if (!table->Active()) OpenTable(*table);
    }
    if (AuswahlVisible) ReopenAuswahl();
}

// --- Showing ---

void TBaseReportForm::ShowEvent(QShowEvent* e) {
    TZNTitleForm::ShowEvent(e);
    // A window that comes back from the main window's list is as it was.
    if (!std::exchange(shown_, true)) FormShow();
}

void TBaseReportForm::FormShow() {
    RunQuietly(this, [this] { ReadGridLayout(); });
    CheckSlidePanels();
    AdjustLayout();
    AdjustAuswahlGrid();
    FocusGrid();
    AfterShow();
}

void TBaseReportForm::CheckSlidePanels() {
    const auto check = [](TZNSlidePanel* panel, int room) {
        if (panel->isVisible() && panel->OpenedSize() > qRound(room * 0.75)) {
            panel->SetOpenedSize(panel->MinOpenedSize());
        }
    };
    check(spAuswahl, WorkPanel->height());
    check(spReportLeft, width());
}

void TBaseReportForm::AdjustAuswahlGrid() {
    RefreshGridAlign(*ReportAuswahlGrid);
}

void TBaseReportForm::HandleMessage(TZNMessage& message) {
    TZNTitleForm::HandleMessage(message);
    if (message.As<TAfterVisibleMsg>()) BecameVisible();
}

// The first build. The window stays open until it is done, and a click on PDF waits for it.
void TBaseReportForm::BecameVisible() {
    const QScopedValueRollback staying(isStaying_, true);
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    if (FixedIconImages) {
        FormIcon->SetImage(TZNImageModul::SwitchImageList(this, FixedIconImages),
                           FixedIconImageIndex);
        FormIcon->show();
    }
    if (AuswahlVisible) ShowAuswahlCount();
    ApplyZeitFormat();
    TakeNewLayouts();
    if (CheckLongReport()) DoRefresh();
    AfterVisible();
}

// --- Closing ---

void TBaseReportForm::FormCloseQuery(bool& canClose) {
    if (!isEnabled_ || isStaying_) {
        canClose = false;
        return;
    }
    if (agreedToClose_) return;
    Closing = true;
    if (CanCloseQuery) CloseQuery(canClose);
    Closing = agreedToClose_ = canClose;
}

bool TBaseReportForm::AskClose() {
    bool canClose = true;
    return Guarded([&] { FormCloseQuery(canClose); }) && canClose;
}

void TBaseReportForm::AskAgain() {
    Closing = agreedToClose_ = false;
}

void TBaseReportForm::FormClose(TCloseAction& action) {
    const TWaitCursor wait;
    const TSavedTogether settings;
    RunQuietly(this, [this] { BeforeClose(); });
    RunQuietly(this, [this] { SaveLayoutGeneral(); });
    RunQuietly(this, [this] { SaveGridLayout(); });
    RunQuietly(this, [this] { WriteFormPlacement(this, ReportIniDateiName); });
    RunQuietly(this, [this] { FormSettings.Write(ReportIniDateiName); });
    RunQuietly(this, [this] { WriteSettings(); });
    if (AuswahlVisible) RunQuietly(this, [this] { RunStep([this] { CloseAuswahl(); }); });
    for (TKarteiTable* table : heldTables_) CloseTable(*table);
    RunQuietly(this, [this] {
        if (FensterListe()) FensterListe()->RemoveFensterFromItems(this, FensterArt());
    });
    action = caFree;
}

void TBaseReportForm::SaveLayoutGeneral() {
    ReportWriter.SaveGeneralSettings();
    if (HasLabels(*this)) LabelLayout.SaveGeneralSettings();
}

void TBaseReportForm::Destruct() {
    const TSavedTogether settings;
    RunQuietly(this, [this] { FreeObjects(); });
}

// --- The window among others ---

void TBaseReportForm::FormActivate() {
    if (Closing) return;
    TZNTitleForm::FormActivate();
    if (!IsMainForm) PostMsg<TCloseSubMenusMsg>(MainForm(), true);
}

void TBaseReportForm::FormDeactivate() {
    HideSubMenus(this);
    TZNTitleForm::FormDeactivate();
}

void TBaseReportForm::MousePressEvent(QMouseEvent* e) {
    const QPointer<QWidget> self = this;
    const bool isFrame = FormTitle->geometry().contains(e->pos());
    TZNTitleForm::MousePressEvent(e);
    if (self && isFrame) FocusForm();
}

void TBaseReportForm::FocusForm() {
    if (Creating) return;
    activateWindow();
    FocusGrid();
}

void TBaseReportForm::FocusGrid() {
    ReportGrid->FocusView();
}

bool TBaseReportForm::FormKeyDown(QKeyEvent* e) {
    if (e->key() != Qt::Key_F5 || e->modifiers() != Qt::NoModifier || !miRefresh->isVisible() ||
        !miRefresh->isEnabled()) {
        return false;
    }
    miRefreshClick();
    return true;
}

void TBaseReportForm::btn_MinFormClick() {
    if (IsMainForm) {
        showMinimized();
        return;
    }
    hide();
    FensterListe()->ChangeFensterItemStatus(this, FensterArt(), true);
}

void TBaseReportForm::SetFormCaption() {
    setWindowTitle(FormCaption);
}

void TBaseReportForm::RegisterWindow() {
    if (IsMainForm) return;
    FensterListe()->ChangeFensterItemCaption(this, FensterArt(), windowTitle());
}

Qt::Edges TBaseReportForm::ResizeEdges() const {
    return TZNStyledPanel::AllSides;
}

void TBaseReportForm::ScreenChanged() {
    const TWaitCursor wait;
    const int dpi = logicalDpiX();
    if (!std::exchange(orgSaved_, true)) SaveOrgSizes();
    BeforeScale();
    ScaleAuswahlGrid(dpi, dpi);
    ScaleGridViews();
    AdjustLayout();
    AdjustAuswahlGrid();
    AfterScale();
}

void TBaseReportForm::ScaleGridViews() {
    ScaleGridScrollbars(*tvReportAuswahl);
}

// --- Status line ---

void TBaseReportForm::ShowStatusHint(const QString& text) {
    stf_Hint->SetCaption(MLText(text));
    stf_Hint->setToolTip(stf_Hint->Caption()); // a failure may be longer than the line
    stf_Hint->updateGeometry();
    stf_Hint->repaint(); // also while the window is busy
}

void TBaseReportForm::SetGeaendertText(const QString& text) {
    stf_Geaendert->SetCaption(MLText(text));
    stf_Geaendert->repaint();
}

// --- Marks ---

void TBaseReportForm::ClearDlgFehler() {
    marks_.ClearFehler();
}

void TBaseReportForm::CheckControls() {
    CheckFormats(this);
}

void TBaseReportForm::SetDlgFehler(QWidget* control, const QString& text) {
    marks_.SetFehler(control, text);
}

void TBaseReportForm::CheckEingabe(QWidget* control) {
    if (IsEditLeer(control)) SetDlgFehler(control, "Eingabe fehlt");
}

void TBaseReportForm::CheckDlgFehler() {
    marks_.CheckFehler();
}
