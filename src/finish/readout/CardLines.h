// A stored card in the protocol of a window: its line in layout 1, and its remarks below that.
#pragma once

#include "finish/cards/CardIntake.h"
#include "finish/protocol/RunnerColumns.h"

class TZNReportWriter;

TQVExportDBs ExportDBs(TCardTables& db);

// The tables stand on its runner afterwards, and his times are returned. Lets no events through.
TRunnerTimes WriteCardLines(TZNReportWriter& report, const TStoredCard& card, TCardTables& db,
                            const TListStyle& style);
// "12-1   Muster Max   Altdorf 1", of the runner whom the tables stand on; of the one who has
// another run of the card, if there is such one.
QString RunnerText(TCardTables& db, const TListStyle& style);
QString OtherRunnerText(const TStoredCard& card, TCardTables& db, const TListStyle& style);
// What is wrong with the times of his leg, which the tables stand on: the runner before him has no
// finish or a later one, or his own was taken at another time than punched. Translated.
struct TTimeWarnings {
    QStringList Lines; // for the protocol
    QString Short;     // to be seen from some steps away; empty when all is well
};
TTimeWarnings TimeWarnings(const TStoredCard& card, TCardTables& db, const TRunnerTimes& times);
void WriteChipColumns(ILabelFields& zeile, int chipNr, const QDateTime& leseZeit,
                      const QString& text);
// Of a card that has no runner. The text is as it is to be read.
void WriteChipLine(TZNReportWriter& report, int chipNr, const QDateTime& leseZeit,
                   const QString& text);
