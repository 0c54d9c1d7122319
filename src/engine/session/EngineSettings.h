// What the application decides about the engine before it starts.
#pragma once

#include <string>

namespace kartei {

struct TKarteiEngineSettings {
    // Written into every file of a table as a digest; files with another one are refused, except
    // those with the default signature.
    std::string Signature = "NOMUVP_YLK";

    std::string LockFileName = "kartei.lck"; // in every data folder
    int ReadLockTimeout = 90;                // seconds, as the next two
    int WriteLockTimeout = 90;
    int TransLockTimeout = 90;
    int MaxReadLockCount = 100; // records that a cursor reads under one read lock

    std::string DataExtension = ".dat";
    std::string IndexExtension = ".idx";
    std::string BlobExtension = ".blb";
    std::string DataBackupExtension = ".dbk"; // kept by restructuring and repair
    std::string IndexBackupExtension = ".ibk";
    std::string BlobBackupExtension = ".bbk";
    std::string DataUpgradeExtension = ".dup"; // kept by the upgrade of old tables
    std::string IndexUpgradeExtension = ".iup";
    std::string BlobUpgradeExtension = ".bup";
    std::string DataTempExtension = ".dat";
    std::string IndexTempExtension = ".idx";
    std::string BlobTempExtension = ".blb";
    bool TempTablesInDatabase = false; // else in the session's private folder

    // What the cache of one open file may hold: bytes and blocks.
    int MaxDataBufferSize = 32768;
    int MaxDataBufferCount = 8192;
    int MaxIndexBufferSize = 65536;
    int MaxIndexBufferCount = 8192;
    int MaxBlobBufferSize = 32768;
    int MaxBlobBufferCount = 8192;

    // Filters that leave at most this percentage of the records walk a list of their keys.
    int FilterIndexThreshhold = 1;

    // Enciphers connections to a database server whose session names no password of its own.
    std::string RemoteEncryptPassword = "";

    bool operator==(const TKarteiEngineSettings&) const = default;
};

} // namespace kartei
