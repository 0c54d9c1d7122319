#include "engine/storage/DataFile.h"

#include "engine/storage/EngineFiles.h"
#include "engine/support/DateTime.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

static TKarteiFieldDefinition PseudoField(const char* name, std::uint16_t fieldNum, int dataType,
                                          int subType, int length, int dataSize, int offset) {
    TKarteiFieldDefinition field;
    field.FieldNum = fieldNum;
    field.FieldName = std::string_view(name);
    field.DataType = static_cast<std::uint8_t>(dataType);
    field.SubType = static_cast<std::uint8_t>(subType);
    field.Length = static_cast<std::uint16_t>(length);
    field.DataSize = static_cast<std::uint16_t>(dataSize);
    field.Offset = static_cast<std::uint16_t>(offset);
    return field;
}

TKarteiDataFile::TKarteiDataFile(TKarteiEngineFiles& engine, TKarteiTableContext& table)
    : TKarteiBufferedFile(engine.Files, table),
      FEngine(engine),
      FRecordIDField(PseudoField(RecordIDFieldName, RecordIDFieldNum, dtInteger, subNone, 0, 4, 5)),
      FRecordHashField(PseudoField(RecordHashFieldName, RecordHashFieldNum, dtBytes, subRecordHash,
                                   16, 16, 9)) {}

void TKarteiDataFile::OpenFile() {
    TKarteiBufferedFile::OpenFile();
    FHeader = {};
    FFieldDefinitions.clear();
    ReadHeader();
    CheckVersion(FHeader.VersionNum, FHeader.FileSignature, FEngine.SignatureDigest());
    if (FHeader.FieldCount > MaxFieldCount) Raise(KARTEI_HEADERCORRUPT);
    if (Encrypted()) Table().VerifyDigest(FHeader.Digest);
    ReadFieldDefinitions();
    InitializeBuffers();
}

void TKarteiDataFile::CreateFile() {
    TKarteiBufferedFile::CreateFile();
    FHeader = {};
    FFieldDefinitions.clear();
    FHeader.VersionNum = CurrentVersion;
    FHeader.FileSignature = FEngine.SignatureDigest();
    FHeader.NextEndingRecord = 1;
    FHeaderIsDirty = true;
}

void TKarteiDataFile::CloseFile() {
    FFieldDefinitions.clear();
    TKarteiBufferedFile::CloseFile();
}

void TKarteiDataFile::RaiseCorruptError() const {
    Raise(KARTEI_FILECORRUPT);
}

// Records

TKarteiRecord* TKarteiDataFile::GetRecord(TKarteiBlockReader* reader, int recordNum, bool readAhead,
                                          TKarteiDirection direction) {
    return static_cast<TKarteiRecord*>(GetBuffer(reader, 0, recordNum, readAhead, direction));
}

bool TKarteiDataFile::CopyRecordIfCached(int recordNum, std::uint8_t* record) {
    if (const TKarteiBuffer* const cached = FindCached(recordNum)) {
        cached->CopyToBuffer(record);
        return true;
    }
    if (!CopyBlockIfCached(recordNum, record)) return false;
    if (Encrypted()) Table().Decrypt(record, BufferSize());
    return true;
}

std::unique_ptr<TKarteiRecord> TKarteiDataFile::CreateRecord() {
    return std::make_unique<TKarteiRecord>(*this);
}

std::unique_ptr<TKarteiBuffer> TKarteiDataFile::CreateBuffer() {
    return CreateRecord();
}

// Returns 0 if the header is damaged so that the fields don't fit in a record. Then no record can
// be fetched.
int TKarteiDataFile::IOBlockSize() const {
    return FHeader.RecordLength >= FFieldsEnd ? FHeader.RecordLength : 0;
}

std::int64_t TKarteiDataFile::HeaderSize() const {
    return FileHeaderSize + std::int64_t(FHeader.FieldCount) * DefinitionSize;
}

