#include "reports/upload/BackgroundUploads.h"

#include "framework/basics/AllgemeinText.h"
#include "platform/files/Files.h"
#include "platform/network/Worker.h"
#include "reports/output/OutputRun.h"
#include "reports/upload/FtpUpload.h"
#include "reports/window/BaseReport.h"

struct TBackgroundUploads::TRun {
    explicit TRun(const TJob& job) : Job(job), Ftp(CreateFtpClient(job.Server)) {}

    void TransferFiles(); // runs in the worker's thread

    const TJob Job;
    TFtpClient Ftp;
    TFtpResult Connected = ftpUnreachable;
    QString FirstFailed;
    // The last member, so that the worker ends before the other members are destroyed.
    std::optional<TWorker> Worker = {};
};

// After a failed file, connects again, and gives up if that fails: with a lost server, each further
// file would wait for its own timeout. Doesn't create missing folders.
void TBackgroundUploads::TRun::TransferFiles() {
    // Closes the connection in the worker's thread, since closing may block.
    const auto close = qScopeGuard([this] { Ftp.Transfer.Close(); });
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
    if (!run_) firstFailure_.reset(); // the queue was empty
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
    // The new result replaces an earlier failure of the same files.
    if (firstFailure_ && firstFailure_->first == run->Job) firstFailure_.reset();
    if (!failure.isEmpty() && !firstFailure_) firstFailure_.emplace(run->Job, outcome);
    Show(firstFailure_ ? firstFailure_->second : outcome);
    StartNext();
}

// Limits the width of a long text, so that the hint beside it stays readable.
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
