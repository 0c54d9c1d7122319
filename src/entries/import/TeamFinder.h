// Finds the existing team that each line of an imported file refers to. Used by all imports of
// entries, names and results.
//
// The number of line and team must agree (start number or entry id, as chosen in the dialog), or
// their club and designation. In addition, one of these must be true:
// - A runner of the line is in the team. A similar name is enough if class or number agree.
// - Club, class and designation agree. If both sides name runners, the number must agree too, or
//   the line must be from the program's own list and have a designation.
// - The number agrees, and the line names no club.
// - The number agrees, and one side names no runners. The club may differ only if the last imported
//   list contained the team.
// - Number and club agree, and the last imported list contained the team.
#pragma once

#include "entries/rules/Runners.h"
#include "framework/config/ImportHandler.h"
#include "tables/engine/KarteiTable.h"

#include <QSet>

#include <optional>
#include <vector>

// Identifies a team in a file or in the competition.
struct TTeamIdentity {
    // Numbers of the competition. Null if there is no club or class, UnknownNr if the line names
    // one that the competition doesn't have.
    QVariant ClubNr, KatNr;
    static constexpr int UnknownNr = -1;
    QString StBez;           // as it is stored
    QSet<QString> RunnerKeys; // TRunnerIdentity::Key, without empty places
    int Number = 0;           // below 1 if there is none
    bool IsNumberEntryId = false; // Number is an entry id, not a start number
    bool IsFromOwnExport = false; // from the program's own list; all runners may have changed
    int IdNr = 0;                 // of an existing team
    bool WasListedById = false;   // the last list contained the team with this entry id

    void AddRunner(const TRunnerIdentity& runner) {
        if (!runner.HasNoName()) RunnerKeys += runner.Key;
    }
};
// The team of each line in a file. std::nullopt if the line isn't imported.
using TFileTeams = std::vector<std::optional<TTeamIdentity>>;

// Returns for each line the index of its team, or -1. If several teams match, the one that agrees
// most is chosen. Each team belongs to one line at most.
std::vector<int> FindTeams(const TFileTeams& lines, const std::vector<TTeamIdentity>& teams);

class TTeamFinder {
public:
    TTeamFinder(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, const TImportHandler& settings)
        : teilnDB_(teilnDB), teilnStDB_(teilnStDB), settings_(settings) {}

    // Call it before the first team is written. isOwn: this program has exported the list.
    void MatchTeams(TFileTeams lines, bool isOwn);

    enum TTarget { ttNew, ttFound, ttSkipped };
    // Returns what the import does with the team of a line (counted from 0). A team that exists
    // becomes teilnDB's current record. Rejects a line without data, a line whose start number
    // belongs to another team, and with iaUpdate a line without an existing team. Ignores teams
    // that only hold additional cards.
    TTarget Find(int line);
    const TTeamIdentity* Team(int line) const; // before the import; nullptr if there is none
    int Count() const { return static_cast<int>(lines_.size()); }
    const std::vector<TTeamIdentity>& Teams() const { return teams_; }

private:
    void ReadTeams(bool isOwn);

    TKarteiTable& teilnDB_;
    TKarteiTable& teilnStDB_;
    const TImportHandler& settings_;
    TFileTeams lines_;
    std::vector<TTeamIdentity> teams_;
    std::vector<int> teamIndexes_; // by line: index into teams_, or -1
};
