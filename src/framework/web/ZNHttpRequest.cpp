#include "framework/web/ZNHttpRequest.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/ZNML.h"
#include "framework/config/CertificateFile.h"
#include "platform/Files.h"

#include <QDir>

namespace {

constexpr int BadRequest = 400, Unprocessable = 422;

QString ErrorPageName(const QString& fileName) {
    const QFileInfo file(NormalizePath(fileName));
    return file.dir().filePath(file.completeBaseName() + ".Error.html");
}

} // namespace

bool IsHttpOK(int status) {
    return status == 200 || status == 201 || status == 202 || status == 204;
}

TZNHttpRequest::TZNHttpRequest(THttpCall call)
    : call_(std::move(call)),
      client_({.ConnectTimeout = call_.ConnectTimeout,
               .ReadTimeout = call_.Timeout,
               .CertificateFile = GetCertificateFile()}) {
    if (!call_.DoGet && !call_.UpFilename.isEmpty()) {
        try {
            upload_ = ReadWholeFile(call_.UpFilename);
        } catch (const EFileError&) {
            ResultCode = hrNotSent;
            ResultErrorText =
                MLText("Datei konnte nicht geoeffnet werden:") + ' ' + ForPeople(call_.UpFilename);
        }
    } else if (call_.DoGet && !call_.DownFilename.isEmpty() &&
               !FileVerzExists(call_.DownFilename)) {
        ResultCode = hrNotSent;
        ResultErrorText = MLText("Ordner nicht gefunden") + ": " +
                          ForPeople(QFileInfo(NormalizePath(call_.DownFilename)).path());
    }
    client_.Transfer.OnProgress = [this](qint64 done, qint64 total) {
        if (OnProgress) OnProgress(client_.Transfer.Received.isEmpty(), done, total);
    };
}

THttpMessage TZNHttpRequest::Message() const {
    THttpMessage message;
    message.Url = (call_.Secure ? "https://" : "http://") + call_.Host + call_.Path;
    message.IsPost = !call_.DoGet;
    message.Body = upload_;
    // A login is for the server that was named, and for no other that it points to.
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
        message.Form = {{"apiKey", call_.Password.toUtf8()},
                        {"file", upload_, QFileInfo(NormalizePath(call_.UpFilename)).fileName()}};
    } else if (call_.rqKind == rqOResultsJson && !call_.DoGet) {
        headers = {{"Content-Type", "application/json;charset=UTF-8"}};
        message.Body = call_.Json.toUtf8();
    } else {
        headers = {{"Username", call_.Username}, {"Password", call_.Password}};
    }
    headers.emplace_back("User-Agent", call_.UserAgent);
    return message;
}

void TZNHttpRequest::Execute() {
    if (ResultCode == hrNotSent) return;
    if (!client_.Send(Message())) {
        ResultCode = hrFailed;
        ResultErrorText = client_.ErrorText();
        return;
    }
    try {
        TakeReply();
    } catch (const EFileError& error) {
        ResultCode = hrNotSaved;
        ResultErrorText = QString::fromUtf8(error.what());
    }
}

void TZNHttpRequest::TakeReply() {
    const int status = static_cast<int>(client_.Transfer.ResponseCode());
    const QByteArray& body = client_.Transfer.Received;
    const bool isOK = IsHttpOK(status);
    if (call_.DoGet && isOK && body.isEmpty()) {
        ResultCode = hrEmpty;
        return;
    }
    ResultCode = isOK ? hrOK : -status;
    if (call_.rqKind == rqEventor && (status == BadRequest || status == Unprocessable))
        ResultErrorText = client_.ReplyHeader("Error-Message");
    if (call_.DownFilename.isEmpty()) return;
    ReplaceFile(call_.DoGet && !isOK ? ErrorPageName(call_.DownFilename) : call_.DownFilename,
                body);
}
