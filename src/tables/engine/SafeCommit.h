// Tells whether the disk has confirmed the last commit in a table's folder. Until then, a power cut
// could undo the commit.
//
// Without this confirmation, Commit() still reports no error, since users would then enter
// everything again. The next commit, even one without changes, flushes the data again.
#pragma once

class TKarteiTable;

bool IsLastCommitOnDisk(const TKarteiTable& table); // the table must be open
