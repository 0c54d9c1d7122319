/*
 * Keeps the punches of a live source in a local log and sends them to the server from there.
 * StorePunchesForSending puts them into log_, whose records leave through gb_Transfer, and OnPunch
 * reports the result as a line in the window. What can't be stored or sent is tried again in
 * DoPeriodicWork. A second log, extLog_, can be sent again beside the first. Other methods
 * determine the day and the type of a punch.
 */
#include "online/client/OLSpMonOnlineClientBase.h"

#include "chips/card/ControlCard.h"
#include "data/competition/ForeignLogs.h"
#include "data/rules/TableChanges.h"
#include "finish/ZielImages.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ProgramLocale.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ZNFileDlg.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"

namespace {

using namespace std::chrono_literals;

constexpr auto OpTypenAge = 5s;
constexpr int ClockFault = 2 * Zeit::Stunde; // tolerance for the clock of a control that sends live
const QString Extension = ".DAT";

} // namespace

TOLSpMonOnlineClientBaseForm::TOLSpMonOnlineClientBaseForm(QWidget* owner, const char* name,
                                                           const TListInfo& info)
    : TOnlineMonitorForm(owner, name, info,
                         {.TransferCaption = "Transfer (Online-Server)",
                          .NoReceiver = "- Bitte auswaehlen -",
                          .PunchesHint = "Anzahl Stempel in der Log-Datei"}),
      log_(SendFunction()) {
    gb_Transfer->btn_ConnectExt->setToolTip("Manuell verbinden zum Server");
    gb_Transfer->OnTested = [this](bool ok) { HandleServerTest(ok); };
    ConnectPunchLog(log_);
    log_.OnCounted = [this] { ShowCounts(log_.AnzPunches(), log_.AnzNotTransferred()); };
    BuildLogMenu();
}

void TOLSpMonOnlineClientBaseForm::BuildLogMenu() {
    miPunchLogDB = AddMenuItem(mnReportMenue, "miPunchLogDB", "Log-Datei", {},
                               ZielImage(TZielImage::Send), {});
    auto* const menu = Named("smPunchLogDB", new TZNSubMenu(this));
    QBoxLayout* const items = AddGroup(menu->AddColumn(), "", "Log-Datei")->Items;
    miPunchLogDBClear =
        AddMenuItem(items, "miPunchLogDBClear", "Loeschen", "Log-Datei loeschen",
                    ZielImage(TZielImage::Delete), [this] { miPunchLogDBClearClick(); });
    miPunchLogDBSend =
        AddMenuItem(items, "miPunchLogDBSend", "Erneut senden", "Log-Datei erneut senden",
                    ZielImage(TZielImage::Send), [this] { ResendPunchLog(); });
    miPunchLogDBSendExt = AddMenuItem(
        items, "miPunchLogDBSendExt", "Erneut senden (andere Log-Datei)", "Andere Log-Datei senden",
        ZielImage(TZielImage::Send), [this] { miPunchLogDBSendExtClick(); });
    miPunchLogDB->SetSubMenu(menu);
}

TTransferQueue::TSend TOLSpMonOnlineClientBaseForm::SendFunction() {
    // The lambda captures just this and looks up gb_Transfer when a record is sent. The
    // constructor calls SendFunction while log_ is still being built.
    return [this](const QByteArray& record, TRecordSender::TStateHandler report) {
        gb_Transfer->Send(record, std::move(report));
    };
}

void TOLSpMonOnlineClientBaseForm::ConnectPunchLog(TPunchLog& log) {
    log.OnPunch = [this](const TOnlineStempelRec& punch, bool isSent) {
        if (isSent) isServerMissing_ = false;
        WritePunchLogLine(punch, isSent ? "" : "Fehler beim Senden");
    };
    log.OnResendAborted = [this] { WriteMsgLogLine("Logdatei erneut senden wurde abgebrochen"); };
}

// --- Life cycle ---

void TOLSpMonOnlineClientBaseForm::CreateObjects() {
    IsDaze = AktWK()->ChipSystem == TChipSystem::Daze;
    AktWK()->CheckPunchLogDB(-1, log_.Table);
    aktExtLogDateiname = WithSlash(log_.Table.DatabaseName()) + log_.Table.TableName() + Extension;
}

void TOLSpMonOnlineClientBaseForm::OpenTables() {
    TOnlineMonitorForm::OpenTables();
    log_.Count();
    ReadOpTypen();
}

