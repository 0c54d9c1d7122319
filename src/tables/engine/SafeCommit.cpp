#include "tables/engine/SafeCommit.h"

#include "engine/session/DatabaseManager.h"
#include "tables/engine/KarteiTable.h"

bool IsLastCommitOnDisk(const TKarteiTable& table) {
    return table.Database()->Handle()->IsLastCommitOnDisk();
}
