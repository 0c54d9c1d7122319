// The reader of the readout window: a SportIdent station or a Daze unit.
#include "chips/daze/DazeTreiber.h"
#include "chips/sportident/SITreiber.h"
#include "data/rules/XtraLNr.h"
#include "finish/protocol/ChipHolders.h"
#include "finish/readout/QVZielChipsLesen.h"
#include "framework/controls/ZNButtons.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/system/System.h"

static constexpr std::pair<int, const char*> DazeReaders[]{
    {DazeTyp::Leser250, "Lesegeraet 250"},
    {DazeTyp::MTR, "MTR"},
    {DazeTyp::Dazetag, "ECU/MTR5"},
};
// Milliseconds. A Daze card that is read again within this time is still lying on the reader.
static constexpr int LyingPause = 5000;

void TQVZielChipsLesenForm::BuildDeviceControls() {
    gb_CSDevice = new TGeraetGroup("CS", "Geraet");
    tbReportLeft->Items->insertWidget(0, gb_CSDevice);
    gb_CSDevice->OnStop = [this] { ShowOffline({}); };
    gb_CSDevice->OnRestart = [this] { ConnectCSDevice(true); };

    fld_DazeTyp = Named("fld_DazeTyp", new TZNCombobox);
    gb_CSDevice->Items->insertWidget(0, fld_DazeTyp);
    for (const auto& [typ, name] : DazeReaders) fld_DazeTyp->addItem(name, typ);
    fld_DazeTyp->setVisible(AktWK()->ChipSystem == TChipSystem::Daze);
    fld_DazeTyp->OnChange = [this] {
        if (DazeTreiber()->dazeTyp == fld_DazeTyp->currentData().toInt()) return;
        gb_CSDevice->Stop();
        ApplyDazeTyp();
    };
    FormSettings.Bind(fld_DazeTyp, "DazeDevice");

    CSLed = Named("CSLed", new TZNCSLed(ReportStatusLine));
    CSLed->OnClick = [this] { ConnectCSDevice(true); };
}

void TQVZielChipsLesenForm::TranslateForm() {
    TLogForm::TranslateForm();
    fld_DazeTyp->setItemText(0, MLText(DazeReaders[0].second));
}

TDazeTreiber* TQVZielChipsLesenForm::DazeTreiber() const {
    return dynamic_cast<TDazeTreiber*>(ChipTreiber.get());
}

// --- As the source of cards ---

// Chooses a free device: another window may be using the one that this window had last time.
void TQVZielChipsLesenForm::InitCardSource() {
    ChipTreiber =
        CreateChipTreiber(AktWK()->ChipSystem,
                          {.Owner = this, .IniDateiName = GetReportIniDateiName(), .Led = CSLed});
    ChipTreiber->KeepQuiet = true;
    gb_CSDevice->SetTreiber(ChipTreiber.get());
    ChipTreiber->OnDeviceArrival = [this](const QString& name) { HandleDeviceChange(name, true); };
    ChipTreiber->OnDeviceRemoved = [this](const QString& name) { HandleDeviceChange(name, false); };
    ApplyDazeTyp();
    gb_CSDevice->ShowDriverBaud();
    gb_CSDevice->FillDeviceList();
    ChipTreiber->FindFreeDevice(*gb_CSDevice->fld_Device);
    ConnectCSDevice(true);
}

bool TQVZielChipsLesenForm::IsReading() const {
    return ChipTreiber && ChipTreiber->IsPortOpen();
}

void TQVZielChipsLesenForm::StopCardSource() {
    if (!ChipTreiber) return;
    ChipTreiber->ClosePort();
    gb_CSDevice->ApplyChosenBaud();
    ChipTreiber->WriteToIni();
}

std::vector<TBaseControlCard>& TQVZielChipsLesenForm::IncomingCards() {
    if (!ChipTreiber) return noCards_;
    if (DazeTreiber()) DiscardRepeatedCards();
    return ChipTreiber->ControlcardListe;
}

// Confirms the card in the reader. If another card has arrived meanwhile, confirms nothing, since
// the new card isn't in a log yet.
void TQVZielChipsLesenForm::AcknowledgeCards(int count) {
    checkedCards_ -= std::min<std::size_t>(checkedCards_, count);
    ChipTreiber->SetSignal(false); // processes received data, and may add a card
    if (IncomingCards().empty()) ChipTreiber->SetSignal(true);
}

// If a card stays on a Daze reader, it is read again and again.
void TQVZielChipsLesenForm::DiscardRepeatedCards() {
    std::vector<TBaseControlCard>& cards = ChipTreiber->ControlcardListe;
    while (checkedCards_ < cards.size()) {
        const TBaseControlCard& card = cards[checkedCards_];
        const bool isSame = std::exchange(LetzteECardNr, card.ChipNr) == card.ChipNr;
        const qint64 pause = std::exchange(lastSeen_, card.LeseZeit).msecsTo(card.LeseZeit);
        if (isSame && pause < LyingPause) {
            cards.erase(cards.begin() + std::ptrdiff_t(checkedCards_));
        } else {
            ++checkedCards_;
        }
    }
}

// --- Connecting ---

