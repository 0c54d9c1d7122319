// Teams and runners that have lost each other, or their classes and clubs. The program never stores
// them so: their tables are of different days, as a half copied folder leaves them, or the end of
// one is gone.
#pragma once

#include <QStringList>

#include <map>
#include <set>

struct TLostRunners {
    std::map<int, QString> TeamsWithoutRunners; // that lack runners, by their numbers
    std::map<int, QStringList>
        RunnersWithoutTeam;                  // by the numbers of their teams, which aren't there
    std::set<int> MissingKats, MissingClubs; // numbers that teams have, and nothing else

    bool IsEmpty() const {
        return TeamsWithoutRunners.empty() && RunnersWithoutTeam.empty() && MissingKats.empty() &&
               MissingClubs.empty();
    }
    // Translated.
    QStringList TeamLines() const;              // one for each team that a repair can mend
    QStringList MissingKatAndClubLines() const; // the missing classes and clubs
};
// Failures are raised, such as a lock when there seem to be some: it is another PC's change then.
TLostRunners FindLostRunners(const QString& wkVerz);

// Once it is open: says which tables don't fit together, and what helps.
void CheckForLostRunners(const QString& wkVerz);
// For a repair: the teams get empty places, and the runners a team without a class.
void RepairLostRunners(const QString& wkVerz, const TLostRunners& lost);
