// Writes the columns of a runner and his team into a line of a protocol.
//
//     TReportFelder zeile(ReportWriter, 1);
//     WriteRunnerColumns(zeile, {TeilnDB, TeilnStDB, ClubDB, KatDB}, Style());
//     zeile.WriteFeld(MLText("neu eingetragen"), Feld::Text);
//     zeile.WriteList(idNr);
//
// TeilnDB must be on the team and TeilnStDB on the runner, and both stay there. The current records
// of classes and clubs change. To replace the text of a column, write the column again afterwards.
#pragma once

#include "data/export/QVExport.h"
#include "reports/window/ListFields.h"

#include <optional>

enum class TLegColumn {
    Starred,        // "2", and "*2" for an extra runner
    Plain,          // "2" for both
    PlainNoReserve, // "2" for both, and nothing in the reserve class
};

struct TRunnerColumnOptions {
    TLegColumn Leg = TLegColumn::Starred;
    // If set, these times replace the stored start and finish, and the leg time is the time between
    // them.
    std::optional<int> Start = {};
    std::optional<int> Ziel = {};
};

struct TRunnerTimes {
    int Start = Zeit::Keine;
    int Ziel = Zeit::Keine;
    TWKZeit Einzelzeit; // with the result code
};

// Writes class, club with nation and region, team, bib number and the free fields.
void WriteTeamColumns(ILabelFields& zeile, const TQVExportDBs& dbs);

// Writes the team's columns, and the runner's name, leg, card, start, finish and leg time. Returns
// the written times.
TRunnerTimes WriteRunnerColumns(ILabelFields& zeile, const TQVExportDBs& dbs,
                                const TListFormats& formats,
                                const TRunnerColumnOptions& options = {});

TRunnerTimes ReadRunnerTimes(const TQVExportDBs& dbs, const TListFormats& formats);
