// Finds runners without a team, teams without runners, and missing classes and clubs. They result
// from a partly copied folder with tables from different days, or from a table that has lost its
// end.
#pragma once

#include <QStringList>

#include <map>
#include <set>

struct TMissingRecords {
    std::map<int, QString> TeamsWithoutRunners;    // team names by team number
    std::map<int, QStringList> RunnersWithoutTeam; // names by the missing team's number
    std::set<int> MissingKats, MissingClubs;       // numbers that only teams refer to

    bool IsEmpty() const {
        return TeamsWithoutRunners.empty() && RunnersWithoutTeam.empty() && MissingKats.empty() &&
               MissingClubs.empty();
    }
    // These functions return translated lines.
    QStringList IncompleteTeamLines() const; // one for each team that a repair can mend
    QStringList MissingKatAndClubLines() const;
};
// Throws if the tables can't be read. Also throws if something seems to be missing while another PC
// has locked the tables: it may just be storing a team.
TMissingRecords FindMissingRecords(const QString& wkVerz);

// Call this after opening a competition. Tells the user which records are missing. New teams don't
// get the numbers of missing teams, since they would get these teams' runners too.
void ReportMissingRecordsAndSkipIdNrs(const QString& wkVerz);
// Adds empty records for missing runners. If a runner's team is missing, creates it without a
// class.
void CreateMissingRecords(const QString& wkVerz, const TMissingRecords& lost);
