#include "entries/import/LastEntries.h"

TLastEntries::TLastEntries(const QString& wkVerz, int command, TFileTeams& lines,
                           const TSignsOf& signsOf)
    : TLastLines(wkVerz, command) {
    for (const auto& [number, its] : All()) {
        numbers_.push_back(number);
        signs_.push_back(signsOf(TImportLine(its.front())));
    }
    formerOf_ = FindTeams(lines, signs_);
    for (std::size_t line = 0; line < lines.size(); ++line) {
        if (formerOf_[line] < 0) continue;
        lines[line]->IsKnown = lines[line]->HasEntryId;
        lines[line]->Number = signs_[formerOf_[line]].Number;
        lines[line]->Runners += signs_[formerOf_[line]].Runners;
    }
}

void TLastEntries::Clear() {
    TLastLines::Clear();
    std::ranges::fill(formerOf_, -1);
}

void TLastEntries::Replace(int line, const QStringList& its) {
    const int next = All().empty() ? 1 : std::max(All().rbegin()->first, 0) + 1;
    Keep(Has(line) ? numbers_[formerOf_[line]] : next, its);
}

TFileTeams TLastEntries::Missing() const {
    TFileTeams missing;
    for (int i = 0; i < std::ssize(signs_); ++i) {
        if (std::ranges::find(formerOf_, i) == formerOf_.end()) missing.emplace_back(signs_[i]);
    }
    return 2 * missing.size() > signs_.size() ? TFileTeams() : missing;
}
