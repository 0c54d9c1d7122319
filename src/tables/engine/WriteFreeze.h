// Prevents changes to the tables of a folder while their files are copied.
#pragma once

#include <QString>

class TKarteiDatabase;

// While the object exists, the files contain all posted records of this program and no incomplete
// write, and nobody can write. Other PCs have to wait, so don't ask the user anything meanwhile.
// In a local folder that this user may only read, locks and undoes nothing.
class TWriteFreeze {
public:
    explicit TWriteFreeze(const QString& folder); // throws if another user has locked a table
    ~TWriteFreeze();
    TWriteFreeze(const TWriteFreeze&) = delete;

private:
    void Release() noexcept;

    TKarteiDatabase& database_;
    bool isLocked_ = false;
};
