// The clock of the competition's folder, read from the time of a new file there. PCs whose clocks
// are minutes apart use it to agree on when a time or punch arrived.
#pragma once

#include <QDateTime>
#include <QDeadlineTimer>

class TFolderClock {
public:
    // Compares this PC's clock with the folder's, at most every ten seconds. If the folder can't be
    // reached, the last difference stays.
    void MeasureClockDifference(const QString& folder) noexcept;
    // Both times must be from the same moment.
    void UpdateDifference(const QDateTime& pcTime, const QDateTime& folderTime);

    QDateTime ToFolderTime(const QDateTime& pcTime) const { return pcTime.addMSecs(-ahead_); }
    QDateTime Now() const { return ToFolderTime(QDateTime::currentDateTime()); }

private:
    qint64 ahead_ = 0; // ms by which this PC is ahead
    QDeadlineTimer pause_;
};
