#include "speaker/window/RaceForm.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/grid/GridLayout.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/IniFile.h"

namespace {
constexpr int MarkersImage = 4, OptimizeImage = 4, LayoutImage = 5;
constexpr int LedActive = 0, LedIdle = 2;
constexpr int BottomHeight = 200;
} // namespace

TRaceForm::TRaceForm(QWidget* owner, const char* name, const char* viewName)
    : TBaseWorkForm(owner, name), Tables(*AktWK()) {
    tvWorkGridDB->SetDataSet(nullptr);
    tvWorkGridDB->setObjectName(QLatin1String(viewName));
    for (QWidget* item :
         std::initializer_list<QWidget*>{miInsert, miDelete, miPost, miCancel, mpSuchen}) {
        item->hide();
    }
    miRefresh->setText("Neu laden");
    miRefresh->setToolTip("Anzeige komplett neu laden");
    UpdateTimer.setSingleShot(true);
    Connect(&UpdateTimer, &QTimer::timeout, this, [this] { UpdateOrRebuild(); });
}

// --- Ticks ---

void TRaceForm::RefreshData() {
    if (Creating) return;
    waitforRefresh_ = true;
    if (Refreshing) return;
    UpdateTimer.stop();
    const QPointer<QWidget> self = this;
    const TWaitCursor wait;
    if (self) UpdateOrRebuild();
}

void TRaceForm::UpdateOrRebuild() {
    if (Refreshing || isClosed_) return;
    UpdateTimer.stop();
    needsRebuild_ |= std::exchange(waitforRefresh_, false);
    Refreshing = true;
    if (ShowsUpdates) {
        WriteGeaendert(ClockText());
        WriteHint("Aktualisiere die Anzeige ...");
    }
    const TOutcome outcome = RunUnattended(LockWait, [this] {
        const std::pair mark(AktWK()->RefreshAndGetTimeBasisVersion(), AktWK()->NotstartAmEnde);
        needsRebuild_ |= std::exchange(shownMark_, mark) != mark;
        const TRaceKats former = Race.Kats;
        const auto isSame = [](const TRaceKat& a, const TRaceKat& b) {
            return a.KatNr == b.KatNr && a.KatKurz == b.KatKurz;
        };
        needsRebuild_ ? Rebuild() : Update();
        needsRebuild_ = false;
        if (!former.empty() && !std::ranges::equal(former, Race.Kats, isSame))
            HandleChangedRaceKats();
    });
    // Closes the tables, since open files stay unusable after a network failure.
    if (!outcome && !outcome.IsLocked) Tables.Close();
    WriteHint(outcome.Error);
    Guarded([this] { AfterUpdate(); });
    Refreshing = false;
    ResumeUpdate();
}

void TRaceForm::ResumeUpdate() {
    if (Refreshing || isClosed_) return;
    if (waitforRefresh_) return UpdateOrRebuild();
    if (!IsPaused && UpdateTimer.interval() > 0) UpdateTimer.start();
}

void TRaceForm::StopAndSetUpdateInterval(int hundredths) {
    UpdateTimer.stop();
    UpdateTimer.setInterval(std::clamp(hundredths, 0, Zeit::Tag) * 10);
}

bool TRaceForm::RunOrShowTableError(const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const EDatabaseError& error) {
        Tables.Close();
        ShowDatabaseError(this, error, {});
        return false;
    }
}

// --- Hooks ---

void TRaceForm::OpenTables() {
    if (!RunOrShowTableError([this] { Tables.Open(); })) Abort();
}

void TRaceForm::CloseTables() {
    Tables.Close();
}

void TRaceForm::ReadGridLayout() {
    hasStoredLayout_ = IniFile(FormIniDateiName).SectionHasKeys(tvWorkGridDB->Name());
    TBaseWorkForm::ReadGridLayout();
}

void TRaceForm::AfterVisible() {
    ApplyZoom();
    RefreshData();
    if (!hasStoredLayout_) WidenColumnsToContent();
}

// Widens columns but never narrows them, because longer names may follow.
void TRaceForm::WidenColumnsToContent() {
    std::map<TZNGridColumn*, int> designed;
    for (TZNGridView* view : {tvWorkGridDB, bottomView_}) {
        if (!view) continue;
        for (TZNGridColumn* column : view->VisibleColumns()) designed[column] = column->Width();
    }
    OptimizeWorkGrid();
    for (const auto& [column, width] : designed) column->SetWidth(std::max(column->Width(), width));
}

void TRaceForm::BeforeClose() {
    isClosed_ = true;
    UpdateTimer.stop();
}

void TRaceForm::FreeObjects() {
    TRaceForm::BeforeClose();
    Tables.Close();
}

void TRaceForm::UpdateZeitColumn() {
    tvWorkGridDB->UpdateRowsAndTexts();
    if (bottomView_) bottomView_->UpdateRowsAndTexts();
}

void TRaceForm::RestoreOrgGridLayout() {
    TBaseWorkForm::RestoreOrgGridLayout();
    if (!bottomView_) return;
    LoadViewLayout(*bottomView_, IniFile(FormIniDateiName), bottomView_->Name() + OrgLayoutSuffix);
}

// --- Texts ---

TRaceTexts TRaceForm::TimeFormatter() const {
    return {fld_ZeitFormat->WKZeitFormat(), fld_ZeitAbs->WKZeitAbs(),
            AktWK() ? AktWK()->NullZeit : 0};
}

