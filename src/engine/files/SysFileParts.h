// Functions that SysFiles.cpp calls, and that SysFilesPosix.cpp and SysFilesWindows.cpp implement.
#pragma once

#include "engine/files/SysFiles.h"

namespace kartei {

// Returns the names of the plain files in a folder, except hidden ones. `folder` must be empty or
// end with "/".
std::vector<std::string> SysFileNames(const std::string& folder);

} // namespace kartei
