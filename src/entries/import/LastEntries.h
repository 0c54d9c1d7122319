// The lists of entries from elsewhere that were imported before (imports/LastLines.h), beside the
// present one: the line of each team, and from XML that of its club. Some lists have only the teams
// of a day or a class, so what the present one lacks stays.
#pragma once

#include "entries/import/TeamFinder.h"
#include "imports/ImportLine.h"
#include "imports/LastLines.h"

class TLastEntries : public TLastLines {
public:
    using TSignsOf = std::function<TTeamSigns(const TImportLine& line)>;
    // lines are the present list. A team is told by the number that it had there the last time, for
    // some sources give new ones each day, and also by its former runners.
    TLastEntries(const QString& wkVerz, int command, TFileTeams& lines, const TSignsOf& signsOf);

    // What was said before of the team that a line means.
    bool Has(int line) const { return formerOf_.at(line) >= 0; }
    TImportLine Team(int line) const { return TImportLine(Lines(line).front()); }
    TImportLine Club(int line) const { return TImportLine(Lines(line).back()); }
    void Replace(int line, const QStringList& its);
    void Clear(); // then all lines are new

    // The teams that the present list lacks. None when most are missing: it is a part.
    TFileTeams Missing() const;

private:
    const QStringList& Lines(int line) const { return All().at(numbers_[formerOf_.at(line)]); }

    std::vector<int> numbers_; // of the teams in All()
    std::vector<TTeamSigns> signs_;
    std::vector<int> formerOf_; // by line: places in numbers_; below 0: none
};
