// What the application decides about the engine before it starts.
#pragma once

#include <array>
#include <string>

namespace kartei {

enum TEngineType { etClient, etServer };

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
    static const std::array<std::string TKarteiEngineSettings::*, 12> Extensions; // all of these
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

    // A server listens on two ports while the engine runs.
    TEngineType EngineType = etClient;
    std::string ServerName = "KARTEISRV";
    std::string ServerDescription = "Kartei Database Server";
    std::string ServerMainAddress = ""; // empty: all of this computer
    int ServerMainPort = 12005;         // 0: any that is free
    int ServerMainThreadCacheSize = 10;
    std::string ServerAdminAddress = "";
    int ServerAdminPort = 12006;
    int ServerAdminThreadCacheSize = 1;
    bool ServerEncryptedOnly = false;
    std::string ServerConfigFileName = "karteisrv.scf"; // UTF-8
    std::string ServerEncryptionPassword = "";          // empty: RemoteEncryptPassword, as the next
    std::string ServerConfigPassword = "";
    // Of the user "Admin", whom a server without a configuration has. Empty: it has no user at all.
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
