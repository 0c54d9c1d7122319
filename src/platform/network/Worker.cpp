#include "platform/network/Worker.h"

#include <QEventLoop>

TWorker::TWorker(std::function<void()> job, std::function<void()> cancel)
    : job_(std::move(job)), cancel_(std::move(cancel)) {
    start();
}

TWorker::~TWorker() {
    Stop();
}

void TWorker::run() {
    try {
        job_();
    } catch (...) {
        error_ = std::current_exception();
    }
    ended_ = true;
}

void TWorker::Stop() {
    if (!ended_) cancel_();
    wait();
}

void TWorker::ProcessEventsUntilDone() {
    QEventLoop loop;
    connect(this, &QThread::finished, &loop, &QEventLoop::quit, Qt::QueuedConnection);
    if (!ended_) loop.exec();
    Stop();
    if (error_) std::rethrow_exception(std::exchange(error_, nullptr));
}

TDetachedWorker::TDetachedWorker(std::function<void()> job) : job_(std::move(job)) {
    connect(this, &QThread::finished, this, &QObject::deleteLater);
}

void TDetachedWorker::run() {
    try {
        job_();
    } catch (...) {
        *Error = std::current_exception();
    }
    job_ = nullptr; // deletes captured objects here, not on the main thread
}
