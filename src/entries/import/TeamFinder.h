// Finds the existing team to which each line of an imported list refers.
//
// Line and team must have the same number (bib number or entry id, as chosen in the dialog), or
// the same club and designation. One of these must also be true:
// - They have a runner in common. A similar name is enough if class or number agree.
// - Club, class and designation agree, and the line or the team has no runners.
// - Club, class, designation and number agree.
// - Club, class and designation agree, and the line is from this program's list. The designation
//   must not be empty.
// - The number agrees, and the line names no club.
// - The number agrees, and the line or the team has no runners. The club may differ only if the
//   team was in the last import.
// - Number and club agree, and the team was in the last import.
#pragma once

#include "entries/rules/Runners.h"
#include "framework/config/ImportHandler.h"
#include "tables/engine/KarteiTable.h"

#include <QSet>

#include <optional>
#include <vector>

// A team in a file or in the competition.
struct TTeamIdentity {
    // Null if the team has no club or class. UnknownNr if the file names one that the competition
    // doesn't have.
    QVariant ClubNr, KatNr;
    static constexpr int UnknownNr = -1;
    QString StBez;                // as it is stored
    QSet<QString> RunnerKeys;     // TRunnerIdentity::Key, without empty places
    int Number = 0;               // below 1 if none
    bool IsNumberEntryId = false; // Number is an entry id, not a bib number
    bool IsFromOwnExport = false;
    int IdNr = 0;               // of an existing team
    bool WasListedById = false; // the last import contained the team with this entry id

    void AddRunner(const TRunnerIdentity& runner) {
        if (!runner.HasNoName()) RunnerKeys += runner.Key;
    }
};
// The team of each line. std::nullopt if the line isn't imported.
using TFileTeams = std::vector<std::optional<TTeamIdentity>>;

// Returns for each line the index of the best match, or -1. Each team belongs to one line at most.
std::vector<int> FindTeams(const TFileTeams& lines, const std::vector<TTeamIdentity>& teams);

class TTeamFinder {
public:
    TTeamFinder(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, const TImportHandler& settings)
        : teilnDB_(teilnDB), teilnStDB_(teilnStDB), settings_(settings) {}

    // Call it before the first team is written.
    void MatchTeams(TFileTeams lines, bool isOwnExport);

    enum TTarget { ttNew, ttFound, ttSkipped };
    // Returns what to do with the team of a line (from 0). An existing team becomes teilnDB's
    // current record. Rejects a line without data or with another team's bib number. With iaUpdate,
    // also rejects a line whose team doesn't exist.
    TTarget Find(int line);
    const TTeamIdentity* Team(int line) const; // before the import; nullptr if none
    int Count() const { return static_cast<int>(lines_.size()); }
    const std::vector<TTeamIdentity>& Teams() const { return teams_; }

private:
    void ReadTeams(bool isOwnExport);

    TKarteiTable& teilnDB_;
    TKarteiTable& teilnStDB_;
    const TImportHandler& settings_;
    TFileTeams lines_;
    std::vector<TTeamIdentity> teams_;
    std::vector<int> teamIndexes_; // by line: index into teams_, or -1
};
