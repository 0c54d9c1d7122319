// The clock of the competition's folder, read from the time of a new file there. PCs whose clocks
// are minutes apart go by it, so that they agree on when a time or punch came.
#pragma once

#include <QDateTime>
#include <QDeadlineTimer>

class TFolderClock {
public:
    // Compares this PC's clock with the folder's, at most every ten seconds: people may set either.
    // If the folder can't be reached, the last difference stays.
    void SyncWithFolder(const QString& folder) noexcept;
    void UpdateDifference(const QDateTime& here,
                          const QDateTime& there); // clocks read at the same moment

    QDateTime ToFolderTime(const QDateTime& here) const { return here.addMSecs(-ahead_); }
    QDateTime Now() const { return ToFolderTime(QDateTime::currentDateTime()); }

private:
    qint64 ahead_ = 0; // ms by which this PC is ahead
    QDeadlineTimer pause_;
};
