// What SysFiles.cpp takes from the file of the one system.
#pragma once

#include "engine/files/SysFiles.h"

namespace kartei {

// Of the plain files in a folder, which is empty or ends with "/"; hidden ones are left out.
std::vector<std::string> SysFileNames(const std::string& folder);

} // namespace kartei
