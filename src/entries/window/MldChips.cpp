// The chip reader at the entry desk, and finding runners by their chips.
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

constexpr int SettingsImage = 7;  // of imlNCButtons
constexpr int TypingTimeout = 2000; // milliseconds since the last key; a card waits for who types
constexpr auto NextChipHint = "Naechster Teilnehmer ohne Chip";

bool IsDaze() {
    return AktWK() && AktWK()->ChipSystem == TChipSystem::Daze;
}

// Nothing has been typed in the cell of that field.
bool IsUntouched(IGridEditor* editor, const TField& field) {
    return !editor || (editor->Validate() && VarEqual(editor->EditValue(), field.Value()));
}

} // namespace

// --- The reader ---

void TQVMldTeilnehmerForm::BuildChipSystem() {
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
    Connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        if (isAncestorOf(now)) typingDeadline_.setRemainingTime(TypingTimeout);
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
    ShowHint();
}

// That its plug is pulled the driver tells itself. What can't be started then may be another
// device, or not ready yet: the reader is still wanted.
void TQVMldTeilnehmerForm::HandleDeviceChange(const QString& name, bool came) {
    if (!IsComPortName(name)) return;
    const bool isWanted = CSActive && !isChipBusy_ && !ChipTreiber->IsPortOpen();
    if (isWanted && came) ChipTreiber->aktDeviceName = name;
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

// Whoever has gone on from a runner's name to his card's number waits for it, and so does who has
// only chosen a runner.
bool TQVMldTeilnehmerForm::IsTyping() const {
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
    // A Daze card comes again and again while it lies on the reader.
    if (IsDaze() && cards.back().ChipNr == ChipReading.LetzteChipNr) return;
    // While a question is open the runner isn't free for another card, nor while somebody is
    // typing: what he types on would reach the next runner. The reader then gives no signal, and
    // people put the card in once more. Whoever has gone to another field doesn't see at once where
    // he is now.
    const bool wasInField = dynamic_cast<const QLineEdit*>(focusWidget()) && !IsChipNrFocused();
    if (IsTyping() || isChipBusy_ || PostPressed || QApplication::activeModalWidget() ||
        !CanFillLaeufer()) {
        return SystemBeep();
    }
    ChipReading.LetzteChipNr = cards.back().ChipNr;
    const QPointer<QWidget> self = this;
    isChipBusy_ = true;
    Guarded([this] { SetGelesenenChip(); });
    if (!self) return;
    isChipBusy_ = false;
    tvTeilnSt->setFocus();
    // The next one's name is what people type behind a card, but a year isn't his card's number.
    const bool isAtName = tvTeilnSt->FocusedColumn() == &tvTeilnSt->Column(TeilnSt::Name);
    if (wasInField && !isAtName) tvTeilnSt->HoldTyping();
}

void TQVMldTeilnehmerForm::SetGelesenenChip() {
    tvTeilnSt->Column(TeilnSt::ChipNr).SetVisible(true);
    const bool wasEdited = IsDetailEdited();
    EditRecord(TeilnStDB); // reads him again: another PC may have given him a chip
    const bool twoChips = tvTeilnSt->Column(TeilnSt::ChipNrBck).Visible();
    const TChipField platz = FindChipField(TeilnStDB, twoChips);
    if (!platz.Field) {
        if (!wasEdited) TeilnStDB.Cancel();
        ChipTreiber->SetSignal(true);
        return ShowMeldung(
            this, FormCaption,
            "Vorhandene Chipnummern koennen nicht von der Lesestation ueberschrieben werden.");
    }
    // His own chip once more replaces nothing.
    const QVariant former = TeilnStDB.FieldByName(TeilnSt::ChipNr).Value();
    ChipReading.OrgChipNr = former == ChipReading.LetzteChipNr ? QVariant() : former;
    tvTeilnSt->FocusColumn(&tvTeilnSt->Column(platz.Field));
    TeilnStDB.FieldByName(platz.Field).SetValue(ChipReading.LetzteChipNr);
    ChipTreiber->SetSignal(true);
    QString who = QString::number(ChipReading.LetzteChipNr) + ": " + RunnerAndTeamText(TeilnStDB);
    if (platz.HasAllChips) {
        TeilnStDB.Post();
        if (const QString paid = BezahltChangeText(WorkDB); !paid.isEmpty()) who += "    " + paid;
        FocusNextLaeufer();
    }
    WriteHint(who); // the list shows the next one by now
}

// Goes to the runner who gets the next card: the next one in the grid, or behind the last one the
// first runner of the next team.
void TQVMldTeilnehmerForm::FocusNextLaeufer() {
    if (const int next = tvTeilnSt->FocusedRow() + 1; next < tvTeilnSt->RowCount()) {
        const TField& name = TeilnStDB.FieldByName(TeilnSt::Name);
        const bool isNamed = !IsNoName(name.Value());
        tvTeilnSt->FocusRow(next);
        if (tvTeilnSt->IsFocusedRecordReplaced() ||
            !TeilnStDB.FieldByName(TeilnSt::ChipNr).IsNull())
            return;
        FocusChipNr();
        // Who types each name before its card goes on with the next one's, as behind a typed
        // number.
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
    tvTeilnSt->HoldTyping(); // the names of the former team may still have to be typed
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
    const bool isHis = tvTeilnSt->FocusedValue(TeilnSt::ChipNr) == chipNr;
    if (FocusLaeuferWithChip(chipNr, !isHis)) return;
    if (isHis && IsOnlyChipHolder(TeilnStDB)) return FocusChipNr();
    ShowMeldung(this, "Chip suchen", "Chip nicht gefunden");
    fld_ChipSuchen->setFocus();
}

void TQVMldTeilnehmerForm::miNextChipClick() {
    // Enter has gone on to the next one's name. He may be without a chip, too.
    const bool isAsked = TeilnStGrid->isAncestorOf(focusWidget()) &&
                         tvTeilnSt->FocusedColumn() == &tvTeilnSt->Column(TeilnSt::ChipNr);
    if (!isAsked && FocusChipInTeam({}, tvTeilnSt->FocusedRow())) return;
    if (FocusLaeuferWithChip({}, false)) return;
    ShowMeldung(this, NextChipHint, "Kein weiterer Teilnehmer ohne Chip gefunden");
}

void TQVMldTeilnehmerForm::tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled) {
    if (e->key() == Qt::Key_F8 && View() == vwTeiln) {
        handled = true;
        return FocusLaeufer();
    }
    if (e->key() != Qt::Key_F12) return TBaseWorkForm::tvWorkGridDBEditKeyDown(e, handled);
    handled = View() == vwTeiln && miNextChip->isEnabled();
    if (handled) miNextChipClick();
}

bool TQVMldTeilnehmerForm::FocusLaeuferWithChip(const QVariant& chipNr, bool fromStart) {
    if (!fromStart && FocusChipInTeam(chipNr, tvTeilnSt->FocusedRow() + 1)) return true;
    const QSet<int> teams = TeamsWithChip(TeilnStDB, chipNr);
    const auto goTo = [&](TGridRecord team) {
        if (team == TGridRecord::None || !IsTeamSearched(team, chipNr) ||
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
    // The team may be in a closed group.
    return fromStart && std::ranges::any_of(teams, [&](int idNr) {
               return goTo(tvWorkGridDB->FindRecord(Teiln::IdNr, idNr));
           });
}

// In a vacant place nobody waits for a chip.
bool TQVMldTeilnehmerForm::IsTeamSearched(TGridRecord team, const QVariant& chipNr) const {
    return !chipNr.isNull() || tvWorkGridDB->Value(team, Teiln::ClubNr) != VakantClubNr;
}

bool TQVMldTeilnehmerForm::FocusChipInTeam(const QVariant& chipNr, int firstRow) {
    if (BottomPanel->isHidden() || !IsTeamSearched(tvWorkGridDB->FocusedRecord(), chipNr))
        return false;
    // A team whose runners are gone has no focused row.
    for (int row = std::max(firstRow, 0); row < tvTeilnSt->RowCount(); ++row) {
        const QVariant his = tvTeilnSt->Value(tvTeilnSt->RecordAt(row), TeilnSt::ChipNr);
        if (his.isNull() != chipNr.isNull() || his.toInt() != chipNr.toInt()) continue;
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
