/*
 * Reads the cards in a Daze unit's memory and stores them in a chip log. The template holds the
 * common course: the OK button reads the status, then the memory, and the cards pass from the
 * driver's ControlcardListe to StoreBackupCards. The two subclasses supply how the memory is read
 * and how the unit is named. SetTargetLog has to be called before a reading, because ReadAndStore
 * dereferences ChipLogDB.
 */
#include "finish/stations/OLChipDazeStationenAuslesenDlg.h"

#include "chips/driver/StationMessages.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"

#include <QMouseEvent>

template <class SettingsDialog>
TDazeAuslesenForm<SettingsDialog>::TDazeAuslesenForm(QWidget* owner, const char* name,
                                                     const QString& caption)
    : SettingsDialog(owner, name) {
    this->setWindowTitle(caption);
    TurnCancelIntoClose(*this);
}

template <class SettingsDialog>
void TDazeAuslesenForm<SettingsDialog>::SetTargetLog(const TKarteiTable& chipLogDB) {
    ChipLogDB = &chipLogDB;
    AppendToCaption(*this, this->FormCaption, "Chips");
}

template <class SettingsDialog>
QString TDazeAuslesenForm<SettingsDialog>::DeviceText() const {
    return MLText("Daze-Geraet") + "  " + UnitIdText();
}

template <class SettingsDialog>
QStringList TDazeAuslesenForm<SettingsDialog>::DeviceLines() const {
    return {DeviceText()};
}

template <class SettingsDialog>
void TDazeAuslesenForm<SettingsDialog>::btn_OKClick() {
    this->ResetFehler();
    if (IsBusy() || !this->IsDeviceChosenOrBeep()) return;
    this->ReadAndShowStatus();

    const TWaitCursor wait;
    this->IsReading = true;
    // An abort during the reading ends in Guarded, so the lines below still run and release the
    // dialog.
    Guarded([this] { ReadAndStore(); });
    this->pb_Status->StopAnimation();
    ProcessMessages(); // delivers a posted driver error while IsReading is still true
    this->IsReading = false;
    this->EnableControls();
    this->btn_OK->setFocus();
}

template <class SettingsDialog>
void TDazeAuslesenForm<SettingsDialog>::ReadAndStore() {
    TDazeTreiber& treiber = *this->ChipTreiber;
    int unusable = 0;
    this->RunWithDevice("Lese_CS", [&] {
        SendMsg(this->Owner(), TStationReadBeginsMsg());
        // Cards left in the list from earlier would be stored as if they came from this memory.
        treiber.ControlcardListe.clear();
        treiber.ShowProgress = true;
        ChipAnzComputed = 0;
        this->pb_Status->setValue(0);
        unusable = ReadBackupAndCountUnusable();
    });
    // The exchange leaves the driver's list empty, so these cards can't turn up again in a later
    // reading.
    StoreBackupCards(*this, *this->pb_Status, *ChipLogDB,
                     std::exchange(treiber.ControlcardListe, {}), unusable);
}

template <class SettingsDialog>
void TDazeAuslesenForm<SettingsDialog>::HandleMessage(TZNMessage& message) {
    if (!message.As<TChipProgressMsg>()) return SettingsDialog::HandleMessage(message);
    this->pb_Status->setValue(++ChipAnzComputed);
    this->pb_Status->SetStatusText(CountText("Lese_CS", ChipAnzComputed));
}

// The template's members are defined in this source file, so each settings dialog used as a base
// needs an instantiation here. Without it, the linker wouldn't find them.
template class TDazeAuslesenForm<TDazeSetMTRDlgForm>;
template class TDazeAuslesenForm<TDazeSetEcuDlgForm>;

// --- MTR ---

TOLChipDazeStationenAuslesenForm::TOLChipDazeStationenAuslesenForm(QWidget* owner)
    : TDazeAuslesenForm(owner, "OLChipDazeStationenAuslesenForm", "Daze MTR auslesen") {}

int TOLChipDazeStationenAuslesenForm::ReadBackupAndCountUnusable() {
    const TDazeStatus& status = ChipTreiber->MTR4Status;
    // Both ends count: packages 101 to 150 are 50 entries. The bar then runs to 100, with its
    // second half left for storing. If the driver delivers 47 cards, 3 entries are reported as
    // unusable.
    const int expected = status.RecentPackage - status.OldestPackage + 1;
    pb_Status->setRange(0, std::max(1, 2 * expected));
    ChipTreiber->ReadMTR4Backup();
    return std::max(0, expected - static_cast<int>(ChipTreiber->ControlcardListe.size()));
}

QString TOLChipDazeStationenAuslesenForm::UnitIdText() const {
    return fld_GeraetNr->text();
}

// --- ECU and MTR5 ---

namespace {

// Calls a function when a control is clicked with Ctrl, Alt and the right button.
class THiddenClick : public QObject {
public:
    // The filter is a child of the control and is deleted with it, so the creator needn't keep the
    // pointer.
    THiddenClick(QWidget* control, std::function<void()> click)
        : QObject(control), click_(std::move(click)) {
        control->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* e) final {
        if (e->type() != QEvent::MouseButtonRelease) return false;
        const auto* const mouse = static_cast<QMouseEvent*>(e);
        // The modifiers must match exactly: with Shift held as well, nothing happens.
        if (mouse->button() == Qt::RightButton &&
            mouse->modifiers() == (Qt::ControlModifier | Qt::AltModifier)) {
            Guarded(click_);
        }
        // False lets the control handle the click as usual, even after the function was called.
        return false;
    }

    std::function<void()> click_;
};

} // namespace

TOLChipDazetagStationenAuslesenForm::TOLChipDazetagStationenAuslesenForm(QWidget* owner)
    : TDazeAuslesenForm(owner, "OLChipDazetagStationenAuslesenForm", "Daze ECU/MTR5 auslesen") {
    new THiddenClick(CSLed, [this] { FillDialogForScreenshots(); });
}

int TOLChipDazetagStationenAuslesenForm::ReadBackupAndCountUnusable() {
    if (!ChipTreiber->DazetagCheckDeviceTyp()) {
        WriteStatus({});
        ShowFehlerAbort(this, "Hier koennen nur ECU oder MTR5 verwendet werden!");
    }
    // No number of entries is computed for these units, so the bar is animated instead of filled,
    // and 0 is returned for the unusable ones.
    pb_Status->StartAnimation();
    ChipTreiber->ReadDazetagBackup();
    return 0;
}

QString TOLChipDazetagStationenAuslesenForm::UnitIdText() const {
    return fld_Typ->text() + ' ' + fld_CodeNr->text() + "  " + fld_GeraetNr->text();
}

// Fills the dialog with sample data, for pictures in instructions.
void TOLChipDazetagStationenAuslesenForm::FillDialogForScreenshots() {
    constexpr int Cards = 15;
    // Sample data must not overwrite the display of a running reading.
    if (IsBusy()) return;
    TDazeStatus sample;
    sample.Typ = "ECU";
    sample.MTRId = 12345;
    sample.CodeNr = DazeCode::Reader;
    sample.OldestPackage = 1;
    sample.RecentPackage = Cards;
    sample.CurrentTime = QDateTime::currentDateTime();
    ShowStatus(sample);
    pb_Status->setRange(0, 10);
    pb_Status->setValue(9);
    pb_Status->SetStatusText(CountText("Anzahl verarbeitete Chips", Cards));
}
