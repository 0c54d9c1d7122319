// What a file or our tables tell of a team beside its number.
#pragma once

#include <QVariant>

#include <map>

struct TTeamSigns {
    QVariant ClubNr, KatNr;         // here; Null: none, or not said
    QString StBez;                  // as it is stored
    std::map<int, QString> Runners; // by LNr, as names are compared; without empty places

    void AddRunner(int lNr, const QString& name, const QString& vorname);
    bool HasAny() const { return !ClubNr.isNull() || !StBez.isEmpty() || !Runners.empty(); }
};
