#include "speaker/display/QVSpDisplay.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/DefaultFolders.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/ReportValues.h"
#include "platform/files/FileReplacement.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "speaker/display/DisplayListFile.h"

namespace {

constexpr int WindowCode = 6100;

QString EnsureDefaultListsVerz() {
    const QString folder = BackupDefaultVerz();
    QDir().mkpath(folder);
    return folder;
}

} // namespace

TQVSpDisplayForm::TQVSpDisplayForm(QWidget* owner) : TLegForm(owner, "QVSpDisplayForm", "Display") {
    setWindowTitle("Anzeigetafel");
    resize(900, 640);
    ShowsUpdates = false;
    IsPaused = true;
    StopAndSetUpdateInterval(Zeit::Sekunde);
    ClockTimer.setInterval(std::chrono::seconds(1));
    ClockTimer.setTimerType(Qt::PreciseTimer);
    Connect(&ClockTimer, &QTimer::timeout, this, [this] { ShowClock(); });

    fld_AuswPosten = AddControl<TZNCombobox>(TopPanel, "fld_AuswPosten");
    fld_AuswPosten->setToolTip("F6: Start  F7: Posten  F8: Ziel");
    fld_AuswPosten->OnChange = [this] { RefreshData(); };
    TopPanel->Items->addStretch(1);
    BuildButtons();
    BuildBoardGroup();
    BuildFilePanel();
    BuildGrid();
}

// --- Opening and closing ---

void TQVSpDisplayForm::InitForm() {
    TLegForm::InitForm();
    HelpContext = WindowCode;
}

void TQVSpDisplayForm::ReadSettings() {
    TLegForm::ReadSettings();
    const IniFile ini(FormIniDateiName);
    LastPostenIndex = ini.ReadInteger(objectName(), "DisplayControl", -1);
    const QString folder = ini.ReadString(DisplayDriverSection, "OutputFolder");
    fld_CSVVerz->SetVerz(folder.isEmpty() ? EnsureDefaultListsVerz() : folder);
    DLLName = ReadDisplayDLLName(FormIniDateiName);
    fld_DisplayDLLFilename->SetDateinameOrDocuments(DLLName);
}

void TQVSpDisplayForm::AfterCreate() {
    if (!Tables.HasTeamWithoutAK()) ShowFehlerAbort(Owner(), "Keine Staffeln eingegeben");
}

void TQVSpDisplayForm::AfterVisible() {
    ReplaceMissingOutputFolder();
    IsFirstDisplay = !IsOtherDisplayOpen();
    fld_CSVVerz->setEnabled(IsFirstDisplay);
    fld_DisplayDLLFilename->setEnabled(IsFirstDisplay);
    if (IsFirstDisplay) LoadDisplayDriver(this, DLLName);
    board_.Acquire(); // stays valid if another library is chosen
    TLegForm::AfterVisible();
}

// Doesn't check which windows are visible, because a minimised window is hidden.
bool TQVSpDisplayForm::IsOtherDisplayOpen() const {
    return std::ranges::any_of(QApplication::topLevelWidgets(), [this](const QWidget* window) {
        const auto* const other = dynamic_cast<const TQVSpDisplayForm*>(window);
        return other && other != this && other->board_.IsHeld();
    });
}

void TQVSpDisplayForm::ReplaceMissingOutputFolder() {
    if (fld_CSVVerz->Exists()) return;
    const QString folder = fld_CSVVerz->Verz();
    ShowMeldung(this, "Warnung", MLText(MissingFolderText(folder)) + ":\n" + ToSystemPath(folder));
    const QString parent = GetExistingVerz(folder);
    const bool isUsable = !parent.isEmpty() && !QDir(parent).isRoot();
    fld_CSVVerz->SetVerz(isUsable ? parent : EnsureDefaultListsVerz());
}

void TQVSpDisplayForm::BeforeClose() {
    TLegForm::BeforeClose();
    // Clears the clock, which would stand still if another window keeps the board open.
    if (BoardActive && ClockTimer.isActive()) {
        ClockTimer.stop();
        DisplayClearClock();
    }
    if (fld_Kat->text().isEmpty()) return;
    DisplayShowFinishedNumber(fld_Kat->text(), fld_LNr->text(), {});
}

void TQVSpDisplayForm::WriteSettings() {
    TLegForm::WriteSettings();
    IniFile ini(FormIniDateiName);
    ini.WriteInteger(objectName(), "DisplayControl", ChosenPointIndex());
    if (!IsFirstDisplay) return ini.Save();
    // The path of the shipped library isn't stored, because it changes with the program's folder.
    const QString library = DLLName == ShippedDisplayDLLName() ? QString() : DLLName;
    ini.WriteString(DisplayDriverSection, "OutputFolder", fld_CSVVerz->Verz());
    ini.WriteString(DisplayDriverSection, DisplayDLLKey, library);
    ini.Save();
    IniFile main(AppCfg().GetIniDateiName());
    main.WriteString(DisplayDriverSection, DisplayDLLKey, library);
    main.Save();
}

