#include "online/server/QVSpMonOnlineServer.h"

#include "finish/ZielImages.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBTables.h"
#include "online/controls/Funkposten.h"
#include "platform/system/System.h"

namespace {

using namespace std::chrono_literals;

constexpr std::size_t BatchSize = 25; // punches in a transaction
// How long punches are collected for one transaction, which takes 60 ms on a slow disk.
constexpr auto GatheringTime = 500ms;
constexpr auto OneLockWait = 100ms;     // for a single punch; short, since several may be locked
constexpr auto LastLockWait = 2000ms;   // for the last attempt before closing
constexpr auto TimeForFailures = 200ms; // for all failing punches in one attempt

constexpr TListenerGroup::TKind Server{
    .Section = "SpeakerServer",
    .DefaultPort = 10000,
    .IsEnciphered = true,
    .Caption = "Server",
    .StartHint = "Server manuell starten",
    .StopHint = "Server anhalten",
    .Started = "Server gestartet",
    .Stopped = "Server angehalten",
    .NotStarted = "Speaker-Server konnte nicht gestartet werden.",
};

} // namespace

TQVSpMonOnlineServerForm::TQVSpMonOnlineServerForm(QWidget* owner)
    : TOnlineMonitorForm(owner, "QVSpMonOnlineServerForm",
                         {.Title = "Online-Monitor Server", .ReportId = 6050001, .Help = 6050},
                         {.TransferCaption = "Online-Transfer (extern)",
                          .NoReceiver = "- Nicht verwendet -",
                          .PunchesHint = "Anzahl Stempel gesamt",
                          .ReceiverPort = ForwardingPort}),
      intake_(*AktWK()),
      forwarding_(*AktWK(), [this](const QByteArray& record, TRecordSender::TStateHandler report) {
          gb_Transfer->Send(record, std::move(report));
      }) {
    gb_Settings->SetCaption("Zeitnahme");
    // Adds a separate label, since a check box can't wrap its caption.
    auto* const row = new QHBoxLayout;
    gb_Settings->Items->addLayout(row);
    fld_CalcZielzeit = AddCheckbox(row, "fld_CalcZielzeit", {});
    fld_CalcZielzeit->setEnabled(false);
    auto* const caption = new TZNLabel("Zielstempel als offizielle Zielzeit");
    caption->setWordWrap(true);
    row->addWidget(caption, 1);
    btn_CSCfg =
        AddPushButton(gb_Settings, "btn_CSCfg", "Chip-System",
                      "Die Einstellungen fuer die Zeitnahme aendern", [this] { btn_CSCfgClick(); });
    miSpPunchDBExtSend =
        AddMenuItem(gb_Transfer, "miSpPunchDBExtSend", "Erneut senden", "Stempel erneut senden",
                    ZielImage(TZielImage::Send), [this] { miSpPunchDBExtSendClick(); });

    AddListenerGroup(Server);
    gb_Listener->Listener.OnPunch = [this](const TOnlineStempelRec& punch) { Receive(punch); };
    gb_Listener->Listener.UnstoredCount = [this] { return OnlineStempelListe.size(); };
    insert_.setSingleShot(true);
    Connect(&insert_, &QTimer::timeout, this, [this] { InsertPunches(); });

    forwarding_.Queue.OnFailed = [this](const QByteArray&, const std::set<int>& idNrs) {
        HandleForwardingFailure(idNrs);
    };
    forwarding_.Queue.OnDone = [this] {
        isCounted_ = isResending_ = false;
        loggedUnforwarded_.clear();
    };
    gb_Transfer->OnTested = [this](bool ok) {
        isCounted_ = false;
        if (ok) SaveAllSettings();
    };
}

// --- Life cycle ---

void TQVSpMonOnlineServerForm::OpenTables() {
    intake_.Close();
    intake_.ReadAdditionalChips();
}

