// Limits the number of files in the log folder of the open competition.
#pragma once

// Keeps the last `maxAnz` XML files and the last `maxAnz` HTML files by name, of all services
// together. 0 keeps all. Unless isAutoStart is true, allows 50 % more files before it deletes any.
void CheckLogFiles(bool isAutoStart, int maxAnz);
