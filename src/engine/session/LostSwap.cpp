/*
 * Looks for the files that an interrupted replacement of a table has left under temporary names,
 * and renames one set of them to the table's final names. Candidates are tried in order of
 * preference: new tables, old tables that were moved aside, then the backup. The first one with an
 * index file and a complete data file is used.
 */
#include "engine/session/LostSwap.h"

#include "engine/files/EngineFile.h"
#include "engine/session/EngineManager.h"
#include "engine/storage/TableFormats.h"
#include "engine/support/errors/EngineError.h"

#include <array>
#include <vector>

namespace kartei {

namespace {

using TNames = std::array<std::string, 3>; // of data, index and BLOB file

// Returns the files whose names consist of `begin`, "~", a number and `end`.
std::vector<std::string> FindNumberedFiles(const std::string& begin, const std::string& end) {
    // For `begin` "A" and `end` ".x", this accepts "A~12.x" but not "A~12~3.x", which would belong
    // to a table named "A~12".
    std::vector<std::string> found;
    for (const std::string& path : ListFilePaths(begin + "~*" + end)) {
        const std::string stem = path.substr(0, path.size() - end.size());
        if (stem.find('~', begin.size() + 1) == std::string::npos && IsTemporaryTableName(stem))
            found.push_back(path);
    }
    return found;
}

bool IsWholeDataFile(TKarteiEngineManager& engine, const std::string& path) {
    TKarteiEngineFile file(engine.Files);
    file.FileName = path;
    file.ReadOnly = true;
    try {
        file.OpenFile();
        TKarteiDataHeader header;
        file.Read(&header, sizeof header);
        // NextEndingRecord is one more than the number of records, so 11 means 10 records, and the
        // file must have room for all 10 behind the header and the field definitions. The count is
        // widened first, so that the product below is computed in 64 bits.
        const std::int64_t records = std::int64_t(header.NextEndingRecord) - 1;
        return header.VersionNum <= CurrentVersion && header.RecordLength > RecordHeaderSize &&
               records >= 0 &&
               file.GetSize() >= FileHeaderSize + header.FieldCount * DefinitionSize +
                                     records * header.RecordLength;
    } catch (const EKarteiEngineError&) {
        return false;
    }
}

} // namespace

bool FinishOrUndoCrashedSwap(TKarteiEngineManager& engine, const std::string& directory,
                             const std::string& tableName) {
    const TNames extensions = {engine.DataExtension, engine.IndexExtension, engine.BlobExtension};
    const TNames backups = {engine.DataBackupExtension, engine.IndexBackupExtension,
                            engine.BlobBackupExtension};
    const std::string path = directory + tableName;
    const auto exists = [](const std::string& name) { return SysFileExists(name); };

    std::vector<TNames> found;
    for (const std::string& data : FindNumberedFiles(path, extensions[0])) {
        const std::string stem = RemoveFileExtension(data, extensions[0]);
        found.push_back({data, stem + extensions[1], stem + extensions[2]});
    }
    const std::size_t newCount = found.size();
    if (newCount == 0) return false;
    // Old files have the number behind the extension, and each file has a number of its own. So
    // the index and BLOB files can't be found by the data file's number, and the last one listed
    // is taken.
    for (const std::string& data : FindNumberedFiles(path + extensions[0], "")) {
        TNames oldTable = {data};
        for (int i = 1; i < 3; i++) {
            const std::vector<std::string> oldFiles = FindNumberedFiles(path + extensions[i], "");
            if (!oldFiles.empty()) oldTable[i] = oldFiles.back();
        }
        found.push_back(oldTable);
    }
    if (exists(path + backups[0]))
        found.push_back({path + backups[0], path + backups[1], path + backups[2]});
    // New files alone aren't taken as a sign of a crashed swap.
    if (found.size() == newCount) return false;

    for (const TNames& table : found) {
        // Skip the table if its index file has neither its temporary nor its final name.
        if (!exists(table[1]) && !exists(path + extensions[1])) continue;
        if (!IsWholeDataFile(engine, table[0])) continue;
        // The data file comes last, since its absence shows that the repair isn't finished. If
        // this stops after the index file, the next call finds the index under its final name,
        // skips it and renames only the data file.
        for (const int i : {2, 1, 0}) {
            const std::string name = path + extensions[i];
            if (!exists(table[i])) continue;
            if (exists(name)) engine.Files.RenameFile(name, false, name + "~" + RandomDigits());
            if (engine.Files.RenameFile(table[i], false, name) != 0) return false;
        }
        return true;
    }
    return false;
}

} // namespace kartei
