/*
 * Turns the raw blocks of a card into a TBaseControlCard. For a card in a reader, NextSIBlock
 * names one block after another until nothing is left to read, and DecodeSICard then joins the
 * blocks in punch order and decodes them. Both rely on the same TLayout, chosen from the family
 * and block 0, so they agree on which blocks hold punches. For a reader's memory,
 * DecodeSIBackupCards first splits the blocks into cards and restores their numbers, then uses the
 * same decoder. Card 5 has no TLayout: its single block is decoded separately, and its times need
 * a date from outside.
 */
#include "chips/sportident/SICards.h"

// --- Card 5 ---

namespace {

// A station's clock may be an hour ahead if it still has summer time.
constexpr int ClockTolerance = 3600; // s

// Goes back from latest by the remainder to the last moment that shows this 12-hour time. If
// latest is 01:00 and the time 11:00, the remainder is 2 hours, so placed is -1 hour and becomes
// 23:00 of the day before. Adding a full day keeps the dividend from being negative. Times that
// are already placed can be passed again, since only their position within the half day counts.
TStempelRec PunchDatedBefore(const QDateTime& latest, int codeNr, int twelveHourZeit) {
    constexpr int HalbTag = Zeit::Tag / 2;
    // Values from Zeit::Keine upwards are no times but markers, which must not be shifted.
    if (twelveHourZeit >= Zeit::Keine) return {codeNr, -1, twelveHourZeit};
    const int latestZeit = TagesZeit(latest.time());
    const int placed = latestZeit - (latestZeit - twelveHourZeit + Zeit::Tag) % HalbTag;
    if (placed >= 0) return {codeNr, WochenTag(latest.date()), placed};
    return {codeNr, WochenTag(latest.date().addDays(-1)), placed + Zeit::Tag};
}

// The punches are in six rows of 16 bytes. Each row begins with the code of one of the punches 31
// to 36, which have no time. Five punches with time follow.
TBaseControlCard DecodeCard5(const QByteArray& block, const QDateTime& leseZeit) {
    constexpr int WithTime = 30, Capacity = 36, FirstRow = 32;
    // The day byte is passed as 0 because card 5 has none. PunchDatedBefore then works out both
    // the half day and the weekday.
    const auto timeAt = [&](int offset, int codeNr = 0) {
        return PunchDatedBefore(leseZeit.addSecs(ClockTolerance), codeNr,
                                DecodeSITime(0, SINumber(block, offset, 2)).CodeZeit);
    };
    TBaseControlCard card{.ChipNr = SICardNumber(SINumber(block, 6) << 16 | SINumber(block, 4, 2)),
                          .ChipVersion = ChipTyp::SI5,
                          .LeseZeit = leseZeit,
                          .CheckStempel = timeAt(25),
                          .StartStempel = timeAt(19),
                          .ZielStempel = timeAt(21)};
    // The stored value is one more than the number of punches. A value of 0 gives -1, and the loop
    // doesn't run.
    const int count = std::min(SINumber(block, 23) - 1, Capacity);
    for (int i = 0; i < count; ++i) {
        // Skips the code at the start of the row. For i = 7 this is 32 + 1 + 16 + 6 = 55: the
        // third punch of the second row, with its time at 56.
        const int at = FirstRow + 1 + 16 * (i / 5) + 3 * (i % 5);
        TStempelRec punch = i < WithTime
                                ? timeAt(at + 1, SINumber(block, at))
                                : TStempelRec{SINumber(block, FirstRow + 16 * (i - WithTime))};
        // Keeps a punch without a time distinct from a punch that doesn't exist.
        if (punch.CodeZeit == Zeit::Keine) punch.CodeZeit = Zeit::NotRecorded;
        card.Stempel.push_back(punch);
    }
    return card;
}

// --- All other cards. A punch is a record of 4 bytes: day byte, code and seconds (2) ---

constexpr int RecordSize = 4;
constexpr int AllBlocks = 8;

// Offsets in block 0; -1 if the card lacks the value.
struct THeadLayout {
    // Number is 3 bytes long and Count is 1 byte. The other offsets point to records of 4 bytes.
    int Number, Count, Start, Finish, Check, Clear;
};
constexpr THeadLayout Card6Head{11, 18, 24, 20, 28, 32};
constexpr THeadLayout NewerHead{25, 22, 12, 16, 8, -1};
// Only the low four bits of this byte are the kind.
constexpr int KindOffset = 24;

// Describes where a card type keeps its data. FirstPunch counts in the joined blocks, in the order
// of Blocks, and not in the card's own addresses.
struct TLayout {
    int Kind; // value in block 0 of a newer card
    int Version;
    THeadLayout Head;
    int Capacity;
    int BlockCount;
    std::array<int, AllBlocks> Blocks; // in the order in which punches fill them
    int FirstPunch;                    // offset in these blocks
    int MinBlockCount; // blocks that every program reads and a reader's backup therefore has
};
// Punches start in block 6, which directly follows block 0 once joined. 128 + 4 * 192 = 896 bytes
// fill the seven blocks exactly.
constexpr TLayout Card6{-1, ChipTyp::SI6, Card6Head, 192, 7, {0, 6, 7, 2, 3, 4, 5}, 128, 3};
constexpr TLayout NewerCards[] = {
    {1, ChipTyp::SI9, NewerHead, 50, 2, {0, 1}, 56, 2},
    {2, ChipTyp::SI8, NewerHead, 30, 2, {0, 1}, 136, 2},
    {4, ChipTyp::PCard, NewerHead, 20, 2, {0, 1}, 176, 2},
    {15, ChipTyp::SI10, NewerHead, 128, 5, {0, 4, 5, 6, 7}, 128, 1},
};

// Checks a layout at compile time. Places of Blocks that are not listed are 0, so the last
// condition finds a list that is shorter than BlockCount.
constexpr bool FitsIntoBlocks(const TLayout& layout) {
    const int end = layout.FirstPunch + RecordSize * layout.Capacity;
    return end <= SIBlockSize * layout.BlockCount && layout.MinBlockCount <= layout.BlockCount &&
           layout.Blocks[layout.BlockCount - 1] > 0;
}
static_assert(FitsIntoBlocks(Card6) && std::ranges::all_of(NewerCards, FitsIntoBlocks));

// Returns nullptr for a kind that is not in the table. The result points to a constant, so callers
// may keep it.
const TLayout* LayoutOf(TSICardFamily family, const QByteArray& block0) {
    if (family == TSICardFamily::Card6) return &Card6;
    const int kind = SINumber(block0, KindOffset) & 15;
    const auto* const found = std::ranges::find(NewerCards, kind, &TLayout::Kind);
    return found == std::end(NewerCards) ? nullptr : found;
}

// The types 10, 11 and SIAC differ only in their card numbers.
int ChipTypOf(const TLayout& layout, int chipNr) {
    // The millions decide: 8123456 is a SIAC, 9123456 a card 11, and other numbers are taken as
    // card 10.
    if (layout.Version != ChipTyp::SI10) return layout.Version;
    const int million = chipNr / 1000000;
    return million == 8 ? ChipTyp::SIAC : million == 9 ? ChipTyp::SI11 : ChipTyp::SI10;
}

// The limit to Capacity keeps the punches inside the blocks that FitsIntoBlocks has checked,
// whatever count the card reports.
int PunchCount(const TLayout& layout, const QByteArray& block0) {
    return std::min(SINumber(block0, layout.Head.Count), layout.Capacity);
}

// Rounds up to whole blocks, counted in the order of Blocks. A card 10 with 30 punches ends at 128
// + 120 = 248 and needs two blocks, 0 and 4. Without punches it needs only block 0.
int UsedBlocks(const TLayout& layout, const QByteArray& block0) {
    const int end = layout.FirstPunch + RecordSize * PunchCount(layout, block0);
    return (end + SIBlockSize - 1) / SIBlockSize;
}

TStempelRec DecodePunchRecord(const QByteArray& bytes, int at) {
    if (at < 0) return {};
    const int dayByte = SINumber(bytes, at);
    TStempelRec punch = DecodeSITime(dayByte, SINumber(bytes, at + 2, 2));
    // Four bytes EE mark an unused record. Its seconds already decode to no time, but without this
    // test the code would become 768 + 238 = 1006 and look like a real punch.
    if (bytes.mid(at, RecordSize).count('\xEE') == RecordSize) return {};
    // The top two bits of the day byte extend the code beyond 255: bit 6 adds 256 and bit 7 adds
    // 512.
    punch.CodeNr = (dayByte & 0xC0) << 2 | SINumber(bytes, at + 1);
    return punch;
}

// Start and finish have 1/256 s instead of a code if the day byte's highest bit is set.
TStempelRec DecodeSubsecondRecord(const QByteArray& bytes, int at) {
    const int dayByte = SINumber(bytes, at);
    if (!(dayByte & 0x80)) return DecodePunchRecord(bytes, at);
    return DecodeSITime(dayByte, SINumber(bytes, at + 2, 2), SINumber(bytes, at + 1));
}

// Expects the blocks joined in the order of the layout. LeseZeit is left to the caller.
TBaseControlCard DecodeCard(const TLayout& layout, const QByteArray& bytes) {
    const THeadLayout& head = layout.Head;
    const int chipNr = SINumber(bytes, head.Number, 3);
    TBaseControlCard card{.ChipNr = chipNr,
                          .ChipVersion = ChipTypOf(layout, chipNr),
                          .ClearStempel = DecodePunchRecord(bytes, head.Clear),
                          .CheckStempel = DecodePunchRecord(bytes, head.Check),
                          .StartStempel = DecodeSubsecondRecord(bytes, head.Start),
                          .ZielStempel = DecodeSubsecondRecord(bytes, head.Finish)};
    for (int i = 0; i < PunchCount(layout, bytes); ++i) {
        TStempelRec punch = DecodePunchRecord(bytes, layout.FirstPunch + RecordSize * i);
        // Unused records are dropped, so the card can have fewer punches than its count says.
        if (punch == TStempelRec()) continue;
        if (punch.CodeZeit == Zeit::Keine) punch.CodeZeit = Zeit::NotRecorded;
        card.Stempel.push_back(punch);
    }
    return card;
}

} // namespace

