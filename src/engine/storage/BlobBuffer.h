// A BLOB that a cursor has opened, with its whole content in memory. While the BLOB is open, the
// record buffer holds its negated handle instead of the number of its first block.
#pragma once

#include "engine/support/Compression.h"
#include "engine/support/HandleObjects.h"
#include "engine/support/Types.h"

namespace kartei {

class TKarteiEngineFiles;

enum TKarteiBlobMode : std::uint8_t {
    bmRead = 1,
    bmReadWrite = 2,
    bmCopy = 3 // never written back
};

class TKarteiBlobBuffer final : public TKarteiHandleObject {
public:
    explicit TKarteiBlobBuffer(const TKarteiFieldDefinition& field) : FieldDefinition(field) {}

    const TKarteiFieldDefinition FieldDefinition;
    int BlockNumber = 0; // first block of the chain; 0 if there is none yet
    int RecordNumber = 0;
    int Signature = 0;
    TKarteiBlobMode OpenMode = bmRead;
    bool IsDirty = false;         // must be written with the record
    bool EngineAllocated = false; // opened by the engine for its own work
    int UseCount = 0;             // number of opens that share this buffer
    int RemoteID = 0;             // its handle on a database server

    TKarteiBytes Buffer;

    int Size() const { return static_cast<int>(Buffer.size()); }
    void SetSize(int value); // marks the BLOB dirty; new bytes are zero

    // Convert the content to its compressed form and back, if the field has compression.
    void CompressBuffer(const TKarteiEngineFiles& engine);
    void DecompressBuffer(const TKarteiEngineFiles& engine);
};

} // namespace kartei
