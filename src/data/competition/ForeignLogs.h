// Converts log tables that were copied from other PCs, which may run an older version.
#pragma once

class TKarteiTable;

// Converts a log of punches from an older version. The table must be closed.
void UpdatePunchLogDB(TKarteiTable& log);
void UpdateChipLogDB(TKarteiTable& log); // the same for a log of read cards
