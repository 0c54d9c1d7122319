// When times and punches have come. Two PCs may take them, with clocks that are minutes apart, so
// the finish log goes by that of the competition's folder: a file that is written there gets its
// time.
#pragma once

#include <QDateTime>
#include <QDeadlineTimer>

class TFolderClock {
public:
    // Compares this PC's clock with the folder's, every ten seconds: somebody may set either.
    // While the folder is away the last difference holds.
    void Follow(const QString& folder) noexcept;
    void Compare(const QDateTime& here, const QDateTime& there); // at the same moment

    QDateTime At(const QDateTime& here) const { return here.addMSecs(-ahead_); }
    QDateTime Now() const { return At(QDateTime::currentDateTime()); }

private:
    qint64 ahead_ = 0; // ms, of this PC
    QDeadlineTimer pause_;
};