void TQVSpDisplayForm::FreeObjects() {
    BoardActive = false;
    ClockTimer.stop();
    board_.Release();
    TLegForm::FreeObjects();
}

void TQVSpDisplayForm::LoadChosenLibrary() {
    DLLName = fld_DisplayDLLFilename->Dateiname();
    SaveSettingsAtOnce();
    LoadDisplayDriver(this, DLLName);
}

// Saves before this window closes, since windows that open meanwhile read the chosen file names.
void TQVSpDisplayForm::SaveSettingsAtOnce() {
    FocusWorkGrid();
    Guarded([this] {
        FormSettings.Write(FormIniDateiName);
        WriteSettings();
    });
}

// --- The standings ---

int TQVSpDisplayForm::ChosenPointIndex() const {
    return fld_AuswPosten->count() > 0 ? fld_AuswPosten->currentIndex() : LastPostenIndex;
}

QString TQVSpDisplayForm::ShownPostenText() const {
    return fld_AuswPosten->itemText(standings_.Point);
}

TRaceScope TQVSpDisplayForm::ScopeToRead(int katNr) const {
    return {.KatNr = katNr, .IsProvisional = true, .NameLayout = fld_NameLayout->NameLayout()};
}

void TQVSpDisplayForm::Rebuild() {
    RefreshKatChoice();
    const int katNr = ChosenKatNr();
    const std::vector<TRaceControl> controls = Tables.ReadControlsWithoutZiel(katNr, ChosenLNr());
    Race = Tables.Read(ScopeToRead(katNr));
    standings_ = {
        Race, katNr, ChosenLNr(), ChosenPointIndex(), controls, fld_NotstartAmEnde->isChecked()};
    fld_AuswPosten->clear();
    fld_AuswPosten->addItems({MLText("Ziel"), MLText("Start")});
    for (const TRaceControl& control : controls) fld_AuswPosten->addItem(control.Text());
    fld_AuswPosten->setCurrentIndex(standings_.Point);
    grid_.Show(standings_.Rows);
    SetTitle(ChoiceText() + "  " + ShownPostenText());
    isRebuilt_ = true;
}

void TQVSpDisplayForm::Update() {
    if (ChosenPointIndex() != standings_.Point)
        return Rebuild(); // another point was chosen with a key
    Tables.Update(Race, ScopeToRead(standings_.Kat.KatNr));
    const int leader = standings_.KatAktLeader;
    isListDue_ |= standings_.Update(Race);
    // Restarts the board's clock if the leading time has changed.
    if (standings_.KatAktLeader != leader) KatzeitStarted = false;
    grid_.Show(standings_.Rows);
}

void TQVSpDisplayForm::HandleChangedRaceKats() {
    TLegForm::HandleChangedRaceKats();
    SetTitle(ChoiceText() + "  " + ShownPostenText());
    isRebuilt_ |= fld_Kat->text() != standings_.Kat.KatKurz; // the class was renamed
}

bool TQVSpDisplayForm::FormKeyDown(QKeyEvent* e) {
    static const QHash<int, int> points{
        {Qt::Key_F6, StartPoint}, {Qt::Key_F7, FirstControlPoint}, {Qt::Key_F8, FinishPoint}};
    if (!points.contains(e->key())) return TLegForm::FormKeyDown(e);
    if (points[e->key()] < fld_AuswPosten->count()) {
        fld_AuswPosten->setCurrentIndex(points[e->key()]);
        fld_AuswPosten->setFocus();
    } else {
        SystemBeep();
    }
    return true;
}

bool TQVSpDisplayForm::FindStartNr(int startNr) {
    const TGridRecord record = tvKat->FindRecord("StartNr", startNr);
    if (record != TGridRecord::None) tvKat->FocusRecord(record);
    return record != TGridRecord::None;
}

// --- The board ---

void TQVSpDisplayForm::ActivateDisplayBoard() {
    BoardActive = true;
    IsPaused = false;
    drawnGeneration_ = -1;
    SetBoardLed(true);
    KatzeitTimer.start();
    UpdateOrRebuild();
}

void TQVSpDisplayForm::DeactivateDisplayBoard() {
    IsPaused = true;
    UpdateTimer.stop();
    SetBoardLed(false);
    ClearBoardFields();
    if (!std::exchange(BoardActive, false)) DisplayClearDisplay(Mode());
}

void TQVSpDisplayForm::AfterUpdate() {
    const bool isRebuilt = std::exchange(isRebuilt_, false);
    const bool isNewBoard =
        BoardActive &&
        std::exchange(drawnGeneration_, DisplayDriverChangeCount()) != DisplayDriverChangeCount();
    if (isNewBoard) DisplayDrawDisplay(Mode());
    if (isRebuilt) ClearBoardFields();
    if (isRebuilt || isNewBoard) {
        ShowBoardDescription();
        isListDue_ = true;
        KatzeitStarted = false;
    }
    fld_AnzFertig->setText(QString::number(standings_.AnzFertig));
    DisplayShowFinishedNumber(fld_Kat->text(), fld_LNr->text(), fld_AnzFertig->text());
    ShowLeader();

    if (!BoardActive || !isListDue_) return;
    const QString fileName =
        GetListFileName(fld_CSVVerz->Verz(), standings_, ShownPostenText(), false);
    if (fileName.isEmpty()) return;
    const TOutcome written = WriteListFile(fileName);
    isListDue_ = !written;
    if (!written) return WriteHint(written.Error);
    DisplayShowCurrentList(fileName, Mode());
}

