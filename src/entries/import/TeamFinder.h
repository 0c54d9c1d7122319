// Which of our teams the line of a file means. Its start number or entry id isn't an identity, for
// every source counts from 1: the same number means the same team only with a runner whom both
// have, or with its club. Clubs have several teams: where all runners are others the class has to
// be the same too. Where nothing is known that could tell them apart, the number decides.
//
// Without a number, in the file or here, a team is found by its signs alone: see KnownTeams.h.
#pragma once

#include "entries/import/KnownTeams.h"
#include "framework/config/ImportHandler.h"
#include "imports/ImportLine.h"

#include <optional>

// The start number or entry id of the line, whichever the settings identify teams by.
int TeamNumber(const TImportHandler& settings, const TImportLine& line);

class TTeamFinder {
public:
    TTeamFinder(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, const TImportHandler& settings)
        : teilnDB_(teilnDB), teilnStDB_(teilnStDB), settings_(settings) {}

    // Before the lines of a run. Who doesn't call it finds teams by their numbers only.
    void Begin();

    enum TTarget { ttNew, ttFound, ttUntouched };
    // What the action does with the team of the line; teilnDB stands on one that is there, and is
    // in its primary order. Refuses a line with neither number nor signs, one that several teams
    // fit, and with iaUpdate one that none does. Teams of additional chips don't count.
    TTarget Find(int number, const TTeamSigns& signs);

    // After Find: another team has the number. The one that is meant needs a number of its own, or
    // has got one in a former import.
    bool IsNumberTaken() const { return isNumberTaken_; }

private:
    bool IsByEntry() const;
    enum TFit { Differs, MayBe, HasClub, HasRunner }; // the higher, the surer
    TFit FitOf(int team, const QVariant& clubNr, const QVariant& katNr, const TTeamSigns& signs);
    struct TTeams {
        QList<int> IdNrs;
        TFit Fit; // of all of them
    };
    TTeams TeamsWith(int number, const TTeamSigns& signs);
    QList<int> TeamsOfClub(const TTeamSigns& signs);
    QList<int> FindTeams(int number, const TTeamSigns& signs);

    TKarteiTable& teilnDB_;
    TKarteiTable& teilnStDB_;
    const TImportHandler& settings_;
    bool isNumberTaken_ = false;
    std::optional<TKnownTeams> known_;
};
