// Keeps the log folder of the open competition from growing all day.
#pragma once

// Of the XML files and of the HTML files, those of all services together, the last so many by name
// are left; 0 leaves all. Between the steps of a run nothing goes until there are half as many
// again.
void CheckLogFiles(bool isAutoStart, int maxAnz);
