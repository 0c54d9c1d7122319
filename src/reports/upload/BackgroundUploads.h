// Uploads of an automatic report, one after the other and in the background. The status line shows
// time and result of the last upload, but keeps a failure while further uploads are waiting.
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
    static TBackgroundUploads& EnsureFor(TBaseReportForm& report); // owned by the report's window
    ~TBackgroundUploads() override;                                // cancels unfinished uploads

    // Does nothing if the same files are already waiting, since files are only read when their
    // upload starts.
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
    void Show(const QString& text); // the text must be translated

    TBaseReportForm& report_;
    std::deque<TJob> waiting_;
    std::unique_ptr<TRun> run_;
    std::optional<std::pair<TJob, QString>> firstFailure_; // with the text to show
};
