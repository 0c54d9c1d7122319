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
    // `lines` are the teams of the current list. A team that was in the last import gets its number
    // from there, since some programs number teams anew each day. Its runners there are added to
    // RunnerKeys.
    TLastEntries(const QString& wkVerz, int command, TFileTeams& lines,
                 const TIdentityOf& identityOf);

    // `line` is the index of a team in the current list.
    bool WasListed(int line) const { return formerIndexes_.at(line) >= 0; }
    TImportLine FormerTeamLine(int line) const { return TImportLine(FormerLines(line).front()); }
    TImportLine FormerClubLine(int line) const { return TImportLine(FormerLines(line).back()); }
    void SetTeamLines(int line, const QStringList& teamLines);
    void Clear(); // afterwards all lines are new

    // Returns the former teams that the current list lacks, or none if more than half are missing:
    // such a list is incomplete.
    TFileTeams MissingTeamsIfFew() const;

private:
    const QStringList& FormerLines(int line) const {
        return AllLines().at(numbers_[formerIndexes_.at(line)]);
    }

    std::vector<int> numbers_; // keys of AllLines(), parallel to formerTeams_
    std::vector<TTeamIdentity> formerTeams_;
    std::vector<int> formerIndexes_; // by line: index into numbers_, or -1
};
