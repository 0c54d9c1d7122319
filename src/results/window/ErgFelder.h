// Teams and runners with their results, in lines of lists and on labels alike.
#pragma once

#include "data/race/RaceFelder.h"
#include "reports/window/ListFields.h"
#include "results/rules/Ergebnisse.h"

void DefineErgLabelFields(ILabelFieldDefs& defs);

// Its place, total and difference; credit, penalty and comment.
void WriteStaffelErgebnis(ILabelFields& to, const TErgStaffel& staffel, const TListStyle& style);

// Who the runner is, and the time of his leg. Index n is the nth runner on a label.
void WriteLaeuferFelder(ILabelFields& to, const TErgLaeufer& laeufer, const TListStyle& style,
                        int index = 0);
// His place and difference on the leg, start and finish, and where the team stood after him.
void WriteLaeuferErgebnis(ILabelFields& to, const TErgTeamRunner& start, const TListStyle& style);

QString InParentheses(const QString& text); // nothing stays nothing

QString CSVZeit(int wert, TWKZeitFormat format); // for spreadsheets, when the user wants it so
