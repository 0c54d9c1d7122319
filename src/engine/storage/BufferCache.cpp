#include "engine/storage/BufferCache.h"

#include <algorithm>
#include <cstring>

namespace kartei {

TKarteiBuffer::TKarteiBuffer(TKarteiBufferedFile& file, int size)
    : FBufferedFile(file), FSize(size), FBuffer(size) {}

void TKarteiBuffer::SetSize(int value) {
    if (value > static_cast<int>(FBuffer.size())) FBuffer.resize(value);
    if (value > FSize) std::memset(Buffer() + FSize, 0, value - FSize);
    FSize = value;
}

void TKarteiBuffer::Initialize(std::uint8_t definitionPos) {
    std::fill(FBuffer.begin(), FBuffer.end(), 0);
    FIsDirty = FUseCount > 0; // clearing a held buffer changes its block
}

void TKarteiBuffer::Copy(const TKarteiBuffer& toCopy) {
    FIsDirty = toCopy.FIsDirty;
    FNumber = toCopy.FNumber;
    std::memcpy(Buffer(), toCopy.Buffer(), std::min(FSize, toCopy.FSize));
}

void TKarteiBuffer::CopyBuffer(const void* bufferToCopy) {
    std::memcpy(Buffer(), bufferToCopy, FSize);
    FIsDirty = true;
}

void TKarteiBuffer::CopyToBuffer(void* bufferToCopyTo) const {
    std::memcpy(bufferToCopyTo, Buffer(), FSize);
}

bool TKarteiBuffer::IsEqualTo(const TKarteiBuffer& toCompare) const {
    return toCompare.FSize >= FSize && IsEqualToBuffer(toCompare.Buffer());
}

bool TKarteiBuffer::IsEqualToBuffer(const void* bufferToCompare) const {
    return std::memcmp(Buffer(), bufferToCompare, FSize) == 0;
}

TKarteiBufferCache::TKarteiBufferCache() : FBuckets(64) {}

TKarteiBufferCache::~TKarteiBufferCache() = default;

TKarteiBuffer* TKarteiBufferCache::Add(std::unique_ptr<TKarteiBuffer> buffer) {
    if (FCount == static_cast<int>(FBuckets.size())) DoubleBucketCount();
    TKarteiBuffer* added = buffer.get();
    std::unique_ptr<TKarteiBuffer>& bucket = FBuckets[Bucket(added->FNumber)];
    added->FNextInBucket = std::move(bucket);
    bucket = std::move(buffer);
    FCount++;
    LinkFirst(*added);
    NoteFreeBuffer(*added);
    return added;
}

std::unique_ptr<TKarteiBuffer> TKarteiBufferCache::Remove(TKarteiBuffer& buffer) {
    std::unique_ptr<TKarteiBuffer>* owner = &FBuckets[Bucket(buffer.FNumber)];
    while (owner->get() != &buffer) owner = &(*owner)->FNextInBucket;
    std::unique_ptr<TKarteiBuffer> removed = std::move(*owner);
    *owner = std::move(removed->FNextInBucket);
    FCount--;
    Unlink(buffer);
    return removed;
}

// Leaves recently used buffers in their place: the exact order isn't worth the moves.
void TKarteiBufferCache::MoveToFront(TKarteiBuffer& buffer) {
    if (FUses - buffer.FLastUse <= static_cast<unsigned>(FCount) / 4) return;
    Unlink(buffer);
    LinkFirst(buffer);
}

TKarteiBuffer* TKarteiBufferCache::FindFreeBuffer() {
    while (FOldestFree && !FOldestFree->IsFree()) FOldestFree = FOldestFree->FNewer;
    return FOldestFree;
}

bool TKarteiBufferCache::HasBelow(int number) const {
    const TKarteiBuffer* buffer = FNewest;
    while (buffer && buffer->FNumber >= number) buffer = buffer->FOlder;
    return buffer != nullptr;
}

void TKarteiBufferCache::NoteFreeBuffer(TKarteiBuffer& buffer) {
    if (!FOldestFree || buffer.FLastUse < FOldestFree->FLastUse) FOldestFree = &buffer;
}

void TKarteiBufferCache::LinkFirst(TKarteiBuffer& buffer) {
    buffer.FLastUse = ++FUses;
    buffer.FNewer = nullptr;
    buffer.FOlder = FNewest;
    (FNewest ? FNewest->FNewer : FOldest) = &buffer;
    FNewest = &buffer;
}

void TKarteiBufferCache::Unlink(TKarteiBuffer& buffer) {
    if (FOldestFree == &buffer) FOldestFree = buffer.FNewer;
    (buffer.FNewer ? buffer.FNewer->FOlder : FNewest) = buffer.FOlder;
    (buffer.FOlder ? buffer.FOlder->FNewer : FOldest) = buffer.FNewer;
}

void TKarteiBufferCache::DoubleBucketCount() {
    std::vector<std::unique_ptr<TKarteiBuffer>> old(FBuckets.size() * 2);
    old.swap(FBuckets);
    for (std::unique_ptr<TKarteiBuffer>& bucket : old) {
        while (bucket) {
            std::unique_ptr<TKarteiBuffer> buffer = std::move(bucket);
            bucket = std::move(buffer->FNextInBucket);
            std::unique_ptr<TKarteiBuffer>& target = FBuckets[Bucket(buffer->FNumber)];
            buffer->FNextInBucket = std::move(target);
            target = std::move(buffer);
        }
    }
}

} // namespace kartei
