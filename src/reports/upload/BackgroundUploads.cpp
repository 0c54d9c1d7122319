#include "reports/upload/BackgroundUploads.h"

#include "framework/basics/AllgemeinText.h"
#include "platform/files/Files.h"
#include "platform/network/Worker.h"
#include "reports/output/OutputRun.h"
#include "reports/upload/FtpUpload.h"
#include "reports/window/BaseReport.h"

struct TBackgroundUploads::TRun {
    explicit TRun(const TJob& job) : Job(job), Ftp(CreateFtpClient(job.Server)) {}

    void TransferFiles(); // on the worker

    const TJob Job;
    TFtpClient Ftp;
    TFtpResult Connected = ftpUnreachable;
    QString FirstFailed;
    std::optional<TWorker> Worker = {}; // ends before the others
};

// A missing folder isn't made, and a file that fails is passed over. When the server has gone
// meanwhile the others would each wait for it.
void TBackgroundUploads::TRun::TransferFiles() {
    const auto close = qScopeGuard([this] { Ftp.Transfer.Close(); }); // it may wait, too
    Connected = Ftp.Connect();
    for (const QString& file : Job.Files) {
        if (Connected != ftpOK) return;
        if (UploadFile(Ftp, file)) continue;
        if (FirstFailed.isEmpty()) FirstFailed = file;
        Connected = Ftp.Connect();
    }
}

TBackgroundUploads::TBackgroundUploads(TBaseReportForm& report)
    : QObject(&report), report_(report) {}

TBackgroundUploads::~TBackgroundUploads() = default;

TBackgroundUploads& TBackgroundUploads::EnsureFor(TBaseReportForm& report) {
    for (QObject* const child : report.children()) {
        if (auto* const uploads = dynamic_cast<TBackgroundUploads*>(child)) return *uploads;
    }
    return *new TBackgroundUploads(report);
}

void TBackgroundUploads::Add(const TWebServer& server, const QStringList& files) {
    if (!run_) firstFailure_.reset(); // a new round
    const TJob job{server, files};
    if (std::ranges::count(waiting_, job) == 0) waiting_.push_back(job);
    StartNext();
}

void TBackgroundUploads::StartNext() {
    if (run_ || waiting_.empty()) return;
    run_ = std::make_unique<TRun>(waiting_.front());
    waiting_.pop_front();
    Show(MLText("Hochladen laeuft ..."));
    run_->Worker.emplace(
        [this, run = run_.get()] {
            run->TransferFiles();
            PostCall(this, [this] { HandleRunEnd(); });
        },
        [run = run_.get()] { run->Ftp.Transfer.Cancel(); });
}

void TBackgroundUploads::HandleRunEnd() {
    const std::unique_ptr<TRun> run = std::move(run_);
    run->Worker.reset();
    QString failure;
    if (run->Connected != ftpOK) {
        failure = ConnectFailureText(run->Connected);
    } else if (!run->FirstFailed.isEmpty()) {
        failure =
            FailureText(EFileError("Datei konnte nicht uebertragen werden", run->FirstFailed));
    }
    const QString outcome = GetTimeText() + ' ' + run->Job.Server.Servername + ": " +
                            (failure.isEmpty() ? "OK" : failure.simplified());
    // With a slow server one round may follow the other without a break.
    if (firstFailure_ && firstFailure_->first == run->Job) firstFailure_.reset();
    if (!failure.isEmpty() && !firstFailure_) firstFailure_.emplace(run->Job, outcome);
    Show(firstFailure_ ? firstFailure_->second : outcome);
    StartNext();
}

// The time and the beginning of a long text stay readable, and so does the hint beside it.
void TBackgroundUploads::Show(const QString& text) {
    TZNTextPanel& field = *report_.stf_Geaendert;
    field.SetCaptionAlignment(Qt::AlignLeft);
    field.SetCaption(text);
    field.setToolTip(text);
    field.setFixedWidth(std::min(field.sizeHint().width(), report_.width() / 2));
    field.show();
    report_.sep_Geaendert->show();
    report_.ReportStatusLine->show();
}
