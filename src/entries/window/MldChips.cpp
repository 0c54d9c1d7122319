// The card reader in the entry window, and the search for runners by their cards.
#include "chips/daze/DazeTreiber.h"
#include "chips/sportident/SITreiber.h"
#include "data/rules/names/NoName.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/ChipEintrag.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridEditor.h"
#include "platform/system/System.h"

namespace {

constexpr int SettingsImage = 7;    // of imlNCButtons
constexpr int TypingTimeout = 2000; // ms after a key press, in which cards are rejected
constexpr auto NextChipHint = "Naechster Teilnehmer ohne Chip";

bool IsDaze() {
    return AktWK() && AktWK()->ChipSystem == TChipSystem::Daze;
}

// Returns whether the user has typed nothing into the field's cell.
bool IsUntouched(IGridEditor* editor, const TField& field) {
    return !editor || VarEqual(editor->EditValue(), field.Value());
}

} // namespace

// --- The reader ---

void TQVMldTeilnehmerForm::BuildChipSystemMenu() {
    const TControlImage chip{ImageModul().imlWorkMld, 5};
    miChipSystem = AddTitleItem("miChipSystem", "Chip-System",
                                "Chip-System\\\\nStarten, Einstellungen", SettingsImage);
    auto* menu = Named("smChipSystem", new TZNSubMenu(this));
    TZNGroupbox* group = AddGroup(menu->AddColumn(), "gb_ChipSystem", "Chip-System");
    miCSEinstellungen = AddMenuItem(
        group, "miCSEinstellungen", "Einstellungen", "Einstellungen fuer das Chip-System",
        {ImageModul().imlNCButtons, SettingsImage}, [this] { miCSEinstellungenClick(); });
    miCSStarten = AddMenuItem(group, "miCSStarten", "Starten", "Lesegeraet starten", chip,
                              [this] { StartChipSystem(); });
    miCSLesegeraet = AddMenuItem(group, "miCSLesegeraet", "Lesegeraet", {}, {},
                                 [this] { ChipTreiber->ShowDeviceInfo(); });
    fld_CSDevice = AddControl<TZNCombobox>(group, "fld_CSDevice");
    fld_CSDevice->OnChange = [=, this] {
        ChipTreiber->UpdateaktDevice(*fld_CSDevice);
        menu->hide();
        StartChipSystem();
    };
    miChipSystem->SetSubMenu(menu);

    CSLed = Named("CSLed", new TZNCSLed(WorkStatusLine));
    CSLed->setToolTip("Lesegeraet starten");
    CSLed->OnClick = [this] { StartChipSystem(); };
    Connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* focused) {
        if (isAncestorOf(focused)) typingDeadline_.setRemainingTime(TypingTimeout);
    });
}

void TQVMldTeilnehmerForm::CreateChipTreiber() {
    ChipTreiber = ::CreateChipTreiber(IsDaze() ? TChipSystem::Daze : TChipSystem::SportIdent,
                                      {.Owner = this,
                                       .IniDateiName = FormIniDateiName,
                                       .Led = CSLed,
                                       .dazeTyp = AppCfg().dazeLeseGeraet});
    ChipTreiber->OnDeviceArrival = [this](const QString& name) { HandleDeviceChange(name, true); };
    ChipTreiber->OnDeviceRemoved = [this](const QString& name) { HandleDeviceChange(name, false); };
}

void TQVMldTeilnehmerForm::UpdateChipDevices() {
    ChipTreiber->UpdateDeviceList(*fld_CSDevice, !IsDaze());
}

void TQVMldTeilnehmerForm::StartChipSystem() {
    if (isChipBusy_) return;
    CSActive = fld_CSDevice->currentIndex() >= 0;
    ChipTreiber->ClosePort();
    if (!CSActive) return ShowFehler(this, "Kein Chip-Geraet angeschlossen");
    const QPointer<QWidget> self = this;
    const bool isStarted = Guarded([this] { StartReader(); });
    if (self) CSActive = isStarted;
}