int TRaceForm::CurrentWKZeit() const {
    const int now = TRaceDay(*AktWK()).SignedZeitAt(QDateTime::currentDateTime());
    return CutZeit(now, TimeFormatter().Format);
}

void TRaceForm::SetTitle(const QString& detail) {
    setWindowTitle(FormCaption + " - " + detail);
    FormTitleText->setText(windowTitle());
    ChangeFensterCaption();
}

// --- Controls ---

TControlImage TRaceForm::WorkButtonImage(int index) {
    return {ImageModul().imlWorkButtons, index};
}

void TRaceForm::AddMarkerAndZoomItems(std::function<void()> clearMarkers) {
    AddMenuItem(mnWorkMenue, "miClearMarkierungen", "Markierungen",
                "Alle farbigen Markierungen aufheben", WorkButtonImage(MarkersImage),
                std::move(clearMarkers));
    fld_FontSize = AddControl<TZNSpinEdit>(mnWorkMenue, "fld_FontSize");
    fld_FontSize->setToolTip("Zoom in %");
    fld_FontSize->setFixedWidth(110);
    fld_FontSize->SetRange(50, 200, 10);
    fld_FontSize->SetWordBesideNumber("%", true);
    fld_FontSize->SetStepOnly(true);
    fld_FontSize->SetValue(100);
    fld_FontSize->OnChange = [this] {
        if (Creating) return;
        ApplyZoom();
        FocusWorkGrid();
        OptimizeWorkGrid();
    };
    FormSettings.Bind(fld_FontSize, "Zoom", 100, objectName());
}

void TRaceForm::MoveLayoutItemsToWorkMenu() {
    miWorkGridLayout->hide();
    miAnsicht->hide();
    AddMenuItem(mnWorkMenue, "miOptimizeWorkGrid2", "Optimieren", "Spaltenbreiten optimieren",
                {ImageModul().imlNCButtons, OptimizeImage},
                [this] { miOptimizeWorkGrid->Click(); });
    AddMenuItem(mnWorkMenue, "miRestoreWorkGrid2", "Zuruecksetzen", "Tabellen-Layout zuruecksetzen",
                {ImageModul().imlNCButtons, LayoutImage}, [this] {
                    miRestoreWorkGrid->Click();
                    if (bottomView_) spWorkBottom->SetOpenedSize(BottomHeight);
                });
    mnWorkMenue->Items->addStretch(1);
}

void TRaceForm::ApplyZoom() {
    for (TZNGridView* view : {tvWorkGridDB, bottomView_}) {
        if (!view) continue;
        const TGridUpdate update(*view); // lays out the rows when it is destroyed
        QFont zoomed = font();
        zoomed.setPixelSize(qRound(GetStdFontHeight() * Zoom() / 100.0));
        view->setFont(zoomed);
    }
}

TZNWKZeitEdit* TRaceForm::AddDurationEdit(TControlPlace place, const char* name,
                                          const QString& caption, const QString& hint) {
    auto* const edit = AddLabeled<TZNWKZeitEdit>(place, name, caption, hint);
    edit->SetWKNullzeit(0);
    return edit;
}

void TRaceForm::AddHighlightFields(TControlPlace place) {
    fld_maxHighlight = AddLabeled<TZNIntegerEdit>(
        place, "fld_maxHighlight", "Nur die ersten",
        "Es werden nur alle neuen Zeiten bis zu diesem Platz farbig markiert");
    fld_maxHighlight->MaxLength = 4;
    fld_ClearHighlight = AddDurationEdit(
        place, "fld_ClearHighlight", "Loeschen nach",
        "Nach dieser Zeit werden die Markierungen automatisch geloescht [SS:MM:SS]");
}

void TRaceForm::ReadHighlightSettings(const IniFile& ini, const QString& section) {
    const TMarkerRules defaults;
    aktmaxHighlight = ini.ReadInteger(section, "MaxHighlight", defaults.MaxHighlight);
    fld_maxHighlight->SetValue(aktmaxHighlight < 0 ? QVariant() : aktmaxHighlight);
    fld_ClearHighlight->SetWert(
        ini.ReadInteger(section, "ClearHighlight", defaults.ClearHighlight));
}

void TRaceForm::WriteHighlightSettings(IniFile& ini, const QString& section) const {
    ini.WriteInteger(section, "MaxHighlight", aktmaxHighlight);
    ini.WriteInteger(section, "ClearHighlight", fld_ClearHighlight->Wert());
}

TMarkerRules TRaceForm::MarkerRules(int now) const {
    return {now, aktmaxHighlight, fld_ClearHighlight->Wert()};
}

TZNGridView* TRaceForm::AddBottomView(const char* name, const QString& caption) {
    auto* const grid = new TZNGrid;
    bottomView_ = grid->AddView(name);
    grid->AddLevel(QByteArray(name) + "Level", {}, bottomView_);
    EnableLayoutStorage(*grid);
    spWorkBottom->SetCaption(caption);
    spWorkBottom->Items->addWidget(grid, 1);
    spWorkBottom->SetOpenedSize(BottomHeight);
    return bottomView_;
}

void TRaceForm::ShowBottomPanel(bool show) {
    spWorkBottom->setVisible(show);
    if (show) spWorkBottom->SetIsOpen(true);
}

void TRaceForm::SetBoardLed(bool isActive) {
    StatusLED->SetLedStatus(isActive ? LedActive : LedIdle);
}
