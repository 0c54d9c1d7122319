#include "services/upload/AutoUpload.h"

#include "framework/basics/AllgemeinText.h"
#include "platform/system/System.h"
#include "services/upload/BackgroundPost.h"
#include "services/upload/LogFiles.h"

using namespace std::chrono_literals;

static constexpr int BarWidth = 400;
static constexpr int LongestReason = 300; // letters; it may end with the path of a file

template <class List>
TAutoUpload<List>::TAutoUpload(QWidget* owner, const TUploadInfo& info, TUploadKind kind,
                               int reportCode)
    : TUploadList<List>(owner, info, kind, reportCode) {
    this->gb_AutoAktionen->hide();
    this->fld_AutoScroll->hide();
    auto* const group = Named("gb_MaxLogDateien", new TZNGroupbox("Maximale Anzahl Log-Dateien"));
    group->SetUserCanFold(false);
    this->gb_Automatik->Items->addWidget(group);
    fld_MaxLogDateien = AddControl<TZNIntegerEdit>(group, "fld_MaxLogDateien");
    fld_MaxLogDateien->setToolTip("0=keine Beschraenkung");
    this->FormSettings.Bind(fld_MaxLogDateien, "MaxLogFiles", 0, "Automatic");

    // During automatic uploads, the export command only brings the next one forward. Otherwise two
    // uploads could overlap.
    this->miExport->OnClick = [this] {
        if (!this->IsAutoReport) return this->miExportClick();
        this->ErgAutoZeit = QDateTime::currentDateTime();
    };

    Progressbar = Named("Progressbar", new TZNProgressbar(this->ReportStatusLine));
    Progressbar->setFixedWidth(BarWidth);
    Progressbar->SetEllipsis(ekEnd);
}

template <class List>
TAutoUpload<List>::~TAutoUpload() = default;

template <class List>
void TAutoUpload<List>::ReadSettings() {
    List::ReadSettings();
    fld_MaxLogDateien->SetValue(MaxLogFiles());
}

template <class List>
int TAutoUpload<List>::MaxLogFiles() const {
    return std::max(0, fld_MaxLogDateien->Value().toInt());
}

template <class List>
void TAutoUpload<List>::InitStatusLine() {
    this->ReportStatusLine->InitLayout({Progressbar, this->stf_Hint});
}

template <class List>
void TAutoUpload<List>::SetErgListTitel() {
    this->ReportWriter.ListTitel = this->FormCaption;
}

// --- Commands of the user ---

// Asks the user even if the automatic upload was stopped, since its last request may still be
// running.
template <class List>
void TAutoUpload<List>::CloseQuery(bool& canClose) {
    if (this->IsAutoReport || request_) canClose = this->ConfirmEndUploads();
}

template <class List>
void TAutoUpload<List>::btn_AutoStartClick() {
    this->CheckControls();
    CheckLogFiles(true, MaxLogFiles());
    List::btn_AutoStartClick();
}

// --- Steps of the automatic upload ---

// An upload may take no longer than the interval, because the next one has newer results.
template <class List>
std::chrono::milliseconds TAutoUpload<List>::RequestTimeout() const {
    const std::chrono::milliseconds interval(qint64(this->fld_AutoIntervall->Wert()) * 10);
    return std::clamp<std::chrono::milliseconds>(interval, 30s, THttpCall::DefaultTimeout);
}

template <class List>
void TAutoUpload<List>::DoAutoReport() {
    if (!this->IsAutoReport) return;
    request_.reset(); // of an earlier automatic upload; this list is newer
    this->ErgAutoTimer.stop();
    EnableCommands(false);
    CheckLogFiles(false, MaxLogFiles());

    this->ShowStatusHint("Automatischer Bericht: Aktualisieren");
    TOutcome outcome = this->RefreshUnattendedInPlace();
    QString fileName;
    if (outcome) {
        this->ShowStatusHint("Automatischer Bericht: Export");
        outcome = RunUnattended(this->RoundLockWait, [&] { fileName = this->WriteListFile(); });
    }
    if (outcome) outcome = RunUnattended(this->RoundLockWait, [&] { StartPost(fileName); });
    if (outcome) return;
    FailStep(MLText("Nicht hochgeladen"),
             outcome.Error.isEmpty() ? MLText("Bericht konnte nicht vollstaendig erzeugt werden")
                                     : outcome.Error);
}

template <class List>
void TAutoUpload<List>::StartPost(const QString& fileName) {
    const TServiceLink& link = this->Link();
    std::optional<THttpCall> call = CreatePostCall(link, this->UploadPath());
    if (!call) return HandlePostReply({.Code = hrFailed, .IsPost = true});
    call->UpFilename = fileName;
    call->DownFilename = link.CreateFileInLogVerz("_Down.html");
    call->Timeout = RequestTimeout();
    request_ = std::make_unique<TBackgroundRequest>(
        *call, link.Service.Name, Progressbar,
        [this, replyFile = call->DownFilename](int code, const QString& text) {
            // If the service hasn't answered, deletes the file for its reply.
            if (code >= hrNotSent && code != hrOK) QFile::remove(replyFile);
            HandlePostReply({code, text, replyFile, true});
        });
    this->btn_AutoStop->setEnabled(true);
}

template <class List>
void TAutoUpload<List>::HandlePostReply(const TServiceReply& reply) {
    if (reply.Code == hrOK) return EndStep({});
    const TServiceLink& link = this->Link();
    if (const auto text = link.UnknownKeyText(reply)) return FailStep(*text);
    FailStep(link.Service.Name + (": " + FailureLine(link, {.Code = reply.Code})),
             link.RefusalText(reply).value_or(reply.ErrorText));
}

template <class List>
void TAutoUpload<List>::FailStep(const QString& outcome, const QString& reason) {
    ShowRequestFailure(*Progressbar, GetTimeText() + ' ' + outcome);
    EndStep(reason.simplified().left(LongestReason));
}

template <class List>
void TAutoUpload<List>::EndStep(const QString& reason) {
    request_.reset();
    EnableCommands(true);
    this->ScheduleAutoReport(reason);
    this->AutoScrollTimer.stop();
}

template <class List>
void TAutoUpload<List>::EnableCommands(bool enable) {
    this->btn_AutoStop->setEnabled(enable && this->IsAutoReport);
    this->miExport->setEnabled(enable);
}

template class TAutoUpload<TQVRptErgKategorienForm>;
template class TAutoUpload<TQVRptErgSpKategorienForm>;
