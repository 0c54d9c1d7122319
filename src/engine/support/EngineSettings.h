// The engine's settings. The application sets them before the engine starts.
#pragma once

#include <array>
#include <string>

namespace kartei {

enum TEngineType { etClient, etServer };

struct TKarteiEngineSettings {
    // All files of a table hold the digest of this signature. The engine rejects files with any
    // other signature except the default one.
    std::string Signature = "NOMUVP_YLK";

    std::string LockFileName = "kartei.lck"; // in every data folder
    int ReadLockTimeout = 90;                // seconds, as the next two
    int WriteLockTimeout = 90;
    int TransLockTimeout = 90;
    int MaxReadLockCount = 100; // records that a cursor reads under one read lock

    std::string DataExtension = ".dat";
    std::string IndexExtension = ".idx";
    std::string BlobExtension = ".blb";
    std::string DataBackupExtension = ".dbk"; // copies that restructuring and repair keep
    std::string IndexBackupExtension = ".ibk";
    std::string BlobBackupExtension = ".bbk";
    std::string DataUpgradeExtension = ".dup"; // copies that the upgrade of old tables keeps
    std::string IndexUpgradeExtension = ".iup";
    std::string BlobUpgradeExtension = ".bup";
    std::string DataTempExtension = ".dat";
    std::string IndexTempExtension = ".idx";
    std::string BlobTempExtension = ".blb";
    static const std::array<std::string TKarteiEngineSettings::*, 12> Extensions; // all above
    bool TempTablesInDatabase = false; // false: in the session's private folder

    // Cache limits of each open file, in bytes (Size) and blocks (Count).
    int MaxDataBufferSize = 32768;
    int MaxDataBufferCount = 8192;
    int MaxIndexBufferSize = 65536;
    int MaxIndexBufferCount = 8192;
    int MaxBlobBufferSize = 32768;
    int MaxBlobBufferCount = 8192;

    // If a filter leaves at most this percentage of the records, a cursor uses a sorted list of
    // their keys instead of the index.
    int FilterIndexThreshhold = 1;

    // Encrypts connections to a database server if the session has no password of its own.
    std::string RemoteEncryptPassword = "";

    // Settings of a server, which listens on two ports while the engine runs.
    TEngineType EngineType = etClient;
    std::string ServerName = "KARTEISRV";
    std::string ServerDescription = "Kartei Database Server";
    std::string ServerMainAddress = ""; // empty: all addresses of this computer
    int ServerMainPort = 12005;         // 0: any free port
    int ServerMainThreadCacheSize = 10;
    std::string ServerAdminAddress = "";
    int ServerAdminPort = 12006;
    int ServerAdminThreadCacheSize = 1;
    bool ServerEncryptedOnly = false;
    std::string ServerConfigFileName = "karteisrv.scf"; // UTF-8
    std::string ServerEncryptionPassword = "";          // if empty: RemoteEncryptPassword
    std::string ServerConfigPassword = "";              // if empty: RemoteEncryptPassword
    // The password of "Admin" on a server without a configuration file. If it is empty, the server
    // has no users.
    std::string ServerDefaultAdminPassword = "";

    bool operator==(const TKarteiEngineSettings&) const = default;
};

inline const std::array<std::string TKarteiEngineSettings::*, 12>
    TKarteiEngineSettings::Extensions = {
        &TKarteiEngineSettings::DataExtension,        &TKarteiEngineSettings::IndexExtension,
        &TKarteiEngineSettings::BlobExtension,        &TKarteiEngineSettings::DataBackupExtension,
        &TKarteiEngineSettings::IndexBackupExtension, &TKarteiEngineSettings::BlobBackupExtension,
        &TKarteiEngineSettings::DataUpgradeExtension, &TKarteiEngineSettings::IndexUpgradeExtension,
        &TKarteiEngineSettings::BlobUpgradeExtension, &TKarteiEngineSettings::DataTempExtension,
        &TKarteiEngineSettings::IndexTempExtension,   &TKarteiEngineSettings::BlobTempExtension};

} // namespace kartei
