#include "platform/Transfer.h"

#include "base/Errors.h"
#include "platform/Files.h"

#include <QFile>

#include <algorithm>
#include <cstring>

namespace {

constexpr std::chrono::milliseconds ProgressInterval{40};

QByteArray ContentIfAny(const QString& fileName) {
    QFile file(FindPath(fileName));
    return !fileName.isEmpty() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

} // namespace

TTransfer::TTransfer(TTransferOptions options) : options_(std::move(options)) {
    [[maybe_unused]] static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
}

TTransfer::~TTransfer() {
    Close();
}

void TTransfer::Close() {
    curl_easy_cleanup(std::exchange(curl_, nullptr));
}

// --- A request ---

void TTransfer::Begin(const QByteArray& url, const char* protocols) {
    if (!curl_) curl_ = curl_easy_init();
    if (!curl_) throw EError(curl_easy_strerror(CURLE_FAILED_INIT));
    curl_easy_reset(curl_);
    setupResult_ = CURLE_OK;
    Received.clear();
    upload_.clear();
    uploaded_ = 0;
    told_ = -1;
    toldAt_ = {};
    error_[0] = 0;

    Set(CURLOPT_URL, url.constData());
    Set(CURLOPT_PROTOCOLS_STR, protocols);
    Set(CURLOPT_REDIR_PROTOCOLS_STR, protocols);
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_ERRORBUFFER, error_);
    Set(CURLOPT_READFUNCTION, Read);
    Set(CURLOPT_READDATA, this);
    Set(CURLOPT_WRITEFUNCTION, Write);
    Set(CURLOPT_WRITEDATA, this);
    Set(CURLOPT_XFERINFOFUNCTION, Progress);
    Set(CURLOPT_XFERINFODATA, this);
    Set(CURLOPT_NOPROGRESS, 0L);
    SetTimeouts();
    SetTLS();
}

void TTransfer::SetTimeouts() {
    Set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(options_.ConnectTimeout.count()));
    const long seconds = std::chrono::ceil<std::chrono::seconds>(options_.ReadTimeout).count();
    if (seconds <= 0) return;
    Set(CURLOPT_SERVER_RESPONSE_TIMEOUT, seconds);
    Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    Set(CURLOPT_LOW_SPEED_TIME, seconds);
}

void TTransfer::SetTLS() {
    Set(CURLOPT_SSLVERSION, static_cast<long>(CURL_SSLVERSION_TLSv1_2));
    Set(CURLOPT_SSL_VERIFYPEER, 1L);
    Set(CURLOPT_SSL_VERIFYHOST, 2L);
    if (!authorities_) {
        authorities_ = ContentIfAny(options_.CertificateFile);
        // They take the place of the system's file, so its authorities come along.
        char* system = nullptr;
        curl_easy_getinfo(curl_, CURLINFO_CAINFO, &system);
        if (system && !authorities_->isEmpty()) *authorities_ += '\n' + ContentIfAny(system);
    }
    if (authorities_->isEmpty()) return;
    curl_blob blob{authorities_->data(), static_cast<size_t>(authorities_->size()), CURL_BLOB_COPY};
    Set(CURLOPT_CAINFO_BLOB, &blob);
}

void TTransfer::SetLogin(const QString& username, const QString& password) {
    Set(CURLOPT_USERNAME, username.toUtf8().constData());
    Set(CURLOPT_PASSWORD, password.toUtf8().constData());
}

void TTransfer::SetUpload(const QByteArray& content) {
    upload_ = content;
    Set(CURLOPT_UPLOAD, 1L);
    Set(CURLOPT_INFILESIZE_LARGE, static_cast<curl_off_t>(content.size()));
}

CURLcode TTransfer::Perform() {
    if (cancelled_) return CURLE_ABORTED_BY_CALLBACK;
    const CURLcode result = setupResult_ != CURLE_OK ? setupResult_ : curl_easy_perform(curl_);
    if (dataError_) std::rethrow_exception(std::exchange(dataError_, nullptr));
    return result;
}

long TTransfer::ResponseCode() const {
    long code = 0;
    curl_easy_getinfo(curl_, CURLINFO_RESPONSE_CODE, &code);
    return code;
}

QString TTransfer::ErrorText() const {
    return QString::fromUtf8(setupResult_ != CURLE_OK ? curl_easy_strerror(setupResult_) : error_);
}

bool TTransfer::IsCertificateError(CURLcode result) {
    return result == CURLE_PEER_FAILED_VERIFICATION || result == CURLE_SSL_CACERT_BADFILE;
}

// --- What the library calls ---

size_t TTransfer::Read(char* buffer, size_t size, size_t count, void* self) noexcept {
    TTransfer& transfer = *static_cast<TTransfer*>(self);
    const size_t length =
        std::min<size_t>(size * count, transfer.upload_.size() - transfer.uploaded_);
    std::memcpy(buffer, transfer.upload_.constData() + transfer.uploaded_, length);
    transfer.uploaded_ += static_cast<qsizetype>(length);
    return length;
}

size_t TTransfer::Write(char* buffer, size_t size, size_t count, void* self) noexcept {
    TTransfer& transfer = *static_cast<TTransfer*>(self);
    const QByteArrayView data(buffer, static_cast<qsizetype>(size * count));
    try {
        if (transfer.OnData) {
            transfer.OnData(data);
        } else {
            transfer.Received.append(data);
        }
    } catch (...) {
        transfer.dataError_ = std::current_exception();
        return 0;
    }
    return size * count;
}

int TTransfer::Progress(void* self, curl_off_t downTotal, curl_off_t down, curl_off_t upTotal,
                        curl_off_t up) noexcept {
    TTransfer& transfer = *static_cast<TTransfer*>(self);
    const bool receiving = down > 0 || upTotal <= 0;
    const qint64 done = receiving ? down : up;
    const qint64 total = receiving ? downTotal : upTotal;
    const auto now = std::chrono::steady_clock::now();
    const bool due = done == total || now - transfer.toldAt_ >= ProgressInterval;
    if (transfer.OnProgress && done > 0 && done != transfer.told_ && due) {
        transfer.told_ = done;
        transfer.toldAt_ = now;
        transfer.OnProgress(done, total);
    }
    return transfer.cancelled_;
}
