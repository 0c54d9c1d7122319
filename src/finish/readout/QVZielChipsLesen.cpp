#include "finish/readout/QVZielChipsLesen.h"

#include "data/rules/cards/FormerCards.h"
#include "finish/cards/MeasuredTime.h"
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
    SetListInfo({.LabelId = TicketLabelId, .Size = {1150, 680}});
    LastCard = AddControl<TLastCardPanel>(TopPanel, "LastCard");
    TopPanel->Items->setStretchFactor(LastCard, 1);
    TopPanel->show();
    BuildDeviceControls();
    fld_NotfallModus =
        AddCheckbox(AddGroup(tbReportLeft, "gb_NotfallModus", "Notfall-Modus"), "fld_NotfallModus",
                    "Notfall-Modus aktiv", "Notfall-Modus starten bei Netzwerk-Unterbrechung");
    fld_NotfallModus->OnClick = [this] { fld_NotfallModusClick(); };
    Tickets.TeilnStDB = [this]() -> TKarteiTable& { return ticketTables_.value().TeilnSt; };
    Tickets.OnPrintError = [this](const QString& text) { WriteMessage(ErrorMark + text); };
    Tickets.OnSetUp = [this] {
        // Stores the settings at once, so that a crash doesn't lose them.
        RunQuietly(this, [this] { FormSettings.Write(GetReportIniDateiName()); });
        FocusGrid(); // otherwise a stray key could change a setting
        PrintDueTicketSheets();
    };
    retryTimer_.setSingleShot(true); // the pause counts from the end of a try
    Connect(&retryTimer_, &QTimer::timeout, this, [this] { StoreCardsAndPrintDueTickets(true); });
}

// --- Beginning and ending ---

void TQVZielChipsLesenForm::InitStatusLine() {
    ReportStatusLine->InitLayout({CSLed, stf_Geaendert, sep_Geaendert, stf_Hint});
}

void TQVZielChipsLesenForm::AfterVisible() {
    TLogForm::AfterVisible();
    Guarded([this] { AktWK()->CheckChipOptions(FormIcon, true); });
    queue_.emplace(*AktWK());
    queue_->OnStored = [this](const TStoredCard& card, TCardTables& db) {
        HandleStoredCard(card, db);
    };
    queue_->OnWaiting = [this](auto& card, const QString& error) {
        ReportCardNotStoredYet(card, error);
    };
    queue_->OnNotfall = [this](auto& card) { ReportCardIsInNotfallLog(card); };
    queue_->OnFormerCards = [this](int count, const QDateTime& last) {
        WriteMessage(NoticeMark + MLText("Chips von einem anderen Tag bleiben in der Log-Datei:") +
                     QString(" %1 (%2)").arg(count).arg(MomentText(last)));
    };
    if (const TOutcome outcome = queue_->RecoverWaitingCards(); !outcome)
        WriteMessage(ErrorMark + outcome.Error);
    if (const auto count = queue_->WaitingChipNrs().size(); count > 0) {
        WriteMessage(NoticeMark + MLText("Chips aus der Log-Datei, die noch zu speichern sind:") +
                     ' ' + QString::number(count));
    }
    (void)RunUnattended(LockWait, [&] {
        if (IsRaceOver(*AktWK(), QDateTime::currentDateTime())) {
            WriteMessage(ErrorMark + RaceNotTodayText(*AktWK()));
        }
    });
    QString former;
    (void)RunUnattended(LockWait, [&] { former = CardsFromEarlierDaysText(*AktWK()); });
    if (!former.isEmpty()) {
        WriteMessage(ErrorMark + former);
        WriteMessage(Indent + CardsFromEarlierDaysAdvice());
    }
    StoreCardsAndPrintDueTickets(true);
    // Starts the reader first, since Tickets.Start() may wait in a dialog.
    Guarded([this] { InitCardSource(); });
    Tickets.Start();
    FocusGrid();
}

bool TQVZielChipsLesenForm::ConfirmClose() {
    const QScopedValueRollback ending(isProgramClosing_, true);
    return TLogForm::ConfirmClose();
}

void TQVZielChipsLesenForm::CloseQuery(bool& canClose) {
    StoreCardsAndPrintDueTickets(true);
    QString warning;
    if (!IncomingCards().empty()) {
        warning = "Einige Chips stehen in keiner Log-Datei und gehen verloren.";
    } else if (queue_ && !queue_->WaitingChipNrs().isEmpty()) {
        warning = "Einige Chips stehen erst in der Log-Datei. Sie werden gespeichert, wenn dieses "
                  "Fenster wieder geoeffnet wird.";
    } else if (IsReading()) {
        warning = "Dieses Fenster ist online. Danach werden hier keine Chips mehr eingelesen.";
    }
    const char* question =
        isProgramClosing_ ? "Das Programm trotzdem beenden?" : "Das Fenster trotzdem schliessen?";
    canClose = warning.isEmpty() ||
               FrageNein(this, FormCaption, MLText(warning) + '\n' + MLText(question));
    if (canClose) Tickets.AskAndPrintOrDiscard(canClose);
}

void TQVZielChipsLesenForm::BeforeClose() {
    RunQuietly(this, [this] { StopCardSource(); });
    StoreCardsAndPrintDueTickets(false); // cards that came during the questions
    TLogForm::BeforeClose();
}

// Frees the objects that use the competition, which may be closed before the window is deleted.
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
    if (message.As<TChipReadMsg>()) StoreCardsAndPrintDueTickets(false);
    if (message.As<TChipErrorMsg>() && ChipTreiber) HandleChipTreiberError();
}

