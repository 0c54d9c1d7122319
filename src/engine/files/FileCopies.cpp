// A compressed copy consists of a marker, one byte for the compression level, and the pieces of the
// original file. Each piece of up to 65536 bytes is compressed separately, with its compressed
// length in front. There is no end mark: the reader stops at the end of the file, or knows the
// original's length.

#include "base/Digest.h"
#include "engine/files/EngineFile.h"
#include "engine/support/errors/EngineError.h"

#include <algorithm>
#include <bit>

namespace kartei {

namespace {

const int PieceSize = 65536;
const int MaxChunkSize = 2 * PieceSize;
const int LevelSize = 1;

static_assert(std::endian::native == std::endian::little);

const TMD5Digest& CompressionMarker() {
    static const TMD5Digest marker = [] {
        TMD5Digest digest;
        MD5String("KARTEI_COMP", digest);
        return digest;
    }();
    return marker;
}

// Reports the progress of a copy: 0 and 100 percent, and the steps between.
class TProgress {
public:
    TProgress(const TKarteiCopyFileEvent& event, const std::string& fileName, int step)
        : FEvent(event), FFileName(fileName), FStep(step) {
        Report(0);
    }

    void Reached(std::int64_t done, std::int64_t total) {
        const int percent = static_cast<int>(done * 100 / total);
        if (percent < 100 && percent >= FLast + FStep) Report(percent);
    }
    void Report(int percent) {
        FLast = percent;
        if (FEvent) FEvent(FFileName, percent);
    }

private:
    const TKarteiCopyFileEvent& FEvent;
    const std::string& FFileName;
    const int FStep;
    int FLast = 0;
};

[[noreturn]] void Refuse(const TKarteiEngineFile& source, std::uint16_t errorCode) {
    RaiseError(errorCode, {.TableName = source.ProperFileName()});
}

TKarteiBytes ReadUncompressedPiece(TKarteiEngineFile& source, std::int64_t rest) {
    TKarteiBytes piece(std::min<std::int64_t>(rest, PieceSize));
    source.Read(piece.data(), static_cast<int>(piece.size()));
    return piece;
}

TKarteiBytes ReadAndDecompressPiece(TKarteiEngineFile& source,
                                    const TKarteiCompression& compression) {
    std::int32_t length = 0;
    source.Read(&length, sizeof length);
    if (length < 1 || length > MaxChunkSize) Refuse(source, KARTEI_READERR);
    TKarteiBytes chunk(length);
    source.Read(chunk.data(), length);
    TKarteiBytes piece;
    try {
        piece = compression.Decompress(chunk, MaxInflatedSize);
    } catch (const std::exception&) {
        Refuse(source, KARTEI_UNCOMPRESS);
    }
    if (piece.empty() || piece.size() > PieceSize) Refuse(source, KARTEI_READERR);
    return piece;
}

// Returns whether the copy is compressed, and if so, skips its marker.
bool SkipCompressionMarker(TKarteiEngineFile& source) {
    const std::int64_t start = source.GetPos();
    TMD5Digest marker;
    const int count = source.Read(&marker, sizeof marker, true);
    if (count == sizeof marker && marker == CompressionMarker()) {
        std::uint8_t level = 0;
        source.Read(&level, LevelSize);
        return true;
    }
    source.Seek(start);
    return false;
}

// Reads a file that CopyTo() has written into `source`, and uncompresses it if necessary. Calls
// use(piece, bytesSoFar) for each piece.
template <class TUse>
void ForEachEmbeddedPiece(TKarteiEngineFile& source, std::int64_t totalBytes,
                          const TKarteiCompression& compression, TUse use) {
    const bool compressed = SkipCompressionMarker(source);
    for (std::int64_t done = 0; done < totalBytes;) {
        const TKarteiBytes piece = compressed ? ReadAndDecompressPiece(source, compression)
                                              : ReadUncompressedPiece(source, totalBytes - done);
        done += static_cast<std::int64_t>(piece.size());
        if (done > totalBytes) Refuse(source, KARTEI_READERR);
        use(piece, done);
    }
}

void WriteBytes(TKarteiEngineFile& target, const TKarteiBytes& bytes) {
    target.Write(bytes.data(), static_cast<int>(bytes.size()));
}

} // namespace

void TKarteiEngineFile::CopyToFile(const std::string& newName, int compression,
                                   const TKarteiCopyFileEvent& onCopyFile, int progressPercent) {
    TKarteiEngineFile target(FRegistry);
    target.FileName = newName;
    target.InMemory = InMemory;
    target.CreateFile();
    CopyTo(target, compression, onCopyFile, progressPercent);
}

void TKarteiEngineFile::CopyTo(TKarteiEngineFile& target, int compression,
                               const TKarteiCopyFileEvent& onCopyFile, int progressPercent) {
    TProgress progress(onCopyFile, FileName, progressPercent);
    if (compression) {
        const auto level = static_cast<std::uint8_t>(compression);
        target.Write(&CompressionMarker(), sizeof(TMD5Digest));
        target.Write(&level, LevelSize);
    }
    const std::int64_t size = GetSize();
    Seek(0);
    while (FPosition < size) {
        TKarteiBytes piece = ReadUncompressedPiece(*this, size - FPosition);
        if (compression) {
            try {
                piece = FRegistry.Compression.Compress(piece, compression);
            } catch (const std::exception&) {
                Refuse(*this, KARTEI_COMPRESS);
            }
            const auto length = static_cast<std::int32_t>(piece.size());
            target.Write(&length, sizeof length);
        }
        WriteBytes(target, piece);
        progress.Reached(FPosition, size);
    }
    progress.Report(100);
}

void TKarteiEngineFile::CopyFromFile(const std::string& fromName,
                                     const TKarteiCopyFileEvent& onCopyFile, int progressPercent) {
    TKarteiEngineFile source(FRegistry);
    source.FileName = fromName;
    source.InMemory = InMemory;
    source.Exclusive = true;
    source.OpenFile();
    TProgress progress(onCopyFile, fromName, progressPercent);
    const std::int64_t size = source.GetSize();
    const bool compressed = SkipCompressionMarker(source);
    Seek(0);
    while (source.GetPos() < size) {
        WriteBytes(*this, compressed ? ReadAndDecompressPiece(source, FRegistry.Compression)
                                     : ReadUncompressedPiece(source, size - source.GetPos()));
        progress.Reached(source.GetPos(), size);
    }
    Truncate();
    progress.Report(100);
}

void TKarteiEngineFile::CopyFrom(TKarteiEngineFile& source, std::int64_t totalBytes,
                                 const TKarteiCopyFileEvent& onCopyFile, int progressPercent) {
    TProgress progress(onCopyFile, FileName, progressPercent);
    Seek(0);
    ForEachEmbeddedPiece(source, totalBytes, FRegistry.Compression,
                         [&](const TKarteiBytes& piece, std::int64_t done) {
                             WriteBytes(*this, piece);
                             progress.Reached(done, totalBytes);
                         });
    Truncate();
    progress.Report(100);
}

void TKarteiEngineFile::SkipFrom(TKarteiEngineFile& source, std::int64_t totalBytes) {
    ForEachEmbeddedPiece(source, totalBytes, source.FRegistry.Compression,
                         [](const TKarteiBytes&, std::int64_t) {});
}

} // namespace kartei
