#include "platform/network/HttpClient.h"

#include "platform/network/TransferOptions.h"

#include <QUrl>
#include <QUuid>

#include <memory>

namespace {

constexpr long MostRedirects = 5;

QByteArray OneLine(QString text) {
    return text.replace('\r', ' ').replace('\n', ' ').trimmed().toUtf8();
}

QByteArray FormBody(const std::vector<THttpFormPart>& form, const QByteArray& boundary) {
    QByteArray body;
    for (const THttpFormPart& part : form) {
        body += "--" + boundary + "\r\nContent-Disposition: form-data; name=\"" + part.Name + '"';
        if (!part.FileName.isEmpty()) {
            const bool isXml = part.FileName.endsWith(".xml", Qt::CaseInsensitive);
            body += "; filename=\"" + OneLine(part.FileName).replace('"', "%22") +
                    "\"\r\nContent-Type: " + (isXml ? "text/xml" : "application/octet-stream");
        }
        body += "\r\n\r\n" + part.Content + "\r\n";
    }
    return body + "--" + boundary + "--\r\n";
}

} // namespace

bool THttpClient::Send(const THttpMessage& message) {
    const QUrl url(message.Url);
    Transfer.PrepareRequest(url.toEncoded(), url.scheme() == "https" ? "https" : "http,https");
    replyHeaders_.clear();
    Transfer.Set(CURLOPT_HEADERFUNCTION, ReceiveHeader);
    Transfer.Set(CURLOPT_HEADERDATA, this);
    Transfer.Set(CURLOPT_FOLLOWLOCATION, long{message.FollowsRedirects});
    Transfer.Set(CURLOPT_MAXREDIRS, MostRedirects);

    std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> headers(nullptr,
                                                                        curl_slist_free_all);
    // A header without a value is written as "Name;", since libcurl would leave out "Name:".
    const auto add = [&](const QByteArray& line) {
        headers.reset(curl_slist_append(headers.release(), line.constData()));
    };
    bool hasType = false;
    for (const auto& [name, text] : message.Headers) {
        const QByteArray value = OneLine(text);
        add(value.isEmpty() ? name + ';' : name + ": " + value);
        hasType |= name == "Content-Type";
    }

    QByteArray body = message.Body;
    if (!message.Form.empty()) {
        const QByteArray boundary = QUuid::createUuid().toByteArray(QUuid::Id128);
        body = FormBody(message.Form, boundary);
        add("Content-Type: multipart/form-data; boundary=" + boundary);
    } else if (!hasType) {
        add("Content-Type:");
    }
    if (message.IsPost) {
        add("Expect:");
        Transfer.Set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
        Transfer.Set(CURLOPT_POSTFIELDS, body.constData());
    }
    Transfer.Set(CURLOPT_HTTPHEADER, headers.get());
    result_ = Transfer.PerformAndGetCurlCode();
    return result_ == CURLE_OK;
}

THttpFailure THttpClient::Failure() const {
    if (TTransfer::IsCertificateError(result_)) return hfUntrusted;
    switch (result_) {
    case CURLE_OPERATION_TIMEDOUT:
        return hfSilent;
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_RESOLVE_PROXY:
        return hfNotFound;
    case CURLE_COULDNT_CONNECT:
        return hfRefused;
    case CURLE_SSL_CONNECT_ERROR:
        return hfNoTLS;
    case CURLE_GOT_NOTHING:
    case CURLE_PARTIAL_FILE:
    case CURLE_RECV_ERROR:
    case CURLE_SEND_ERROR:
        return hfBroken;
    default:
        return hfOther;
    }
}

QString THttpClient::ErrorText() const {
    const QString text = Transfer.ErrorText();
    return text.isEmpty() ? QString::fromUtf8(curl_easy_strerror(static_cast<CURLcode>(result_)))
                          : text;
}

QString THttpClient::ReplyHeader(const QByteArray& name) const {
    const QByteArray start = name.toLower() + ':';
    for (const QByteArray& line : replyHeaders_) {
        if (line.toLower().startsWith(start))
            return QString::fromUtf8(line.mid(start.size()).trimmed());
    }
    return {};
}

size_t THttpClient::ReceiveHeader(char* buffer, size_t size, size_t count, void* self) noexcept {
    QByteArrayList& headers = static_cast<THttpClient*>(self)->replyHeaders_;
    const QByteArray line(buffer, static_cast<qsizetype>(size * count));
    if (line.startsWith("HTTP/")) headers.clear(); // only the last reply counts
    headers += line;
    return size * count;
}