void TKarteiDataFile::CheckGrowth() const {
    if (IOBlocksUsed() >= FEngine.MaximumNumRecords() || FileSize() > FEngine.MaximumFileSize())
        Raise(KARTEI_TABLEFULL);
}

void TKarteiDataFile::AddBlock() {
    FHeader.NextEndingRecord.Add(1);
    FHeaderIsDirty = true;
}

int TKarteiDataFile::GetMaxBuffers() const {
    return BuffersWithin(FEngine.MaxDataBufferSize, FEngine.MaxDataBufferCount);
}

int TKarteiDataFile::GetMaxReadAheadBuffers() const {
    return std::max(1, GetMaxBuffers() / 4);
}

int TKarteiDataFile::GetReadAheadCount(TKarteiBlockReader& reader,
                                       TKarteiDirection direction) const {
    return reader.CalcReadAheadRecords(ReadAheadBuffers(), direction);
}

// Header

bool TKarteiDataFile::IsStampUnchanged() {
    const auto section = LockFile();
    TKarteiInt32 stamp;
    try {
        CheckNotReplaced();
        return ReadAt(0, &stamp, sizeof stamp) == sizeof stamp && stamp == FHeader.UpdateStamp;
    } catch (const EKarteiEngineError&) {
        return false;
    }
}

void TKarteiDataFile::ReadHeader() {
    ReadHeaderBytes(&FHeader, false);
    FHeader.IsDirty = false;
}

bool TKarteiDataFile::WriteHeader(bool forceHeader) {
    if (!forceHeader && !FHeaderIsDirty) return false;
    FHeader.UpdateStamp.Add(1);
    FHeader.LastUpdated = Now() - LastUpdatedShift;
    WriteHeaderBytes(&FHeader, false);
    return true;
}

void TKarteiDataFile::UpdateHeaderStamp() {
    FHeader.UpdateStamp.Add(1);
    FHeaderIsDirty = true;
    Table().SetWrittenTo(true);
}

void TKarteiDataFile::ClearHeader() {
    FHeader.UpdateStamp = 0;
    FHeader.NextFreeRecord = 0;
    FHeader.NextEndingRecord = 1;
    FHeader.LastRecordID = 0;
    FHeader.LastAutoIncID = 0;
    FHeader.RecordCount = 0;
    FHeaderIsDirty = true;
}

void TKarteiDataFile::UpdateHeader(int newLocaleID, int newUserMajorVersion,
                                   int newUserMinorVersion, bool newEncrypted,
                                   const TMD5Digest& newDigest, std::string_view newDescription,
                                   int newIndexPageSize, int newBlobBlockSize,
                                   int newLastAutoIncID) {
    FHeader.LocaleID = newLocaleID;
    FHeader.UserMajorVersion = static_cast<std::uint16_t>(newUserMajorVersion);
    FHeader.UserMinorVersion = static_cast<std::uint16_t>(newUserMinorVersion);
    FHeader.Encrypted = newEncrypted;
    FHeader.Digest = newDigest;
    FHeader.Description = newDescription;
    FHeader.IndexPageSize = newIndexPageSize;
    FHeader.BlobBlockSize = newBlobBlockSize;
    FHeader.LastAutoIncID = newLastAutoIncID;
    FHeaderIsDirty = true;
}

void TKarteiDataFile::SetCounter(TKarteiInt32 TKarteiDataHeader::*counter, int value) {
    if (FHeader.*counter == value) return;
    FHeader.*counter = value;
    FHeaderIsDirty = true;
}

int TKarteiDataFile::AdvanceCounter(TKarteiInt32 TKarteiDataHeader::*counter) {
    SetCounter(counter, NextCounter(FHeader.*counter));
    return FHeader.*counter;
}

void TKarteiDataFile::AdjustRecordCount(int difference) {
    FHeader.RecordCount.Add(difference);
    FHeaderIsDirty = true;
}

