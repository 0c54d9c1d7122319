// A copy of a table's index file, for as long as its indexes are being changed. It lies beside the
// table under a name of its own, so that earlier backups of the table stay complete.
#pragma once

#include "engine/session/TableManager.h"

#include <string>

namespace kartei {

class TKarteiIndexCopy {
public:
    explicit TKarteiIndexCopy(TKarteiTableManager& table);
    ~TKarteiIndexCopy(); // deletes it, unless restoring has failed
    TKarteiIndexCopy(const TKarteiIndexCopy&) = delete;
    TKarteiIndexCopy& operator=(const TKarteiIndexCopy&) = delete;

    // The file is as before. What is in memory has to be read again.
    void Restore();

private:
    void Delete();

    TKarteiTableManager& FTable;
    const std::string FFileName;
    bool FIsNeeded = false;
};

} // namespace kartei
