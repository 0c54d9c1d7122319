#include "finish/timing/FolderClock.h"

#include "platform/files/Files.h"
#include "platform/files/NewFile.h"

#include <cmath>

static constexpr int Pause = 10'000; // ms
static constexpr int Exact = 3000;   // ms; some file systems store times only to two seconds
static constexpr double Period = 6.5 * 3.6e6; // ms; see UpdateDifference()

void TFolderClock::MeasureClockDifference(const QString& folder) noexcept {
    if (!pause_.hasExpired()) return;
    pause_.setRemainingTime(Pause);
    try {
        const QString path = PathAsOnDisk(WithSlash(folder));
        const QDateTime pcTime = QDateTime::currentDateTime();
        const QDateTime folderTime =
            CreateReplacementFile(path + "Uhr")->fileTime(QFile::FileModificationTime);
        const bool wasQuick = pcTime.msecsTo(QDateTime::currentDateTime()) < Exact;
        if (folderTime.isValid() && wasQuick) UpdateDifference(pcTime, folderTime);
    } catch (...) {
        // Keeps the last known difference between the folder's clock and the PC's.
    }
}

// The folder's clock may be years off, but times must not move by years. So stores only the
// remainder of the difference after division by Period. PCs still agree on the time: if their
// clocks are minutes apart, their remainders differ by the same minutes.
//
// If the difference is about half a Period, the remainder may be positive on one PC and negative on
// another. Clocks are often wrong by the offset of a time zone, so half a Period must not be such
// an offset.
void TFolderClock::UpdateDifference(const QDateTime& pcTime, const QDateTime& folderTime) {
    const auto ahead = std::llround(std::remainder(double(folderTime.msecsTo(pcTime)), Period));
    if (std::abs(ahead - ahead_) > Exact) ahead_ = ahead;
}
