// Writes a stored card into the protocol of a window: the runner's line, and the remarks below it.
#pragma once

#include "finish/cards/CardIntake.h"
#include "finish/protocol/RunnerColumns.h"

class TZNReportWriter;

TQVExportDBs ExportDBsOf(TCardTables& db);

// Makes the card's runner the current record, and returns his times.
TRunnerTimes WriteCardLines(TZNReportWriter& report, const TStoredCard& card, TCardTables& db,
                            const TListFormats& formats);
// RunnerText() describes the current runner: "12-1   Muster Max   Altdorf 1". OtherRunnerText()
// describes the runner who has another run with this card, if any.
QString RunnerText(TCardTables& db, const TListFormats& formats);
QString OtherRunnerText(const TStoredCard& card, TCardTables& db, const TListFormats& formats);
// Translated warnings about the current runner's times, e.g. if he started before the previous
// runner's finish, or if his finish doesn't fit his punches.
struct TTimeWarnings {
    QStringList Lines; // for the protocol
    QString Short;     // for large letters; may be empty
};
TTimeWarnings TimeWarnings(const TStoredCard& card, TCardTables& db, const TRunnerTimes& times);
void WriteChipColumns(ILabelFields& zeile, int chipNr, const QDateTime& leseZeit,
                      const QString& text);
// Writes the line of a card that has no runner. `text` must be translated.
void WriteChipLine(TZNReportWriter& report, int chipNr, const QDateTime& leseZeit,
                   const QString& text);
