// All teams as they were when an import began, to find one by what is known of it: a file needn't
// have the number that teams are told apart by, and a team that was entered here has none.
//
// With the same class a common runner tells a team, or else its club and its designation. Of teams
// that a former line has taken none is found again.
#pragma once

#include "entries/import/TeamSigns.h"
#include "tables/engine/KarteiTable.h"

#include <vector>

class TKnownTeams {
public:
    // numberField: the start number or the entry id.
    TKnownTeams(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, const QString& numberField);

    // Its IdNr; 0 without one. Refuses a line that several teams fit equally well, unless they are
    // empty places, of which one is as good as another.
    int Find(const TTeamSigns& signs, bool onlyWithoutNumber) const;
    void Take(int idNr) { taken_ += idNr; }

private:
    struct TTeam : TTeamSigns {
        int IdNr;
        bool HasNumber;
    };
    static int FitOf(const TTeam& team, const TTeamSigns& signs);

    std::vector<TTeam> teams_;
    QSet<int> taken_;
};