void TQVMldTeilnehmerForm::StartReader() {
    const QPointer<QWidget> self = this;
    const auto leave = qScopeGuard([&] {
        if (self) isChipBusy_ = false;
    });
    isChipBusy_ = true;
    ChipTreiber->InitComPort(fld_CSDevice->currentText());
    ChipTreiber->PresetComPort();
    ChipTreiber->StartLeseStation();
    if (auto* si = dynamic_cast<TSITreiber*>(ChipTreiber.get())) si->CheckAutosend();
    ShowDefaultHint();
}

// Called when a device is plugged in or removed. If the user has started the reader (CSActive) and
// its port isn't open, starts it again.
void TQVMldTeilnehmerForm::HandleDeviceChange(const QString& name, bool isConnected) {
    if (!IsComPortName(name)) return;
    const bool isWanted = CSActive && !isChipBusy_ && !ChipTreiber->IsPortOpen();
    if (isWanted && isConnected) ChipTreiber->aktDeviceName = name;
    UpdateChipDevices();
    if (!CSActive || isChipBusy_ || ChipTreiber->IsPortOpen() || fld_CSDevice->count() == 0) return;
    (void)RunUnattended({}, [this] { StartReader(); });
}

void TQVMldTeilnehmerForm::miCSEinstellungenClick() {
    const bool wasOpen = ChipTreiber->IsPortOpen();
    CSActive = false;
    ChipTreiber->ClosePort();
    AktWK()->EditChipOptions(this, miCSEinstellungen, true, true);
    if (auto* daze = dynamic_cast<TDazeTreiber*>(ChipTreiber.get())) {
        daze->SetLeseGeraet(AppCfg().dazeLeseGeraet);
    }
    UpdateChipDevices();
    if (!Geaendert()) RefreshData();
    if (wasOpen) StartChipSystem();
}

// --- A card has been read ---

void TQVMldTeilnehmerForm::HandleMessage(TZNMessage& message) {
    if (message.As<TChipReadMsg>()) return ProcessReadChip();
    TBaseWorkForm::HandleMessage(message);
}

bool TQVMldTeilnehmerForm::FormKeyDown(QKeyEvent* e) {
    typingDeadline_.setRemainingTime(TypingTimeout);
    return TBaseWorkForm::FormKeyDown(e);
}

bool TQVMldTeilnehmerForm::IsChipNrFocused() const {
    return TeilnStGrid->isAncestorOf(focusWidget()) &&
           tvTeilnSt->FocusedColumn() == &tvTeilnSt->Column(TeilnSt::ChipNr);
}

// Returns whether reading a card now would interrupt the user's typing. Choosing a runner isn't
// typing, nor is waiting in the card column after typing a name.
bool TQVMldTeilnehmerForm::WouldCardInterruptTyping() const {
    const bool isAtWork = !typingDeadline_.hasExpired();
    if (!TeilnStGrid->isAncestorOf(focusWidget())) {
        return dynamic_cast<const QLineEdit*>(focusWidget()) && (Geaendert() || isAtWork);
    }
    const auto isAwaited = [this] {
        return IsChipNrFocused() &&
               IsUntouched(tvTeilnSt->Editor(), TeilnStDB.FieldByName(TeilnSt::ChipNr));
    };
    return Geaendert() && isAtWork && !isAwaited();
}

void TQVMldTeilnehmerForm::ProcessReadChip() {
    const std::vector<TBaseControlCard> cards = std::exchange(ChipTreiber->ControlcardListe, {});
    if (cards.empty()) return;
    if (ChipTreiber->IsPortOpen()) ChipTreiber->ShowLED(ChipLSReady);
    // Ignores a Daze card that is read again and again while it lies on the reader.
    if (IsDaze() && cards.back().ChipNr == ChipReading.LetzteChipNr) return;
    // If the user is typing or a question is open, beeps and ignores the card: otherwise typed text
    // would get into the next runner's fields. The reader doesn't confirm the card, so people
    // insert it again.
    const bool wasInField = dynamic_cast<const QLineEdit*>(focusWidget()) && !IsChipNrFocused();
    if (WouldCardInterruptTyping() || isChipBusy_ || PostPressed ||
        QApplication::activeModalWidget() || !PrepareToFillLaeufer()) {
        return SystemBeep();
    }
    ChipReading.LetzteChipNr = cards.back().ChipNr;
    const QPointer<QWidget> self = this;
    isChipBusy_ = true;
    Guarded([this] { SetGelesenenChip(); });
    if (!self) return;
    isChipBusy_ = false;
    tvTeilnSt->setFocus();
    // If a text field had the focus when the card was read, the user may still be typing. So blocks
    // typing until he chooses a cell. Doesn't block the name column: after a card, users type the
    // next runner's name.
    const bool isAtName = tvTeilnSt->FocusedColumn() == &tvTeilnSt->Column(TeilnSt::Name);
    if (wasInField && !isAtName) tvTeilnSt->SetTypingBlocked();
}

