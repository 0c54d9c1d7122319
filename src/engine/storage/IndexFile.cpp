/*
 * Manages the index file of a table: a header, a block of index definitions and the pages with the
 * keys. The header and the definitions are kept in memory, where methods change them and set
 * FHeaderIsDirty or FDefinitionsAreDirty; WriteHeader() and WriteIndexDefinitions() store them
 * later. The page size and the encryption come from the data file, which must therefore know them
 * before this file is opened. An index is emptied by setting its root page to 0, a number that no
 * page has, since numbering starts at 1.
 */
#include "engine/storage/IndexFile.h"

#include "engine/storage/DataFile.h"
#include "engine/storage/EngineFiles.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

// Stands in when a table has no primary index of its own. AutoPrimaryIndex() recognizes it by its
// first key field alone.
TKarteiIndexDefinition AutoPrimaryIndexDefinition() {
    TKarteiIndexDefinition index;
    index.KeySize = 5;
    index.KeyUnique = true;
    index.KeyFieldCount = 1;
    index.KeyFields[0] = RecordIDFieldNum;
    return index;
}

TKarteiIndexDefinition EmptyTextIndexDefinition() {
    TKarteiIndexDefinition index;
    index.IndexName = std::string_view(TextIndexName);
    index.KeySize = TextIndexKeySize;
    index.KeyCompressionType = icFull;
    index.NoKeyStatistics = true;
    return index;
}

TKarteiIndexFile::TKarteiIndexFile(TKarteiEngineFiles& engine, TKarteiTableContext& table,
                                   const TKarteiDataFile& dataFile)
    : TKarteiBufferedFile(engine.Files, table), FEngine(engine), FDataFile(dataFile) {}

// The order matters: the version and signature are checked before the definitions are interpreted,
// and ReadIndexDefinitions() needs the IndexCount from the header.
void TKarteiIndexFile::OpenFile() {
    TKarteiBufferedFile::OpenFile();
    FHeader = {};
    FIndexDefinitions = {};
    ReadHeader();
    CheckVersion(FHeader.VersionNum, FHeader.FileSignature, FEngine.SignatureDigest());
    ReadIndexDefinitions();
    InitializeBuffers();
}

void TKarteiIndexFile::CreateFile() {
    TKarteiBufferedFile::CreateFile();
    FHeader = {};
    FIndexDefinitions = {};
    FHeader.VersionNum = CurrentVersion;
    FHeader.FileSignature = FEngine.SignatureDigest();
    // Pages are numbered from 1, so that 0 can mean "none" in root pages and in NextFreePage.
    FHeader.NextEndingPage = 1;
    FHeaderIsDirty = true;
}

void TKarteiIndexFile::CloseFile() {
    FIndexDefinitions = {};
    TKarteiBufferedFile::CloseFile();
}

void TKarteiIndexFile::RaiseCorruptError() const {
    Raise(KARTEI_INDEXCORRUPT);
}

// Pages

TKarteiPage* TKarteiIndexFile::GetPage(TKarteiBlockReader* reader, int definitionPos, int pageNum) {
    auto* page = static_cast<TKarteiPage*>(
        GetBuffer(reader, static_cast<std::uint8_t>(definitionPos), pageNum));
    if (!page) return nullptr;
    const TKarteiPage::TKeyParameters wanted = page->KeyParameters(definitionPos);
    // The usual case: the page was last used with the same key parameters, so its entry size is
    // still right.
    if (page->FKey == wanted) return page;
    // Only an empty page may move to another index. If this page has entries, two indexes use it,
    // so the file is damaged.
    if (page->NumberOfKeys() > 0) {
        // The caller never gets this page, so it must be given back here before the error leaves
        // the method.
        PutBuffer(page);
        RaiseCorruptError();
    }
    page->FKey = wanted;
    page->UpdateEntrySize();
    return page;
}

std::unique_ptr<TKarteiPage> TKarteiIndexFile::CreatePage(int indexPos) {
    auto page = std::make_unique<TKarteiPage>(*this);
    page->Initialize(static_cast<std::uint8_t>(indexPos));
    return page;
}

// Every buffer made here is a TKarteiPage, which is what makes the cast in GetPage() valid. Unlike
// CreatePage(), this doesn't tie the page to an index yet.
std::unique_ptr<TKarteiBuffer> TKarteiIndexFile::CreateBuffer() {
    return std::make_unique<TKarteiPage>(*this);
}

