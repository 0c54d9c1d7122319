// Keeps the files of a folder's tables as they are, so that they can be read as files.
#pragma once

#include <QString>

class TKarteiDatabase;

// As long as it lives, all that this program has posted is in the files, no write is half done, and
// nobody begins one. Every other PC that wants to write waits: nothing may be asked meanwhile.
class TStillFolder {
public:
    explicit TStillFolder(const QString& folder); // raises while somebody keeps a table locked
    ~TStillFolder();
    TStillFolder(const TStillFolder&) = delete;

private:
    void Release() noexcept;

    TKarteiDatabase& database_;
    bool isLocked_ = false;
};
