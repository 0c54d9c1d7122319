// Tells whether the disk has confirmed the last commit in a table's folder. Until then, a power cut
// could undo the commit.
//
// The commit itself reports no error, or users would enter everything again. The next commit tries
// again, even one without changes.
#pragma once

class TKarteiTable;

bool IsLastCommitOnDisk(const TKarteiTable& table); // the table must be open
