// Pieces of a file as they were last read. Blocks much smaller than a piece come in with their
// neighbours: a read costs the same for one record as for sixty, and over a network much more than
// all the work in memory.
//
// The owner tells what it writes, and forgets all whenever others may have written the file.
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

    void SetMaxBytes(int value) { // forgets them as well
        FPieces.clear();
        FPieces.resize(std::bit_ceil<std::size_t>(value / PieceSize + 1));
    }
    void Forget() {
        for (const auto& piece : FPieces)
            if (piece) piece->Number = -1;
    }

    // Copies what there is of so many bytes; the result is less at the end of the file.
    // read(position, buffer, count) gets the missing pieces.
    template <class TRead>
    int Read(std::int64_t position, std::uint8_t* buffer, int count, TRead read) {
        int done = 0;
        while (done < count) {
            const TPart part(position + done, count - done);
            std::unique_ptr<TPiece>& piece = FPieces[PlaceOf(part)];
            if (!piece) piece = std::make_unique<TPiece>();
            if (!piece->Has(part)) {
                piece->Number = -1; // should reading fail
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

    // Whether reading them wouldn't touch the file.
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
    struct TPart { // of a stretch of the file, within its first piece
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

    std::vector<std::unique_ptr<TPiece>> FPieces{1}; // a power of two; each piece has one place
};

} // namespace kartei
