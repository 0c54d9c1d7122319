// The clock of the competition's folder, read from the time of a new file there. PCs whose clocks
// are minutes apart use it to agree on when a time or punch arrived.
#pragma once

#include <QDateTime>
#include <QDeadlineTimer>

class TFolderClock {
public:
    // Compares this PC's clock with the time of a new file in `folder`, at most every ten seconds.
    // If this fails, keeps the last difference.
    void MeasureClockDifference(const QString& folder) noexcept;
    // Both times must be from the same moment.
    void UpdateDifference(const QDateTime& pcTime, const QDateTime& folderTime);

    QDateTime ToFolderTime(const QDateTime& pcTime) const { return pcTime.addMSecs(-ahead_); }
    QDateTime Now() const { return ToFolderTime(QDateTime::currentDateTime()); }

private:
    qint64 ahead_ = 0; // ms by which this PC is ahead
    QDeadlineTimer pause_;
};
