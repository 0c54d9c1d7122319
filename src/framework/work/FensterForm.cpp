#include "framework/work/FensterForm.h"

#include "base/Abort.h"
#include "framework/config/FormPlacement.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridLayout.h"
#include "framework/grid/GridRoutines.h"
#include "framework/grid/ZNDXWKZeitEdit.h"
#include "framework/tabledb/DBTables.h"
#include "framework/tabledb/SessionRestart.h"
#include "platform/files/IniFile.h"
#include "platform/files/SaveBatch.h"
#include "platform/files/SilentFolder.h"

static const QString SettingsSection = "Settings";

// --- Construction ---

void TFensterForm::AfterConstruction() {
    const TWaitCursor wait;
    try {
        Create();
    } catch (const EAbort&) {
        throw; // the user has already seen a message
    } catch (const ESilentFolder&) {
        throw; // its own message is more precise than CannotOpenWindowText()
    } catch (const EAbstractError& error) {
        qWarning() << objectName() << error.what();
        ShowFehlerAbort(MainForm(), "Interner Fehler: Abstrakte Methode");
    } catch (...) {
        qWarning().noquote() << objectName() << ErrorText(std::current_exception());
        ShowFehlerAbort(MainForm(), CannotOpenWindowText());
    }
}

void TFensterForm::Create() {
    BeforeCreate();
    InitFormFonts(this);
    InitForm();
    OrgHelpContext = HelpContext;
    HideEmptyPanelsAndNameIniFile();
    SettingsVisible = !leftSlider_->isHidden();
    AuswahlVisible = !bottomSlider_->isHidden();
    fld_ShowLeftSlider->setVisible(SettingsVisible);
    fld_ShowBottomSlider->setVisible(AuswahlVisible);
    RunQuietly(this, [this] { StoreOrgGridLayout(); });
    RunQuietly(this, [this] {
        // Position 0, 0 asks the main window to place the window.
        if (!ReadFormPlacement(this, IniDateiName())) move(0, 0);
    });
    if (AktWKDaten()) RunQuietly(this, [] { AktWKDaten()->ReadWKCfg(); });
    RunQuietly(this, [this] { FormSettings.Read(IniDateiName()); });
    RunQuietly(this, [this] { ReadSettings(); });
    ReadLayoutsAndKatTypen();
    InitStatusLine();

    MLTranslateForm(this);
    FormCaption = windowTitle();
    FormTitleText->setText(FormCaption); // prevents a second translation
    TranslateForm();

    OpenData();
    AddReopenHandler(this, [this] { ReopenClosedTables(); });
    Creating = false;
    AfterOpening();
}

void TFensterForm::InitStatusLine() {
    statusLine_->InitLayout({stf_Geaendert, sep_Geaendert, stf_Hint});
}

// --- Showing ---

void TFensterForm::ShowEvent(QShowEvent* e) {
    TZNTitleForm::ShowEvent(e);
    // Only the first time: after minimising, the window must look as before.
    if (!std::exchange(shown_, true)) FormShow();
}

void TFensterForm::FormShow() {
    RunQuietly(this, [this] { ReadGridLayout(); });
    CheckSlidePanels();
    AdjustLayout();
    PrepareGridForFirstShow();
    FocusInput();
    AfterShow();
}

void TFensterForm::CheckSlidePanels() {
    const auto check = [](TZNSlidePanel* panel, int room) {
        if (panel->isVisible() && panel->OpenedSize() > qRound(room * 0.75)) {
            panel->SetOpenedSize(panel->MinOpenedSize());
        }
    };
    check(bottomSlider_, WorkPanel->height());
    check(leftSlider_, width());
}

void TFensterForm::HandleMessage(TZNMessage& message) {
    TZNTitleForm::HandleMessage(message);
    if (!message.As<TAfterVisibleMsg>()) return;
    const QScopedValueRollback doing(DoingAfterVisible, true);
    BecameVisible();
}

// --- Closing ---

void TFensterForm::FormCloseQuery(bool& canClose) {
    if (CanCloseQuery) CloseQuery(canClose);
    Closing = canClose;
    CanCloseQuery = !canClose;
}

bool TFensterForm::ConfirmClose() {
    bool canClose = true;
    return Guarded([&] { FormCloseQuery(canClose); }) && canClose;
}

void TFensterForm::ResetCloseConfirmation() {
    CanCloseQuery = true;
    Closing = false;
}

