#include "finish/timing/FolderClock.h"

#include "platform/files/Files.h"
#include "platform/files/NewFile.h"

#include <cmath>

static constexpr int Pause = 10'000;          // ms
static constexpr int Exact = 3000;            // some folders have only every other second
static constexpr double Period = 6.5 * 3.6e6; // no time zone is half of it away

void TFolderClock::Follow(const QString& folder) noexcept {
    if (!pause_.hasExpired()) return;
    pause_.setRemainingTime(Pause);
    try {
        const QString place = FindPath(WithSlash(folder));
        const QDateTime here = QDateTime::currentDateTime();
        const QDateTime there = NewFileFor(place + "Uhr")->fileTime(QFile::FileModificationTime);
        const bool wasQuick = here.msecsTo(QDateTime::currentDateTime()) < Exact;
        if (there.isValid() && wasQuick) Compare(here, there);
    } catch (...) {
        // What can't be reached can't be compared.
    }
}

// Nobody may have set the folder's clock, which is years behind then, or somebody by another time
// zone. What it says beside whole periods is enough to bring PCs together, and their times stay of
// the same day.
void TFolderClock::Compare(const QDateTime& here, const QDateTime& there) {
    const auto ahead = std::llround(std::remainder(double(there.msecsTo(here)), Period));
    if (std::abs(ahead - ahead_) > Exact) ahead_ = ahead;
}