void TQVSpDisplayForm::ClearBoardFields() {
    for (TZNTextEdit* field :
         {fld_LeaderPlatz, fld_LeaderStartNr, fld_LeaderZeit, fld_LeaderName, fld_LeaderClub,
          fld_LeaderNat, fld_KatZeit, fld_KatZeitLNr, fld_KatZeitDiff, fld_AnzFertig}) {
        field->setText({});
    }
    if (!BoardActive) return;
    DisplayClearDisplay(Mode());
    DisplayShowFinishedNumber(fld_Kat->text(), fld_LNr->text(), {});
}

void TQVSpDisplayForm::ShowBoardDescription() {
    fld_Kat->setText(standings_.Kat.KatKurz);
    fld_LNr->setText(IntFeldToRptStr(standings_.aktLNr));
    if (!BoardActive) return;
    const bool isControl = standings_.Point >= FirstControlPoint;
    fld_Posten->setText(isControl ? MLText("Posten") + ' ' + ShownPostenText() : ShownPostenText());
    DisplayShowDescription(fld_Kat->text(), fld_LNr->text(), fld_Posten->text(), Mode());
}

void TQVSpDisplayForm::ShowLeader() {
    const TDisplayRow* const first = standings_.Leader();
    if (!first) return;
    fld_LeaderPlatz->setText(IntFeldToRptStr(first->Zeit.Pl));
    fld_LeaderStartNr->setText(IntFeldToRptStr(first->Team.StartNr));
    fld_LeaderZeit->setText(TimeFormatter().Time(first->Zeit.Wert));
    fld_LeaderName->setText(first->Runner.Name);
    fld_LeaderClub->setText(first->Team.Staffel);
    fld_LeaderNat->setText(first->Team.Nat);
    if (!BoardActive) return;
    DisplayShowLeadingRunner(fld_LeaderPlatz->text(), fld_LeaderStartNr->text(),
                             fld_LeaderZeit->text(), TimeFormatter().Time(first->Zeit.Diff),
                             first->Runner.Name, first->Team.Staffel, first->Team.Nat);
}

TOutcome TQVSpDisplayForm::WriteListFile(const QString& fileName) {
    return RunUnattended(LockWait, [&] {
        TFileReplacement file(fileName);
        file.Write(DisplayListContent(standings_, TimeFormatter()));
        file.Commit(false); // without flushing, since the next tick writes it again
    });
}

void TQVSpDisplayForm::ShowList() {
    const QString fileName =
        GetListFileName(fld_CSVVerz->Verz(), standings_, ShownPostenText(), true);
    const TOutcome written = fileName.isEmpty() ? TOutcome() : WriteListFile(fileName);
    if (!written) return ShowFehler(this, written.Error); // a hint would vanish at the next tick
    DisplayClearList(Mode());
    if (!fileName.isEmpty()) DisplayShowList(fileName, Mode());
}

// --- Clocks ---

void TQVSpDisplayForm::ShowClock() {
    const bool begins = !ClockTimer.isActive();
    if (begins) ClockTimer.start();
    fld_Clock->setText(ClockText());
    if (!BoardActive) return;
    if (!fld_ClockExtern->isChecked()) {
        DisplayShowClockTime(fld_Clock->text());
    } else if (begins) {
        DisplayStartClockTime(fld_Clock->text());
    }
}

// Replaces the clocks on the board when the user switches between the board's own and this PC's.
void TQVSpDisplayForm::RestartBoardClocks() {
    if (!BoardActive) return;
    if (std::exchange(KatzeitStarted, false)) DisplayStopRunnerTime();
    if (!ClockTimer.isActive()) return;
    DisplayClearClock();
    ClockTimer.stop();
    ShowClock();
}

void TQVSpDisplayForm::UpdateKatzeitClocks() {
    const auto katZeit = [this](int zeit) {
        return standings_.Kat.ElapsedGesamtzeit(zeit, standings_.Restart);
    };
    const int running = katZeit(CurrentWKZeit());
    const TRaceTexts::TClocks clocks =
        TimeFormatter().Clocks(running, katZeit(standings_.KatLegStartZ), standings_.KatAktLeader);
    ShowClocks(clocks);
    if (!BoardActive) return;
    if (!fld_ClockExtern->isChecked()) {
        DisplayShowRunnerTime(clocks.KatZeit, clocks.Diff);
    } else if (!std::exchange(KatzeitStarted, true)) {
        DisplayStartRunnerTime(TimeFormatter().Time(running),
                               clocks.HasDiff ? clocks.Diff : QString(), TimeFormatter().Format);
    }
}
