// The three files of a table in memory, used in the same way as by the table manager.
#pragma once

#include "FakeTable.h"
#include "engine/session/EngineManager.h"
#include "engine/storage/BlobFile.h"
#include "engine/storage/DataFile.h"
#include "engine/storage/IndexFile.h"
#include "engine/support/FieldValues.h"

namespace kartei {

using TBytes = std::vector<std::uint8_t>;

// Joins an engine, a fake table and the data, index and BLOB files, so that tests can run them
// without a disk. A test calls AddField for each field and then Create; from there on, Flush,
// Close and Open take the files through further rounds. Load and Store handle the bytes of a
// closed file as they are stored, without decrypting them. Engine and Table are declared before
// the files, because the files are constructed with them.
class TableFiles {
public:
    TKarteiEngineManager Engine;
    FakeTable Table;
    TKarteiDataFile Data{Engine, Table};
    TKarteiIndexFile Index{Engine, Table, Data};
    TKarteiBlobFile Blob{Engine, Table, Data};
    std::vector<TKarteiFieldDefinition> Fields;

    TableFiles() {
        for (TKarteiBufferedFile* file : Files()) file->InMemory = true;
        Data.FileName = "Memory/Teiln.dat";
        Index.FileName = "Memory/Teiln.idx";
        Blob.FileName = "Memory/Teiln.blb";
    }
    std::vector<TKarteiBufferedFile*> Files() { return {&Data, &Index, &Blob}; }

    // The result refers to an element of Fields, so the next call can invalidate it.
    TKarteiFieldDefinition& AddField(std::string_view name, int dataType, int length = 0) {
        TKarteiFieldDefinition& field = Fields.emplace_back();
        field.FieldNum = static_cast<std::uint16_t>(Fields.size());
        field.FieldName = name;
        field.DataType = static_cast<std::uint8_t>(dataType);
        field.Length = static_cast<std::uint16_t>(length);
        ComputeDataSize(field);
        int offset = RecordHeaderSize;
        // Each field takes a flag byte in addition to its data: behind a VARCHAR(20) at 25, with
        // 21 bytes of data, the next one starts at 47.
        for (const TKarteiFieldDefinition& f : Fields)
            if (&f != &field) offset += f.DataSize + 1;
        field.Offset = static_cast<std::uint16_t>(offset);
        return field;
    }

    void Create(bool encrypted = false, int indexPageSize = 1024, int blobBlockSize = 64) {
        // The data file comes first, because its header receives the encryption and the sizes of
        // pages and blocks on which the other two files depend.
        Data.CreateFile();
        Data.UpdateHeader(0, 12, 0, encrypted, encrypted ? Table.CheckValue() : TMD5Digest(),
                          "Teilnehmer", indexPageSize, blobBlockSize, 0);
        Data.SetFieldDefinitions(Fields);
        Data.InitializeBuffers();
        Index.CreateFile();
        Index.AddPrimaryIndex(AutoPrimaryIndexDefinition());
        Index.SetIndexDefinition(TextIndexPos, EmptyTextIndexDefinition());
        Index.InitializeBuffers();
        Blob.CreateFile();
        Blob.InitializeBuffers();
    }
    void Flush() {
        for (TKarteiBufferedFile* file : Files()) {
            file->FlushBuffers();
            file->WriteHeader(true);
        }
        Data.WriteFieldDefinitions();
        Index.WriteIndexDefinitions(true);
    }
    void Open() {
        for (TKarteiBufferedFile* file : Files()) file->OpenFile();
    }
    void Close() {
        for (TKarteiBufferedFile* file : {Files()[2], Files()[1], Files()[0]}) file->CloseFile();
    }

    // Returns the content of a closed file.
    TBytes Load(const TKarteiBufferedFile& file) {
        TKarteiEngineFile plain(Engine.Files);
        plain.InMemory = true;
        plain.FileName = file.FileName;
        plain.OpenFile();
        TBytes bytes(plain.GetSize());
        plain.Read(bytes.data(), static_cast<int>(bytes.size()));
        return bytes;
    }
    void Store(const TKarteiBufferedFile& file, const TBytes& bytes) {
        TKarteiEngineFile plain(Engine.Files);
        plain.InMemory = true;
        plain.FileName = file.FileName;
        // Creates the file instead of opening it, since the new content may be shorter than the
        // old.
        plain.CreateFile();
        plain.Write(bytes.data(), static_cast<int>(bytes.size()));
    }
};

} // namespace kartei
