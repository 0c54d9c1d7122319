// Compares the result lists that the program has written with the plan.
#pragma once

#include "RacePlan.h"

// Place, start number, name and time of every team, in the order of the places.
void CheckPdf(const TRacePlan& plan, const QString& file);
void CheckHtml(const TRacePlan& plan, const QString& file);
// These, and of every runner his start, finish, time, result and every punch of his card.
void CheckXml(const TRacePlan& plan, const QString& file);
