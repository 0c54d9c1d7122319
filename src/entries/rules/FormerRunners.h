// Whom people have typed over in the entry window, with what no name tells: ids and address. These
// go with the person, so that people can correct a wrong name and exchange two runners; what they
// see beside the name stays in the row, but for a card that they say he has with him. It lasts as
// long as the window.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>
#include <optional>

// What only he has.
struct TPersonalData {
    QVariant DBIdNr, IOFIdNr, ChipNr, MietChip;
    std::map<QString, QString> Adresse; // by field; empty: he has none
};

// Than who stands in the record that is being edited: no corrected name, and nobody who has
// married. isKnown: the club has somebody who is called so.
bool IsPersonReplaced(const TDataSet& runner, bool isKnown = false);

class TFormerRunners {
public:
    // Who has been typed there, as he stands in another place of his club or was typed over.
    std::optional<TPersonalData> Find(const TKarteiTable& teilnStDB, int clubNr) const;
    // A runner of that club is about to be stored under another name; teilnStDB is editing him.
    // Returns what the new one gets: his own, or nothing. None for the same person, who keeps all.
    std::optional<TPersonalData> Exchange(const TKarteiTable& teilnStDB, int clubNr);

private:
    std::map<std::pair<int, QString>, TPersonalData> typedOver_; // by club and name
};
