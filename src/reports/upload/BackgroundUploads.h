// The uploads of an automatic report. Nobody sits at its window, and somebody may work in another
// one: they run beside the program's work, one after the other, and show no box. The status line
// tells time and outcome of the last one, or of the first that failed of those of one round.
#pragma once

#include "reports/model/WebServer.h"

#include <QObject>
#include <QStringList>

#include <deque>
#include <memory>
#include <optional>

class TBaseReportForm;

class TBackgroundUploads : public QObject {
public:
    static TBackgroundUploads& EnsureFor(TBaseReportForm& report); // they end with its window
    ~TBackgroundUploads() override;                         // gives up what isn't through

    // The files are read when their turn comes. So those that still wait then aren't sent twice.
    void Add(const TWebServer& server, const QStringList& files);
    bool AreRunning() const { return run_ != nullptr; }

private:
    struct TJob {
        TWebServer Server;
        QStringList Files;

        bool operator==(const TJob&) const = default;
    };
    struct TRun;

    explicit TBackgroundUploads(TBaseReportForm& report);
    void StartNext();
    void HandleRunEnd();
    void Show(const QString& text); // translated

    TBaseReportForm& report_;
    std::deque<TJob> waiting_;
    std::unique_ptr<TRun> run_;
    std::optional<std::pair<TJob, QString>>
        firstFailure_; // the first of this round, with what is shown
};
