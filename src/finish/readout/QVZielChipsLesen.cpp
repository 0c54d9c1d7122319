#include "finish/readout/QVZielChipsLesen.h"

#include "data/rules/cards/FormerCards.h"
#include "finish/cards/TakenTime.h"
#include "finish/readout/CardLines.h"
#include "finish/readout/SplitTicket.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/MomentText.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/system/System.h"
#include "reports/labels/ZNLabelPrintDlg.h"

using namespace std::chrono_literals;

static constexpr std::chrono::milliseconds RetryInterval = 2s, ShortInterval = 100ms;

TQVZielChipsLesenForm::TQVZielChipsLesenForm(QWidget* owner)
    : TQVZielChipsLesenForm(owner, "QVZielChipsLesenForm",
                            {.Title = "Chips einlesen", .ReportId = 5010001, .Help = 5010}) {}

TQVZielChipsLesenForm::TQVZielChipsLesenForm(QWidget* owner, const char* name,
                                             const TListInfo& info)
    : TLogForm(owner, name, info) {
    Describe({.LabelId = TicketLabelId, .Size = {1150, 680}});
    LastCard = AddControl<TLastCardPanel>(TopPanel, "LastCard");
    TopPanel->Items->setStretchFactor(LastCard, 1);
    TopPanel->show();
    BuildDeviceSettings();
    fld_NotfallModus =
        AddCheckbox(AddGroup(tbReportLeft, "gb_NotfallModus", "Notfall-Modus"), "fld_NotfallModus",
                    "Notfall-Modus aktiv", "Notfall-Modus starten bei Netzwerk-Unterbrechung");
    fld_NotfallModus->OnClick = [this] { fld_NotfallModusClick(); };
    Tickets.TeilnStDB = [this]() -> TKarteiTable& { return ticketTables_.value().TeilnSt; };
    Tickets.OnRefused = [this](const QString& text) { WriteMessage(ErrorMark + text); };
    Tickets.OnSetUp = [this] {
        // At once: after a crash the runners get their tickets as before.
        RunQuietly(this, [this] { FormSettings.Write(GetReportIniDateiName()); });
        FocusGrid(); // in a list a stray key would change the settings
        PrintTickets();
    };
    retryTimer_.setSingleShot(true); // the pause counts from the end of a try
    Connect(&retryTimer_, &QTimer::timeout, this, [this] { TakeOver(true); });
}

// --- Beginning and ending ---

void TQVZielChipsLesenForm::InitStatusLine() {
    ReportStatusLine->InitLayout({CSLed, stf_Geaendert, sep_Geaendert, stf_Hint});
}

// The device comes first: cards are read behind the dialog of the tickets.
void TQVZielChipsLesenForm::AfterVisible() {
    TLogForm::AfterVisible();
    Guarded([this] { AktWK()->CheckChipOptions(FormIcon, true); });
    queue_.emplace(*AktWK());
    queue_->OnStored = [this](const TStoredCard& card, TCardTables& db) { CardStored(card, db); };
    queue_->OnWaiting = [this](auto& card, const QString& error) { CardWaits(card, error); };
    queue_->OnNotfall = [this](auto& card) { CardInNotfallLog(card); };
    queue_->OnFormer = [this](int count, const QDateTime& last) {
        WriteMessage(NoticeMark + MLText("Chips von einem anderen Tag bleiben in der Log-Datei:") +
                     QString(" %1 (%2)").arg(count).arg(MomentText(last)));
    };
    if (const TOutcome outcome = queue_->Recover(); !outcome)
        WriteMessage(ErrorMark + outcome.Error);
    if (const auto count = queue_->WaitingChipNrs().size(); count > 0) {
        WriteMessage(NoticeMark + MLText("Chips aus der Log-Datei, die noch zu speichern sind:") +
                     ' ' + QString::number(count));
    }
    (void)RunUnattended(LockWait, [&] {
        if (IsRaceOver(*AktWK(), QDateTime::currentDateTime())) {
            WriteMessage(ErrorMark + OtherDateText(*AktWK()));
        }
    });
    QString former;
    (void)RunUnattended(LockWait, [&] { former = FormerCardsText(*AktWK()); });
    if (!former.isEmpty()) {
        WriteMessage(ErrorMark + former);
        WriteMessage(Indent + FormerCardsWayOut());
    }
    TakeOver(true);
    Guarded([this] { StartSource(); });
    Tickets.Start();
    FocusGrid();
}

