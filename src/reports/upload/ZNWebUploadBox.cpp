#include "reports/upload/ZNWebUploadBox.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "platform/network/Worker.h"
#include "reports/upload/FtpUpload.h"

namespace {

constexpr int BarWidth = 300;
constexpr int BarSteps = 1000; // steps of the progress bar for one file

} // namespace

// One transfer of all files. Destroying the box cancels the transfer, but this object lives until
// the transfer has ended.
class TZNWebUploadBox::TRun {
public:
    TRun(TZNWebUploadBox& box, bool isUpload);
    ~TRun();

    void Execute();
    void Cancel() { ftp_.Transfer.Cancel(); }

private:
    bool IsCancelled() const { return !box_ || ftp_.Transfer.IsCancelled(); }
    void Step(const QString& status, const std::function<void()>& job);
    void DoConnect();
    void TransferFiles();
    bool DoUpload(const QString& fileName);
    bool DoDownload(const QString& fileName);
    void DoDisConnect();

    const QPointer<TZNWebUploadBox> box_;
    const bool isUpload_;
    QObject progress_; // receives the worker's progress calls
    TFtpClient ftp_;
};

TZNWebUploadBox::TRun::TRun(TZNWebUploadBox& box, bool isUpload)
    : box_(&box), isUpload_(isUpload), ftp_(CreateFtpClient(box.WebServer)) {
    box.run_ = this;
    box.IsAborted = false;
    ftp_.Transfer.OnProgress = [this](qint64 done, qint64 total) {
        PostCall(&progress_, [this, done, total] {
            if (box_) box_->ShowProgress(done, total);
        });
    };
}

TZNWebUploadBox::TRun::~TRun() {
    if (box_) box_->run_ = nullptr;
}

void TZNWebUploadBox::TRun::Step(const QString& status, const std::function<void()>& job) {
    if (box_) {
        box_->pb_FileStatus->SetStatusText(status);
        box_->ShowProgress(0, 0);
    }
    const TAttendedScope otherWindows;
    TWorker(job, [this] { Cancel(); }).ProcessEventsUntilDone();
}

void TZNWebUploadBox::TRun::Execute() {
    box_->pb_Status->setRange(0, static_cast<int>(box_->UploadFiles.size()) + 2);
    box_->pb_Status->setValue(1);
    std::exception_ptr failure;
    try {
        DoConnect();
        if (!IsCancelled()) TransferFiles();
    } catch (...) {
        failure = std::current_exception();
    }
    DoDisConnect();
    if (failure) std::rethrow_exception(failure);
}

void TZNWebUploadBox::TRun::DoConnect() {
    const QString status = MLText("+++ Verbindung herstellen");
    TFtpResult result = ftpUnreachable;
    Step(status, [&] { result = ftp_.Connect(); });
    if (!IsCancelled() && result == ftpNoFolder && isUpload_) {
        if (!FrageJaNein(box_, ConnectFailureText(ftpNoFolder),
                         "Soll das Zielverzeichnis jetzt angelegt werden?")) {
            Abort();
        }
        Step(status, [&] { result = ftp_.ConnectAndEnsureFolder(); });
    }
    if (IsCancelled() || result == ftpOK) return;
    qWarning().noquote() << "FTP:" << ftp_.Transfer.ErrorText();
    throw EError(ConnectFailureText(result).toStdString());
}

void TZNWebUploadBox::TRun::TransferFiles() {
    const QStringList files = box_->UploadFiles;
    const QDir downloadVerz(box_->DownloadVerz);
    for (int i = 1; const QString& file : files) {
        if (IsCancelled()) return;
        box_->pb_Status->setValue(1 + i);
        box_->pb_Status->SetStatusText(QString("%1/%2").arg(i++).arg(files.size()));
        const bool done = isUpload_ ? DoUpload(file) : DoDownload(downloadVerz.filePath(file));
        if (done || IsCancelled()) continue;
        qWarning().noquote() << "FTP:" << file << ftp_.Transfer.ErrorText();
        if (!FrageJaNein(box_, box_->FormCaption,
                         isUpload_ ? "Die aktuelle Datei konnte nicht hochgeladen werden."
                                     "\\\\nWeiter mit der naechsten Datei?"
                                   : "Die aktuelle Datei konnte nicht heruntergeladen werden."
                                     "\\\\nWeiter mit der naechsten Datei?")) {
            Abort();
        }
    }
}

