// What the logs of radio punches say alike about a split time.
#pragma once

#include <QString>

class TReportFelder;
class TZNReportWriter;
struct TListStyle;

// The time that the team has run until then. After a restart the clock doesn't tell it.
QString RunningTimeText(const TListStyle& style, int teamStart, bool isRestart, int wkZeit);

void WriteSenderAndTime(TReportFelder& zeile, QString clientName); // with the present time
void WriteIntoNameColumns(TReportFelder& zeile, const QString& text);
// The line below a punch that has replaced another one, with a beep.
void WriteReplacedSplitLine(TZNReportWriter& report, const QString& stempel,
                            const QString& running);
