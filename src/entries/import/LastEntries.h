// Matches an entry list of another program with the lists that were imported before
// (imports/LastImportLines.h). Of each team it stores the line, and for XML also the line of its
// club. Some lists contain only the teams of one day or class. Therefore teams that the current
// list lacks stay stored.
#pragma once

#include "entries/import/TeamFinder.h"
#include "imports/ImportLine.h"
#include "imports/LastImportLines.h"

class TLastEntries : public TLastImportLines {
public:
    using TIdentityOf = std::function<TTeamIdentity(const TImportLine& line)>;
    // `lines` are the teams of the current list. If a team was in a former list, it gets its former
    // number and also its former runners, since some programs assign new numbers each day.
    TLastEntries(const QString& wkVerz, int command, TFileTeams& lines,
                 const TIdentityOf& identityOf);

    // The team's lines in the former lists. `line` is the index of its line in the current list.
    bool WasListed(int line) const { return formerIndexes_.at(line) >= 0; }
    TImportLine FormerTeamLine(int line) const { return TImportLine(FormerLines(line).front()); }
    TImportLine FormerClubLine(int line) const { return TImportLine(FormerLines(line).back()); }
    void SetTeamLines(int line, const QStringList& teamLines);
    void Clear(); // all lines count as new afterwards

    // Returns the former teams that the current list lacks. If it lacks more than half of them, it
    // is only a part of the list, and the result is empty.
    TFileTeams MissingTeams() const;

private:
    const QStringList& FormerLines(int line) const {
        return AllLines().at(numbers_[formerIndexes_.at(line)]);
    }

    std::vector<int> numbers_; // keys of AllLines(), parallel to formerTeams_
    std::vector<TTeamIdentity> formerTeams_;
    std::vector<int> formerIndexes_; // by line: index into numbers_, or -1
};
