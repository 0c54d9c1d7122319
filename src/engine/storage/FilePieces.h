// A cache for pieces of a file. It reads small blocks together with their neighbours, since reading
// one record takes as long as reading sixty.
//
// The owner must call Written() for everything that it writes, and Forget() whenever other users
// may have written.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <vector>

namespace kartei {

class TKarteiFilePieces {
public:
    static constexpr int PieceSize = 4096;

    void SetMaxBytes(int value) { // also discards the pieces
        FPieces.clear();
        FPieces.resize(std::bit_ceil<std::size_t>(value / PieceSize + 1));
    }
    void Forget() {
        for (const auto& piece : FPieces)
            if (piece) piece->Number = -1;
    }

    // Copies `count` bytes of the file, or fewer at its end, and returns their number. Calls
    // read(position, buffer, count) for pieces that aren't in memory.
    template <class TRead>
    int Read(std::int64_t position, std::uint8_t* buffer, int count, TRead read) {
        int done = 0;
        while (done < count) {
            const TPart part(position + done, count - done);
            std::unique_ptr<TPiece>& piece = FPieces[PlaceOf(part)];
            if (!piece) piece = std::make_unique<TPiece>();
            if (!piece->Has(part)) {
                piece->Number = -1; // in case that reading fails
                piece->Size = read(part.Number * PieceSize, piece->Bytes, PieceSize);
                piece->Number = part.Number;
            }
            const int copied = std::clamp(piece->Size - part.Begin, 0, part.Count);
            std::memcpy(buffer + done, piece->Bytes + part.Begin, copied);
            done += copied;
            if (copied < part.Count) break;
        }
        return done;
    }

    // Returns whether Read() could copy these bytes without reading the file.
    bool Has(std::int64_t position, int count) const {
        while (count > 0) {
            const TPart part(position, count);
            const auto& piece = FPieces[PlaceOf(part)];
            if (!piece || !piece->Has(part)) return false;
            position += part.Count;
            count -= part.Count;
        }
        return true;
    }

    void Written(std::int64_t position, const std::uint8_t* buffer, int count) {
        for (int done = 0; done < count;) {
            const TPart part(position + done, count - done);
            TPiece* const piece = FPieces[PlaceOf(part)].get();
            if (piece && piece->Number == part.Number && piece->Size >= part.Begin) {
                std::memcpy(piece->Bytes + part.Begin, buffer + done, part.Count);
                piece->Size = std::max(piece->Size, part.Begin + part.Count);
            }
            done += part.Count;
        }
    }

private:
    struct TPart { // the part of a range that is in its first piece
        TPart(std::int64_t position, int count)
            : Number(position / PieceSize),
              Begin(static_cast<int>(position % PieceSize)),
              Count(std::min(count, PieceSize - Begin)) {}

        std::int64_t Number;
        int Begin;
        int Count;
    };
    struct TPiece {
        std::int64_t Number = -1;
        int Size = 0; // less than PieceSize at the end of the file
        std::uint8_t Bytes[PieceSize];

        bool Has(const TPart& part) const {
            return Number == part.Number && Size >= part.Begin + part.Count;
        }
    };

    std::size_t PlaceOf(const TPart& part) const { return part.Number & (FPieces.size() - 1); }

    std::vector<std::unique_ptr<TPiece>> FPieces{1}; // size: a power of 2; see PlaceOf
};

} // namespace kartei
