// A container that gives its objects small numbers (handles).
//
// Handles begin at 1; a new object gets the lowest free one. The container owns its objects. It
// isn't thread-safe, but each object can be locked.
#pragma once

#include "engine/support/Bitmap.h"
#include "engine/support/threads/ReadWriteLock.h"

#include <map>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

namespace kartei {

class TKarteiHandleObject {
public:
    virtual ~TKarteiHandleObject() = default;

    int Handle() const { return FHandle; } // 0 if it is in no container

private:
    template <class T>
    friend class TKarteiHandleObjects;
    int FHandle = 0;
};

template <class T>
class TKarteiHandleObjects {
public:
    explicit TKarteiHandleObjects(int maximumSize) : FHandles(maximumSize), FObjects(maximumSize) {}
    ~TKarteiHandleObjects() { FreeObjects(); }
    TKarteiHandleObjects(const TKarteiHandleObjects&) = delete;
    TKarteiHandleObjects& operator=(const TKarteiHandleObjects&) = delete;

    T& AddObject(std::unique_ptr<T> object) {
        int handle = 0;
        if (!FHandles.NextBitClear(handle)) {
            throw std::runtime_error("Handle objects container capacity (" +
                                     std::to_string(FHandles.BitCount()) + ") exceeded");
        }
        FHandles.SetBit(handle);
        object->FHandle = handle;
        FObjects[handle - 1] = std::move(object);
        return *FObjects[handle - 1];
    }

    std::unique_ptr<T> RemoveObject(int handle) {
        if (!FindObject(handle)) return nullptr;
        FHandles.ClearBit(handle);
        FObjects[handle - 1]->FHandle = 0;
        return std::move(FObjects[handle - 1]);
    }

    T* FindObject(int handle) const {
        return handle < 1 || handle > FHandles.BitCount() ? nullptr : FObjects[handle - 1].get();
    }

    // Returns the object with the next higher handle, and sets `handle` to it. Returns nullptr at
    // the end. Start with 0.
    T* NextObject(int& handle) const {
        return FHandles.NextBitSet(handle) ? FObjects[handle - 1].get() : nullptr;
    }

    // Returns false if the handle isn't in use, or is still locked after waitTimeout ms. The lock
    // belongs to the handle and outlives the object.
    bool LockObject(int handle, std::uint32_t waitTimeout) {
        return FindObject(handle) && ObjectLock(handle).EnterWrite(waitTimeout);
    }
    void UnlockObject(int handle) { ObjectLock(handle).LeaveWrite(); }

    // Removes each object from the container before its destructor runs.
    void FreeObjects() {
        int handle = 0;
        while (NextObject(handle)) RemoveObject(handle);
    }

private:
    TKarteiReadWriteLock& ObjectLock(int handle) {
        const std::lock_guard lock(FLockSection);
        return FObjectLocks[handle];
    }

    TKarteiBitmap FHandles;
    std::vector<std::unique_ptr<T>> FObjects;
    std::mutex FLockSection;
    std::map<int, TKarteiReadWriteLock> FObjectLocks;
};

} // namespace kartei
