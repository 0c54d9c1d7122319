/*
 * Carries a table's full-text settings out of an index file and back into an emptied one. Load()
 * follows the chain of pages from its root, copies each buffer into FPages and then walks over the
 * whole stream, so that damage anywhere drops all of it. Store() writes the copies unparsed to new
 * pages and links them again, so the page numbers may change but not the bytes.
 */
#include "engine/maintenance/TextSettings.h"

#include "engine/support/EngineError.h"

namespace kartei {

namespace {

// Walks over the stream. What doesn't fit in the rest of a page stands at the start of the next.
class TWalk {
public:
    TWalk(const std::vector<TKarteiBytes>& pages, int pageSize)
        : FPages(pages), FPageSize(pageSize) {}

    const std::uint8_t* Take(int size) { // null at the end
        // The size may be a length read from a damaged page. No item is negative or longer than a
        // page.
        if (size < 0 || size > FPageSize) return nullptr;
        // With pages of 100 bytes and position 98, a number of 4 bytes is taken from offset 0 of
        // the next page, and the last two bytes are skipped.
        if (size > FPageSize - FPosition) {
            FPage++;
            FPosition = 0;
        }
        if (FPage >= FPages.size()) return nullptr;
        const std::uint8_t* const item = FPages[FPage].data() + FPosition;
        FPosition += size;
        return item;
    }
    bool TakeNumber(int& value) {
        const std::uint8_t* const stored = Take(4);
        if (stored) value = LoadValue<std::int32_t>(stored);
        return stored != nullptr;
    }
    bool TakeText() {
        int length = 0;
        return TakeNumber(length) && Take(length) != nullptr;
    }

private:
    const std::vector<TKarteiBytes>& FPages;
    const int FPageSize;
    std::size_t FPage = 0;
    int FPosition = 0;
};

} // namespace

bool TKarteiTextSettings::Load(TKarteiIndexFile& file) {
    try {
        if (ReadPages(file) && IsReadable(file.BufferSize())) return true;
    } catch (const EKarteiEngineError&) {
        // A page of that number can't be read.
    }
    FPages.clear();
    return false;
}

bool TKarteiTextSettings::ReadPages(TKarteiIndexFile& file) {
    FPages.clear();
    for (int number = file.GetDataRootPageNumber(TextIndexPos); number != 0;) {
        // A chain can't have more pages than the file has blocks. In a file of 5 blocks, a sixth
        // page number means that the chain runs in a circle, and the loop would never end.
        const bool isCircle = static_cast<int>(FPages.size()) >= file.IOBlocksUsed();
        if (number < 1 || number > file.IOBlocksUsed() || isCircle) return false;
        const TKarteiHeld<TKarteiPage> page(file.GetPage(nullptr, TextIndexPos, number));
        if (page->PageType() != ptTextSettings) return false;
        FPages.emplace_back(page->Buffer(), page->Buffer() + page->Size());
        number = page->RightNumber();
    }
    return true;
}

// The stop words behind their number, then the two sets of characters.
bool TKarteiTextSettings::IsReadable(int pageSize) const {
    // No pages means that the table has no settings of its own, which isn't damage.
    if (FPages.empty()) return true;
    TWalk walk(FPages, pageSize);
    int words = 0;
    if (!walk.TakeNumber(words) || words < 0) return false;
    for (; words > 0; words--)
        if (!walk.TakeText()) return false;
    return walk.TakeText() && walk.TakeText();
}

void TKarteiTextSettings::Store(TKarteiIndexFile& file) const {
    TKarteiHeld<TKarteiPage> previous;
    for (const TKarteiBytes& bytes : FPages) {
        TKarteiHeld<TKarteiPage> page(
            file.GetPage(nullptr, TextIndexPos, file.GetNextFreePageNumber()));
        page->SetPageType(ptTextSettings);
        page->AllocateBuffer();
        page->CopyBuffer(bytes.data());
        // The previous page is held until the next one has its number, since only then can it be
        // linked. The first page becomes the root.
        if (previous)
            previous->SetRightNumber(page->Number());
        else
            file.SetDataRootPageNumber(TextIndexPos, page->Number());
        previous = std::move(page);
    }
}

} // namespace kartei