bool TZNWebUploadBox::TRun::DoUpload(const QString& fileName) {
    bool done = false;
    Step(ToSystemPath(fileName), [&] { done = UploadFile(ftp_, fileName); });
    return done;
}

bool TZNWebUploadBox::TRun::DoDownload(const QString& fileName) {
    const QString name = QFileInfo(fileName).fileName();
    std::optional<QByteArray> content;
    Step(name, [&] { content = ftp_.DownloadFile(name); });
    if (content) ReplaceFile(fileName, *content);
    return content.has_value();
}

void TZNWebUploadBox::TRun::DoDisConnect() {
    if (box_) box_->pb_Status->setValue(box_->pb_Status->value() + 1);
    Step(MLText("+++ Verbindung schliessen"), [this] { ftp_.Transfer.Close(); });
}

// --- The box ---

TZNWebUploadBox::TZNWebUploadBox(QWidget* owner, const TWebServer& webServer, bool isUpload,
                                 const QStringList& uploadListe)
    : TBaseDlgForm(owner, "ZNWebUploadBox"), WebServer(webServer), UploadFiles(uploadListe) {
    setWindowTitle(isUpload ? "Hochladen laeuft ..." : "Herunterladen laeuft ...");
    btn_OK->hide();
    btn_Cancel->setText("Abbruch");
    btn_Cancel->ModalResult = mrNone;
    btn_Cancel->OnClick = [this] { btn_CancelClick(); };

    QFormLayout* const rows = AddFormRows();
    fld_HostDirname = AddRow<TZNLabel>(rows, "fld_HostDirname", "URL");
    fld_HostDirname->setText(WebServer.Servername + WebServer.HostDirname);
    fld_HostDirname->SetEllipsis(ekPath);
    fld_HostDirname->setFixedWidth(BarWidth);
    fld_Titel = Named("fld_Titel", new TZNLabel("Datei"));
    pb_Status = Named("pb_Status", new TZNProgressbar);
    rows->addRow(fld_Titel, pb_Status);
    pb_FileStatus = AddRow<TZNProgressbar>(rows, "pb_FileStatus", {});
    pb_FileStatus->setRange(0, BarSteps);
    pb_FileStatus->SetEllipsis(ekPath);
}

void TZNWebUploadBox::InitForm() {
    HelpContext = 10150;
}

bool TZNWebUploadBox::SetDownloadVerz(const QString& verz) {
    DownloadVerz = verz;
    return IsFolder(verz);
}

void TZNWebUploadBox::Show() {
    show();
}

void TZNWebUploadBox::UploadAll() {
    TRun(*this, true).Execute();
}

void TZNWebUploadBox::DownloadAll() {
    TRun(*this, false).Execute();
}

void TZNWebUploadBox::ShowProgress(qint64 done, qint64 total) {
    if (total > 0) {
        pb_FileStatus->StopAnimation();
    } else {
        pb_FileStatus->StartAnimation();
    }
    pb_FileStatus->setValue(total > 0 ? static_cast<int>(done * BarSteps / total) : 0);
}

void TZNWebUploadBox::Cancel() {
    if (!run_) return;
    IsAborted = true;
    run_->Cancel();
}

void TZNWebUploadBox::btn_CancelClick() {
    const QPointer<TZNWebUploadBox> self = this;
    Cancel();
    ShowMeldung(this, FormCaption, "Hochladen wurde abgebrochen");
    if (self) Close();
}
