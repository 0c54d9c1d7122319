// Work that waits for the network runs beside the main thread:
//
//     TWorker([&] { result = ftp.Connect(); }, [&] { ftp.Cancel(); }).Await();
//
// The job touches no window and no table. Who doesn't want to wait connects QThread::finished
// and then asks isFinished, for the job may have been quicker.
#pragma once

#include <QThread>

#include <exception>
#include <functional>
#include <memory>

class TWorker : public QThread {
public:
    // Starts the job. `cancel` makes it end soon; it is called on the worker's owner's thread.
    TWorker(std::function<void()> job, std::function<void()> cancel);
    ~TWorker() override; // cancels a job that still runs, and waits for it

    // Lets events through until the job has ended, and raises what it raised. When the program ends
    // meanwhile the job is cancelled.
    void Await();

private:
    void run() override;
    void Stop();

    const std::function<void()> job_, cancel_;
    std::exception_ptr error_;
    std::atomic<bool> ended_ = false;
};

// For a job that can't be cancelled and may take minutes, since whoever it asks doesn't answer.
// Nobody waits for it, not even the program's end, and it is deleted by itself:
//
//     auto* worker = new TLooseWorker([=] { print(); });
//     … connect QThread::finished with a handler that has a copy of Error …
//     worker->start();
class TLooseWorker : public QThread {
public:
    explicit TLooseWorker(std::function<void()> job);

    // What the job raised, once it has ended. The worker itself may be gone by then.
    const std::shared_ptr<std::exception_ptr> Error = std::make_shared<std::exception_ptr>();

private:
    void run() override;

    std::function<void()> job_;
};
