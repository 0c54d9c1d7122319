// Sends requests to a server with any protocol. Handles timeouts, progress, cancelling and TLS, and
// keeps the connection between requests.
//
// TLS must be version 1.2 or newer. The server's certificate and name are always checked.
//
// Requests block, so run them on a TWorker, one at a time. Only Cancel can be called from any
// thread.
#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <atomic>
#include <chrono>
#include <exception>
#include <functional>
#include <optional>

struct TTransferOptions {
    using TTime = std::chrono::milliseconds;

    TTime ConnectTimeout{0}; // 0: the system's default
    TTime ReadTimeout{0};    // how long the server may be silent, in whole seconds; 0: no limit
    QString CertificateFile; // PEM file with authorities besides the system's; may be missing
};

class TTransfer {
public:
    explicit TTransfer(TTransferOptions options);
    ~TTransfer(); // closes
    TTransfer(const TTransfer&) = delete;

    // Called on the worker's thread several times a second and at the end of the data. Must not
    // throw. `total` is 0 if it is unknown.
    std::function<void(qint64 done, qint64 total)> OnProgress;

    // Prepares a new request that can use only these protocols, such as "ftp" or "http,https".
    void PrepareRequest(const QByteArray& url, const char* protocols);
    template <class Option, class Value>
    void Set(Option option, Value value); // in TransferOptions.h, for the clients of the protocols
    void SetLogin(const QString& username, const QString& password);
    void SetUpload(const QByteArray& content);
    int PerformAndGetCurlCode();

    QByteArray Received; // the data of the last request
    // If set, gets each piece of the data on the worker's thread, and Received stays empty. An
    // exception from OnData ends the request and is rethrown.
    std::function<void(QByteArrayView data)> OnData;
    long ResponseCode() const;
    QString ErrorText() const; // of the last request, in English: for the log

    // Logs out and closes the connection. This may take as long as a request, or up to a second
    // after Cancel().
    void Close();

    // Ends the running request within a second, and all later ones at once.
    void Cancel() { cancelled_ = true; }
    bool IsCancelled() const { return cancelled_; }

    static bool IsCertificateError(int result);

private:
    struct TCallbacks;

    void SetTimeouts();
    void SetTLSOptions();
    void SetCertificateAuthorities();
    int PerformOnceAndGetCurlCode();

    const TTransferOptions options_;
    void* curl_ = nullptr;
    int setupResult_ = 0;
    std::optional<QByteArray> authorities_; // read when first needed; empty: only the system's
    enum { Together, SystemOnly, FileOnly } trusted_ = Together;
    std::exception_ptr dataError_;
    QByteArray upload_;
    qsizetype uploaded_ = 0;
    qint64 reported_ = -1; // the last reported progress
    std::chrono::steady_clock::time_point reportedAt_;
    std::array<char, 256> error_ = {};
    std::atomic<bool> cancelled_ = false;
};
