/*
 * Collects a table's update stamps for data, index and blobs, so that comparing two marks shows a
 * change. For remote databases and read-only tables a running number makes each mark different
 * from the earlier ones.
 */
#include "tables/engine/ChangeMark.h"

#include "engine/session/DatabaseManager.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiTable.h"

using namespace kartei;

TChangeMark ChangeMark(const TKarteiTable& table) {
    static int unknown = 0;
    TKarteiDatabaseManager& database = *table.Database()->Handle();
    if (database.RemoteID != 0) return {0, 0, 0, ++unknown};
    // The table is open already, so this only returns its manager.
    TKarteiTableManager& files =
        database.OpenTable(ToAnsi(table.TableName()), {.SystemOpen = true});
    const TChangeMark mark{files.LastDataUpdateStamp(), files.LastIndexUpdateStamp(),
                           files.LastBlobUpdateStamp(), files.ReadOnly ? ++unknown : 0};
    // Ends the OpenTable() above, after the stamps are copied.
    database.CloseTable(files, false, true);
    return mark;
}