void TOLSpMonOnlineClientBaseForm::DoRefresh() {
    TOnlineMonitorForm::DoRefresh();
    Guarded([this] { OpenTables(); });
}

void TOLSpMonOnlineClientBaseForm::AfterVisible() {
    TOnlineMonitorForm::AfterVisible();
    // Starts receiving punches first. The code below may show a message box about a missing server,
    // and punches would have to wait until the user closes it.
    Guarded([this] { InitClient(); });
    const bool hasServer = !gb_Transfer->Servername().isEmpty();
    // Shows no message box if the server doesn't answer. After a crash, a message box would keep
    // the program from reopening its other windows.
    if (hasServer) {
        Guarded([this] { gb_Transfer->ApplyReceiverAndTest(false); });
    } else if (StartsSource) {
        Guarded([this] { gb_Transfer->ConnectExt(); });
    }
}

int TOLSpMonOnlineClientBaseForm::StoreAndCountRemaining() {
    Guarded([this] { ProcessPunches(); });
    return WaitingCount();
}

void TOLSpMonOnlineClientBaseForm::BeforeClose() {
    TOnlineMonitorForm::BeforeClose();
    // Set before the logs are closed, so that no new punch is stored in a closed log.
    DoNotReceive = true;
    log_.Close();
    if (extLog_) extLog_->Close();
}

void TOLSpMonOnlineClientBaseForm::DoPeriodicWork() {
    if (isStoreFailing_) ProcessPunches();
    // Closes the external log, so that its removable drive can be unplugged.
    if (extLog_ && extLog_->IsIdle()) extLog_->CloseUntilNeeded();
    if (extLog_ && extLog_->IsDone()) std::exchange(extLog_, {})->Close();
    // If the user has ended the transfer, storing and closing above go on, but nothing is sent
    // again below.
    if (gb_Transfer->IsEndedByUser()) return;
    // The timer is asked last, because asking restarts it when it is due. Asked first, it would be
    // used up with nothing to send.
    if ((log_.IsFailing() || isServerMissing_) && log_.RestartRetryTimerIfDue()) log_.SendUnsent();
    if (extLog_ && extLog_->RestartRetryTimerIfDue()) extLog_->ResendFailed();
}

// --- Punches ---

bool TOLSpMonOnlineClientBaseForm::StorePunchesForSending(
    std::span<const TOnlineStempelRec> punches) {
    std::vector<TOnlineStempelRec> withTime;
    // Punches without a time are dropped. If no others remain, this counts as success, as there is
    // nothing to repeat.
    std::ranges::copy_if(punches, std::back_inserter(withTime),
                         [](const auto& punch) { return punch.CodeZeit < Zeit::AlsNull; });
    if (withTime.empty()) return true;
    const TOutcome outcome = RunUnattended(LockWait, [&] { log_.StoreAndSend(withTime); });
    // Reports the first failure of a series, with the first punch of the batch as an example.
    // Repeated failures stay quiet until a success clears the status.
    if (!outcome && !isStoreFailing_) {
        WritePunchLogLine(withTime.front(), MLText("Datenbank-Fehler") + ": Punchlog.DAT");
        ShowStatusMsg(MLText("Nicht gespeichert, wird wiederholt:") + ' ' + outcome.Error);
    } else if (outcome && isStoreFailing_) {
        ShowStatusMsg({});
    }
    isStoreFailing_ = !outcome;
    return outcome.Ok;
}

// Returns a value below 0 if the control's clock is ahead.
static int TimeSince(int uhrzeit, const QDateTime& now) {
    // Adds the tolerance before the modulo and removes it after, so the result runs from -2 h to
    // just under 22 h. Example: now 0:30, punch 23:50: 0:30 - 23:50 + 2:00 = -21:20, plus 24:00 is
    // 2:40, minus 2:00 is 40 minutes ago. A punch at 10:05 seen at 10:00 gives -5 minutes.
    const int ago = TagesZeit(now.time()) - uhrzeit % Zeit::Tag + ClockFault;
    return (ago + Zeit::Tag) % Zeit::Tag - ClockFault;
}

bool TOLSpMonOnlineClientBaseForm::IsRecent(int uhrzeit) {
    // True from 2 hours ahead to 2 hours ago. A clock 3 hours ahead gives 21 hours ago and so
    // isn't recent.
    return TimeSince(uhrzeit, QDateTime::currentDateTime()) <= ClockFault;
}