bool TQVZielChipsLesenForm::AskClose() {
    const QScopedValueRollback ending(endsProgram_, true);
    return TLogForm::AskClose();
}

void TQVZielChipsLesenForm::CloseQuery(bool& canClose) {
    TakeOver(true);
    QString warning;
    if (!Incoming().empty()) {
        warning = "Einige Chips stehen in keiner Log-Datei und gehen verloren.";
    } else if (queue_ && !queue_->WaitingChipNrs().isEmpty()) {
        warning = "Einige Chips stehen erst in der Log-Datei. Sie werden gespeichert, wenn dieses "
                  "Fenster wieder geoeffnet wird.";
    } else if (IsReading()) {
        warning = "Dieses Fenster ist online. Danach werden hier keine Chips mehr eingelesen.";
    }
    const char* question =
        endsProgram_ ? "Das Programm trotzdem beenden?" : "Das Fenster trotzdem schliessen?";
    canClose = (warning.isEmpty() ||
                FrageNein(this, FormCaption, MLText(warning) + '\n' + MLText(question))) &&
               Tickets.AskClose();
}

void TQVZielChipsLesenForm::BeforeClose() {
    RunQuietly(this, [this] { StopSource(); });
    TakeOver(false); // what has come during the questions
    TLogForm::BeforeClose();
}

// The competition may end before the window is deleted.
void TQVZielChipsLesenForm::FreeObjects() {
    retryTimer_.stop();
    queue_.reset();
    ticketTables_.reset();
    gb_CSDevice->SetTreiber(nullptr);
    ChipTreiber.reset();
    TLogForm::FreeObjects();
}

// --- Cards ---

void TQVZielChipsLesenForm::HandleMessage(TZNMessage& message) {
    TLogForm::HandleMessage(message);
    if (message.As<TChipReadMsg>()) TakeOver(false);
    if (message.As<TChipErrorMsg>() && ChipTreiber) ChipTreiberError();
}

void TQVZielChipsLesenForm::TakeOver(bool again) {
    if (!queue_) return;
    std::vector<TBaseControlCard>& cards = Incoming();
    const std::size_t before = cards.size();
    if (before > 0) lastChipNr_ = cards.back().ChipNr;
    const TOutcome logged = queue_->Log(cards);
    if (cards.size() < before) Confirm(static_cast<int>(before - cards.size()));
    queue_->Store(again);
    ShowLogFailure(logged ? QString() : MLText("Log-Datei:") + ' ' + logged.Error);
    ShowWaiting();
    TCardQueue::WithFolder([this] { PrintTickets(); });
}

void TQVZielChipsLesenForm::ShowWaiting() {
    QList<int> chipNrs = queue_->WaitingChipNrs();
    if (!logError_.isEmpty()) {
        for (const TBaseControlCard& card : Incoming()) chipNrs += card.ChipNr;
    }
    LastCard->ShowWaiting(chipNrs, logError_.isEmpty() ? queue_->LastError() : logError_);
    const bool isWaiting = !chipNrs.isEmpty();
    if (queue_->IsHeldUpShortly()) {
        retryTimer_.start(ShortInterval);
    } else if (isWaiting ? !retryTimer_.isActive() : queue_->IsLogBehind()) {
        retryTimer_.start(RetryInterval);
    }
}

void TQVZielChipsLesenForm::CardStored(const TStoredCard& card, TCardTables& db) {
    if (!card.IsOutdated) Tickets.Add(card.IdNr, card.Laeufer);
    const bool isInOrder = card.NCKen == Wertung::OK && !card.IsReserve;
    if (!isInOrder) SystemBeep(Beep::Warning);
    // One that has waited must not be taken for that of the runner who stands there now.
    const bool isLast = card.ChipNr == lastChipNr_;
    // First without its runner, who may be out of reach again.
    if (isLast) LastCard->Show(card, MLText("Chipnr") + ' ' + QString::number(card.ChipNr), {});
    TakeTimeOfCard(db, card);
    const TRunnerTimes times = WriteCardLines(ReportWriter, card, db, Style());
    const TTimeDoubts doubts = TimeDoubts(card, db, times);
    for (const QString& text : doubts.Lines) WriteMessage(Indent + text);
    if (!doubts.Short.isEmpty() && isInOrder) SystemBeep(Beep::Warning);
    for (const QString& text : clocks_.Note(card)) WriteMessage(NoticeMark + text);
    ShowNewest();
    if (!isLast) return;
    const QString other = OtherRunnerText(card, db, Style());
    const QString runner = other.isEmpty()
                               ? RunnerText(db, Style())
                               : MLText("Einen anderen Lauf mit diesem Chip hat:") + ' ' + other;
    LastCard->Show(card, runner, times.Einzelzeit.RptText(), doubts.Short);
}