// Call this again after storing each block. Block 0 comes first because it holds the kind and the
// punch count. A card 6 with 10 punches fills only two blocks, but MinBlockCount makes it 0, 6 and
// 7. A card 5 is complete after block 0.
std::optional<int> NextSIBlock(TSICardFamily family, const TSICardBlocks& blocks) {
    if (!blocks.contains(0)) return 0;
    const TLayout* layout =
        family == TSICardFamily::Card5 ? nullptr : LayoutOf(family, blocks.at(0));
    if (!layout) return std::nullopt;
    for (int i = 0; i < std::max(layout->MinBlockCount, UsedBlocks(*layout, blocks.at(0))); ++i) {
        if (!blocks.contains(layout->Blocks[i])) return layout->Blocks[i];
    }
    return std::nullopt;
}

std::optional<TBaseControlCard> DecodeSICard(TSICardFamily family, const TSICardBlocks& blocks,
                                             const QDateTime& leseZeit) {
    const auto has = [&](int number) {
        // A block of another length would shift all later offsets in the joined bytes.
        return blocks.contains(number) && blocks.at(number).size() == SIBlockSize;
    };
    if (!has(0)) return std::nullopt;
    if (family == TSICardFamily::Card5) return DecodeCard5(blocks.at(0), leseZeit);
    const TLayout* layout = LayoutOf(family, blocks.at(0));
    if (!layout) return std::nullopt;
    QByteArray bytes;
    // Asks only for blocks with punches, so a missing block that is read merely because of
    // MinBlockCount does no harm.
    for (int i = 0; i < UsedBlocks(*layout, blocks.at(0)); ++i) {
        if (!has(layout->Blocks[i])) return std::nullopt;
        bytes += blocks.at(layout->Blocks[i]);
    }
    TBaseControlCard card = DecodeCard(*layout, bytes);
    card.LeseZeit = leseZeit;
    return card;
}

