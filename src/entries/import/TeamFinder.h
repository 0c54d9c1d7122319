// Which of our teams each line of a file means, for all imports of entries, names and results.
//
// It weighs what both sides know: first the runners' names, then club, class and designation, then
// the source's id, and last the start number, which a draw changes. Every source counts from 1, so
// runners who are all others mean another team, unless id or number, club, class and a designation
// agree, or the known teams of the file confirm its ids: then the id comes before the class, too.
// In the program's own lists number, club and class are enough, for people exchange whole teams
// there.
//
// Who has withdrawn, and whose place is vacant since, deleted or another club's, isn't there any
// more. As long as his list has him he is known by what it has said of him before, and stays away,
// unless the desk has entered him anew. Once it hasn't had him he is a new team there.
//
// All lines are weighed before the first one is written: a team goes to the line that fits it best,
// and to no second one. Where two teams fit a line equally well it changes neither, and is refused.
#pragma once

#include "entries/import/TeamSigns.h"
#include "framework/config/ImportHandler.h"
#include "imports/LastLines.h"
#include "tables/engine/KarteiTable.h"

#include <QHash>
#include <QSet>

#include <optional>
#include <vector>

class TTeamFinder {
public:
    TTeamFinder(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, const TImportHandler& settings)
        : teilnDB_(teilnDB), teilnStDB_(teilnStDB), settings_(settings) {}

    // In the order of the lines; none for one that can't be taken. What the same source has said
    // of a team before tells it too, whatever the desk has changed since.
    void Begin(std::vector<std::optional<TTeamSigns>> lines,
               const std::map<TLastTeam, TTeamSigns>& former = {});

    enum TTarget { ttNew, ttFound, ttUntouched, ttWithdrawn };
    // What the action does with the team of that line, counted from 0; teilnDB stands on one that
    // is there. Refuses a line that tells nothing of a team, one that several fit, and with
    // iaUpdate one that none does. Teams of additional chips don't count.
    TTarget Find(int line);
    // Its IdNr, also where Find would refuse the line: 0 for none, Several.
    int TeamOf(int line) const;
    static constexpr int Several = -1;

    // As which team the source has told of that line's one before, though the desk may have deleted
    // it since, or entered it anew. 0 for none.
    TLastTeam LastOf(int line) const;
    // What it has told of a team that is here. Null for one that is new, also after a withdrawal.
    const TTeamSigns* FormerOf(int line) const;
    std::map<int, TLastTeam> TeamsWithFormer() const; // by IdNr, whether this file has them or not
    // Those among them and among the withdrawn ones that have gone from the list, and all that the
    // first one or one of our own lacks. None when a later one may be a part of it: the entries of
    // some days or classes, or the late ones.
    std::vector<TLastTeam> MissingTeams() const;
    bool HasWithdrawn(TLastTeam team) const;

    // For a team that doesn't have that start number yet. False when another one has it, and keeps
    // it in this run.
    bool TakeStartNr(int startNr);
    bool HasStartNrs() const { return !startNrs_.isEmpty(); } // in any team

private:
    struct TTeam {
        TLastTeam Key = 0;
        std::optional<TTeamSigns> Here, Former;   // without Here: deleted, or withdrawn
        bool IsWithdrawn = false, IsBack = false; // the desk has entered him anew elsewhere
        bool IsTaken = false;
        bool IsInDoubt = false; // one of several that fit a line equally well
    };
    struct TMatch {
        int Fit, Line, Team;
    };

    const TTeam* LastTeam(int line) const;
    bool SearchesTeams() const;
    bool SetsStartNr(int line) const;
    void ReadTeams();
    void AddFormer(const std::map<TLastTeam, TTeamSigns>& former);
    int FitOf(const TTeamSigns& line, const TTeamSigns& team) const;
    std::vector<TMatch> Matches(bool isHere) const;
    void Assign(std::vector<TMatch> matches, std::vector<int>& teamOf);
    int CountKept(int TTeamSigns::*number) const;
    QString Ident() const; // how people call the number by which they identify teams
    int NumberOf(const TTeamSigns& signs) const;
    QString WhySeveral(int line) const;

    TKarteiTable& teilnDB_;
    TKarteiTable& teilnStDB_;
    const TImportHandler& settings_;
    std::vector<std::optional<TTeamSigns>> lines_;
    std::vector<TTeam> teams_;
    std::vector<int> teamOf_, deletedOf_; // by line: places in teams_; None, Several
    static constexpr int None = -2;
    // Below 0 the source gives its ids anew with each list, or start numbers were drawn since.
    int keptIds_ = 0, keptStartNrs_ = 0;
    QHash<int, int> startNrs_; // how many teams have it
};

// That the team which a line tells of has something in common with what the source told of it
// before. A restored backup may have another team under that number.
bool IsSameTeam(const TTeamSigns& here, const TTeamSigns& former);