void TQVZielChipsLesenForm::StoreCardsAndPrintDueTickets(bool retriesFailedCards) {
    if (!queue_) return;
    std::vector<TBaseControlCard>& cards = IncomingCards();
    const std::size_t before = cards.size();
    if (before > 0) lastChipNr_ = cards.back().ChipNr;
    const TOutcome logged = queue_->MoveToLogAndQueue(cards);
    if (cards.size() < before) AcknowledgeCards(static_cast<int>(before - cards.size()));
    queue_->StoreWaitingCards(retriesFailedCards);
    UpdateLogError(logged ? QString() : MLText("Log-Datei:") + ' ' + logged.Error);
    ShowWaitingChipsAndScheduleRetry();
    TCardQueue::RunUnlessFolderHangs([this] { PrintDueTicketSheets(); });
}

void TQVZielChipsLesenForm::ShowWaitingChipsAndScheduleRetry() {
    QList<int> chipNrs = queue_->WaitingChipNrs();
    if (!logError_.isEmpty()) {
        for (const TBaseControlCard& card : IncomingCards()) chipNrs += card.ChipNr;
    }
    LastCard->ShowWaitingChips(chipNrs, logError_.isEmpty() ? queue_->LastError() : logError_);
    const bool isWaiting = !chipNrs.isEmpty();
    if (queue_->HasBrieflyLockedCard()) {
        retryTimer_.start(ShortInterval);
    } else if (isWaiting ? !retryTimer_.isActive() : queue_->HasRunnersToLog()) {
        retryTimer_.start(RetryInterval);
    }
}

void TQVZielChipsLesenForm::HandleStoredCard(const TStoredCard& card, TCardTables& db) {
    if (!card.IsOutdated) Tickets.Add(card.IdNr, card.Laeufer);
    const bool isInOrder = card.NCKen == Wertung::OK && !card.IsReserve;
    if (!isInOrder) SystemBeep(Beep::Warning);
    // Shows only the last card. If a card is stored late, another runner is at the reader by now.
    const bool isLast = card.ChipNr == lastChipNr_;
    // Shows only the card's number at first, since reading the runner from the tables may fail.
    if (isLast) LastCard->Show(card, MLText("Chipnr") + ' ' + QString::number(card.ChipNr), {});
    AssignMeasuredTime(db, card);
    const TRunnerTimes times = WriteCardLines(ReportWriter, card, db, Formats());
    const TTimeWarnings doubts = TimeWarnings(card, db, times);
    for (const QString& text : doubts.Lines) WriteMessage(Indent + text);
    if (!doubts.Short.isEmpty() && isInOrder) SystemBeep(Beep::Warning);
    for (const QString& text : clockCheck_.CheckNextCard(card)) WriteMessage(NoticeMark + text);
    ScrollToNewestLine();
    if (!isLast) return;
    const QString other = OtherRunnerText(card, db, Formats());
    const QString runner = other.isEmpty()
                               ? RunnerText(db, Formats())
                               : MLText("Einen anderen Lauf mit diesem Chip hat:") + ' ' + other;
    LastCard->Show(card, runner, times.Einzelzeit.RptText(), doubts.Short);
}

void TQVZielChipsLesenForm::ReportCardNotStoredYet(const TBaseControlCard& card,
                                                   const QString& error) {
    WriteChipLine(ReportWriter, card.ChipNr, card.LeseZeit, ErrorMark + MLText("wartet"));
    WriteMessage(Indent + error);
    LastCard->Show(TLastCardPanel::Attention,
                   MLText("Chip wartet:") + ' ' + QString::number(card.ChipNr),
                   MLText("Er steht in der Log-Datei und wird spaeter gespeichert."));
    SystemBeep(Beep::Warning);
}

void TQVZielChipsLesenForm::ReportCardIsInNotfallLog(const TBaseControlCard& card) {
    WriteChipLine(ReportWriter, card.ChipNr, card.LeseZeit, MLText("in der Notfall-Logdatei"));
    ScrollToNewestLine();
    LastCard->Show(TLastCardPanel::Attention,
                   MLText("Notfall-Modus") + ": " + QString::number(card.ChipNr),
                   MLText("in der Notfall-Logdatei"));
}

void TQVZielChipsLesenForm::UpdateLogError(const QString& error) {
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
    StoreCardsAndPrintDueTickets(true);
}

void TQVZielChipsLesenForm::ShowStatus(const QString& text) {
    stf_Geaendert->SetCaption(GetTimeText());
    ShowStatusHint(text);
}

// --- Tickets ---

bool TQVZielChipsLesenForm::ReadLabelLayout() {
    return LoadSplitTicketLayout(*this, [this] { return TLogForm::ReadLabelLayout(); });
}

void TQVZielChipsLesenForm::SaveLayoutGeneral() {
    ReportWriter.SaveGeneralSettings();
    SaveSplitTicketLayoutId(*this);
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
    WriteSplitTicket(*LabelPrintout, LabelLayout, idNr, ticketTables_.value(), Formats());
}

void TQVZielChipsLesenForm::DoLabels() {
    Tickets.Print();
    CloseTables();
}

// Closes the tables afterwards: files that are open when the network fails stay unusable.
void TQVZielChipsLesenForm::PrintDueTicketSheets() {
    if (!queue_ || queue_->IsNotfallModus || Closing || IsDoingLabels) return;
    if (dynamic_cast<TZNLabelPrintDlgForm*>(QApplication::activeModalWidget())) return;
    const TOutcome outcome = Tickets.PrintDueSheetsUnattended();
    CloseTables();
    const QString error =
        outcome ? QString() : MLText("Schnellwertung nicht gedruckt:") + ' ' + outcome.Error;
    if (std::exchange(printError_, error) != error && !outcome) WriteMessage(ErrorMark + error);
}
