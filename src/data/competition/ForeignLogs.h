// Converts log tables that were copied from other PCs, which may run an older version.
#pragma once

class TKarteiTable;

// Converts a closed log of punches to the present layout. Leaves other tables unchanged.
void UpdatePunchLogDB(TKarteiTable& log);
void UpdateChipLogDB(TKarteiTable& log); // converts a closed log of cards
