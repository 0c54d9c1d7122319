// Who it was, in a line of a protocol: the columns of a runner and his team, which the logs of the
// finish and of the radio controls share.
//
//     TReportFelder zeile(ReportWriter, 1);
//     WriteRunnerColumns(zeile, {TeilnDB, TeilnStDB, ClubDB, KatDB}, Style());
//     zeile.WriteFeld(MLText("neu eingetragen"), Feld::Text);
//     zeile.WriteList(idNr);
//
// TeilnDB stands on the team and TeilnStDB on the runner, and both stay there; the tables of
// classes and clubs move. A column that is written afterwards has that text instead.
#pragma once

#include "data/export/QVExport.h"
#include "reports/window/ListFields.h"

#include <optional>

enum class TLegColumn {
    Starred,        // "2", and "*2" for an extra runner
    Plain,          // "2" for both
    PlainNoReserve, // the same, and nothing in the reserve class
};

struct TRunnerColumnOptions {
    TLegColumn Leg = TLegColumn::Starred;
    // Instead of the leg's as they are stored; the leg time is the one between them then.
    std::optional<int> Start = {};
    std::optional<int> Ziel = {};
};

struct TRunnerTimes {
    int Start = Zeit::Keine;
    int Ziel = Zeit::Keine;
    TWKZeit Einzelzeit; // with the result code
};

// Class, club with nation and region, team, start number and the free fields.
void WriteTeamColumns(ILabelFields& zeile, const TQVExportDBs& dbs);

// The same, and names, leg, chip, start, finish and leg time. Returns the times that it has shown.
TRunnerTimes WriteRunnerColumns(ILabelFields& zeile, const TQVExportDBs& dbs,
                                const TListStyle& style, const TRunnerColumnOptions& options = {});

// As they are stored now.
TRunnerTimes GetRunnerTimes(const TQVExportDBs& dbs, const TListStyle& style);
