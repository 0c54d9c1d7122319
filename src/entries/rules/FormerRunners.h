// Remembers runners whose names were overwritten in the entry window, with their ids and addresses.
// These belong to the person. If his name is typed again, he gets them back, so that users can
// correct a wrong name or exchange two runners. Values that are visible beside the name stay in the
// row, except a card if the user says that it moves with its owner. The memory lasts as long as the
// window.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>
#include <optional>

// Data that belong to one person.
struct TPersonalData {
    QVariant DBIdNr, IOFIdNr, ChipNr, MietChip;
    std::map<QString, QString> Adresse; // by field; empty if he has no address
};

// Returns whether the record being edited has got another person. It returns false for a corrected
// name and for a person who has married. isKnown: the club has another runner with the new name.
bool IsPersonReplaced(const TDataSet& runner, bool isKnown = false);

class TFormerRunners {
public:
    // Finds the data of the runner whose name was typed. They come from another place in his club,
    // or from the place where his name was overwritten.
    std::optional<TPersonalData> Find(const TKarteiTable& teilnStDB, int clubNr) const;
    // Call it before a runner of this club is stored under another name, while teilnStDB is editing
    // him. Returns the data that the new runner gets: his own, or empty ones. Returns std::nullopt
    // if all data stay, because it is the same person.
    std::optional<TPersonalData> Exchange(const TKarteiTable& teilnStDB, int clubNr);

private:
    std::map<std::pair<int, QString>, TPersonalData> typedOver_; // by club and name
};