void TQVZielChipsLesenForm::CardWaits(const TBaseControlCard& card, const QString& error) {
    WriteChipLine(ReportWriter, card.ChipNr, card.LeseZeit, ErrorMark + MLText("wartet"));
    WriteMessage(Indent + error);
    LastCard->Show(TLastCardPanel::Attention,
                   MLText("Chip wartet:") + ' ' + QString::number(card.ChipNr),
                   MLText("Er steht in der Log-Datei und wird spaeter gespeichert."));
    SystemBeep(Beep::Warning);
}

void TQVZielChipsLesenForm::CardInNotfallLog(const TBaseControlCard& card) {
    WriteChipLine(ReportWriter, card.ChipNr, card.LeseZeit, MLText("in der Notfall-Logdatei"));
    ShowNewest();
    LastCard->Show(TLastCardPanel::Attention,
                   MLText("Notfall-Modus") + ": " + QString::number(card.ChipNr),
                   MLText("in der Notfall-Logdatei"));
}

void TQVZielChipsLesenForm::ShowLogFailure(const QString& error) {
    const QString told = std::exchange(logError_, error);
    if (error.isEmpty()) return;
    LastCard->Show(TLastCardPanel::Bad, MLText("Chip NICHT gespeichert!"), error);
    if (error == told) return;
    WriteMessage(ErrorMark + error);
    SystemBeep(Beep::Error);
}

void TQVZielChipsLesenForm::fld_NotfallModusClick() {
    if (!queue_) return fld_NotfallModus->setChecked(false);
    const bool isOn = queue_->IsNotfallModus = fld_NotfallModus->isChecked();
    const QString text = MLText(isOn ? "Notfall-Modus aktiv" : "Notfall-Modus beendet");
    const QString advice = MLText("Die Notfall-Logdatei muss unter Log-Dateien eingelesen werden.");
    WriteMessage(NoticeMark + text + ". " + advice);
    LastCard->Show(TLastCardPanel::Attention, text, advice);
    TakeOver(true);
}

void TQVZielChipsLesenForm::ShowStatus(const QString& text) {
    stf_Geaendert->SetCaption(GetTimeText());
    ShowStatusHint(text);
}

// --- Tickets ---

bool TQVZielChipsLesenForm::ReadLabelLayout() {
    return ReadSplitTicketLayout(*this, [this] { return TLogForm::ReadLabelLayout(); });
}

void TQVZielChipsLesenForm::SaveLayoutGeneral() {
    ReportWriter.SaveGeneralSettings();
    SaveSplitTicketLayout(*this);
}

void TQVZielChipsLesenForm::DefineLabelFields() {
    TLogForm::DefineLabelFields();
    DefineSplitTicketFields(LabelLayout);
}

void TQVZielChipsLesenForm::OpenTables() {
    ticketTables_.emplace(*AktWK());
}

void TQVZielChipsLesenForm::CloseTables() {
    ticketTables_.reset();
}

void TQVZielChipsLesenForm::WriteLabelFields(int idNr) {
    LabelPrintout->WriteFeld(WKTitel, Feld::Wettkampf);
    WriteSplitTicket(*LabelPrintout, LabelLayout, idNr, ticketTables_.value(), Style());
}

void TQVZielChipsLesenForm::DoLabels() {
    Tickets.Print();
    CloseTables();
}

// Tables that stayed open would keep the files of a broken connection.
void TQVZielChipsLesenForm::PrintTickets() {
    if (!queue_ || queue_->IsNotfallModus || Closing || IsDoingLabels) return;
    if (dynamic_cast<TZNLabelPrintDlgForm*>(QApplication::activeModalWidget()))
        return; // no sheet yet
    const TOutcome outcome = Tickets.PrintDueUnattended();
    CloseTables();
    const QString error =
        outcome ? QString() : MLText("Schnellwertung nicht gedruckt:") + ' ' + outcome.Error;
    if (std::exchange(printError_, error) != error && !outcome) WriteMessage(ErrorMark + error);
}
