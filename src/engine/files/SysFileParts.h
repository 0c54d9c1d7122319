// Functions of SysFilesPosix.cpp and SysFilesWindows.cpp that only SysFiles.cpp calls.
#pragma once

#include "engine/files/SysFiles.h"

namespace kartei {

// Returns the names of the plain files in a folder, except hidden ones. `folder` must be empty or
// end with "/".
std::vector<std::string> SysFileNames(const std::string& folder);

} // namespace kartei
