// Prevents changes to the tables of a folder while their files are copied.
#pragma once

#include <QString>

class TKarteiDatabase;

// While the object exists, all records that this program has posted are in the files, no write is
// incomplete, and nobody can begin one. Other PCs have to wait, so don't ask the user anything
// meanwhile.
class TWriteFreeze {
public:                                           // throws if another user has locked a table
    explicit TWriteFreeze(const QString& folder); // raises while somebody keeps a table locked
    ~TWriteFreeze();
    TWriteFreeze(const TWriteFreeze&) = delete;

private:
    void Release() noexcept;

    TKarteiDatabase& database_;
    bool isLocked_ = false;
};
