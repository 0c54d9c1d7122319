// A table that gives its objects small numbers, so that records, callers and servers can refer to
// them: the databases of a session, the filters and open BLOBs of a cursor.
//
// Handles run from 1 to the table's size; a new object gets the lowest free one. The table owns its
// objects. It doesn't lock itself; each object can be locked on its own.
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

// What such a table can hold.
class TKarteiHandleObject {
public:
    virtual ~TKarteiHandleObject() = default;

    int Handle() const { return FHandle; } // 0 while in no table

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

    // Raises when every handle is taken.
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

    // The caller owns it afterwards; null for a handle that isn't in use.
    std::unique_ptr<T> RemoveObject(int handle) {
        if (!FindObject(handle)) return nullptr;
        FHandles.ClearBit(handle);
        FObjects[handle - 1]->FHandle = 0;
        return std::move(FObjects[handle - 1]);
    }

    T* FindObject(int handle) const { // null for a handle that isn't in use
        return handle < 1 || handle > FHandles.BitCount() ? nullptr : FObjects[handle - 1].get();
    }

    // The object with the next higher handle, which becomes handle; null at the end. Starts at 0.
    T* NextObject(int& handle) const {
        return FHandles.NextBitSet(handle) ? FObjects[handle - 1].get() : nullptr;
    }

    // One holder at a time; milliseconds. The lock belongs to the handle and outlives the object.
    bool LockObject(int handle, std::uint32_t waitTimeout) {
        return FindObject(handle) && ObjectLock(handle).EnterWrite(waitTimeout);
    }
    void UnlockObject(int handle) { ObjectLock(handle).LeaveWrite(); }

    // In the order of their handles. Each has left the table when its destructor runs.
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
    std::map<int, TKarteiReadWriteLock> FObjectLocks; // made at first use
};

} // namespace kartei
