// The bytes of a table stream.
//
// It begins with the digest of the engine's signature, the engine's version (8 bytes), the number
// of fields (2) and for each its type (1), size (2), decimals (1) and name (behind its length, 1).
// The records follow to the end. Except in smPlain each begins with its number (4), ID (4), hash
// (16) and status (1). Each value is a flag (1), and unless that is 0 the bytes of the field; those
// of a BLOB stand behind their count (4).
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/expression/ValueConversions.h"

namespace kartei {

class TKarteiStreamWriter {
public:
    // Begins with the cursor's fields, without hidden ones.
    TKarteiStreamWriter(TKarteiCursor& cursor, TKarteiStreamMode mode);

    void WriteRecord(int recordNumber, const std::uint8_t* record);
    TKarteiBytes TakeStream() { return std::move(FBytes); }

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

// Whatever is wrong with the stream raises KARTEI_LOADSTREAMERROR; a field that the cursor lacks
// KARTEI_OUTOFRANGE.
class TKarteiStreamReader {
public:
    TKarteiStreamReader(TKarteiCursor& cursor, std::span<const std::uint8_t> stream,
                        TKarteiStreamMode mode);

    bool AtEnd() const { return FPosition == FStream.size(); }
    std::size_t Position() const { return FPosition; }
    bool HasHashes() const;
    std::vector<int> Fields() const; // those of the cursor that the stream has, as positions

    // Into a new record of the cursor, with the header that the stream gives it. The caller
    // releases the handles of its BLOBs, also after a failure.
    void ReadRecord(std::uint8_t* record);

private:
    struct TField {
        TKarteiValueType Type;
        int Pos = 0;             // in the cursor
        bool IsRepeated = false; // a live result shows a stored field again: the first value counts
    };

    void ReadFields();
    void ReadValue(const TField& field, std::uint8_t* record);
    void ReadBlob(int fieldPos, std::uint8_t* record);
    std::span<const std::uint8_t> Take(std::size_t count, const char* what);
    template <class T>
    T Take(const char* what) {
        return LoadValue<T>(Take(sizeof(T), what).data());
    }
    [[noreturn]] void Refuse(const char* what) const;

    TKarteiCursor& FCursor;
    const std::span<const std::uint8_t> FStream;
    const TKarteiStreamMode FMode;
    std::size_t FPosition = 0;
    int FRecordCount = 0; // with the one that is being read
    std::int64_t FVersion = 0;
    std::vector<TField> FFields;
};

} // namespace kartei
