// Vacant start places are the teams of one club, VakantClubNr.
#pragma once

class TDataSet;

void CheckVakantClub(TDataSet& clubDB); // makes it when it is missing
