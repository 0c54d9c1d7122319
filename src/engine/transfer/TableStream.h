// The format of a table stream, with sizes in bytes:
// - the digest of the engine's signature, the engine's version (8), and the number of fields (2)
// - for each field its type (1), size (2), decimals (1), the length of its name (1), and the name
// - the records
//
// Except in smPlain, a record begins with its number (4), ID (4), hash (16) and status (1). Each
// value begins with a flag (1). If the flag isn't 0, the value follows. A BLOB has its length (4)
// in front.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/expression/ValueConversions.h"

namespace kartei {

class TKarteiStreamWriter {
public:
    // Writes the cursor's fields, without hidden ones.
    TKarteiStreamWriter(TKarteiCursor& cursor, TKarteiStreamMode mode);

    void WriteRecord(int recordNumber, const std::uint8_t* record);
    TKarteiBytes ReleaseStream() { return std::move(FBytes); }

private:
    void Write(const void* bytes, std::size_t count);
    template <class T>
    void Write(const T& value) {
        Write(&value, sizeof value);
    }

    TKarteiCursor& FCursor;
    const TKarteiStreamMode FMode;
    std::vector<int> FFields; // positions
    TKarteiBytes FBytes;
};

// Throws KARTEI_LOADSTREAMERROR if the stream is invalid, and KARTEI_OUTOFRANGE if the cursor lacks
// one of the stream's fields.
class TKarteiStreamReader {
public:
    TKarteiStreamReader(TKarteiCursor& cursor, std::span<const std::uint8_t> stream,
                        TKarteiStreamMode mode);

    bool AtEnd() const { return FPosition == FStream.size(); }
    std::size_t Position() const { return FPosition; }
    bool HasHashes() const;
    std::vector<int> Fields() const; // their positions in the cursor

    // Reads the next record and its header. The caller must release the handles of its BLOBs, even
    // after an error.
    void ReadRecord(std::uint8_t* record);

private:
    struct TField {
        TKarteiValueType Type;
        int Pos = 0;             // in the cursor
        bool IsRepeated = false; // the stream has the field twice: the first value is used
    };

    void ReadFields();
    void ReadValue(const TField& field, std::uint8_t* record);
    void ReadBlob(int fieldPos, std::uint8_t* record);
    std::span<const std::uint8_t> ReadBytes(std::size_t count, const char* what);
    template <class T>
    T ReadBytes(const char* what) {
        return LoadValue<T>(ReadBytes(sizeof(T), what).data());
    }
    [[noreturn]] void RaiseInvalidData(const char* what) const;

    TKarteiCursor& FCursor;
    const std::span<const std::uint8_t> FStream;
    const TKarteiStreamMode FMode;
    std::size_t FPosition = 0;
    int FRecordCount = 0; // including the current one
    std::int64_t FVersion = 0;
    std::vector<TField> FFields;
};

} // namespace kartei
