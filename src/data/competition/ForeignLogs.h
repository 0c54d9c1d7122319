// Converts log tables that were copied from other PCs, which may run an older version.
#pragma once

class TKarteiTable;

// If `log` is a log of punches from an older version, converts it. The table must be closed.
void UpdatePunchLogDB(TKarteiTable& log);
void UpdateChipLogDB(TKarteiTable& log); // the same for a log of read cards
