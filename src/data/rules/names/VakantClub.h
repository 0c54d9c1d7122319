// Vacant start places are teams of the club VakantClubNr.
#pragma once

#include <QSet>

class QString;
class TDataSet;

bool IsVakantName(const QString& name); // in any language

void EnsureVakantClub(TDataSet& clubDB); // creates the club if it is missing

QSet<int> ReadVakantTeams(TDataSet& teilnDB); // the numbers of vacant start places
