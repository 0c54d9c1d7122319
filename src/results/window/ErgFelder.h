// Writes teams and runners with their results into list lines and labels.
#pragma once

#include "data/race/RaceFelder.h"
#include "reports/window/ListFields.h"
#include "results/rules/Ergebnisse.h"

void DefineErgLabelFields(ILabelFieldDefs& defs);

// Writes the team's place, times, credit, penalty and comment.
void WriteStaffelErgebnis(ILabelFields& fields, const TErgStaffel& staffel,
                          const TListFormats& formats);

// Writes the runner's personal data and leg time. On a label, `index` numbers the runners from 1.
void WriteLaeuferFelder(ILabelFields& fields, const TErgLaeufer& laeufer,
                        const TListFormats& formats, int index = 0);
// Writes the runner's place, difference, start and finish, and the team's total time and place
// after his leg.
void WriteLaeuferErgebnis(ILabelFields& fields, const TErgTeamRunner& teamRunner,
                          const TListFormats& formats);

QString InParentheses(const QString& text); // an empty text stays empty

// Formats the time for a CSV file. Uses the format for spreadsheets if the user has chosen it.
QString CSVZeit(int wert, TWKZeitFormat format);
