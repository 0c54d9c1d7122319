// Numbered blocks of a file in memory, and which of them may make room for another.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace kartei {

class TKarteiBufferedFile;

// One record, index page or BLOB block. Whoever fetched it holds it until it is given back to its
// file; who changes it marks it dirty before that.
class TKarteiBuffer {
public:
    TKarteiBuffer(TKarteiBufferedFile& file, int size);
    virtual ~TKarteiBuffer() = default;
    TKarteiBuffer(const TKarteiBuffer&) = delete;
    TKarteiBuffer& operator=(const TKarteiBuffer&) = delete;

    TKarteiBufferedFile& BufferedFile() const { return FBufferedFile; }
    int Number() const { return FNumber; }
    bool IsDirty() const { return FIsDirty; }
    void SetIsDirty(bool value) { FIsDirty = value; }
    int UseCount() const { return FUseCount; }
    bool IsFree() const { return FUseCount == 0 && !FIsDirty && !FWriteFlag; }

    std::uint8_t* Buffer() { return FBuffer.data(); }
    const std::uint8_t* Buffer() const { return FBuffer.data(); }
    int Size() const { return FSize; }
    void SetSize(int value); // what is added is zero; the memory moves

    // Empties it; definitionPos is the index that a page belongs to.
    virtual void Initialize(std::uint8_t definitionPos);
    // With number and dirty mark, so only into a buffer of one's own, outside the cache.
    virtual void Copy(const TKarteiBuffer& toCopy);
    void CopyBuffer(const void* bufferToCopy); // Size bytes
    void CopyToBuffer(void* bufferToCopyTo) const;
    bool IsEqualTo(const TKarteiBuffer& toCompare) const;
    bool IsEqualToBuffer(const void* bufferToCompare) const;

    // From and to the form in the file, IOBlockSize bytes. Reading deciphers in place.
    virtual void Read(std::uint8_t* readBuffer) = 0;
    virtual void Write(std::uint8_t* writeBuffer) const = 0;

private:
    friend class TKarteiBufferCache;
    friend class TKarteiBufferedFile;

    TKarteiBufferedFile& FBufferedFile;
    int FNumber = 0;
    int FSize;
    int FUseCount = 0;
    bool FIsDirty = false;
    bool FWriteFlag = false; // waits in the file's list of blocks to write
    bool FIsDropped = false; // left the cache while somebody held it
    std::unique_ptr<TKarteiBuffer> FNextInBucket;
    std::uint64_t FLastUse = 0;
    std::vector<std::uint8_t> FBuffer;

    TKarteiBuffer* FNewer = nullptr; // used after this one
    TKarteiBuffer* FOlder = nullptr;
};

// Finds buffers by number and knows the order in which they were used. A buffer is free when it is
// neither held nor changed.
class TKarteiBufferCache {
public:
    TKarteiBufferCache();
    ~TKarteiBufferCache();

    int Count() const { return FCount; }
    TKarteiBuffer* Newest() const { return FNewest; }

    TKarteiBuffer* Find(int number) const {
        TKarteiBuffer* buffer = FBuckets[Bucket(number)].get();
        while (buffer && buffer->FNumber != number) buffer = buffer->FNextInBucket.get();
        return buffer;
    }

    bool HasBelow(int number) const; // a buffer of a lower number

    TKarteiBuffer* Add(std::unique_ptr<TKarteiBuffer> buffer); // as the most recently used
    std::unique_ptr<TKarteiBuffer> Remove(TKarteiBuffer& buffer);
    void MoveToFront(TKarteiBuffer& buffer);

    // The free buffer that was used longest ago.
    TKarteiBuffer* FindFreeBuffer();
    // To be told whenever a cached buffer becomes free.
    void BecameFree(TKarteiBuffer& buffer);

private:
    std::size_t Bucket(int number) const {
        return static_cast<unsigned>(number) & (FBuckets.size() - 1);
    }
    void LinkFirst(TKarteiBuffer& buffer);
    void Unlink(TKarteiBuffer& buffer);
    void Grow();

    std::vector<std::unique_ptr<TKarteiBuffer>> FBuckets; // a power of two; they own the buffers
    int FCount = 0;
    std::uint64_t FUses = 0;
    TKarteiBuffer* FNewest = nullptr;
    TKarteiBuffer* FOldest = nullptr;
    TKarteiBuffer* FOldestFree = nullptr; // all that were used before it are not free
};

} // namespace kartei