void TQVSpMonOnlineServerForm::DoRefresh() {
    TOnlineMonitorForm::DoRefresh();
    fld_CalcZielzeit->setChecked(IsRadioFinishOfficial(AktWK()->ChipOptions));
    Guarded([this] { OpenTables(); });
    CountSpPunches();
}

void TQVSpMonOnlineServerForm::AfterVisible() {
    TOnlineMonitorForm::AfterVisible();
    Guarded([this] { gb_Listener->Start(); });
    if (HasReceiver()) Guarded([this] { gb_Transfer->ApplyReceiverAndTest(false); });
    CheckZielFunkposten();
}

void TQVSpMonOnlineServerForm::BeforeClose() {
    TOnlineMonitorForm::BeforeClose();
    OnlineStempelListe.clear();
    forwarding_.Close();
    intake_.Close();
}

void TQVSpMonOnlineServerForm::btn_CSCfgClick() {
    AktWK()->EditChipOptions(this, btn_CSCfg, false, false);
    DoRefresh();
    CheckZielFunkposten();
}

void TQVSpMonOnlineServerForm::CheckZielFunkposten() {
    if (!IsRadioFinishOfficial(AktWK()->ChipOptions)) return;
    TKarteiTable spKatDB(AktWK()->aktWKVerz, SpKat::Table);
    OpenTable(spKatDB);
    if (std::ranges::count(ReadOpTypRows(spKatDB), OpTyp::Finish, &TOpTypRow::opTyp) > 0) return;
    ShowFehler(this, "Keine Funkposten fuer das Ziel gefunden.");
    SendMsg(MainForm(), TOpenFunkpostenMsg());
}

// --- Storing punches ---

void TQVSpMonOnlineServerForm::Receive(const TOnlineStempelRec& punch) {
    OnlineStempelListe.push_back({punch});
    if (!isFailing_ && !insert_.isActive()) insert_.start(0);
}

void TQVSpMonOnlineServerForm::DoPeriodicWork() {
    fld_CalcZielzeit->setChecked(IsRadioFinishOfficial(AktWK()->ChipOptions));
    if (isFailing_) InsertPunches();
    if (!isCounted_ && !isFailing_) CountSpPunches();
    if (!HasReceiver() || gb_Transfer->IsEndedByUser()) return;
    if (!forwarding_.Queue.RestartRetryTimerIfDue()) return;
    forwarding_.Queue.ResendFailed();
    (void)RunUnattended(LockWait, [this] {
        forwarding_.QueueNewRowsOfOthers(stored_);
        stored_.clear();
    });
}

void TQVSpMonOnlineServerForm::InsertPunches() {
    if (OnlineStempelListe.empty()) return;
    if (isFailing_ || !Insert(0, std::min(OnlineStempelListe.size(), BatchSize), LockWait)) {
        InsertPunchesOneByOne();
    }
    if (!isFailing_) insert_.start(OnlineStempelListe.empty() ? GatheringTime : 0ms);
}

// If a punch can't be stored, for example because a user edits its team, only later punches of the
// same card have to wait.
void TQVSpMonOnlineServerForm::InsertPunchesOneByOne() {
    const QDeadlineTimer deadline(TimeForFailures + OneLockWait);
    QSet<int> heldChips;
    for (std::size_t i = 0; i < OnlineStempelListe.size() && !deadline.hasExpired();) {
        const TWaiting waiting = OnlineStempelListe[i];
        if (!heldChips.contains(waiting.Punch.ChipNr)) {
            const TOutcome outcome = Insert(i, 1, OneLockWait);
            if (outcome) continue;
            heldChips += waiting.Punch.ChipNr;
            if (!std::exchange(OnlineStempelListe[i].IsErrorLogged, true)) {
                ShowMsgLine("Nicht gespeichert, wird wiederholt:", waiting.Punch);
                ShowMsgLine(outcome.Error);
            }
        }
        ++i;
    }
    isFailing_ = !heldChips.isEmpty();
    ShowStatusHint(isFailing_ ? MLText("Nicht gespeichert, wird wiederholt:") + ' ' +
                                    QString::number(OnlineStempelListe.size())
                              : QString());
}