void TQVMldTeilnehmerForm::SetGelesenenChip() {
    tvTeilnSt->Column(TeilnSt::ChipNr).SetVisible(true);
    const bool wasEdited = IsEditingDetail();
    EditRecordOrAbort(TeilnStDB); // another PC may have entered his card
    const bool twoChips = tvTeilnSt->Column(TeilnSt::ChipNrBck).Visible();
    const TChipField platz = FindFieldForNextChip(TeilnStDB, twoChips);
    if (!platz.Field) {
        if (!wasEdited) TeilnStDB.Cancel();
        ChipTreiber->SetSignal(true);
        return ShowMeldung(
            this, FormCaption,
            "Vorhandene Chipnummern koennen nicht von der Lesestation ueberschrieben werden.");
    }
    const QVariant former = TeilnStDB.FieldByName(TeilnSt::ChipNr).Value();
    ChipReading.OrgChipNr = former == ChipReading.LetzteChipNr ? QVariant() : former;
    tvTeilnSt->FocusColumn(&tvTeilnSt->Column(platz.Field));
    TeilnStDB.FieldByName(platz.Field).SetValue(ChipReading.LetzteChipNr);
    ChipTreiber->SetSignal(true);
    QString hint = QString::number(ChipReading.LetzteChipNr) + ": " + RunnerAndTeamText(TeilnStDB);
    if (platz.HasAllChips) {
        TeilnStDB.Post();
        if (const QString paid = BezahltChangeText(WorkDB); !paid.isEmpty()) hint += "    " + paid;
        FocusNextLaeufer();
    }
    WriteHint(hint); // the focus is on the next runner already
}

// The next card belongs to the next runner in the grid, or else to the first one of the next team.
void TQVMldTeilnehmerForm::FocusNextLaeufer() {
    if (const int next = tvTeilnSt->FocusedRow() + 1; next < tvTeilnSt->RowCount()) {
        const TField& name = TeilnStDB.FieldByName(TeilnSt::Name);
        const bool isNamed = !IsNoName(name.Value());
        tvTeilnSt->FocusRow(next);
        if (tvTeilnSt->IsFocusedRecordUnseen() || !TeilnStDB.FieldByName(TeilnSt::ChipNr).IsNull())
            return;
        FocusChipNr();
        // If the user types each name before its card, the next name gets the focus.
        if (isNamed && IsNoName(name.Value())) {
            tvTeilnSt->FocusColumn(&tvTeilnSt->Column(TeilnSt::Name));
        }
        return;
    }
    int row = tvWorkGridDB->FocusedRow() + 1;
    while (row < tvWorkGridDB->RowCount() && tvWorkGridDB->IsGroupRow(row)) ++row;
    if (row >= tvWorkGridDB->RowCount()) return;
    tvWorkGridDB->FocusRow(row);
    FocusChipNr();
    tvTeilnSt->SetTypingBlocked(); // the user may still be typing names of the former team
}

// --- Searching ---

void TQVMldTeilnehmerForm::SearchChip() {
    ClearFehler();
    bool isNumber = false;
    const int chipNr = fld_ChipSuchen->text().trimmed().toInt(&isNumber);
    if (!isNumber) {
        const bool isEmpty = fld_ChipSuchen->text().trimmed().isEmpty();
        SetFehler(fld_ChipSuchen, isEmpty ? "Eingabe fehlt" : "Chip nicht gefunden");
    }
    CheckFehler();
    const bool isFocusedRunner = tvTeilnSt->FocusedValue(TeilnSt::ChipNr) == chipNr;
    if (FocusLaeuferWithChip(chipNr, !isFocusedRunner)) return;
    if (isFocusedRunner && IsChipOnOneLegOnly(TeilnStDB)) return FocusChipNr();
    ShowMeldung(this, "Chip suchen", "Chip nicht gefunden");
    fld_ChipSuchen->setFocus();
}

