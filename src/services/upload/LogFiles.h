// Limits the number of files in the log folder of the open competition.
#pragma once

// Sorts the XML files and the HTML files by name and keeps the last `maxAnz` of each. 0 keeps all.
// Unless isAutoStart is true, allows 50 % more files before it deletes any.
void CheckLogFiles(bool isAutoStart, int maxAnz);