TOutcome TQVSpMonOnlineServerForm::Insert(std::size_t first, std::size_t count,
                                          std::chrono::milliseconds lockWait) {
    const auto begin = OnlineStempelListe.begin() + static_cast<std::ptrdiff_t>(first);
    const auto end = begin + static_cast<std::ptrdiff_t>(count);
    std::vector<TOnlineStempelRec> punches;
    for (auto each = begin; each != end; ++each) punches.push_back(each->Punch);

    std::deque<TReportFelder> lines; // of punches with a known runner
    std::vector<TPunchResult> results;
    intake_.HasReceiver = HasReceiver();
    const TOutcome outcome = RunUnattended(lockWait, [&] {
        results =
            intake_.Store(punches, [&](const auto& punch, const auto& result, const auto& dbs) {
                lines.push_back(BuildPunchLine(punch, result, dbs));
            });
    });
    if (results.empty()) return outcome;

    OnlineStempelListe.erase(begin, end);
    for (std::size_t i = 0; i < count; ++i) {
        if (results[i].Outcome >= TPunchResult::HasPunch) {
            lines.front().WriteList(TReportZeile::KeinSatz);
            lines.pop_front();
        }
        WriteOutcome(punches[i], results[i]);
        stored_.insert(results[i].IdNr);
        if (results[i].IsToForward && intake_.HasReceiver) forwarding_.Queue.Add(results[i].IdNr);
    }
    ScrollToNewestLine();
    isCounted_ = false;
    return {};
}

int TQVSpMonOnlineServerForm::StoreAndCountRemaining() {
    for (std::size_t before = SIZE_MAX; OnlineStempelListe.size() < before;) {
        before = OnlineStempelListe.size();
        if (before > 0 && !Insert(0, std::min(before, BatchSize), LastLockWait)) {
            InsertPunchesOneByOne();
        }
    }
    return static_cast<int>(OnlineStempelListe.size());
}

void TQVSpMonOnlineServerForm::ReportReceiveError(const QString& text) {
    ShowMsgLine(text);
}

void TQVSpMonOnlineServerForm::LogSilentPeer(const QString& text) {
    WriteMessage(NoticeMark + GetTimeText() + ' ' + text);
}

// --- The second receiver ---

void TQVSpMonOnlineServerForm::CountSpPunches() {
    isCounted_ = true; // if counting fails, the next punch repeats it
    (void)RunUnattended(LockWait, [this] {
        const auto [punches, notTransferred] = forwarding_.Count(HasReceiver());
        ShowCounts(punches, notTransferred);
    });
}

void TQVSpMonOnlineServerForm::miSpPunchDBExtSendClick() {
    if (!HasReceiver()) {
        ShowFehlerAbort(this, "Bitte definieren Sie den Empfaenger fuer den Transfer!");
    }
    const QPointer<QWidget> self = this;
    const std::optional<TResendChoice> choice = ExecPunchResendServerDlg(this);
    if (!self || !choice) return;
    forwarding_.Resend(*choice);
    isResending_ = !forwarding_.Queue.IsIdle();
}

// The queue sends failed punches again and again, so the log shows each failure only once.
void TQVSpMonOnlineServerForm::HandleForwardingFailure(const std::set<int>& idNrs) {
    isCounted_ = false;
    const bool isKnown = std::ranges::includes(std::exchange(loggedUnforwarded_, idNrs), idNrs);
    if (!std::exchange(isResending_, false)) {
        if (!isKnown) ShowMsgLine("Fehler beim Senden");
        return;
    }
    SystemBeep(Beep::Error);
    WriteMessage(GetTimeText() + ' ' + ErrorMark + MLText("Fehler beim Senden") + ": " +
                 gb_Transfer->Servername());
    WriteMessage("        +++" + MLText("Abgebrochen mit Fehler") + ": " +
                 miSpPunchDBExtSend->text());
}
