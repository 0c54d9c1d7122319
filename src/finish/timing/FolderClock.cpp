#include "finish/timing/FolderClock.h"

#include "platform/files/Files.h"
#include "platform/files/NewFile.h"

#include <cmath>

static constexpr int Pause = 10'000;          // ms
static constexpr int Exact = 3000;            // ms; some file systems store only every other second
static constexpr double Period = 6.5 * 3.6e6; // ms; no time zone differs from ours by half of it

void TFolderClock::SyncWithFolder(const QString& folder) noexcept {
    if (!pause_.hasExpired()) return;
    pause_.setRemainingTime(Pause);
    try {
        const QString place = FindPath(WithSlash(folder));
        const QDateTime here = QDateTime::currentDateTime();
        const QDateTime there =
            CreateReplacementFile(place + "Uhr")->fileTime(QFile::FileModificationTime);
        const bool wasQuick = here.msecsTo(QDateTime::currentDateTime()) < Exact;
        if (there.isValid() && wasQuick) UpdateDifference(here, there);
    } catch (...) {
        // The last difference stays.
    }
}

// Ignores whole periods: the folder's clock may be years off if nobody has set it, or hours off by
// its time zone. PCs still agree, and their times stay within half a period of their own clocks.
void TFolderClock::UpdateDifference(const QDateTime& here, const QDateTime& there) {
    const auto ahead = std::llround(std::remainder(double(there.msecsTo(here)), Period));
    if (std::abs(ahead - ahead_) > Exact) ahead_ = ahead;
}
