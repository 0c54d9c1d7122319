// Runs work that waits for the network on its own thread:
//
//     TWorker([&] { result = ftp.Connect(); }, [&] { ftp.Cancel(); }).ProcessEventsUntilDone();
//
// The work must not use windows or tables. To continue without waiting, connect to
// QThread::finished, then check isFinished, since the work may have ended already.
#pragma once

#include <QThread>

#include <exception>
#include <functional>
#include <memory>

class TWorker : public QThread {
public:
    // Starts the job. `cancel` must make it end soon, and is called on the worker's owner thread.
    TWorker(std::function<void()> job, std::function<void()> cancel);
    ~TWorker() override; // cancels a running job and waits for it

    // Processes events until the job has ended, and rethrows its exception. Cancels the job if the
    // program ends.
    void ProcessEventsUntilDone();

private:
    void run() override;
    void Stop();

    const std::function<void()> job_, cancel_;
    std::exception_ptr error_;
    std::atomic<bool> ended_ = false;
};

// Runs a job that can't be cancelled and may take minutes, such as asking a print service that
// doesn't answer. Nobody waits for the job, not even the end of the program. The worker deletes
// itself:
//
//     auto* worker = new TDetachedWorker([=] { print(); });
//     Connect(worker, &QThread::finished, this, [error = worker->Error] { Report(*error); });
//     worker->start();
class TDetachedWorker : public QThread {
public:
    explicit TDetachedWorker(std::function<void()> job);

    // The job's exception, set when the job ends. Copy this pointer before start(), since the
    // worker deletes itself.
    const std::shared_ptr<std::exception_ptr> Error = std::make_shared<std::exception_ptr>();

private:
    void run() override;

    std::function<void()> job_;
};
