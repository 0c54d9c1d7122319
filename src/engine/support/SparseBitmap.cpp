#include "engine/support/SparseBitmap.h"

#include <algorithm>

namespace kartei {

bool TKarteiSparseBitmap::HasPart(int index) const {
    return index < static_cast<int>(FParts.size()) && FParts[index].BitCount() > 0;
}

const TKarteiBitmap& TKarteiSparseBitmap::Part(int index) const {
    static const TKarteiBitmap nothing(PartSize);
    return HasPart(index) ? FParts[index] : nothing;
}

TKarteiBitmap& TKarteiSparseBitmap::EnsurePart(int index) {
    if (index >= static_cast<int>(FParts.size())) FParts.resize(index + 1);
    if (!HasPart(index)) FParts[index].SetBitCount(PartSize);
    return FParts[index];
}

void TKarteiSparseBitmap::DropPartIfEmpty(int index) {
    int first = 0;
    if (!FParts[index].NextBitSet(first)) FParts[index] = TKarteiBitmap();
}

// Removes the numbers above BitCount by temporarily shortening the last part.
void TKarteiSparseBitmap::ClearBitsBeyondCount() {
    const int last = PartCount() - 1;
    if (FBitCount % PartSize == 0 || !HasPart(last)) return;
    FParts[last].SetBitCount(FBitCount % PartSize);
    FParts[last].SetBitCount(PartSize);
}

void TKarteiSparseBitmap::SetBitCount(int count) {
    FBitCount = count;
    if (static_cast<int>(FParts.size()) > PartCount()) FParts.resize(PartCount());
    ClearBitsBeyondCount();
}

bool TKarteiSparseBitmap::BitSet(int value) const {
    if (value < 1 || value > FBitCount) return false;
    const int part = (value - 1) / PartSize;
    return HasPart(part) && FParts[part].BitSet((value - 1) % PartSize + 1);
}

void TKarteiSparseBitmap::SetBit(int value) {
    if (value < 1 || value > FBitCount) return;
    EnsurePart((value - 1) / PartSize).SetBit((value - 1) % PartSize + 1);
}

void TKarteiSparseBitmap::ClearBit(int value) {
    if (BitSet(value)) FParts[(value - 1) / PartSize].ClearBit((value - 1) % PartSize + 1);
}

int TKarteiSparseBitmap::TotalBitsSet() const {
    int total = 0;
    for (const TKarteiBitmap& part : FParts) total += part.TotalBitsSet();
    return total;
}

bool TKarteiSparseBitmap::NextBitSet(int& value) const {
    return FindAbove(value, true);
}
bool TKarteiSparseBitmap::NextBitClear(int& value) const {
    return FindAbove(value, false);
}
bool TKarteiSparseBitmap::PriorBitSet(int& value) const {
    return FindBelow(value, true);
}
bool TKarteiSparseBitmap::PriorBitClear(int& value) const {
    return FindBelow(value, false);
}

bool TKarteiSparseBitmap::FindAbove(int& value, bool isSet) const {
    if (value < 0 || value >= FBitCount) return false;
    int bit = value % PartSize;
    for (int part = value / PartSize; part < PartCount(); ++part, bit = 0) {
        if (isSet && !HasPart(part)) continue;
        if (!(isSet ? Part(part).NextBitSet(bit) : Part(part).NextBitClear(bit))) continue;
        // Ignore unused bits of the last part, which are above BitCount.
        if (bit > FBitCount - part * PartSize) return false;
        value = part * PartSize + bit;
        return true;
    }
    return false;
}

bool TKarteiSparseBitmap::FindBelow(int& value, bool isSet) const {
    if (value <= 1 || FBitCount == 0) return false;
    const int highest = std::min(value - 1, FBitCount);
    int bit = (highest - 1) % PartSize + 2;
    for (int part = (highest - 1) / PartSize; part >= 0; --part, bit = PartSize + 1) {
        if (isSet && !HasPart(part)) continue;
        if (!(isSet ? Part(part).PriorBitSet(bit) : Part(part).PriorBitClear(bit))) continue;
        value = part * PartSize + bit;
        return true;
    }
    return false;
}

bool TKarteiSparseBitmap::NextBitsSet(int& value, int& count, int maxCount) const {
    bool any = false;
    while (count < maxCount && NextBitSet(value)) {
        ++count;
        any = true;
    }
    return any;
}

bool TKarteiSparseBitmap::PriorBitsSet(int& value, int& count, int maxCount) const {
    bool any = false;
    while (count < maxCount && PriorBitSet(value)) {
        ++count;
        any = true;
    }
    return any;
}

void TKarteiSparseBitmap::AndBits(const TKarteiSparseBitmap& source) {
    for (int i = 0; i < static_cast<int>(FParts.size()); ++i) {
        if (!HasPart(i)) continue;
        FParts[i].AndBits(source.Part(i));
        DropPartIfEmpty(i);
    }
}

void TKarteiSparseBitmap::OrBits(const TKarteiSparseBitmap& source) {
    for (int i = 0; i < PartCount(); ++i) {
        if (source.HasPart(i)) EnsurePart(i).OrBits(source.FParts[i]);
    }
    ClearBitsBeyondCount();
}

void TKarteiSparseBitmap::NotBits() {
    for (int i = 0; i < PartCount(); ++i) {
        EnsurePart(i).NotBits();
        DropPartIfEmpty(i);
    }
    ClearBitsBeyondCount();
}

void TKarteiSparseBitmap::SetBits() {
    for (int i = 0; i < PartCount(); ++i) EnsurePart(i).SetBits();
    ClearBitsBeyondCount();
}

void TKarteiSparseBitmap::ClearBits() {
    FParts.clear();
}

} // namespace kartei
