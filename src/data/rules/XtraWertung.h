// Which runner of a leg with extra runners counts for the team (Strecken.h): a valid run before one
// with a result code, and between equals the earlier finish. The next leg starts at that finish.
#pragma once

#include "framework/basics/WKZeit.h"
#include "tables/engine/KarteiTable.h"

// Finishes with their result codes.
bool CountsBefore(const TWKZeit& a, const TWKZeit& b);

enum class TXtraStand { KeinXtra, Zaehlt, ZaehltNicht };

// After the result of a runner has changed: whoever is the best of his leg now takes it over. The
// tables stand on the runner and his team, and stay there; katDB goes to the team's class. Returns
// how he stands himself, and KeinXtra for the leg's own runner. When it raises, nothing has
// changed.
TXtraStand CountBestRunner(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                           TDataSet& katDB);
