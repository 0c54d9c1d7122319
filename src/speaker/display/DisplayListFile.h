// The file in which the display board gets a list; docs/display-board.md has its format.
#pragma once

#include "speaker/display/DisplayStandings.h"
#include "speaker/race/RaceTexts.h"

// Leaves out teams without a time at the displayed start, control or finish.
QByteArray DisplayListContent(const TDisplayStandings& standings, const TRaceTexts& texts);

// Returns for example "H21_2_Ziel" in the folder. `withStamp` adds the date and time and ".csv".
// Returns an empty string if class or point has a character that some systems forbid in file names.
QString GetListFileName(const QString& folder, const TDisplayStandings& standings,
                        const QString& pointText, bool withStamp);
