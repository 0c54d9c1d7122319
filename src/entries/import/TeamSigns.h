// What a file or our tables tell of a team.
#pragma once

#include <QVariant>

#include <map>

// As names are compared; empty where nobody is entered. Not every list knows which of his names is
// the family's.
QString RunnerKey(const QString& name, const QString& vorname);

struct TTeamSigns {
    // Here; Null: none, or not said. In a line NotHere stands for one that we don't have.
    QVariant ClubNr, KatNr;
    static constexpr int NotHere = -1;
    bool IsVakant = false;          // a vacant place, which has no club
    QString StBez;                  // as it is stored
    std::map<int, QString> Runners; // by LNr, as names are compared; without empty places
    int EntryIdNr = 0, StartNr = 0; // below 1: none

    // Of a line only:
    bool IsOwn = false;       // of the program's own lists
    bool HasStartNrs = false; // that the team has no number is said as well

    void AddRunner(int lNr, const QString& name, const QString& vorname);
    bool HasAny() const { return !ClubNr.isNull() || !StBez.isEmpty() || !Runners.empty(); }
};
