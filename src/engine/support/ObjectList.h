// Lists of objects. A list that owns its objects deletes them when they are removed, except by
// Extract(). Indexes start at 0 and aren't checked.
#pragma once

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

namespace kartei {

template <class T>
class TKarteiObjectList {
public:
    explicit TKarteiObjectList(bool ownsObjects) : FOwnsObjects(ownsObjects) {}
    ~TKarteiObjectList() { Clear(); }
    TKarteiObjectList(const TKarteiObjectList&) = delete;
    TKarteiObjectList& operator=(const TKarteiObjectList&) = delete;

    int Count() const { return static_cast<int>(FObjects.size()); }
    // New entries are nullptr.
    void SetCount(int count) {
        while (Count() > count) Delete(Count() - 1);
        FObjects.resize(count);
    }

    T* operator[](int index) const { return FObjects[index]; }
    // Doesn't delete the old object, even if the list owns it.
    void SetObject(int index, T* object) { FObjects[index] = object; }
    T* First() const { return FObjects.empty() ? nullptr : FObjects.front(); }
    T* Last() const { return FObjects.empty() ? nullptr : FObjects.back(); }
    auto begin() const { return FObjects.begin(); }
    auto end() const { return FObjects.end(); }

    void Add(T* object) { FObjects.push_back(object); }
    void Insert(int index, T* object) { FObjects.insert(FObjects.begin() + index, object); }
    T* Extract(int index) {
        T* object = FObjects[index];
        FObjects.erase(FObjects.begin() + index);
        return object;
    }
    // Removes the object first, since its destructor may search the list.
    void Delete(int index) {
        T* object = Extract(index);
        if (FOwnsObjects) delete object;
    }
    bool Remove(const T* object) {
        const int index = Find(object);
        if (index >= 0) Delete(index);
        return index >= 0;
    }
    void Clear() {
        while (!FObjects.empty()) Delete(Count() - 1);
    }

    int Find(const T* object) const { // -1 if it isn't in the list
        const auto found = std::find(FObjects.begin(), FObjects.end(), object);
        return found == FObjects.end() ? -1 : static_cast<int>(found - FObjects.begin());
    }
    // Moves the object at `index` to newIndex, and shifts the objects between.
    void Exchange(int index, int newIndex) { Insert(newIndex, Extract(index)); }
    // compare(a, b) must be negative if a comes first. The order of equal objects may change.
    template <class TCompare>
    void Sort(TCompare compare) {
        std::sort(FObjects.begin(), FObjects.end(),
                  [&](const T* a, const T* b) { return compare(a, b) < 0; });
    }
    void Assign(const TKarteiObjectList& source) {
        Clear();
        FObjects = source.FObjects;
    }

private:
    const bool FOwnsObjects;
    std::vector<T*> FObjects;
};

// A stack that owns its objects.
template <class T>
class TKarteiObjectStack {
public:
    int Count() const { return static_cast<int>(FObjects.size()); }
    void Push(std::unique_ptr<T> object) { FObjects.push_back(std::move(object)); }
    std::unique_ptr<T> Pop() { // nullptr if the stack is empty
        if (FObjects.empty()) return nullptr;
        std::unique_ptr<T> object = std::move(FObjects.back());
        FObjects.pop_back();
        return object;
    }
    T* Peek() const { return FObjects.empty() ? nullptr : FObjects.back().get(); }

private:
    std::vector<std::unique_ptr<T>> FObjects;
};

} // namespace kartei
