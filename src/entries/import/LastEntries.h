// The lists of entries from elsewhere that were imported before (imports/LastImportLines.h), beside
// the present one: the line of each team, and from XML that of its club. Some lists have only the
// teams of a day or a class, so what the present one lacks stays.
#pragma once

#include "entries/import/TeamFinder.h"
#include "imports/ImportLine.h"
#include "imports/LastImportLines.h"

class TLastEntries : public TLastImportLines {
public:
    using TIdentityOf = std::function<TTeamIdentity(const TImportLine& line)>;
    // lines are the present list. A team is told by the number that it had there the last time, for
    // some sources give new ones each day, and also by its former runners.
    TLastEntries(const QString& wkVerz, int command, TFileTeams& lines, const TIdentityOf& signsOf);

    // What was said before of the team that a line means.
    bool WasListed(int line) const { return formerIndexes_.at(line) >= 0; }
    TImportLine FormerTeamLine(int line) const { return TImportLine(FormerLines(line).front()); }
    TImportLine FormerClubLine(int line) const { return TImportLine(FormerLines(line).back()); }
    void SetTeamLines(int line, const QStringList& its);
    void Clear(); // then all lines are new

    // The teams that the present list lacks. None when most are missing: it is a part.
    TFileTeams MissingTeams() const;

private:
    const QStringList& FormerLines(int line) const {
        return AllLines().at(numbers_[formerIndexes_.at(line)]);
    }

    std::vector<int> numbers_; // of the teams in All()
    std::vector<TTeamIdentity> formerTeams_;
    std::vector<int> formerIndexes_; // by line: places in numbers_; below 0: none
};
