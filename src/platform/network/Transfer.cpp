#include "platform/network/Transfer.h"

#include "base/Errors.h"
#include "platform/files/Files.h"
#include "platform/network/TransferOptions.h"

#include <QFile>

#include <algorithm>
#include <cstring>

namespace {

constexpr std::chrono::milliseconds ProgressInterval{40};

QByteArray ReadOptionalFile(const QString& fileName) {
    QFile file(PathAsOnDisk(fileName));
    return !fileName.isEmpty() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

CURLcode Result(int result) {
    return static_cast<CURLcode>(result);
}

} // namespace

struct TTransfer::TCallbacks {
    static size_t Read(char* buffer, size_t size, size_t count, void* self) noexcept;
    static size_t Write(char* buffer, size_t size, size_t count, void* self) noexcept;
    static int Progress(void* self, curl_off_t downTotal, curl_off_t down, curl_off_t upTotal,
                        curl_off_t up) noexcept;
};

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

void TTransfer::PrepareRequest(const QByteArray& url, const char* protocols) {
    if (!curl_) curl_ = curl_easy_init();
    if (!curl_) throw EError(curl_easy_strerror(CURLE_FAILED_INIT));
    curl_easy_reset(curl_);
    setupResult_ = CURLE_OK;
    Received.clear();
    upload_.clear();
    uploaded_ = 0;
    reported_ = -1;
    reportedAt_ = {};
    static_assert(std::tuple_size_v<decltype(error_)> >= CURL_ERROR_SIZE);
    error_[0] = 0;

    Set(CURLOPT_URL, url.constData());
    Set(CURLOPT_PROTOCOLS_STR, protocols);
    Set(CURLOPT_REDIR_PROTOCOLS_STR, protocols);
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_ERRORBUFFER, error_.data());
    Set(CURLOPT_READFUNCTION, TCallbacks::Read);
    Set(CURLOPT_READDATA, this);
    Set(CURLOPT_WRITEFUNCTION, TCallbacks::Write);
    Set(CURLOPT_WRITEDATA, this);
    Set(CURLOPT_XFERINFOFUNCTION, TCallbacks::Progress);
    Set(CURLOPT_XFERINFODATA, this);
    Set(CURLOPT_NOPROGRESS, 0L);
    SetTimeouts();
    SetTLSOptions();
}

void TTransfer::SetTimeouts() {
    Set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(options_.ConnectTimeout.count()));
    const long seconds = std::chrono::ceil<std::chrono::seconds>(options_.ReadTimeout).count();
    if (seconds <= 0) return;
    Set(CURLOPT_SERVER_RESPONSE_TIMEOUT, seconds);
    Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    Set(CURLOPT_LOW_SPEED_TIME, seconds);
}

void TTransfer::SetTLSOptions() {
    Set(CURLOPT_SSLVERSION, static_cast<long>(CURL_SSLVERSION_TLSv1_2));
    Set(CURLOPT_SSL_VERIFYPEER, 1L);
    Set(CURLOPT_SSL_VERIFYHOST, 2L);
    Set(CURLOPT_SSL_OPTIONS, static_cast<long>(CURLSSLOPT_REVOKE_BEST_EFFORT));
    if (!authorities_) {
        authorities_ = ReadOptionalFile(options_.CertificateFile);
        // libcurl trusts either CertificateFile or the system's certificate authorities. If the
        // system's are in a file, adds them, so that both are trusted.
        char* system = nullptr;
        curl_easy_getinfo(curl_, CURLINFO_CAINFO, &system);
        if (!authorities_->isEmpty()) {
            if (system)
                *authorities_ += '\n' + ReadOptionalFile(system);
            else
                trusted_ = SystemOnly;
        }
    }
    SetCertificateAuthorities();
}

void TTransfer::SetCertificateAuthorities() {
    const bool isLeftToSystem = authorities_->isEmpty() || trusted_ == SystemOnly;
    curl_blob blob{authorities_->data(), static_cast<size_t>(authorities_->size()), CURL_BLOB_COPY};
    Set(CURLOPT_CAINFO_BLOB, isLeftToSystem ? nullptr : &blob);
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

int TTransfer::PerformAndGetCurlCode() {
    const int result = PerformOnceAndGetCurlCode();
    long redirects = 0;
    if (trusted_ == Together || !IsCertificateError(result) ||
        curl_easy_getinfo(curl_, CURLINFO_REDIRECT_COUNT, &redirects) != CURLE_OK ||
        redirects > 0) {
        return result;
    }
    // The server's certificate was refused, so nothing has been sent yet. Tries the other
    // certificate authorities: those in CertificateFile instead of the system's, or the reverse.
    trusted_ = trusted_ == SystemOnly ? FileOnly : SystemOnly;
    SetCertificateAuthorities();
    uploaded_ = 0;
    return PerformOnceAndGetCurlCode();
}

int TTransfer::PerformOnceAndGetCurlCode() {
    if (cancelled_) return CURLE_ABORTED_BY_CALLBACK;
    const int result = setupResult_ != CURLE_OK ? setupResult_ : curl_easy_perform(curl_);
    if (dataError_) std::rethrow_exception(std::exchange(dataError_, nullptr));
    return result;
}

long TTransfer::ResponseCode() const {
    long code = 0;
    curl_easy_getinfo(curl_, CURLINFO_RESPONSE_CODE, &code);
    return code;
}

QString TTransfer::ErrorText() const {
    return QString::fromUtf8(setupResult_ != CURLE_OK ? curl_easy_strerror(Result(setupResult_))
                                                      : error_.data());
}

bool TTransfer::IsCertificateError(int result) {
    return result == CURLE_PEER_FAILED_VERIFICATION || result == CURLE_SSL_CACERT_BADFILE;
}

// --- Callbacks of libcurl ---

size_t TTransfer::TCallbacks::Read(char* buffer, size_t size, size_t count, void* self) noexcept {
    TTransfer& transfer = *static_cast<TTransfer*>(self);
    const size_t length =
        std::min<size_t>(size * count, transfer.upload_.size() - transfer.uploaded_);
    std::memcpy(buffer, transfer.upload_.constData() + transfer.uploaded_, length);
    transfer.uploaded_ += static_cast<qsizetype>(length);
    return length;
}

size_t TTransfer::TCallbacks::Write(char* buffer, size_t size, size_t count, void* self) noexcept {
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

int TTransfer::TCallbacks::Progress(void* self, curl_off_t downTotal, curl_off_t down,
                                    curl_off_t upTotal, curl_off_t up) noexcept {
    TTransfer& transfer = *static_cast<TTransfer*>(self);
    const bool receiving = down > 0 || upTotal <= 0;
    const qint64 done = receiving ? down : up;
    const qint64 total = receiving ? downTotal : upTotal;
    const auto now = std::chrono::steady_clock::now();
    const bool due = done == total || now - transfer.reportedAt_ >= ProgressInterval;
    if (transfer.OnProgress && done > 0 && done != transfer.reported_ && due) {
        transfer.reported_ = done;
        transfer.reportedAt_ = now;
        transfer.OnProgress(done, total);
    }
    if (transfer.cancelled_) { // don't wait for a silent server's goodbye
        transfer.Set(CURLOPT_FORBID_REUSE, 1L);
        // Don't wait for the thread that resolves the server's name.
        transfer.Set(CURLOPT_QUICK_EXIT, 1L);
    }
    return transfer.cancelled_;
}
