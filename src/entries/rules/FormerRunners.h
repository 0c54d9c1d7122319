// While the entry window is open, remembers the ids and addresses of runners whose names were
// overwritten. If such a name is typed again, the runner gets his id and address back, so that
// users can correct a wrong name or exchange two runners. His card moves to his new row if the user
// agrees. All other values stay in their rows.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>
#include <optional>

struct TPersonalData {
    QVariant DBIdNr, IOFIdNr, ChipNr, MietChip;
    std::map<QString, QString> Adresse; // by field; empty if he has no address
};

// Returns whether the new name in the edited record is another person's, not just corrected.
// isNewNameInClub: the club has another runner with this name.
bool IsPersonReplaced(const TDataSet& runner, bool isNewNameInClub = false);

class TFormerRunners {
public:
    // Finds the data of the runner whose name was typed. Searches the other runners of the club,
    // then the runners whose names were overwritten.
    std::optional<TPersonalData> Find(const TKarteiTable& teilnStDB, int clubNr) const;
    // Remembers the data that are stored with the edited runner's former name. Call this before
    // teilnStDB stores the new name.
    void RememberFormer(const TKarteiTable& teilnStDB, int clubNr);

private:
    std::map<std::pair<int, QString>, TPersonalData> typedOver_; // by club and name
};
