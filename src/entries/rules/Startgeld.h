// Entry fees of teams.
#pragma once

#include "tables/dataset/Dataset.h"

#include <map>
#include <optional>

class TOwnTable;

// Amounts are typed with two decimals. In whole cents sums are exact, and so is half a cent.
using TCents = qint64;
TCents ToCents(double amount);
inline double FromCents(TCents cents) {
    return static_cast<double>(cents) / 100;
}

// The surcharge of late entries.
struct TZuschlag {
    double Amount = 0;
    bool IsAmount = false; // else percent of the fee
};

// The fee that the class asks for; none without a class.
std::optional<double> KatStartgeld(const QVariant& katNr, TDataSet& katDB, bool useStartgeld2);
// Rounded to whole cents, half a cent to the even one. A reduction may give less than nothing.
double AddZuschlag(double fee, const TZuschlag& zuschlag);

struct TKatStartgelder {
    double Erstes = 0, Zweites = 0;
    bool operator==(const TKatStartgelder&) const = default;
};
// What a team with that fee pays when its class asks for others. It stays of its kind: the first or
// second fee, with or without the surcharge. None for any other, which was agreed.
std::optional<double> StartgeldGleicherArt(double fee, const TKatStartgelder& von,
                                           const TKatStartgelder& nach, const TZuschlag& zuschlag);
// The same in another class. One that was agreed changes by as much as the first fees differ.
double StartgeldNachWechsel(double fee, const QVariant& vonKatNr, const QVariant& nachKatNr,
                            TDataSet& katDB, const TZuschlag& zuschlag);

// When a class gets other fees, its teams keep theirs. But who types them too late means these too:
// those that would pay another one now, by their IdNr. katDB has the class being edited.
using TNeueStartgelder = std::map<int, double>;
TNeueStartgelder NeueStartgelder(TDataSet& teilnDB, const TDataSet& katDB,
                                 const TZuschlag& zuschlag);
void SetStartgelder(TOwnTable& teilnDB, const TNeueStartgelder& fees);
