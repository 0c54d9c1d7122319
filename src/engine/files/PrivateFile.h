// Files that only this user may read, and that are replaced rather than written in place.
#pragma once

#include "engine/files/SysFiles.h"

namespace kartei {

// Creates a file that will replace another one in the same folder. Fails if the name exists.
TSysFile SysCreatePrivateFile(const std::string& name);
// Replaces newName in one step: readers see either the old or the new contents.
bool SysRenameAndReplace(const std::string& name, const std::string& newName);

} // namespace kartei
