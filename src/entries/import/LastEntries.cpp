#include "entries/import/LastEntries.h"

TLastEntries::TLastEntries(const QString& wkVerz, int command, TFileTeams& lines,
                           const TIdentityOf& identityOf)
    : TLastImportLines(wkVerz, command) {
    for (const auto& [number, teamLines] : AllLines()) {
        numbers_.push_back(number);
        formerTeams_.push_back(identityOf(TImportLine(teamLines.front())));
    }
    formerIndexes_ = FindTeams(lines, formerTeams_);
    for (std::size_t line = 0; line < lines.size(); ++line) {
        if (formerIndexes_[line] < 0) continue;
        lines[line]->WasListedById = lines[line]->IsNumberEntryId;
        lines[line]->Number = formerTeams_[formerIndexes_[line]].Number;
        lines[line]->RunnerKeys += formerTeams_[formerIndexes_[line]].RunnerKeys;
    }
}

void TLastEntries::Clear() {
    TLastImportLines::Clear();
    std::ranges::fill(formerIndexes_, -1);
}

void TLastEntries::SetTeamLines(int teamIndex, const QStringList& teamLines) {
    const int next = AllLines().empty() ? 1 : std::max(AllLines().rbegin()->first, 0) + 1;
    SetLines(WasListed(teamIndex) ? numbers_[formerIndexes_[teamIndex]] : next, teamLines);
}

TFileTeams TLastEntries::MissingTeamsIfFew() const {
    TFileTeams missing;
    for (int i = 0; i < std::ssize(formerTeams_); ++i) {
        if (std::ranges::find(formerIndexes_, i) == formerIndexes_.end())
            missing.emplace_back(formerTeams_[i]);
    }
    return 2 * missing.size() > formerTeams_.size() ? TFileTeams() : missing;
}