void TQVZielChipsLesenForm::ConnectCSDevice(bool byUser) {
    if (!ChipTreiber || isConnecting_) return; // events are processed while the device is queried
    const QString device = gb_CSDevice->fld_Device->currentText();
    setWindowTitle(device.isEmpty() ? FormCaption : FormCaption + " - " + device);
    FormTitleText->setText(windowTitle());
    RegisterWindow();
    if (!gb_CSDevice->HasDevice()) {
        ChipTreiber->ClosePort();
        ShowOffline(MLText("Kein Geraet angeschlossen"));
        if (byUser) ShowFehler(this, "Kein Geraet angeschlossen");
        return;
    }
    const QPointer<QWidget> self = this;
    isConnecting_ = true;
    QString error;
    const auto connect = [&] { // shows no message box unless the user has asked for the connection
        if (byUser) return Guarded([this] { CheckStation(); });
        const TOutcome outcome = RunUnattended({}, [this] { CheckStation(); });
        error = outcome.Error;
        return outcome.Ok;
    };
    const bool isOnline = connect();
    if (!self || !ChipTreiber) return;
    isConnecting_ = false;
    if (!isOnline) {
        const ChipFehler code = std::exchange(ChipTreiber->LastErrorCode, ChipFehler::NoError);
        ChipTreiber->ClosePort();
        return ShowOffline(error.isEmpty() ? ChipTreiber->GetChipFehlerText(code) : error);
    }
    ShowStatus("Online");
    if (LastCard->fld_Verdict->Caption().isEmpty() ||
        LastCard->fld_Verdict->Caption() == MLText("Offline")) {
        LastCard->Show(Qt::white, MLText("Bereit zum Einlesen"));
    }
}

void TQVZielChipsLesenForm::CheckStation() {
    gb_CSDevice->PreparePort();
    ChipTreiber->StartLeseStation();
    if (DazeTreiber()) {
        if (DazeTreiber()->DazetagCheckDeviceTyp()) return;
        ShowFehlerAbort(this, "Hier koennen nur ECU oder MTR5 verwendet werden!");
    }
    auto& treiber = static_cast<TSITreiber&>(*ChipTreiber);
    treiber.CheckAutosend();
    TPostenDaten daten;
    treiber.ReadPostenDaten(daten);
    if (daten.wPeriod.ModeId == SIMode::Readout) return treiber.SaveProvenDevice();
    treiber.ClosePort();
    ShowFehlerAbort(this, "Diese Station ist keine Lesestation.");
}

void TQVZielChipsLesenForm::ShowOffline(const QString& reason) {
    ShowStatus(reason.isEmpty() ? "Offline" : reason);
    LastCard->Show(TLastCardPanel::Bad, MLText("Offline"), reason);
}

void TQVZielChipsLesenForm::ApplyDazeTyp() {
    if (!DazeTreiber()) return;
    DazeTreiber()->SetLeseGeraet(fld_DazeTyp->currentData().toInt());
    queue_->ReadsDazetags = DazeTreiber()->dazeTyp == DazeTyp::Dazetag;
}

// Connects only to a device that was just plugged in: the others may belong to other windows.
void TQVZielChipsLesenForm::HandleDeviceChange(const QString& name, bool wasAdded) {
    if (!IsComPortName(name)) return;
    const bool takesIt = wasAdded && !ChipTreiber->IsPortOpen() && !isConnecting_;
    if (takesIt) ChipTreiber->aktDeviceName = name;
    gb_CSDevice->FillDeviceList();
    if (takesIt) ConnectCSDevice(false);
}

// Names the card's runner, so that he can be called back if he has pulled out his card too early.
QString TQVZielChipsLesenForm::ChipAndHolderText(int chipNr) {
    QString text = MLText("Chip") + ' ' + QString::number(chipNr);
    (void)RunUnattended(LockWait, [&] {
        const TChipHolders holders(*AktWK());
        if (const std::optional<TRaceTeamRunner> holder = holders.FindByChipNr(chipNr)) {
            text += QString(", %1-%2 %3 %4")
                        .arg(holder->Staffel->StartNr.toString(), LegText(holder->Laeufer->LNr),
                             holder->Laeufer->Name, holder->Staffel->Staffel);
        }
    });
    return text;
}

// The reader stays connected if a card was only pulled out too early.
void TQVZielChipsLesenForm::HandleChipTreiberError() {
    if (isConnecting_) return;
    const ChipFehler code = std::exchange(ChipTreiber->LastErrorCode, ChipFehler::NoError);
    if (code == ChipFehler::NoError) return;
    const QString text = ChipTreiber->GetChipFehlerText(code);
    const int chipNr = std::exchange(ChipTreiber->LastErrorChipNr, 0);
    const QString card = chipNr > 0 ? ChipAndHolderText(chipNr) : QString();
    WriteMessage(ErrorMark + (card.isEmpty() ? text : text + ": " + card));
    SystemBeep(Beep::Error);
    if (!ChipTreiber->IsPortOpen()) return ShowOffline(text);
    const QString advice = MLText("Chip nochmals einlesen!");
    LastCard->Show(TLastCardPanel::Bad, MLText("Lesefehler"),
                   card.isEmpty() ? advice : card + ".   " + advice);
    if (DazeTreiber()) DazeTreiber()->DoIdle();
}
