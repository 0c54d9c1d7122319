// Teams and runners that have lost each other. The program always stores them together: so their
// tables are of two different days, as a half copied folder leaves them, or the end of one is gone.
#pragma once

#include <QStringList>

#include <map>

struct TLostRunners {
    std::map<int, QString> Teams;       // that lack runners, by their numbers
    std::map<int, QStringList> Runners; // by the numbers of their teams, which aren't there

    bool IsEmpty() const { return Teams.empty() && Runners.empty(); }
    QStringList Lines() const; // one for each team, translated
};
// Failures are raised, such as a lock when there seem to be some: it is another PC's change then.
TLostRunners FindLostRunners(const QString& wkVerz);

// Once it is open: says which tables don't fit together, and what helps.
void TellLostRunners(const QString& wkVerz);
// For a repair: the teams get empty places, and the runners go.
void MendLostRunners(const QString& wkVerz, const TLostRunners& lost);
