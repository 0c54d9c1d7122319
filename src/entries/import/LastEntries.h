// What lists from elsewhere have said of each team (imports/LastLines.h): the team's line with its
// runners and, from XML, that of its club.
//
// What a list leaves out stays said, be it a card, a runner or all of them. Lists of different
// kinds take turns, and the next one that has it again tells nothing new.
#pragma once

#include "entries/import/TeamFinder.h"
#include "entries/import/clubs/ClubLineImport.h"

#include <set>

class TLastEntries : public TLastLines {
public:
    // All commands that read XML lists know the same; another format has what its command keeps.
    // The runners' table is in the order TeilnSt::ByStLNr.
    TLastEntries(const QString& wkVerz, int command, bool isXML, TKarteiTable& teilnStDB);
    static constexpr int XMLCommand = 2010015;

    TImportLine Team(TLastTeam team) const { return TImportLine(All().at(team).front()); }
    // The last list didn't have it any more. With its place given up, it is new when it comes back.
    bool HasGone(TLastTeam team) const { return !Team(team).Text(GoneField).isEmpty(); }

    // Comes after the team was written, whose line is the one with that place in the list. All()
    // stays as it was until Finish, so that neither the order of the teams matters nor where the
    // desk has them by now.
    using TPlaces = std::set<int, std::greater<>>; // of runners in the line, from behind
    void TellTeam(const TTeamFinder& finder, int place, int idNr, const TImportLine& line,
                  const TPlaces& refused, const QString& club);
    const TLastLines& Finish(const TTeamFinder& finder); // to be saved

    // Behind a list of runners. Each has a line, in which his fields begin at first.
    void KeepRunners(TLastTeam last, int idNr, const std::vector<TImportLine>& runners, int first);

    // The clubs of the lists by TClubLineImport::KeyOf, and which they are here. lines are those
    // that the finder has.
    using TClubs = QHash<QString, TClubLineImport::TFormer>;
    TClubs Clubs(const TTeamFinder& finder, const std::vector<TImportLine>& lines,
                 TDataSet& teilnDB, TDataSet& clubDB) const;

private:
    QString WithRunners(const TImportLine& team, const std::vector<TImportLine>& runners,
                        int idNr) const;
    QString KeyOf(const TImportLine& club) const;
    void AddRenamed(TClubs& clubs, const TTeamFinder& finder, const std::vector<TImportLine>& lines,
                    TDataSet& clubDB) const;

    static constexpr int GoneField = 1; // no list uses it

    const bool isXML_;
    const int firstRunner_; // its field
    TKarteiTable& teilnStDB_;
    TTeams now_;               // what this list says
    std::set<TLastTeam> told_; // who they were before
};

// A team's runners in lines of that kind, with what the former ones have said of them.
std::vector<TImportLine> WithFormer(std::vector<TImportLine> runners,
                                    const std::vector<TImportLine>& former, int first, int team,
                                    TKarteiTable& teilnStDB);
