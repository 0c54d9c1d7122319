// Keeps numbered blocks of a file in memory.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace kartei {

class TKarteiBufferedFile;

// A record, index page or BLOB block in memory. A fetched buffer is held until PutBuffer(). Mark a
// changed buffer dirty before that call.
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
    void SetSize(int value); // new bytes are zero; the memory may move

    // Clears the buffer. definitionPos is the index that a page belongs to.
    virtual void Initialize(std::uint8_t definitionPos);
    // Copies the content, the number and the dirty mark of `toCopy`. Only for buffers outside of
    // the cache.
    virtual void Copy(const TKarteiBuffer& toCopy);
    void CopyBuffer(const void* bufferToCopy); // copies Size() bytes
    void CopyToBuffer(void* bufferToCopyTo) const;
    bool IsEqualTo(const TKarteiBuffer& toCompare) const;
    bool IsEqualToBuffer(const void* bufferToCompare) const;

    // Convert from and to the block's form in the file (IOBlockSize() bytes). Read() decrypts in
    // place.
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
    bool FIsDropped = false; // removed from the cache while it was held
    std::unique_ptr<TKarteiBuffer> FNextInBucket;
    std::uint64_t FLastUse = 0;
    std::vector<std::uint8_t> FBuffer;

    TKarteiBuffer* FNewer = nullptr; // used after this one
    TKarteiBuffer* FOlder = nullptr;
};

// Finds buffers by number, and records their order of use. A buffer is free if it is neither held
// nor changed.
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

    bool HasBelow(int number) const; // whether it has a buffer with a lower number

    TKarteiBuffer* Add(std::unique_ptr<TKarteiBuffer> buffer); // as the most recently used
    std::unique_ptr<TKarteiBuffer> Remove(TKarteiBuffer& buffer);
    void MoveToFront(TKarteiBuffer& buffer);

    // Returns the free buffer that was used longest ago, or nullptr.
    TKarteiBuffer* FindFreeBuffer();
    void NoteFreeBuffer(TKarteiBuffer& buffer);

private:
    std::size_t Bucket(int number) const {
        return static_cast<unsigned>(number) & (FBuckets.size() - 1);
    }
    void LinkFirst(TKarteiBuffer& buffer);
    void Unlink(TKarteiBuffer& buffer);
    void DoubleBucketCount();

    std::vector<std::unique_ptr<TKarteiBuffer>> FBuckets; // own the buffers; size is a power of 2
    int FCount = 0;
    std::uint64_t FUses = 0;
    TKarteiBuffer* FNewest = nullptr;
    TKarteiBuffer* FOldest = nullptr;
    TKarteiBuffer* FOldestFree = nullptr; // no free buffer was used earlier
};

} // namespace kartei
