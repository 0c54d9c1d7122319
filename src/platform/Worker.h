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
