// A copy of a table's index file, kept while the indexes are being changed. Its name differs from a
// backup's name, so that it doesn't overwrite one.
#pragma once

#include "engine/session/TableManager.h"

#include <string>

namespace kartei {

class TKarteiIndexCopy {
public:
    explicit TKarteiIndexCopy(TKarteiTableManager& table);
    ~TKarteiIndexCopy(); // deletes the copy, unless restoring has failed
    TKarteiIndexCopy(const TKarteiIndexCopy&) = delete;
    TKarteiIndexCopy& operator=(const TKarteiIndexCopy&) = delete;

    // Restores the index file. Reread its header, definitions and pages afterwards.
    void Restore();

private:
    void Delete();

    TKarteiTableManager& FTable;
    const std::string FFileName;
    bool FIsNeeded = false;
};

} // namespace kartei
