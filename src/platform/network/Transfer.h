// Requests to one server, whatever the protocol: what they share of time-outs, progress, cancelling
// and TLS. The connection is kept from one request to the next.
//
// TLS is 1.2 or newer, and the server's certificate and name are always checked.
//
// Requests block, so they run on a TWorker, one at a time. Only Cancel is for any thread.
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

    TTime ConnectTimeout{0}; // 0: the system's
    TTime ReadTimeout{0};    // so long the server may be silent, in whole seconds; 0: for ever
    QString CertificateFile; // authorities besides the system's, as PEM; needn't be there
};

class TTransfer {
public:
    explicit TTransfer(TTransferOptions options);
    ~TTransfer(); // closes
    TTransfer(const TTransfer&) = delete;

    // On the worker, some times a second and at the end of the data; it raises nothing. The
    // total is 0 when it is unknown.
    std::function<void(qint64 done, qint64 total)> OnProgress;

    // A new request, which can use only these protocols: "ftp", "http,https". What else it needs is
    // set before Perform, which gives the library's result.
    void Begin(const QByteArray& url, const char* protocols);
    template <class Option, class Value>
    void Set(Option option, Value value); // in TransferOptions.h, for the clients of the protocols
    void SetLogin(const QString& username, const QString& password);
    void SetUpload(const QByteArray& content);
    int Perform();

    QByteArray Received; // by the last request
    // Gets it instead, piece by piece and on the worker. What it raises ends the request, and comes
    // out of Perform.
    std::function<void(QByteArrayView data)> OnData;
    long ResponseCode() const;
    QString ErrorText() const; // of the last request, in English: for the log

    // Takes leave of the server, which may take as long as a request, and after Cancel a second.
    void Close();

    // The request that runs ends within a second, and all later ones at once.
    void Cancel() { cancelled_ = true; }
    bool IsCancelled() const { return cancelled_; }

    static bool IsCertificateError(int result);

private:
    struct TCallbacks; // what the library calls

    void SetTimeouts();
    void SetTLS();
    void SetAuthorities();
    int PerformOnce();

    const TTransferOptions options_;
    void* curl_ = nullptr;
    int setupResult_ = 0;
    std::optional<QByteArray> authorities_; // once they are read; empty: only the system's
    enum { Together, SystemOnly, FileOnly } trusted_ = Together;
    std::exception_ptr dataError_;
    QByteArray upload_;
    qsizetype uploaded_ = 0;
    qint64 told_ = -1; // the last progress
    std::chrono::steady_clock::time_point toldAt_;
    std::array<char, 256> error_ = {};
    std::atomic<bool> cancelled_ = false;
};
