// The file in which the display board gets a list; docs/display-board.md has its format.
#pragma once

#include "speaker/display/DisplayStandings.h"
#include "speaker/race/RaceTexts.h"

// Teams without a time at the point have no line.
QByteArray DisplayListContent(const TDisplayStandings& standings, const TRaceTexts& texts);

// "H21_2_Ziel" in the folder; with a stamp it is another one each time, and ends in ".csv". Empty
// where class or point has a character that some system forbids: no name leads out of the folder.
QString GetListFileName(const QString& folder, const TDisplayStandings& standings,
                        const QString& pointText, bool withStamp);
