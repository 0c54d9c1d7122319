#include "engine/files/EngineFile.h"

#include "base/Text.h"
#include "engine/support/errors/EngineError.h"

#include <algorithm>
#include <utility>

namespace kartei {

TKarteiEngineFile::~TKarteiEngineFile() {
    TKarteiEngineFile::CloseFile();
}

bool TKarteiEngineFile::Exists() const {
    return FRegistry.FileExists(FileName, InMemory);
}

std::string TKarteiEngineFile::ProperFileName() const {
    return Utf8ToAnsi(FileName);
}

void TKarteiEngineFile::Check(int errorCode) const {
    if (errorCode) {
        RaiseError(static_cast<std::uint16_t>(errorCode), {.TableName = ProperFileName()});
    }
}

TKarteiFileRegistry::TOpenMode TKarteiEngineFile::OpenMode() const {
    return {.InMemory = InMemory,
            .Exclusive = Exclusive,
            .Temporary = Temporary,
            .Hidden = Hidden,
            .IgnoresExclusive = IgnoresExclusive};
}

void TKarteiEngineFile::OpenFile() {
    if (IsOpen()) return;
    Check(FRegistry.OpenFile(FileName, OpenMode(), FFile));
    FPosition = 0;
    FMarkedReadOnly = FFile->MarkedReadOnly();
    ReadOnly = ReadOnly || FFile->ReadOnly();
}

void TKarteiEngineFile::CreateFile() {
    Check(FRegistry.CreateFile(FileName, OpenMode(), FFile));
    FPosition = 0;
    FMarkedReadOnly = false;
    ReadOnly = false;
}

void TKarteiEngineFile::CloseFile() {
    if (FFile) FRegistry.CloseFile(std::exchange(FFile, nullptr));
}

void TKarteiEngineFile::DeleteFile() {
    Check(FRegistry.DeleteFile(FileName, InMemory));
}

void TKarteiEngineFile::RenameFile(const std::string& newName) {
    Check(FRegistry.RenameFile(FileName, InMemory, newName));
    FileName = newName;
}

int TKarteiEngineFile::Read(void* buffer, int count, bool ignoreLessBytes) {
    const int done = FFile ? FFile->Read(FPosition, buffer, count) : -1;
    if (done < 0 && FFile) OSError();
    if (done < 0 || (done < count && !ignoreLessBytes)) Check(KARTEI_READERR);
    FPosition += done;
    return done;
}

void TKarteiEngineFile::Write(const void* buffer, int count) {
    if (!FFile || ReadOnly) Check(KARTEI_WRITEERR);
    if (count == 0) return;
    if (FFile->Write(FPosition, buffer, count) != count) {
        OSError();
        Check(KARTEI_WRITEERR);
    }
    FPosition += count;
}

void TKarteiEngineFile::Truncate() {
    if (!FFile || ReadOnly) Check(KARTEI_WRITEERR);
    if (!FFile->SetSize(FPosition)) {
        OSError();
        Check(KARTEI_WRITEERR);
    }
}

void TKarteiEngineFile::Flush() {
    if (!FFile || ReadOnly || FFile->Flush()) return;
    OSError();
    Check(KARTEI_WRITEERR);
}

std::string TKarteiEngineFile::ReadString() {
    std::uint8_t length = 0;
    Read(&length, 1);
    std::string text(length, '\0');
    Read(text.data(), length);
    return text;
}

void TKarteiEngineFile::WriteString(std::string_view text) {
    const auto length = static_cast<std::uint8_t>(std::min<std::size_t>(text.size(), 255));
    Write(&length, 1);
    Write(text.data(), length);
}

std::int64_t TKarteiEngineFile::Seek(std::int64_t position, int from) {
    if (from == 1) position += FPosition;
    if (from == 2) position += GetSize();
    return FPosition = position;
}

std::int64_t TKarteiEngineFile::GetSize() const {
    const std::int64_t size = FFile ? FFile->Size() : 0;
    if (size < 0) {
        OSError();
        Check(KARTEI_READERR);
    }
    return size;
}

void TKarteiEngineFile::CheckNotReplaced() const {
    if (!FFile || !FFile->IsReplaced()) return;
    OSError();
    Check(KARTEI_READERR);
}

bool TKarteiEngineFile::LockRegion(std::int64_t offset, std::int64_t length, bool lockIt) {
    if (!FFile) return false;
    return lockIt ? FFile->Lock(offset, length) : FFile->Unlock(offset);
}

std::unique_lock<TKarteiCriticalSection> TKarteiEngineFile::LockFile() {
    if (!FFile) return {};
    return std::unique_lock(FFile->Section);
}

} // namespace kartei
