// Matches the teams of another program's entry list with those of earlier lists
// (imports/LastImportLines.h). Also remembers teams that the current list lacks, since it may
// contain only one day or class.
#pragma once

#include "entries/import/TeamFinder.h"
#include "imports/ImportLine.h"
#include "imports/LastImportLines.h"

class TLastEntries : public TLastImportLines {
public:
    using TIdentityOf = std::function<TTeamIdentity(const TImportLine& line)>;
    // `lines` are the teams of the list being imported. If a team was also in an earlier import, it
    // gets its former number back, since some programs number teams anew each day. The runners that
    // the team had in that import are added to its RunnerKeys.
    TLastEntries(const QString& wkVerz, int command, TFileTeams& lines,
                 const TIdentityOf& identityOf);

    bool WasListed(int teamIndex) const { return formerIndexes_.at(teamIndex) >= 0; }
    TImportLine FormerTeamLine(int teamIndex) const {
        return TImportLine(FormerLines(teamIndex).front());
    }
    TImportLine FormerClubLine(int teamIndex) const {
        return TImportLine(FormerLines(teamIndex).back());
    }
    void SetTeamLines(int teamIndex, const QStringList& teamLines);
    void Clear(); // afterwards all lines are new

    // Returns the former teams that the current list lacks, or none if more than half are missing:
    // such a list is incomplete.
    TFileTeams MissingTeamsIfFew() const;

private:
    const QStringList& FormerLines(int teamIndex) const {
        return AllLines().at(numbers_[formerIndexes_.at(teamIndex)]);
    }

    std::vector<int> numbers_; // keys of AllLines(), parallel to formerTeams_
    std::vector<TTeamIdentity> formerTeams_;
    std::vector<int> formerIndexes_; // by team: index into numbers_, or -1
};