bool TKarteiIndexFile::Enciphered() const {
    return FDataFile.Encrypted();
}

// Returns 0 if the header's page size is unusable. Then no page can be fetched.
int TKarteiIndexFile::IOBlockSize() const {
    const int size = FDataFile.IndexPageSize();
    return IsUsableIndexPageSize(size) ? size : 0;
}

int TKarteiIndexFile::BufferSize() const {
    // IOBlockSize() may be 0, and the difference would then be negative.
    return std::max(IOBlockSize() - PageHeaderSize, 0);
}

void TKarteiIndexFile::CheckGrowth() const {
    if (FileSize() > FEngine.MaximumFileSize()) Raise(KARTEI_TABLEFULL);
}

// Moves the end of the file by one page: in a new file, NextEndingPage goes from 1 to 2.
void TKarteiIndexFile::AddBlock() {
    FHeader.NextEndingPage.Add(1);
    FHeaderIsDirty = true;
}

int TKarteiIndexFile::GetMaxBuffers() const {
    return BuffersWithin(FEngine.MaxIndexBufferSize, FEngine.MaxIndexBufferCount);
}

// Header

void TKarteiIndexFile::ReadHeader() {
    ReadHeaderBytes(&FHeader, Enciphered());
    FHeader.IsDirty = false;
}

bool TKarteiIndexFile::WriteHeader(bool forceHeader) {
    if (!forceHeader && !FHeaderIsDirty) return false;
    // Raised before writing, so the stored header carries the new stamp. After UpdateHeaderStamp()
    // it grows a second time, so a difference shows that something changed, not how often.
    FHeader.UpdateStamp.Add(1);
    WriteHeaderBytes(&FHeader, Enciphered());
    return true;
}

void TKarteiIndexFile::UpdateHeaderStamp() {
    FHeader.UpdateStamp.Add(1);
    FHeaderIsDirty = true;
    Table().SetWrittenTo(true);
}

// Drops all pages but keeps the definitions, the index count and the signature, so the indexes
// still exist and are empty.
void TKarteiIndexFile::ClearHeader() {
    FHeader.VersionNum = CurrentVersion;
    FHeader.UpdateStamp = 0;
    FHeader.NextEndingPage = 1;
    FHeader.NextFreePage = 0;
    for (int i = 0; i < IndexDefinitionCount; i++)
        FHeader.RootPages[i] = FHeader.DataRootPages[i] = 0;
    FHeaderIsDirty = true;
}

// Only looks and takes nothing. Free pages go first: with NextFreePage 7 and NextEndingPage 20 the
// answer is 7, and with no free page it is 20.
int TKarteiIndexFile::GetNextFreePageNumber() const {
    return FHeader.NextFreePage != 0 ? FHeader.NextFreePage : FHeader.NextEndingPage;
}

// Definitions

// Limits the number, which may be too high in a damaged header.
int TKarteiIndexFile::IndexCount() const {
    return std::min<int>(FHeader.IndexCount, MaxSecondaryIndexCount);
}

void TKarteiIndexFile::SetIndexCount(int value) {
    if (FHeader.IndexCount == value) return;
    FHeader.IndexCount = static_cast<std::uint8_t>(value);
    FHeaderIsDirty = true;
}

bool TKarteiIndexFile::AutoPrimaryIndex() const {
    return FIndexDefinitions[PrimaryIndexPos].KeyFields[0] == RecordIDFieldNum;
}

void TKarteiIndexFile::ReadIndexDefinitions() {
    const auto section = LockFile();
    TDefinitions image;
    if (ReadAt(FileHeaderSize, image.data(), sizeof image) != sizeof image) Raise(KARTEI_READERR);
    if (Enciphered()) Table().Decrypt(image.data(), sizeof image);
    // Slots above the header's count are left empty, whatever the file has in them. The text index
    // has a fixed place outside that count, so it is copied separately.
    FIndexDefinitions = {};
    std::copy_n(image.begin(), IndexCount() + 1, FIndexDefinitions.begin());
    FIndexDefinitions[TextIndexPos] = image[TextIndexPos];
    FStoredIndexCount = 0;
    // Counts the definitions that are really in the file, independently of the header. If the
    // header says 2 but three slots in a row have a key size, two are loaded and FStoredIndexCount
    // is 3.
    while (FStoredIndexCount < MaxSecondaryIndexCount && image[FStoredIndexCount + 1].KeySize != 0)
        FStoredIndexCount++;
    FDefinitionsAreDirty = false;
}

