// Finds the team that each line of a file means, for all imports of entries, names and results.
//
// A team needs the line's number (start number or entry id, as the dialog says) or its club and
// designation. In addition, one of these must be true:
// - A runner of the line is in the team. A similar name is enough if class or number agree.
// - Club, class and designation agree. If both sides name runners, the number must agree too, or
//   the line must be from the program's own list and have a designation.
// - The number agrees, and the line names no club.
// - The number agrees, and one side names no runners. The club may differ only if the last list had
//   the team already.
// - Number and club agree, and the last list had the team already.
#pragma once

#include "entries/rules/Runners.h"
#include "framework/config/ImportHandler.h"
#include "tables/engine/KarteiTable.h"

#include <QSet>

#include <optional>
#include <vector>

// What a file or our tables tell of a team.
struct TTeamIdentity {
    // Here; Null: none, or not said. In a line UnknownNr stands for one that we don't have.
    QVariant ClubNr, KatNr;
    static constexpr int UnknownNr = -1;
    QString StBez;           // as it is stored
    QSet<QString> RunnerKeys; // TRunnerIdentity::Key, without empty places
    int Number = 0;          // below 1: none
    bool IsNumberEntryId = false; // for a number: no draw changes it
    bool IsFromOwnExport = false; // a line of the program's own list; all its runners may be new
    int IdNr = 0;            // of one that is here
    bool WasListedById = false; // to the list before, by this entry id

    void AddRunner(const TRunnerIdentity& runner) {
        if (!runner.HasNoName()) RunnerKeys += runner.Key;
    }
};
using TFileTeams = std::vector<std::optional<TTeamIdentity>>; // none for a line that isn't taken

// For each line the place of its team, of several the one with which it has most in common; below
// 0: none. Each team has one line at most.
std::vector<int> FindTeams(const TFileTeams& lines, const std::vector<TTeamIdentity>& teams);

class TTeamFinder {
public:
    TTeamFinder(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, const TImportHandler& settings)
        : teilnDB_(teilnDB), teilnStDB_(teilnStDB), settings_(settings) {}

    // Before the first of them is written. isOwn: the program has written the list.
    void MatchTeams(TFileTeams lines, bool isOwn);

    enum TTarget { ttNew, ttFound, ttSkipped };
    // What the action does with the team of that line, counted from 0; teilnDB stands on one that
    // is there. Refuses a line that tells nothing, whose start number another team has, and with
    // iaUpdate one that means none. Teams of additional chips don't count.
    TTarget Find(int line);
    const TTeamIdentity* Team(int line) const; // as it was before; Null: none
    int Count() const { return static_cast<int>(lines_.size()); }
    const std::vector<TTeamIdentity>& Teams() const { return teams_; }

private:
    void ReadTeams(bool isOwn);

    TKarteiTable& teilnDB_;
    TKarteiTable& teilnStDB_;
    const TImportHandler& settings_;
    TFileTeams lines_;
    std::vector<TTeamIdentity> teams_;
    std::vector<int> teamIndexes_; // by line: places in teams_
};
