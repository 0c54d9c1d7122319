// Tells whether the disk has confirmed the last commit in a table's folder. As long as it hasn't, a
// power cut could undo that.
//
// It is no failure of the commit: who heard of one would enter all of it a second time. The next
// commit tries again, even one without changes.
#pragma once

class TKarteiTable;

bool IsCommitSafe(const TKarteiTable& table); // an open one