int TKarteiDataFile::GetNextFreeRecordNumber() const {
    return FHeader.NextFreeRecord != 0 ? FHeader.NextFreeRecord : FHeader.NextEndingRecord;
}

std::vector<std::unique_ptr<TKarteiRecord>> TKarteiDataFile::ReadUnfinishedRecords() {
    std::vector<std::unique_ptr<TKarteiRecord>> records;
    const int length = IOBlockSize();
    const std::int64_t size = GetSize();
    if (length == 0 || (size - HeaderSize()) % length != 0) return records;
    std::vector<std::uint8_t> bytes(length);
    for (std::int64_t position = FileSize(); position < size; position += length) {
        if (ReadAt(position, bytes.data(), length) != length) return {};
        records.push_back(CreateRecord());
        records.back()->Read(bytes.data());
        if (!IsUnfinished(*records.back())) return {};
    }
    return records;
}

// Fields

static TKarteiFieldDefinition StoredPart(const TKarteiFieldDefinition& field) {
    TKarteiFieldDefinition stored;
    stored.FieldNum = field.FieldNum;
    stored.FieldName = field.FieldName;
    stored.Description = field.Description;
    stored.DataType = field.DataType;
    stored.SubType = field.SubType;
    stored.Length = field.Length;
    stored.Decimals = field.Decimals;
    stored.DataSize = field.DataSize;
    stored.DataDecimals = field.DataDecimals;
    stored.Offset = field.Offset;
    stored.Required = field.Required;
    stored.CharCase = field.CharCase;
    stored.Minimum = field.Minimum;
    stored.Maximum = field.Maximum;
    stored.Default = field.Default;
    stored.Compression = field.Compression;
    stored.Hidden = field.Hidden;
    return stored;
}

void TKarteiDataFile::SetFieldDefinitions(const std::vector<TKarteiFieldDefinition>& definitions) {
    int blobs = 0;
    std::int64_t length = RecordHeaderSize;
    for (const TKarteiFieldDefinition& field : definitions) {
        if (field.DataType == dtBlob) blobs++;
        if (!field.ExpressionField) length += field.DataSize + 1;
    }
    length = RoundUp(length, 8);
    if (blobs > MaxBlobFieldCount) Raise(KARTEI_BLOBLIMIT);
    if (length > MaxRecordLength) Raise(KARTEI_RECTOOBIG);

    FFieldDefinitions = definitions;
    FHeader.FieldCount = static_cast<std::uint16_t>(definitions.size());
    FHeader.BlobFieldCount = static_cast<std::uint16_t>(blobs);
    FHeader.RecordLength = static_cast<std::uint16_t>(length);
    FHeaderIsDirty = FDefinitionsAreDirty = true;
    NumberFieldsAndComputeEnd();
}

void TKarteiDataFile::ReadFieldDefinitions() {
    const auto section = LockFile();
    FFieldDefinitions.resize(FHeader.FieldCount);
    const int size = FHeader.FieldCount * DefinitionSize;
    if (ReadAt(FileHeaderSize, FFieldDefinitions.data(), size) != size) Raise(KARTEI_HEADERCORRUPT);
    if (Encrypted()) Table().Decrypt(FFieldDefinitions.data(), size);
    for (TKarteiFieldDefinition& field : FFieldDefinitions) field = StoredPart(field);
    FDefinitionsAreDirty = false;
    NumberFieldsAndComputeEnd();
}

bool TKarteiDataFile::WriteFieldDefinitions() {
    if (!FDefinitionsAreDirty) return false;
    const auto section = LockFile();
    std::vector<TKarteiFieldDefinition> image;
    image.reserve(FFieldDefinitions.size());
    for (const TKarteiFieldDefinition& field : FFieldDefinitions)
        image.push_back(StoredPart(field));
    const std::size_t size = image.size() * DefinitionSize;
    if (Encrypted()) Table().Encrypt(image.data(), size);
    WriteAt(FileHeaderSize, image.data(), static_cast<int>(size));
    Table().SetWrittenTo(true);
    if (Table().ForceBufferFlush()) Flush();
    FDefinitionsAreDirty = false;
    return true;
}