// --- The memory of a reader ---

namespace {

// The two bytes that mark a card 5 may also be a punch time on another card, so checks further
// bytes.
std::optional<TSICardFamily> FamilyOfFirstBlock(const QByteArray& block) {
    // An empty result means that the block continues a card or can't be recognized.
    const QByteArray mark = block.mid(4, 4);
    if (mark == "\xED\xED\xED\xED") return TSICardFamily::Card6;
    if (mark == "\xEA\xEA\xEA\xEA") return TSICardFamily::Newer;
    const bool isLikely = block.startsWith('\xAA') || block.mid(4, 2) == block.mid(17, 2);
    if (SINumber(block, 30, 2) == 7 && isLikely) return TSICardFamily::Card5;
    return std::nullopt;
}

// A reader's backup memory stores a card's blocks without their numbers. Derives the numbers from
// the count of blocks. If this fails, returns only block 0.
TSICardBlocks AssignBlockNumbers(TSICardFamily family, const QList<QByteArray>& stored) {
    // Needs at least one stored block.
    TSICardBlocks blocks{{0, stored[0]}};
    const TLayout* layout = family == TSICardFamily::Card5 ? nullptr : LayoutOf(family, stored[0]);
    if (!layout) return blocks;
    const int count = static_cast<int>(stored.size());
    // The count must match one of the ways to read this type. Three blocks of a card 6 thus become
    // 0, 6 and 7.
    const bool isKnown = count == UsedBlocks(*layout, stored[0]) ||
                         count == layout->MinBlockCount || count == layout->BlockCount;
    for (int i = 1; i < count; ++i) {
        // With all eight blocks, the position is the number. No layout has that many blocks, so
        // this case and the next exclude each other.
        if (count == AllBlocks) blocks[i] = stored[i];
        if (isKnown) blocks[layout->Blocks[i]] = stored[i];
    }
    return blocks;
}

} // namespace

