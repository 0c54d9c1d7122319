/*
 * Checks the decoders that turn raw bytes into frames, cards and times, without any driver or
 * port. The frame decoders take bytes from the front of a buffer and are called until they return
 * nothing, which means that the rest must wait for more input. Damaged input has to be reported
 * and skipped without hiding the frame behind it.
 */
#include "support/chips/Devices.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const QByteArray CardIn = QByteArray::fromHex("02e806000a011087cb82f403");

// Works on its own copy, since decoding consumes the input. With isStale set, an unfinished frame
// is no longer waited for but given up as broken.
QList<int> Commands(QByteArray input, bool isStale = false) {
    QList<int> commands;
    while (const auto frame = DecodeNextSIFrame(input, isStale)) commands += frame->Command;
    return commands;
}

std::optional<TBaseControlCard> Decoded(const QString& text, const QDateTime& leseZeit) {
    return DecodeSICard(TSICardFamily::Card5, {{0, SimMemory(SimCard(text)).left(SIBlockSize)}},
                        leseZeit);
}

} // namespace

TEST(SIFrames, AnIncompleteFrameWaitsForItsRest) {
    for (int cut = 1; cut < CardIn.size(); ++cut) {
        QByteArray input = CardIn.left(cut);
        EXPECT_FALSE(DecodeNextSIFrame(input)) << cut;
        input += CardIn.mid(cut);
        EXPECT_EQ(DecodeNextSIFrame(input).value().Data, CardIn.mid(3, 6)) << cut;
    }
}

TEST(SIFrames, TheNextFrameIsFoundBehindADamagedOne) {
    constexpr int In = SICmd::NewCardIn, Broken = SICmd::Broken;
    EXPECT_THAT(Commands("$GPS\x15\x02\x01\xFF\x02" + CardIn), ElementsAre(In));
    EXPECT_THAT(Commands("\xFF\x15" + CardIn), ElementsAre(SICmd::Refuse, In));
    // Just the last command is checked, as the cut-off start may produce other results first.
    EXPECT_THAT(Commands(CardIn.left(5) + CardIn).last(), In);
    EXPECT_THAT(Commands("\x02\x46\x49\x03" + CardIn), ElementsAre(Broken, In));

    // The third byte announces 0x83 = 131 data bytes, far more than follow. The decoder therefore
    // waits, and the complete frame inside is found once the input counts as stale.
    const QByteArray tooLong = "\x02\xEF\x83" + CardIn;
    EXPECT_THAT(Commands(tooLong), ElementsAre());
    EXPECT_THAT(Commands(tooLong, true), ElementsAre(Broken, In));
}

TEST(SIFrames, EveryChangedBitIsDetected) {
    for (int bit = 0; bit < 8 * CardIn.size(); ++bit) {
        QByteArray damaged = CardIn;
        // Flips one of the 96 bits at a time. Broken and refused results lie below 0x80, so a
        // larger value would mean a damaged frame was taken for a real command.
        damaged[bit / 8] ^= 1 << bit % 8;
        for (const int command : Commands(damaged, true)) EXPECT_LT(command, 0x80) << bit;
    }
}

TEST(SICards, TimesOfACard5AreCompletedFromItsReadoutTime) {
    const struct {
        const char *Read, *Punch;
        int Tag;
    } cases[] = {
        {"12:30", "11:50", 0}, {"12:30", "12:10", 0},
        {"00:20", "23:50", 6}, {"00:20", "00:10", 0}, // the PC is slow
        {"15:00", "15:02", 0}, {"23:59", "00:01", 1},
    };
    // The day is a Sunday, Tag 0. Read at 00:20, a punch of 23:50 belongs to Saturday, Tag 6; read
    // at 23:59, one of 00:01 is taken as Monday, Tag 1, not as nearly twelve hours old.
    for (const auto& c : cases) {
        const QDateTime sunday(QDate(2024, 5, 12), QTime::fromString(c.Read));
        EXPECT_THAT(Decoded(QString("4711 31=") + c.Punch, sunday)->Stempel,
                    ElementsAre(TStempelRec{31, c.Tag, SimTime(c.Punch)}))
            << c.Punch << " read at " << c.Read;
    }
}

TEST(SICards, AnErrorOfTheStationIsNotATime) {
    EXPECT_EQ(DecodeSITime(2, 0xF3AA).CodeZeit, Zeit::GeraeteFehler + 3);
    EXPECT_EQ(DecodeSITime(2, 0xEEEE).CodeZeit, Zeit::Keine);
    // 60 seconds in the second half of the day are 12:01, and the weekday stays unknown, -1.
    EXPECT_EQ(DecodeSITime(0x0F, 60), (TStempelRec{0, -1, SimTime("12:01")}));
}

TEST(SICards, AMemoryIsSplitIntoCardsAndIncompleteOnesAreInvalid) {
    const auto block = [](const char* card, int number) {
        return SimMemory(SimCard(card)).mid(number * SIBlockSize, SIBlockSize);
    };
    const char *siac = "8000001 31=10:00", *card9 = "1000002 32=10:00", *card5 = "4711 33=10:00";
    QList<int> numbers;
    for (const TBaseControlCard& card : DecodeSIBackupCards(
             {block(siac, 4), block(siac, 0), block(card5, 0), block(siac, 0), block(siac, 4),
              block(card9, 0), block(card9, 1), block(siac, 0), block(siac, 1), block(siac, 4)},
             QDateTime::currentDateTime())) {
        numbers += card.IsValid ? card.ChipNr : -1;
    }
    // The ten blocks form six groups: a block 4 without its start, a start cut off by another
    // card, three complete cards, and a last one whose blocks 0, 1 and 4 do not fit together.
    EXPECT_THAT(numbers, ElementsAre(-1, -1, 4711, 8000001, 1000002, -1));
}

TEST(DazeFrames, DamagedLinesContainNoCard) {
    const QByteArray line =
        EncodeDazeMessage({.Kind = TDazeMessage::Card, .CardData = SimCard("77 31=10:00")});
    // Holds a cut-off line, a line whose number no longer matches its checksum, and the start of a
    // good line that is completed later.
    QByteArray input = "noise" + line.left(9) + QByteArray(line).replace("77", "78") + line.left(9);
    EXPECT_EQ(DecodeNextDazeMessage(input).value().Kind, TDazeMessage::Broken);
    EXPECT_EQ(DecodeNextDazeMessage(input).value().Kind, TDazeMessage::Broken);
    EXPECT_FALSE(DecodeNextDazeMessage(input));
    input += line.mid(9);
    EXPECT_EQ(DecodeNextDazeMessage(input).value().CardData.ChipNr, 77);
}