void TOLSpMonOnlineClientBaseForm::CorrectPunchDay(TOnlineStempelRec& punch) {
    if (punch.CodeZeit < 0 || punch.CodeZeit >= Zeit::Keine) return;
    const QDateTime now = QDateTime::currentDateTime();
    if (const int hours = hours_.ReportNewHourOffset(punch.CodeNr, punch.CodeZeit, now)) {
        WriteMsgLogLine(
            MLText("Die Uhr dieses Postens oder die dieses PCs geht um ganze Stunden falsch:") +
            QString::asprintf(" %d (%+d h)", punch.CodeNr, hours));
    }
    // Zeit counts hundredths of a second, so times 10 gives milliseconds. Example: on Tuesday at
    // 0:30, a punch of 23:50 was 40 minutes ago, so day is Monday. A time of 25:00 seen on Tuesday
    // at 1:00 gives Tuesday, and 25 / 24 = 1 day back is Monday for CodeTag.
    const QDate day = now.addMSecs(-qint64(TimeSince(punch.CodeZeit, now)) * 10).date();
    // The weekday from whose midnight CodeZeit counts. Daze units may send times above 24 hours, so
    // this day may be before that of the punch.
    const int tag = WochenTag(day.addDays(-punch.CodeZeit / Zeit::Tag));
    if (punch.CodeTag == tag) return;
    if (punch.CodeTag >= 0) {
        // An old punch may really be from another day, for example when it was sent late, so its
        // day is kept. Once a recent punch has shown that the control's date is wrong, its older
        // ones are corrected too.
        if (!IsRecent(punch.CodeZeit) && !wrongDates_.contains(punch.CodeNr)) return;
        // CodeTag is 0 for Sunday, Qt::Sunday is 7.
        const int claimed = punch.CodeTag % 7 == 0 ? Qt::Sunday : punch.CodeTag % 7;
        LogWrongDateOnce(punch.CodeNr, ProgramLocale().standaloneDayName(claimed));
    }
    punch.CodeTag = tag;
}

void TOLSpMonOnlineClientBaseForm::LogWrongDateOnce(int codeNr, const QString& date) {
    // The set also tells CorrectPunchDay to distrust the dates of this control from now on.
    if (wrongDates_.contains(codeNr)) return;
    wrongDates_ += codeNr;
    WriteMsgLogLine(MLText("Die Uhr dieses Postens hat ein falsches Datum:") +
                    QString(" %1 (%2)").arg(codeNr).arg(date));
}

void TOLSpMonOnlineClientBaseForm::ReadOpTypen() {
    // Restarted before the read, so that a failed read isn't repeated for each punch but after 5
    // seconds. opTypen_ then keeps its former rows.
    opTypenRead_.setRemainingTime(OpTypenAge);
    TKarteiTable spKatDB(AktWK()->aktWKVerz, SpKat::Table);
    spKatDB.Open();
    opTypen_ = ReadOpTypRows(spKatDB);
}

// Doesn't read the radio controls after a failed transfer: without a network, the window would hang
// while it searches the competition's folder.
int TOLSpMonOnlineClientBaseForm::DefinedOpTypOrControl(int codeNr) {
    if (opTypenRead_.hasExpired() && !log_.IsFailing()) {
        (void)RunUnattended(LockWait, [this] { ReadOpTypen(); });
    }
    const auto row = std::ranges::find(opTypen_, codeNr, &TOpTypRow::CodeNr);
    return row == opTypen_.end() ? OpTyp::Control : row->opTyp;
}

int TOLSpMonOnlineClientBaseForm::DefinedOrDazeOpTyp(int codeNr) {
    const int opTyp = DefinedOpTypOrControl(codeNr);
    const bool isDazeFinish = IsDaze && AktWK()->ChipOptions.IsDazeZielCode(codeNr);
    // A row with another type than Control wins over the Daze finish codes. A row that says
    // Control doesn't.
    return opTyp == OpTyp::Control && isDazeFinish ? OpTyp::Finish : opTyp;
}

// --- The log window ---

void TOLSpMonOnlineClientBaseForm::ShowSourceInTitle(const QString& source) {
    setWindowTitle(source.isEmpty() ? FormCaption : FormCaption + " - " + source);
    FormTitleText->setText(windowTitle());
    ReportWriter.ListTitel = windowTitle();
    RegisterWindow();
}