void TFensterForm::FormClose(TCloseAction& action) {
    const TWaitCursor wait;
    const TSaveBatch settings;
    HelpContext = OrgHelpContext;
    RunQuietly(this, [this] { BeforeClose(); });
    RunQuietly(this, [this] { SaveGridLayout(); });
    RunQuietly(this, [this] { WriteFormPlacement(this, IniDateiName()); });
    SaveAllSettings();
    SaveSettingsAndCloseTables();
    RunQuietly(this, [this] {
        if (FensterListe()) FensterListe()->RemoveFensterFromItems(this, FensterArt());
    });
    action = caFree;
}

void TFensterForm::SaveAllSettings() {
    RunQuietly(this, [this] { FormSettings.Write(IniDateiName()); });
    RunQuietly(this, [this] { WriteSettings(); });
}

void TFensterForm::BeforeDestruction() {
    const TSaveBatch settings;
    RunQuietly(this, [this] { FreeObjects(); });
}

// --- The window among others ---

IFensterListe* TFensterForm::FensterListe() const {
    return dynamic_cast<IFensterListe*>(Owner());
}

void TFensterForm::UpdateCaptionInFensterListe() {
    if (IsMainForm) return;
    FensterListe()->ChangeFensterItemCaption(this, FensterArt(), windowTitle());
}

void TFensterForm::btn_MinFormClick() {
    if (IsMainForm) {
        showMinimized();
        return;
    }
    hide();
    FensterListe()->ChangeFensterItemStatus(this, FensterArt(), true);
}

void TFensterForm::SetFormCaption() {
    setWindowTitle(FormCaption);
}

void TFensterForm::FocusForm() {
    if (Creating) return;
    activateWindow();
    FocusInput();
}

void TFensterForm::FormActivate() {
    if (Closing) return;
    TZNTitleForm::FormActivate();
    if (!IsMainForm) PostMsg<TCloseSubMenusMsg>(MainForm(), true);
    if (miFormate->isHidden() || TimePrecision() == timePrecision_) return;
    // Saves the time format for the former precision of times, and reads the one for the new
    // precision.
    RunQuietly(this, [this] { TFensterForm::WriteSettings(); });
    RunQuietly(this, [this] { TFensterForm::ReadSettings(); });
    ZeitFormatChanged();
}

void TFensterForm::FormDeactivate() {
    HideSubMenus(this);
    TZNTitleForm::FormDeactivate();
}

void TFensterForm::MousePressEvent(QMouseEvent* e) {
    const QPointer<QWidget> self = this;
    const bool isFrame = FormTitle->geometry().contains(e->pos());
    TZNTitleForm::MousePressEvent(e);
    if (self && isFrame) FocusForm();
}

Qt::Edges TFensterForm::ResizeEdges() const {
    return TZNStyledPanel::AllSides;
}

void TFensterForm::ScreenChanged() {
    const TWaitCursor wait;
    if (!std::exchange(orgSaved_, true)) SaveOrgSizes();
    Rescale(logicalDpiX());
}

// --- Layouts of grids and panels ---

void TFensterForm::EnableLayoutStorage(TZNGrid& grid) {
    grids_.push_back(&grid);
}

void TFensterForm::StoreOrgGridLayout() {
    for (const TZNGrid* grid : grids_) ::StoreOrgGridLayout(*grid, IniDateiName());
}

void TFensterForm::ReadGridLayout() {
    for (TZNGrid* grid : grids_) {
        ::ReadGridLayout(*grid, IniDateiName(), objectName(), NewGridRelDate, OldGridRelDate);
    }
    if (AuswahlVisible) bottomSlider_->ReadFromIni(IniDateiName());
    if (SettingsVisible) leftSlider_->ReadFromIni(IniDateiName());
}

void TFensterForm::SaveGridLayout() {
    for (const TZNGrid* grid : grids_) {
        WriteGridLayout(*grid, IniDateiName(), objectName(), OldGridRelDate);
    }
    if (AuswahlVisible) bottomSlider_->WriteToIni(IniDateiName());
    if (SettingsVisible) leftSlider_->WriteToIni(IniDateiName());
}

void TFensterForm::ScaleScrollbars() {
    for (const TZNGrid* grid : grids_) {
        for (int i = 0; i < grid->ViewCount(); ++i) ScaleGridScrollbars(grid->Views(i));
    }
}

void TFensterForm::ConnectNameSorting(TZNGridView& view) {
    view.OnHeaderClick = [this](TZNGridColumn& column, Qt::KeyboardModifiers modifiers,
                                bool& handled) {
        handled = &column == NameCol && VornameCol;
        if (handled) ToggleSortByBoth(*NameCol, *VornameCol, modifiers);
    };
}

