// Log tables that were copied from other PCs, which may run an older version.
#pragma once

class TKarteiTable;

// Gives the closed table the present layout. One that is no log of punches stays as it is.
void UpdatePunchLogDB(TKarteiTable& log);
void UpdateChipLogDB(TKarteiTable& log); // the same for logs of cards