void TOLSpMonOnlineClientBaseForm::WritePunchLogLine(const TOnlineStempelRec& punch,
                                                     const QString& message) {
    TReportFelder zeile(ReportWriter, 1);
    WritePunchColumns(zeile, punch);
    zeile.WriteFeld(GetTimeText(), Feld::Lesezeit);
    if (!message.isEmpty()) {
        zeile.WriteFeld(ErrorMark + MLText(message), Feld::Text);
        SystemBeep(Beep::Error);
    }
    zeile.WriteList(TReportZeile::KeinSatz);
    ScrollToNewestLine();
}

void TOLSpMonOnlineClientBaseForm::WriteMsgLogLine(const QString& message) {
    WriteMessage(GetTimeText() + "  " + ErrorMark + MLText(message));
    SystemBeep(Beep::Error);
}

void TOLSpMonOnlineClientBaseForm::ShowStatusMsg(const QString& message) {
    SetGeaendertText(message.isEmpty() ? QString() : GetTimeText());
    ShowStatusHint(message);
}

void TOLSpMonOnlineClientBaseForm::ReportReceiveError(const QString& text) {
    ShowStatusMsg(text);
    WriteMsgLogLine(text);
}

void TOLSpMonOnlineClientBaseForm::LogSilentPeer(const QString& text) {
    WriteMessage(GetTimeText() + "  " + NoticeMark + text);
}

// --- Commands ---

void TOLSpMonOnlineClientBaseForm::HandleServerTest(bool ok) {
    // After a failed test, DoPeriodicWork keeps trying to send, even if no punch has failed yet.
    // After a good one, the unsent punches go out at once, unless the window is closing and its
    // log with it.
    isServerMissing_ = !ok;
    if (ok) SaveAllSettings();
    if (ok && !Closing) log_.SendUnsent();
}

void TOLSpMonOnlineClientBaseForm::ResendPunchLog() {
    // The window may be destroyed while the dialog is open. self is null then, and log_ must not
    // be touched.
    const QPointer<QWidget> self = this;
    const std::optional<TResendChoice> choice = ExecPunchResendDlg(this);
    if (self && choice) log_.Resend(*choice, AktWK()->NullZeit);
}

void TOLSpMonOnlineClientBaseForm::miPunchLogDBSendExtClick() {
    {
        const TFormPtr chooser(CreateForm<TZNFileForm>(this));
        if (!chooser->SelectFile(aktExtLogDateiname, {Extension}, true)) return;
    }
    const QFileInfo file(aktExtLogDateiname);
    // Stays local until the file fits and the user has chosen. Until then, a cancel or an error
    // leaves the extLog_ that may still be sending in place.
    auto other = std::make_unique<TPunchLog>(SendFunction());
    other->Table.SetDatabaseName(file.path());
    other->Table.SetTableName(file.completeBaseName());
    TryChanges(other->Table, [&] { UpdatePunchLogDB(other->Table); });
    bool fits = false;
    OpenTable(log_.Table);
    TryChanges(other->Table, [&] {
        other->Table.Open();
        fits = SameFieldStructure(log_.Table, other->Table);
    });
    if (!fits) ShowFehlerAbort(this, "Das ist keine passende Log-Datei!");

    const std::optional<TResendChoice> choice = ExecPunchResendDlg(this);
    if (!choice) return;
    if (extLog_) extLog_->Close();
    extLog_ = std::move(other);
    // Unlike log_, it gets no OnCounted, so the counts shown stay those of the own log.
    ConnectPunchLog(*extLog_);
    extLog_->Resend(*choice, AktWK()->NullZeit);
}

// New punches aren't stored until the user has answered, since the question shows how many are
// deleted.
void TOLSpMonOnlineClientBaseForm::miPunchLogDBClearClick() {
    const bool wasBlocked = std::exchange(DoNotReceive, true);
    // Runs on each way out, also after a No or an exception. The former value must be restored
    // before ProcessPunches, so that the punches that waited can be stored now. wasBlocked keeps a
    // block that was already set.
    const auto resume = qScopeGuard([&] {
        Guarded([this] { log_.Count(); });
        DoNotReceive = wasBlocked;
        Guarded([this] { ProcessPunches(); });
    });
    log_.Count();
    const QString question = QString("%1 %2\n%3")
                                 .arg(MLText("Anzahl Stempel in der lokalen Log-Datei:"))
                                 .arg(log_.AnzPunches())
                                 .arg(MLText("Die Stempel werden jetzt geloescht."));
    if (FrageNein(this, "Stempel Log-Datei", question)) EmptyTableExclusive(log_.Table, false);
}
