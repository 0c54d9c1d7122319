// The settings' pages in the index file hold the number of stop words, the stop words, the space
// characters and the include characters. Each item has its length in front, and begins the next
// page if it doesn't fit.

#include "engine/fulltext/TextSettings.h"

#include "engine/support/errors/EngineError.h"

namespace kartei {

namespace {

// Reads the settings' pages. Throws KARTEI_INDEXCORRUPT if they are damaged.
class TReader {
public:
    TReader(TKarteiIndexFile& file, int firstPage) : FFile(file) { Enter(firstPage); }

    int ReadNumber() {
        const auto number = LoadValue<std::int32_t>(Take(4));
        Check(number >= 0);
        return number;
    }
    std::string ReadText() {
        const int length = ReadNumber();
        // The length and the text are taken separately, so the length can end one page while the
        // text begins the next. Take rejects a length above the buffer size, so a damaged length
        // can't lead to a read behind the page.
        return {reinterpret_cast<const char*>(Take(length)), static_cast<std::size_t>(length)};
    }
    TKarteiCharSet ReadCharSet() {
        Check(ReadNumber() == sizeof(TKarteiCharSet));
        return LoadValue<TKarteiCharSet>(Take(sizeof(TKarteiCharSet)));
    }

private:
    void Check(bool isSound) const {
        if (!isSound) FFile.RaiseCorruptError();
    }
    void Enter(int number) {
        // A chain can't have more pages than the file. If the file has 10 pages, entering an 11th
        // proves that the links run in a circle.
        const bool isCircle = ++FPageCount > FFile.IOBlocksUsed();
        Check(number >= 1 && number <= FFile.IOBlocksUsed() && !isCircle);
        FPage = TKarteiHeld<TKarteiPage>(FFile.GetPage(nullptr, TextIndexPos, number));
        Check(FPage->PageType() == ptTextSettings);
        FPosition = 0;
    }
    const std::uint8_t* Take(int size) {
        Check(size <= FFile.BufferSize());
        // An item is never split. With 6 bytes left on the page, a number of 4 bytes still fits,
        // but a text of 10 bytes is read from the start of the right neighbour.
        if (size > FFile.BufferSize() - FPosition) Enter(FPage->RightNumber());
        return FPage->Buffer() + std::exchange(FPosition, FPosition + size);
    }

    TKarteiIndexFile& FFile;
    TKarteiHeld<TKarteiPage> FPage;
    int FPosition = 0;
    int FPageCount = 0;
};

// Writes what TReader reads. Room and Take use the same test for whether an item fits, so both
// find the page breaks in the same places and must be changed together.
class TWriter {
public:
    explicit TWriter(TKarteiIndexFile& file) : FFile(file) {}

    void WriteNumber(std::size_t number) { StoreValue(Room(4), static_cast<std::int32_t>(number)); }
    void WriteItem(const void* bytes, std::size_t size) { // an item longer than a page is cut
        size = std::min<std::size_t>(size, FFile.BufferSize());
        WriteNumber(size);
        std::memcpy(Room(static_cast<int>(size)), bytes, size);
    }

private:
    std::uint8_t* Room(int size) {
        if (!FPage || size > FFile.BufferSize() - FPosition) AddPage();
        return FPage->Buffer() + std::exchange(FPosition, FPosition + size);
    }
    void AddPage() {
        TKarteiHeld<TKarteiPage> page(
            FFile.GetPage(nullptr, TextIndexPos, FFile.GetNextFreePageNumber()));
        page->SetPageType(ptTextSettings);
        page->AllocateBuffer();
        // Links the new page to the one before it. The first page has none before it and becomes
        // the root, where LoadUnlessDamaged starts.
        if (FPage)
            FPage->SetRightNumber(page->Number());
        else
            FFile.SetDataRootPageNumber(TextIndexPos, page->Number());
        FPage = std::move(page);
        FPosition = 0;
    }

    TKarteiIndexFile& FFile;
    TKarteiHeld<TKarteiPage> FPage;
    int FPosition = 0;
};

} // namespace

bool TKarteiTextSettings::LoadUnlessDamaged(TKarteiIndexFile& file) {
    *this = {};
    const int firstPage = file.GetDataRootPageNumber(TextIndexPos);
    // No root page means that Store had only defaults to keep, which is no damage.
    if (firstPage == 0) return true;
    // The reader can throw when some members are already filled, so the handler sets all of them
    // back to the defaults.
    try {
        TReader reader(file, firstPage);
        StopWords.clear();
        for (int count = reader.ReadNumber(); count > 0; count--)
            StopWords.push_back(reader.ReadText());
        SpaceChars = reader.ReadCharSet();
        IncludeChars = reader.ReadCharSet();
        return true;
    } catch (const EKarteiEngineError&) {
        *this = {};
        return false;
    }
}

void TKarteiTextSettings::Store(TKarteiIndexFile& file) const {
    if (*this == TKarteiTextSettings()) return;
    TWriter writer(file);
    writer.WriteNumber(StopWords.size());
    for (const std::string& word : StopWords) writer.WriteItem(word.data(), word.size());
    writer.WriteItem(&SpaceChars, sizeof SpaceChars);
    writer.WriteItem(&IncludeChars, sizeof IncludeChars);
}

void TKarteiTextSettings::ApplyDefinition(const TKarteiTableDefinition& definition) {
    // A list that is present but empty removes all stop words, whereas an empty text for the
    // characters leaves the current set as it is.
    if (definition.TextStopWords) StopWords = *definition.TextStopWords;
    if (!definition.TextSpaceChars.empty()) SpaceChars = TextToCharSet(definition.TextSpaceChars);
    if (!definition.TextIncludeChars.empty())
        IncludeChars = TextToCharSet(definition.TextIncludeChars);
}

} // namespace kartei