bool TKarteiIndexFile::WriteIndexDefinitions(bool force) {
    if (!force && !FDefinitionsAreDirty) return false;
    const auto section = LockFile();
    // Works on a copy, because the clearing and the encryption below must not touch the
    // definitions in use.
    TDefinitions image = FIndexDefinitions;
    // Clears the slots between the last secondary index and the text index, so that
    // ReadIndexDefinitions() doesn't count deleted ones. With two secondary indexes, this starts
    // at slot 3.
    std::fill(image.begin() + IndexCount() + 1, image.begin() + TextIndexPos,
              TKarteiIndexDefinition());
    if (Enciphered()) Table().Encrypt(image.data(), sizeof image);
    WriteAt(FileHeaderSize, image.data(), sizeof image);
    FStoredIndexCount = IndexCount();
    Table().SetWrittenTo(true);
    if (Table().ForceBufferFlush()) Flush();
    FDefinitionsAreDirty = false;
    return true;
}

// Copies bytes, since the numbers are unaligned.
static void CopyKeyFields(const TKarteiIndexDefinition& from, TKarteiIndexDefinition& to) {
    std::memcpy(to.KeyFields, from.KeyFields, sizeof to.KeyFields);
    std::memcpy(to.KeyDescendingFields, from.KeyDescendingFields, sizeof to.KeyDescendingFields);
}

// Copies only what describes the index, and the other members start with their defaults.
// DataRootPages stays as it is, so the methods that add an index clear it themselves.
void TKarteiIndexFile::StartEmptyIndex(int indexPos, const TKarteiIndexDefinition& definition) {
    TKarteiIndexDefinition stored;
    stored.IndexName = definition.IndexName;
    stored.KeySize = definition.KeySize;
    stored.KeyDescending = definition.KeyDescending;
    stored.KeyCaseInsensitive = definition.KeyCaseInsensitive;
    stored.KeyUnique = definition.KeyUnique;
    stored.KeyCompressionType = definition.KeyCompressionType;
    stored.NoKeyStatistics = definition.NoKeyStatistics;
    stored.KeyFieldCount = definition.KeyFieldCount;
    CopyKeyFields(definition, stored);
    // at() throws for a position outside the array, before the header is changed.
    FIndexDefinitions.at(indexPos) = stored;
    FHeader.RootPages[indexPos] = 0;
    FHeaderIsDirty = FDefinitionsAreDirty = true;
}

void TKarteiIndexFile::SetIndexDefinition(int indexPos, const TKarteiIndexDefinition& buffer) {
    StartEmptyIndex(indexPos, buffer);
}

// Unlike SetIndexDefinition(), this keeps the root page and thus the entries. It therefore suits
// only changes after which the stored keys are still right; key size, order and uniqueness aren't
// taken over.
void TKarteiIndexFile::UpdateIndexDefinition(int indexPos, const TKarteiIndexDefinition& buffer) {
    TKarteiIndexDefinition& index = FIndexDefinitions.at(indexPos);
    index.IndexName = buffer.IndexName;
    CopyKeyFields(buffer, index);
    FDefinitionsAreDirty = true;
}

void TKarteiIndexFile::RaiseForIndex(TKarteiErrorCode code, std::string_view indexName,
                                     std::string_view fieldName) const {
    RaiseError(code, {.TableName = Table().ProperTableName(),
                      .DatabaseName = Table().ProperDatabaseName(),
                      .FieldName = std::string(fieldName),
                      .IndexName = std::string(indexName)});
}

void TKarteiIndexFile::CheckKeyFields(const TKarteiIndexDefinition& definition,
                                      std::string_view name) const {
    if (definition.KeyFieldCount > MaxKeyFieldCount) RaiseForIndex(KARTEI_INDEXLIMIT, name);
    // Goes through all slots, not just the first KeyFieldCount. A number without a field is passed
    // over; only BLOB fields are refused.
    for (int i = 0; i < MaxKeyFieldCount; i++) {
        const TKarteiFieldDefinition* field =
            FDataFile.GetFieldDefinitionByNumber(definition.KeyFields[i]);
        if (field && field->DataType == dtBlob)
            RaiseForIndex(KARTEI_SEARCHCOLREQD, name, field->FieldName);
    }
}

