// What a competition lacks of another one's clubs and classes. Who is there is known by name, and
// keeps all that he has: number, teams, payments, fees, legs, courses and starts.
//
// The folders hold the tables of the two competitions, and nobody else uses the target's.
#pragma once

#include <QString>

class TDataSet;

// The other's payments stay there. A club that is here already gets what is empty, such as its
// addresses.
void AddMissingClubs(const QString& quellVerz, const QString& zielVerz);

// What a club has paid and ordered, in the record that is being edited.
void ClearPayments(TDataSet& clubDB);

struct TKatUebernahme {
    bool Bahnen = false; // both have the same courses
    bool Starts = false; // start times, first start numbers, mass starts and restarts
    int Nullzeit = 0;    // of the source, as a time of the target
};
void AddMissingKats(const QString& quellVerz, const QString& zielVerz, const TKatUebernahme& takes);

// The courses of the target have been replaced by others: its classes run those that are called the
// same as before.
void FollowBahnen(const QString& formerVerz, const QString& zielVerz);