void TQVMldTeilnehmerForm::FocusNextLaeuferWithoutChip() {
    // Begins with the focused runner, unless his card field has the focus: then the user wants to
    // skip him.
    const bool isAsked = TeilnStGrid->isAncestorOf(focusWidget()) &&
                         tvTeilnSt->FocusedColumn() == &tvTeilnSt->Column(TeilnSt::ChipNr);
    if (!isAsked && FocusChipInTeam({}, tvTeilnSt->FocusedRow())) return;
    if (FocusLaeuferWithChip({}, false)) return;
    ShowMeldung(this, NextChipHint, "Kein weiterer Teilnehmer ohne Chip gefunden");
}

void TQVMldTeilnehmerForm::tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled) {
    if (e->key() == Qt::Key_F8 && View() == vwTeiln) {
        handled = true;
        return SaveNewClubAndFocusLaeufer();
    }
    if (e->key() != Qt::Key_F12) return TBaseWorkForm::tvWorkGridDBEditKeyDown(e, handled);
    handled = View() == vwTeiln && miNextChip->isEnabled();
    if (handled) FocusNextLaeuferWithoutChip();
}

bool TQVMldTeilnehmerForm::FocusLaeuferWithChip(const QVariant& chipNr, bool fromStart) {
    if (!fromStart && FocusChipInTeam(chipNr, tvTeilnSt->FocusedRow() + 1)) return true;
    const QSet<int> teams = TeamsWithChip(TeilnStDB, chipNr);
    const auto goTo = [&](TGridRecord team) {
        if (team == TGridRecord::None || !IsTeamInChipSearch(team, chipNr) ||
            !teams.contains(tvWorkGridDB->Value(team, Teiln::IdNr).toInt())) {
            return false;
        }
        tvWorkGridDB->FocusRecord(team);
        ShowTeilnSt();
        return FocusChipInTeam(chipNr, 0);
    };
    for (int row = fromStart ? 0 : tvWorkGridDB->FocusedRow() + 1; row < tvWorkGridDB->RowCount();
         ++row) {
        if (goTo(tvWorkGridDB->RecordAt(row))) return true;
    }
    // Also searches teams in collapsed groups, which have no row.
    return fromStart && std::ranges::any_of(teams, [&](int idNr) {
               return goTo(tvWorkGridDB->FindRecord(Teiln::IdNr, idNr));
           });
}

// Returns whether a search for chipNr includes the team. A search for runners without a card (Null)
// skips vacant places.
bool TQVMldTeilnehmerForm::IsTeamInChipSearch(TGridRecord team, const QVariant& chipNr) const {
    return !chipNr.isNull() || tvWorkGridDB->Value(team, Teiln::ClubNr) != VakantClubNr;
}

bool TQVMldTeilnehmerForm::FocusChipInTeam(const QVariant& chipNr, int firstRow) {
    if (BottomPanel->isHidden() || !IsTeamInChipSearch(tvWorkGridDB->FocusedRecord(), chipNr))
        return false;
    // firstRow is -1 if no runner is focused.
    for (int row = std::max(firstRow, 0); row < tvTeilnSt->RowCount(); ++row) {
        const QVariant runnerChipNr = tvTeilnSt->Value(tvTeilnSt->RecordAt(row), TeilnSt::ChipNr);
        if (runnerChipNr.isNull() != chipNr.isNull() || runnerChipNr.toInt() != chipNr.toInt())
            continue;
        tvTeilnSt->FocusRow(row);
        FocusChipNr();
        return true;
    }
    return false;
}

void TQVMldTeilnehmerForm::FocusChipNr() {
    TZNGridColumn& column = tvTeilnSt->Column(TeilnSt::ChipNr);
    if (column.Visible()) tvTeilnSt->FocusColumn(&column);
    FocusDetails();
}