void TKarteiIndexFile::AddPrimaryIndex(const TKarteiIndexDefinition& newIndexDefinition) {
    const char* const name = "Primary";
    // An automatic primary index may be replaced, but one that was defined explicitly must be
    // deleted first.
    if (FIndexDefinitions[PrimaryIndexPos].KeySize != 0 && !AutoPrimaryIndex())
        RaiseForIndex(KARTEI_PRIMARYKEYREDEFINE, name);
    CheckKeyFields(newIndexDefinition, name);

    TKarteiIndexDefinition primary = newIndexDefinition;
    // A primary index is stored without a name and is unique, whatever the caller's definition
    // says.
    primary.IndexName = {};
    primary.KeyUnique = true;
    StartEmptyIndex(PrimaryIndexPos, primary);
    FHeader.DataRootPages[PrimaryIndexPos] = 0;
}

// All checks come before the first change, so a refused index leaves the header and the
// definitions untouched.
void TKarteiIndexFile::AddSecondaryIndex(const TKarteiIndexDefinition& newIndexDefinition) {
    const std::string_view name = newIndexDefinition.IndexName;
    if (IndexCount() == MaxSecondaryIndexCount) RaiseForIndex(KARTEI_INDEXLIMIT, name);
    CheckKeyFields(newIndexDefinition, name);
    // Must precede the next test, since an empty name has no first character to look at.
    if (TrimText(name).empty()) RaiseForIndex(KARTEI_INDEXNAMEREQUIRED, name);
    if (!IsIdentStart(name[0])) RaiseForIndex(KARTEI_INVALIDINDEXNAME, name);
    if (NameIsTaken(0, name)) RaiseForIndex(KARTEI_INDEXEXISTS, name);

    // Secondary indexes fill the slots from 1 without gaps, so the fourth one gets position 4.
    const int indexPos = IndexCount() + 1;
    FHeader.IndexCount = static_cast<std::uint8_t>(indexPos);
    StartEmptyIndex(indexPos, newIndexDefinition);
    FHeader.DataRootPages[indexPos] = 0;
}

// The primary index gives way to the automatic one, which itself can't be deleted. The text index,
// or any index if adjustIndexDefinitions is false, only loses its pages and keeps its definition.
// Otherwise the slot is removed.
void TKarteiIndexFile::DeleteIndex(int indexPos, bool adjustIndexDefinitions) {
    if (indexPos == PrimaryIndexPos) {
        if (AutoPrimaryIndex()) return;
        FIndexDefinitions[PrimaryIndexPos] = AutoPrimaryIndexDefinition();
        FHeader.RootPages[PrimaryIndexPos] = 0;
    } else if (!adjustIndexDefinitions || indexPos > MaxSecondaryIndexCount) {
        FHeader.RootPages[indexPos] = 0;
    } else {
        const int last = MaxSecondaryIndexCount;
        // Closes the gap: if index 2 of 4 is deleted, 3 moves to 2 and 4 to 3, each with its root
        // pages, and the count drops to 3. Positions above the deleted one are thus no longer
        // valid for callers.
        for (int i = indexPos; i < last; i++) {
            FIndexDefinitions[i] = FIndexDefinitions[i + 1];
            FHeader.RootPages[i] = FHeader.RootPages[i + 1];
            FHeader.DataRootPages[i] = FHeader.DataRootPages[i + 1];
        }
        FIndexDefinitions[last] = {};
        FHeader.RootPages[last] = FHeader.DataRootPages[last] = 0;
        FHeader.IndexCount--;
    }
    FHeaderIsDirty = FDefinitionsAreDirty = true;
}

// Compares the primary index separately, because NameIsTaken() begins at position 1.
bool TKarteiIndexFile::IndexExists(std::string_view newName) const {
    return SameName(newName, FIndexDefinitions[PrimaryIndexPos].IndexName) ||
           NameIsTaken(0, newName);
}

// Skips indexPos, so that an index can be checked against the others without meeting its own name.
// Passing 0 skips none.
bool TKarteiIndexFile::NameIsTaken(int indexPos, std::string_view name) const {
    for (int i = 1; i <= IndexCount(); i++)
        if (i != indexPos && SameName(name, FIndexDefinitions[i].IndexName)) return true;
    return false;
}

} // namespace kartei
