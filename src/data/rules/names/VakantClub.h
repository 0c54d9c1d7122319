// Vacant start places are the teams of one club, VakantClubNr.
#pragma once

#include <QSet>

class QString;
class TDataSet;

bool IsVakantName(const QString& name); // in any language

void EnsureVakantClub(TDataSet& clubDB); // makes it when it is missing

QSet<int> ReadVakantTeams(TDataSet& teilnDB); // the numbers of these teams
