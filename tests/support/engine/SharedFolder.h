// A temporary folder with the paths by which two PCs reach it.
//
// By default both paths are the same local one. To test a real share, mount it twice and set
// QV_SHARE_A and QV_SHARE_B to the mount points. One may be the server's own folder.
#pragma once

#include "support/engine/TempFolder.h"

#include <cstdlib>

class TSharedFolder {
    static std::filesystem::path Place(const char* variable) {
        const bool isShare = std::getenv("QV_SHARE_A") && std::getenv("QV_SHARE_B");
        return isShare ? std::getenv(variable) : std::filesystem::temp_directory_path();
    }

    const TTempFolder FFolder{Place("QV_SHARE_A")};

public:
    // Both paths end with "/".
    const std::string A = FFolder / "";
    const std::string B =
        (Place("QV_SHARE_B") / std::filesystem::path(A).parent_path().filename() / "").string();
};
