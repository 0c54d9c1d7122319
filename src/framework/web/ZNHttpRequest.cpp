/*
 * Carries out one HTTP request and keeps its outcome as a result code and an error text. The
 * constructor checks the local files, Execute() builds the message, sends it and stores the reply,
 * and ErrorText() is read afterwards. Execute() blocks until the transfer has ended, so it belongs
 * on a worker thread. A request that the constructor has marked hrNotSent never reaches the
 * network.
 */
#include "framework/web/ZNHttpRequest.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/ZNML.h"
#include "framework/config/CertificateFile.h"
#include "platform/files/FileReplacement.h"
#include "platform/files/Files.h"

#include <QDir>

namespace {

constexpr int BadRequest = 400, Unprocessable = 422;

// Turns "C:/x/list.csv" into "C:/x/list.Error.html".
QString ErrorReplyFileName(const QString& fileName) {
    const QFileInfo file(ToForwardSlashes(fileName));
    return file.dir().filePath(file.completeBaseName() + ".Error.html");
}

} // namespace

// Other statuses, even 206, count as failures and end up negated in ResultCode.
bool IsHttpOK(int status) {
    return status == 200 || status == 201 || status == 202 || status == 204;
}

std::shared_ptr<THttpClient> CreateHttpClient(const THttpCall& call) {
    return std::make_shared<THttpClient>(TTransferOptions{.ConnectTimeout = call.ConnectTimeout,
                                                          .ReadTimeout = call.Timeout,
                                                          .CertificateFile = GetCertificateFile()});
}

TZNHttpRequest::TZNHttpRequest(THttpCall call)
    : call_(std::move(call)), client_(call_.Client ? call_.Client : CreateHttpClient(call_)) {
    // Reads the upload in advance, so Execute() no longer depends on the file. A missing file or
    // target folder is recorded instead of thrown, and callers find it in ResultCode before they
    // send.
    if (!call_.DoGet && !call_.UpFilename.isEmpty()) {
        try {
            upload_ = ReadWholeFile(call_.UpFilename);
        } catch (const EFileError&) {
            ResultCode = hrNotSent;
            errorText_ = MLText("Datei konnte nicht geoeffnet werden:") + ' ' +
                         ToSystemPath(call_.UpFilename);
        }
    } else if (call_.DoGet && !call_.DownFilename.isEmpty() &&
               !FileVerzExists(call_.DownFilename)) {
        ResultCode = hrNotSent;
        const QString folder = QFileInfo(ToForwardSlashes(call_.DownFilename)).path();
        errorText_ = MLText(MissingFolderText(folder)) + ": " + ToSystemPath(folder);
    }
    // Until the first byte of the reply's body, hasBody_ is false and progress counts as sending.
    client_->Transfer.OnProgress = [this](qint64 done, qint64 total) {
        if (OnProgress) OnProgress(!hasBody_, done, total);
    };
}

THttpMessage TZNHttpRequest::BuildMessage() const {
    THttpMessage message;
    message.Url = (call_.Secure ? "https://" : "http://") + call_.Host + call_.Path;
    message.IsPost = !call_.DoGet;
    message.Body = upload_;
    // The password is only for the named server, so a request with a password follows no redirects.
    message.FollowsRedirects = call_.DoGet && call_.Password.trimmed().isEmpty();
    auto& headers = message.Headers;
    if (call_.rqKind == rqSICenter) {
        headers = {{"apikey", call_.Password}, {"Accept", "text/csv"}};
    } else if (call_.rqKind == rqOlEvents) {
        headers = {{"Authorization", "Bearer " + call_.Password}};
    } else if (call_.rqKind == rqOResults && call_.DoGet) {
        headers = {{"Accept", "text/csv"}};
    } else if (call_.rqKind == rqOResults) {
        headers = {{"Accept", "text/xml"}};
        message.Form = {
            {"apiKey", call_.Password.toUtf8()},
            {"file", upload_, QFileInfo(ToForwardSlashes(call_.UpFilename)).fileName()}};
    } else if (call_.rqKind == rqOResultsJson && !call_.DoGet) {
        headers = {{"Content-Type", "application/json;charset=UTF-8"}};
        message.Body = call_.Json.toUtf8();
    } else {
        headers = {{"Username", call_.Username}, {"Password", call_.Password}};
    }
    // Added last, because the branches above assign the whole list and would drop it.
    headers.emplace_back("User-Agent", call_.UserAgent);
    return message;
}

void TZNHttpRequest::Execute() {
    if (ResultCode == hrNotSent) return;
    try {
        SendAndReceive();
    } catch (const EFileError& error) {
        // The error comes from storing the reply, so the server may already have carried out the
        // request.
        ResultCode = hrNotSaved;
        errorText_ = QString::fromUtf8(error.what());
    }
}

QString TZNHttpRequest::ErrorText() const {
    // A failed transfer gets a translated text if its cause is known, and otherwise the client's
    // own text.
    if (ResultCode != hrFailed) return errorText_;
    switch (client_->Failure()) {
    case hfSilent:
        return MLText("Der Server antwortet nicht.");
    case hfNotFound:
        return MLText("Der Server wurde nicht gefunden. Ist dieser PC mit dem Internet verbunden?");
    case hfRefused:
        return MLText("Der Server nimmt keine Verbindung an.");
    case hfUntrusted:
        return UntrustedServerText();
    case hfNoTLS:
        return MLText("Mit dem Server kam keine sichere Verbindung zustande.");
    case hfBroken:
        return MLText("Die Verbindung zum Server ist abgebrochen.");
    default:
        return errorText_;
    }
}

int TZNHttpRequest::Status() const {
    return static_cast<int>(client_->Transfer.ResponseCode());
}

// If DownFilename is set, writes the reply to this file as it arrives.
void TZNHttpRequest::SendAndReceive() {
    // Created with the first data, because the name depends on the status. If a GET for "list.csv"
    // ends with 404, the reply goes to "list.Error.html", so an error page doesn't replace the
    // data.
    std::optional<TFileReplacement> file;
    const auto keep = [&](QByteArrayView data) {
        if (call_.DownFilename.isEmpty()) return;
        const QString& name = call_.DownFilename;
        if (!file)
            file.emplace(call_.DoGet && !IsHttpOK(Status()) ? ErrorReplyFileName(name) : name);
        file->Write(data);
    };
    client_->Transfer.OnData = [&](QByteArrayView data) {
        hasBody_ |= !data.isEmpty();
        keep(data);
    };
    if (!client_->Send(BuildMessage())) {
        ResultCode = hrFailed;
        errorText_ = client_->ErrorText();
        qInfo().noquote() << call_.Host + ':' << errorText_;
        return;
    }
    const int status = Status();
    // Returns before Commit(), so an empty reply to a GET doesn't count as a downloaded file.
    if (call_.DoGet && IsHttpOK(status) && !hasBody_) {
        ResultCode = hrEmpty;
        return;
    }
    // 200 gives hrOK, 404 gives -404.
    ResultCode = IsHttpOK(status) ? hrOK : -status;
    // For these two statuses, the reason is taken from a reply header.
    if (call_.rqKind == rqEventor && (status == BadRequest || status == Unprocessable))
        errorText_ = client_->ReplyHeader("Error-Message");
    keep({}); // creates the file even if the reply has no body
    // Reached only after a complete transfer; a failed one has returned above without committing.
    if (file) file->Commit();
}
