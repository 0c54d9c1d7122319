// A folder for one test, as two PCs reach it.
//
// By default both have the same local path. To try a real share, mount one of its folders twice and
// name the two places in QV_SHARE_A and QV_SHARE_B; one of them may be the server's own folder.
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
    // Both end with "/".
    const std::string A = FFolder / "";
    const std::string B =
        (Place("QV_SHARE_B") / std::filesystem::path(A).parent_path().filename() / "").string();
};
