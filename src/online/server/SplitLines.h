// Texts and columns for logs of radio punches.
#pragma once

#include <QString>

class TReportFelder;
class TZNReportWriter;
struct TListFormats;

// Returns the team's running time at the punch, or "***Neustart" after a restart.
QString RunningTimeText(const TListFormats& formats, int teamStart, bool isRestart, int wkZeit);

void WriteSenderAndTime(TReportFelder& zeile, QString clientName); // with the present time
void WriteIntoEachNameColumn(TReportFelder& zeile, const QString& text);
// Writes the time that a new punch has replaced. Write the new punch's line first.
void WriteFormerSplitAndBeep(TZNReportWriter& report, const QString& stempel,
                             const QString& runningTime);
