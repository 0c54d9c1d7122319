#include "reports/window/BaseReport.h"

#include "data/competition/QVWKDaten.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/grid/GridRoutines.h"
#include "framework/tabledb/DBTables.h"
#include "reports/window/WithoutLabels.h"

TBaseReportForm::~TBaseReportForm() = default;

IFensterListe::TFensterArt TBaseReportForm::FensterArt() const {
    return IsWorkReport ? IFensterListe::faWork : IFensterListe::faReport;
}

QString TBaseReportForm::GetReportIniDateiName() const {
    if (!ReportIniDateiName.isEmpty()) return ReportIniDateiName;
    const QString name = ::GetReportIniDateiName(ReportWriter.ReportIdStr);
    return IsSpecialFormat ? AddIniSuffix(name, AppCfg().GetSpecialIniText()) : name;
}

// --- Construction ---

const char* TBaseReportForm::CannotOpenWindowText() const {
    return "Bericht konnte nicht vollstaendig erzeugt werden";
}

void TBaseReportForm::InitForm() {
    HelpContext = 10100;
}

void TBaseReportForm::HideEmptyPanelsAndNameIniFile() {
    DefineLabelFields();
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
    if (!spAuswahl->isHidden()) EnableLayoutStorage(*ReportAuswahlGrid);
    miAuswahlGridLayout->setVisible(!spAuswahl->isHidden());
    // Stores the name, because it would change when the window switches to other layouts.
    ReportIniDateiName = GetReportIniDateiName();
}

void TBaseReportForm::ReadLayoutsAndKatTypen() {
    if (!ReadReportLayout()) reportLayouts_.ReplaceUnreadableLayoutsOrAbort();
    if (HasLabels(*this) && !ReadLabelLayout()) labelLayouts_.ReplaceUnreadableLayoutsOrAbort();
    fld_ZoomFaktor->SetValue(ReportWriter.ZoomFaktor);

    fld_KatTyp->ClearCheckItems();
    if (!AktWK() || mp_KatTyp->isHidden()) return;
    try {
        for (const QString& typ : AktWK()->GetKatTypList()) fld_KatTyp->AddCheckItem(typ, false);
    } catch (const EDatabaseError&) {
        mp_KatTyp->hide(); // classes can still be selected one by one
    }
}

void TBaseReportForm::InsertNewShippedLayouts() {
    if (reportLayouts_.IsOutdated()) {
        reportLayouts_.InsertNewShippedLayouts();
        ReadReportLayout();
    }
    if (HasLabels(*this) && labelLayouts_.IsOutdated()) {
        labelLayouts_.InsertNewShippedLayouts();
        ReadLabelLayout();
    }
}

bool TBaseReportForm::ReadReportLayout() {
    return reportLayouts_.Read();
}

bool TBaseReportForm::ReadLabelLayout() {
    return labelLayouts_.Read();
}

void TBaseReportForm::TranslateForm() {
    miRefresh->setToolTip(miRefresh->toolTip() + " (" + MLText(miRefresh->ShortCutText) + ")");
}

// --- Tables ---

void TBaseReportForm::OpenData() {
    AuswahlCaption = spAuswahl->Caption();
    AfterReadConfig();
    LinkTables();
    if (!AuswahlVisible) return;
    FillAuswahl();
    RestoreSelections();
}

void TBaseReportForm::LinkTables() {
    throw EAbstractError("LinkTables");
}

void TBaseReportForm::OpenTablePermanently(TKarteiTable& table) {
    OpenTable(table);
    if (std::count(permanentTables_.begin(), permanentTables_.end(), &table) == 0)
        permanentTables_.push_back(&table);
}

// Called after a lock conflict has closed the tables.
void TBaseReportForm::ReopenClosedTables() {
    if (Closing) return;
    for (TKarteiTable* table : permanentTables_) {
        if (!table->Active()) OpenTable(*table);
    }
    if (AuswahlVisible) ReopenAuswahl();
}

void TBaseReportForm::SaveSettingsAndCloseTables() {
    RunQuietly(this, [this] { SaveLayoutGeneral(); });
    if (AuswahlVisible)
        RunQuietly(this, [this] { RunOrShowUnimplemented([this] { CloseAuswahl(); }); });
    for (TKarteiTable* table : permanentTables_) CloseTable(*table);
}

// --- Showing ---

// Builds the first report. Delays user input, such as a click on PDF, until the report is built.
void TBaseReportForm::BecameVisible() {
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    if (FixedIconImages) {
        FormIcon->SetImage(TZNImageModul::SwitchImageList(this, FixedIconImages),
                           FixedIconImageIndex);
        FormIcon->show();
    }
    if (AuswahlVisible) ShowAuswahlCount();
    ApplyZeitFormat();
    InsertNewShippedLayouts();
    if (CheckLongReport()) DoRefresh();
    AfterVisible();
}

void TBaseReportForm::AdjustAuswahlGrid() {
    RefreshGridAlign(*ReportAuswahlGrid);
}

void TBaseReportForm::Rescale(int dpi) {
    BeforeScale();
    ScaleAuswahlGrid(dpi, dpi);
    ScaleScrollbars();
    AdjustLayout();
    AdjustAuswahlGrid();
    AfterScale();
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

void TBaseReportForm::ShowStatusHint(const QString& text) {
    ShowText(stf_Hint, text);
    stf_Hint->setToolTip(stf_Hint->Caption()); // an error message may be wider than the status line
}

// --- Closing ---

void TBaseReportForm::FormCloseQuery(bool& canClose) {
    canClose = isEnabled_ && !mustStayOpen_ && !DoingAfterVisible;
    if (!canClose) return;
    Closing = true;
    TFensterForm::FormCloseQuery(canClose);
}