// --- Value formats ---

TWKZeitFormat TFensterForm::TimePrecision() const {
    return AktWKDaten() && !HasPlannedTimes ? AktWKDaten()->GetCalcZeitFormat() : SSMMSS;
}

// Each precision has its own stored time format.
static QString ZeitFormatKey(TWKZeitFormat precision) {
    return precision == SSMMSS ? "TimeFormat" : "TimeFormat" + QString::number(precision);
}

// Returns `format`, but with at least as many decimals as `precision`. The formats come in pairs,
// without and with hours; the result has hours if `format` has.
static TWKZeitFormat WithMinimumPrecision(TWKZeitFormat format, TWKZeitFormat precision) {
    if (!HasWKZeitFraction(precision)) return format;
    return std::max(format, TWKZeitFormat(precision - precision % 2 + format % 2));
}

void TFensterForm::ReadSettings() {
    const IniFile ini(IniDateiName());
    timePrecision_ = TimePrecision();
    const int format =
        ini.ReadInteger(SettingsSection, ZeitFormatKey(timePrecision_), timePrecision_);
    const TFormate storedFormats{.ZeitFormat = TWKZeitFormat(std::clamp(format, 0, int(SSMMSSHH))),
                                 .ZeitAbs = ini.ReadBool(SettingsSection, "TimeAbs", true),
                                 .NameLayout = ini.ReadInteger(SettingsSection, "NameLayout", 0)};
    TFormate shown = storedFormats;
    // Uses the formats that all windows share, with more decimals if the competition's times have
    // more.
    if (const auto common = GetSharedFormate()) {
        shown = *common;
        shown.ZeitFormat = WithMinimumPrecision(shown.ZeitFormat, timePrecision_);
    }
    if (!gb_ZeitFormat->isHidden()) {
        fld_ZeitFormat->SetWKZeitFormat(shown.ZeitFormat);
        fld_ZeitAbs->SetWKZeitAbs(shown.ZeitAbs);
    }
    if (!gb_NameLayout->isHidden()) fld_NameLayout->SetNameLayout(shown.NameLayout);
}

void TFensterForm::WriteSettings() {
    IniFile ini(IniDateiName());
    if (!gb_ZeitFormat->isHidden()) {
        ini.WriteBool(SettingsSection, "TimeAbs", fld_ZeitAbs->WKZeitAbs());
        ini.WriteInteger(SettingsSection, ZeitFormatKey(timePrecision_),
                         fld_ZeitFormat->WKZeitFormat());
    }
    if (!gb_NameLayout->isHidden()) {
        ini.WriteInteger(SettingsSection, "NameLayout", fld_NameLayout->NameLayout());
    }
    ini.Save();
}

void TFensterForm::SetZeitColumnFormat(TZNGridColumn* column) {
    auto* zeit = column ? dynamic_cast<TZNDXWKZeitEditProperties*>(&column->Properties()) : nullptr;
    if (!zeit) return;
    const TGridUpdate update(column->View());
    zeit->NegativErlaubt = !fld_ZeitAbs->WKZeitAbs();
    zeit->SetWKZeitFormat(fld_ZeitFormat->WKZeitFormat());
    zeit->SetWKZeitAbs(fld_ZeitAbs->WKZeitAbs());
    zeit->SetWKNullzeit(AktWKDaten() ? AktWKDaten()->GetAktNullzeit(FormEtappe) : Zeit::Keine);
}

void TFensterForm::fld_EtappeChange() {
    if (Creating) return;
    const TWaitCursor wait;
    FormEtappe = fld_Etappe->IntValue();
    strEt = QString::number(FormEtappe);
    EtappeChanged();
    ZeitFormatChanged();
}

// --- Status line and marks ---

void TFensterForm::ShowText(TZNTextPanel* field, const QString& text) {
    field->SetCaption(MLText(text));
    field->updateGeometry();
    field->repaint(); // so that the text appears even while the window is busy
}

void TFensterForm::ShowInStatusLine(const QString& text) {
    statusLine_->show();
    ShowText(stf_Hint, text);
}

void TFensterForm::CheckEingabe(QWidget* control) {
    if (IsEditLeer(control)) Marks.SetFehler(control, "Eingabe fehlt");
}

void TFensterForm::CheckControls() {
    AbortOnUnreadableInput(this);
}