// Leaves other card types unchanged. It may be called after DecodeSICard, since times placed there
// can be placed again. ClockTolerance is not added here, so latest is the exact limit.
void SetSICard5Dates(TBaseControlCard& card, const QDateTime& latest) {
    if (card.ChipVersion != ChipTyp::SI5) return;
    const auto place = [&](TStempelRec& punch) {
        punch = PunchDatedBefore(latest, punch.CodeNr, punch.CodeZeit);
    };
    for (TStempelRec* punch : {&card.CheckStempel, &card.StartStempel, &card.ZielStempel})
        place(*punch);
    for (TStempelRec& punch : card.Stempel) place(punch);
}

std::vector<TBaseControlCard> DecodeSIBackupCards(const QList<QByteArray>& memory,
                                                  const QDateTime& leseZeit) {
    std::vector<TBaseControlCard> cards;
    for (auto first = memory.begin(); first != memory.end();) {
        const std::optional<TSICardFamily> family = FamilyOfFirstBlock(*first);
        // A card 5 is one block. Any other card reaches to the next recognizable first block, and
        // so does a group that begins with an unknown block.
        const auto end = family == TSICardFamily::Card5
                             ? first + 1
                             : std::find_if(first + 1, memory.end(), [](const QByteArray& block) {
                                   return FamilyOfFirstBlock(block).has_value();
                               });
        std::optional<TBaseControlCard> card;
        if (family)
            card = DecodeSICard(*family, AssignBlockNumbers(*family, {first, end}), leseZeit);
        // A card that can't be decoded or has no number still gets an entry, marked as invalid, so
        // the user can be told about it.
        cards.push_back(card && card->ChipNr > 0 ? *card : TBaseControlCard{.IsValid = false});
        first = end;
    }
    return cards;
}