void TKarteiDataFile::NumberFieldsAndComputeEnd() {
    FFieldsEnd = RecordHeaderSize;
    for (std::size_t i = 0; i < FFieldDefinitions.size(); i++) {
        TKarteiFieldDefinition& field = FFieldDefinitions[i];
        field.FieldPos = static_cast<std::uint16_t>(i + 1);
        if (!field.ExpressionField)
            FFieldsEnd = std::max(FFieldsEnd, field.Offset + 1 + field.DataSize);
    }
}

const TKarteiFieldDefinition* TKarteiDataFile::GetFieldDefinitionByPos(int fieldIndex) const {
    if (fieldIndex == RecordIDFieldNum) return &FRecordIDField;
    if (fieldIndex == RecordHashFieldNum) return &FRecordHashField;
    if (fieldIndex < 1 || fieldIndex > static_cast<int>(FFieldDefinitions.size())) return nullptr;
    return &FFieldDefinitions[fieldIndex - 1];
}

const TKarteiFieldDefinition* TKarteiDataFile::GetFieldDefinitionByNumber(int fieldNum) const {
    // Look at this position first: nearly always, a field's number is its position.
    const TKarteiFieldDefinition* field = GetFieldDefinitionByPos(fieldNum);
    if (field && field->FieldNum == fieldNum) return field;
    for (const TKarteiFieldDefinition& other : FFieldDefinitions)
        if (other.FieldNum == fieldNum) return &other;
    return nullptr;
}

const TKarteiFieldDefinition*
TKarteiDataFile::GetFieldDefinitionByName(std::string_view nameOfField) const {
    return GetFieldDefinitionByPos(GetFieldNumber(nameOfField));
}

int TKarteiDataFile::GetFieldNumber(std::string_view nameOfField) const {
    if (SameName(nameOfField, RecordIDFieldName)) return RecordIDFieldNum;
    if (SameName(nameOfField, RecordHashFieldName)) return RecordHashFieldNum;
    for (const TKarteiFieldDefinition& field : FFieldDefinitions)
        if (SameName(nameOfField, field.FieldName)) return field.FieldPos;
    return 0;
}

void TKarteiDataFile::UpdateFieldDefinitionByPos(int fieldIndex,
                                                 const TKarteiFieldDefinition& buffer) {
    TKarteiFieldDefinition& field = FFieldDefinitions.at(fieldIndex - 1);
    field.FieldNum = buffer.FieldNum;
    field.FieldName = buffer.FieldName;
    field.SubType = buffer.SubType;
    field.Description = buffer.Description;
    field.Required = buffer.Required;
    field.Minimum = buffer.Minimum;
    field.Maximum = buffer.Maximum;
    field.Default = buffer.Default;
    FDefinitionsAreDirty = true;
}

// Locks

bool TKarteiDataFile::LockRecords(int first, int last) {
    return LockRegion(FEngine.RecordLockByte() - last, last - first + 1, true);
}

bool TKarteiDataFile::UnlockRecords(int first, int last) {
    return LockRegion(FEngine.RecordLockByte() - last, last - first + 1, false);
}

bool TKarteiDataFile::LockTable() {
    return LockRegion(FEngine.RecordLockByte() - FEngine.RecordLockRange(),
                      FEngine.RecordLockRange(), true);
}

bool TKarteiDataFile::UnlockTable() {
    return LockRegion(FEngine.RecordLockByte() - FEngine.RecordLockRange(),
                      FEngine.RecordLockRange(), false);
}

bool TKarteiDataFile::LockSemaphore(int semaphore) {
    return LockRegion(FEngine.SemaphoreLockByte() - semaphore, 1, true);
}

bool TKarteiDataFile::UnlockSemaphore(int semaphore) {
    return LockRegion(FEngine.SemaphoreLockByte() - semaphore, 1, false);
}

} // namespace kartei
