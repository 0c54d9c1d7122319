// Tells whether the disk has confirmed the last commit in a table's folder. Until then, a power cut
// could undo the commit.
//
// An unconfirmed commit reports no error, since users would then enter everything again. The next
// commit flushes the data again, even without changes.
#pragma once

class TKarteiTable;

bool IsLastCommitOnDisk(const TKarteiTable& table); // the table must be open
