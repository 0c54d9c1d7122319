// Compares the program's result lists with the plan.
#pragma once

#include "RacePlan.h"

// Check place, bib number, name and time of each team, in order of places.
void CheckPdf(const TRacePlan& plan, const QString& file);
void CheckHtml(const TRacePlan& plan, const QString& file);
// Also checks start, finish, time, result and punches of each runner.
void CheckXml(const TRacePlan& plan, const QString& file);
