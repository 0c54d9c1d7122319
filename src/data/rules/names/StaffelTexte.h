// Formats the names of runners, teams and controls.
#pragma once

#include "tables/dataset/Dataset.h"

int GetTeilnStLNr(TDataSet& teilnStDB); // the leg of a runner, extra runners included
QString GetTeamBezText(TDataSet& teilnDB, TDataSet& clubDB);
QString GetStartNrAndTeamBez(TDataSet& teilnDB, TDataSet& clubDB); // "12  OLG Altdorf 1"
QString FormatTeamBez(const QString& club, const QString& stBez);
// Returns a control's position in the course and its code: "3 (47)". Code 999 is the finish.
QString GetZielstempelText(int pos, int code);
void ParseZielstempelText(const QString& text, int& pos, int& code);

inline constexpr char NichtBerechnetText[] =
    "Ohne Startzeit, denn sie ist noch nicht berechnet (Fenster \"Neustart\")";
