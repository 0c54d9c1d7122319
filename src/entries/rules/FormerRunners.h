// Whom people have typed over in the entry window, with what no name tells: ids and address. So
// they correct a wrong name, and exchange two runners. Whoever was in a team of the club before
// gets his own back, also when another PC enters him.
#pragma once

#include "data/schema/FieldNames.h"
#include "tables/engine/KarteiTable.h"

#include <map>
#include <optional>

// What only he has.
struct TOwnOfRunner {
    QVariant DBIdNr, IOFIdNr;
    std::map<QString, QString> Adresse; // by field; empty: he has none
};

// These stay where they are when only names are typed. What has come together with another name
// leaves with it.
inline const QStringList BesideName{TeilnSt::Jgg, TeilnSt::Maennlich, TeilnSt::ChipNr,
                                    TeilnSt::MietChip};

// Than who stands in the record that is being edited: no corrected name, and nobody who has
// married. isKnown: the club has had the new one before.
bool IsSomebodyElse(const TDataSet& runner, bool isKnown = false);

// But whoever changes to another team of his club has his card with him.
struct TFormerChip {
    // What stands beside his name in the other team, or stood until he was typed over: empty
    // without a card, or when somebody else has it now.
    std::map<QString, QString> Beside;
    bool ComesBack = false; // else: he was typed over just here, and has it once he is stored
};
TFormerChip FindFormerChip(const TKarteiTable& teilnStDB);

// A runner is about to be stored under another name; teilnStDB is editing him. Notes who stood
// there, and finds the new one in his club: as he stands in a team, or as he was when he was typed
// over. Where that was here he also has his card again. Somebody new in the club has nothing.
//
// None for the same person, who goes on having what is his: he is spelt otherwise, or has married.
// The archive has brought the ids of whoever it fills in.
std::optional<TOwnOfRunner> ExchangeRunner(const TKarteiTable& teilnStDB, bool isFromArchiv);
