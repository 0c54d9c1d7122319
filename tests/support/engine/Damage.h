// Changes bytes in the files of a closed table, like failing disks and cut connections.
//
//     TDamage damage(database, "Teiln");
//     damage.Record(3).Put<std::int32_t>(5, 7);    // sets the record ID of record 3 to 7
#pragma once

#include "engine/storage/TableFormats.h"
#include "support/engine/CursorTable.h"

#include <fstream>
#include <map>
#include <string>

namespace kartei {

class TDamage {
public:
    TDamage(const TestDatabase& database, const std::string& tableName)
        : FPath(database.File(tableName)) {
        for (const char* extension : {".dat", ".idx", ".blb"}) FSound[extension] = Load(extension);
    }

    // A position in one of the files.
    class TPlace {
    public:
        template <class T>
        T Get(std::size_t offset = 0) const {
            T value;
            std::memcpy(&value, FDamage.Load(FExtension).data() + FStart + offset, sizeof value);
            return value;
        }
        template <class T>
        void Put(std::size_t offset, T value) const {
            std::string bytes = FDamage.Load(FExtension);
            std::memcpy(bytes.data() + FStart + offset, &value, sizeof value);
            FDamage.Store(FExtension, bytes);
        }

    private:
        friend class TDamage;
        TPlace(const TDamage& damage, const char* extension, std::size_t start)
            : FDamage(damage), FExtension(extension), FStart(start) {}

        const TDamage& FDamage;
        const char* FExtension;
        std::size_t FStart;
    };

    TPlace DataHeader() const { return {*this, ".dat", 0}; }
    TPlace IndexHeader() const { return {*this, ".idx", 0}; }
    TPlace BlobHeader() const { return {*this, ".blb", 0}; }
    TPlace Record(int number) const {
        const auto header = Header();
        return {*this, ".dat",
                FileHeaderSize + std::size_t(header.FieldCount) * DefinitionSize +
                    std::size_t(number - 1) * header.RecordLength};
    }
    TPlace Page(int number) const {
        return {*this, ".idx", IndexHeaderSize + std::size_t(number - 1) * Header().IndexPageSize};
    }
    TPlace Block(int number) const {
        return {*this, ".blb", FileHeaderSize + std::size_t(number - 1) * Header().BlobBlockSize};
    }

    // Returns the files' contents when this object was created. Mend() restores them.
    const std::map<std::string, std::string>& SoundFiles() const { return FSound; }
    void Mend() const {
        for (const auto& [extension, bytes] : FSound)
            if (!bytes.empty()) Store(extension, bytes);
    }
    std::string Load(const std::string& extension) const { // empty if there is no file
        return ContentOfFile(FPath + extension);
    }
    void Store(const std::string& extension, const std::string& bytes) const {
        std::ofstream(FPath + extension, std::ios::binary) << bytes;
    }

private:
    TKarteiDataHeader Header() const { // undamaged
        TKarteiDataHeader header;
        std::memcpy(&header, FSound.at(".dat").data(), sizeof header);
        return header;
    }

    const std::string FPath;
    std::map<std::string, std::string> FSound;
};

} // namespace kartei
