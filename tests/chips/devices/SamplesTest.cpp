// Compares decoded bytes of real devices with the values that their publishers state.
#include "chips/sportident/SICards.h"
#include "support/chips/Devices.h"

namespace {

// Characters that are not hex digits are skipped by fromHex, so samples may contain spaces.
QByteArray Bytes(const QJsonValue& hex) {
    return QByteArray::fromHex(hex.toString().toLatin1());
}

TSIFrame FrameOf(const QJsonValue& hex) {
    QByteArray input = Bytes(hex);
    // A sample without a complete frame becomes an empty one. The checks below also demand that
    // the sample holds one frame and nothing behind it.
    const TSIFrame frame = DecodeNextSIFrame(input).value_or(TSIFrame());
    EXPECT_NE(frame.Command, SICmd::Broken);
    EXPECT_TRUE(input.isEmpty());
    return frame;
}

// Hundredths of a second, with the fraction rounded down: 10 seconds and 128/256 give 1000 + 50 =
// 1050. A sample without a fraction counts as zero.
int ZeitOf(const QJsonValue& time) {
    return time["seconds"].toInt() * 100 + time["sub256"].toInt() * 100 / 256;
}

// Compares the values that the program uses.
void ExpectSame(const QJsonObject& found, const QJsonValue& expect) {
    int compared = 0;
    for (const QString& key : found.keys()) {
        // Samples state just some of the values, so the others are left out of the comparison.
        if (expect[key].isUndefined()) continue;
        EXPECT_EQ(found[key].toVariant(), expect[key].toVariant()) << key.toStdString();
        ++compared;
    }
    // Keeps a sample from passing when none of its keys is known here, for example after a
    // spelling change.
    EXPECT_GT(compared, 0);
}

void CheckSystemData(int address, const QByteArray& bytes, const QJsonValue& expect) {
    // An excerpt starts somewhere inside the system data. Zeros in front move its bytes to their
    // real offsets: with address 4, the first given byte is decoded as byte 4. Values read from
    // the filling do no harm as long as the sample does not state them.
    const TPostenDaten daten = DecodeSISystemData(QByteArray(address, '\0') + bytes);
    ExpectSame({{"serial", daten.Boardnumber},
                {"firmware", daten.SoftVersion},
                {"produced", daten.ProdDate.date().toString(Qt::ISODate)},
                {"model", QString::number(daten.Model, 16)},
                {"memory_kb", daten.BMS},
                {"battery_date", daten.BattDatum.date().toString(Qt::ISODate)},
                {"battery_mah", daten.BattKap},
                {"backup_pointer", daten.BackupPointer},
                {"card6_blocks", daten.Is192ExtMode ? 0xFF : 0xC1},
                {"overflow", daten.IsBackupOverflow},
                {"mode", daten.wPeriod.ModeId},
                {"code", daten.wPeriod.CodeNr},
                {"extended", daten.wPeriod.CPCExtendedProtocol},
                {"autosend", daten.wPeriod.CPCAutoSend}},
               expect);
}

void CheckBackup(const QByteArray& bytes, const QJsonArray& records) {
    const std::vector<TSIPunch> punches = DecodeSIBackupPunches(bytes, true, 2);
    // Ends this check on a different count, so the loop can use one index for both lists.
    ASSERT_EQ(std::ssize(punches), records.size());
    for (int i = 0; i < records.size(); ++i) {
        const QJsonValue record = records[i];
        EXPECT_EQ(punches[i].ChipNr, record["card"].toInt());
        EXPECT_EQ(punches[i].CodeZeit, ZeitOf(record));
        EXPECT_EQ(punches[i].CodeTag,
                  WochenTag(QDate::fromString(record["date"].toString(), Qt::ISODate)));
    }
}

void CheckAnswer(const TSIFrame& frame, const QJsonValue& expect) {
    EXPECT_EQ(frame.Command, expect["command"].toString().toInt(nullptr, 16));
    EXPECT_EQ(frame.StationCode(), expect["station"].toInt());
    // The payload is read differently for each command; commands without a branch of their own are
    // taken as messages with a card number.
    const QByteArray data = frame.Payload();
    if (frame.Command == SICmd::Access) {
        EXPECT_EQ(data, expect["access"].toString().toLatin1());
    } else if (frame.Command == SICmd::ReadSystem) {
        // The first payload byte is the address of the data that follows it.
        CheckSystemData(SINumber(data, 0), data.mid(1), expect);
    } else if (frame.Command == SICmd::ReadBackup) {
        // Three bytes of address come before the records.
        CheckBackup(data.mid(3), expect["records"].toArray());
    } else if (frame.Command == SICmd::GetClock) {
        const QDateTime clock = DecodeSIClock(data);
        EXPECT_EQ(clock.date().toString(Qt::ISODate), expect["date"].toString());
        EXPECT_EQ(TagesZeit(clock.time()), ZeitOf(expect));
        // Encodes the decoded clock again. Just the first six bytes are compared, so a rounded
        // fraction of a second does not matter.
        EXPECT_EQ(EncodeSIClock(clock).left(6), data.left(6));
    } else if (frame.Command == SICmd::Punch) {
        const TSIPunch punch = DecodeSIPunch(frame).value();
        EXPECT_EQ(TStempelRec(punch), (TStempelRec{expect["station"].toInt(),
                                                   expect["weekday"].toInt(), ZeitOf(expect)}));
        EXPECT_EQ(punch.ChipNr, expect["card"].toInt());
        // Samples without this address expect -1.
        EXPECT_EQ(punch.BackupAddress, expect["backup_address"].toInt(-1));
    } else {
        // The number has three bytes and starts after the first byte of the payload.
        EXPECT_EQ(SICardNumber(SINumber(data, 1, 3)), expect["card"].toInt());
    }
}

void CheckCard(const TSICardBlocks& blocks, const QJsonValue& expect) {
    static const QHash<QString, int> versions{{"5", ChipTyp::SI5},     {"6", ChipTyp::SI6},
                                              {"8", ChipTyp::SI8},     {"9", ChipTyp::SI9},
                                              {"10", ChipTyp::SI10},   {"11", ChipTyp::SI11},
                                              {"SIAC", ChipTyp::SIAC}, {"pCard", ChipTyp::PCard}};
    // An unknown family name gives 0; such a card is decoded as a newer one and then fails the
    // comparison of its version.
    const int version = versions.value(expect["family"].toString());
    const TSICardFamily family = version == ChipTyp::SI5   ? TSICardFamily::Card5
                                 : version == ChipTyp::SI6 ? TSICardFamily::Card6
                                                           : TSICardFamily::Newer;
    // Needed for cards that store no weekday and just half a day: their times are completed from
    // this readout time, so changing it can change the expected values of such samples.
    const QDateTime sundayMorning(QDate(2024, 5, 12), QTime(10, 59));
    const std::optional<TBaseControlCard> card = DecodeSICard(family, blocks, sundayMorning);
    ASSERT_TRUE(card);
    EXPECT_EQ(card->ChipNr, expect["number"].toInt());
    EXPECT_EQ(card->ChipVersion, version);

    const auto station = [](const QJsonValue& punch) {
        // A stamp that the sample gives as null or leaves out must decode to an empty record.
        if (!punch.isObject()) return TStempelRec();
        return TStempelRec{punch["code"].toInt(), punch["weekday"].toInt(), ZeitOf(punch)};
    };
    EXPECT_EQ(card->StartStempel, station(expect["start"]));
    EXPECT_EQ(card->ZielStempel, station(expect["finish"]));
    EXPECT_EQ(card->CheckStempel, station(expect["check"]));
    EXPECT_EQ(card->ClearStempel, station(expect["clear"]));
    std::vector<TStempelRec> punches;
    // A punch is an array of code, weekday and seconds. [31, 0, 36000] becomes code 31 on Sunday
    // at 3600000, while null seconds mean that the card kept the code without a time.
    for (const QJsonValue punch : expect["punches"].toArray()) {
        punches.push_back(punch[2].isNull() ? TStempelRec{punch[0].toInt(), -1, Zeit::NotRecorded}
                                            : TStempelRec{punch[0].toInt(), punch[1].toInt(),
                                                          punch[2].toInt() * 100});
    }
    EXPECT_EQ(card->Stempel, punches);

    QList<QByteArray> memory; // the reader's backup memory
    for (const auto& [number, block] : blocks) memory += block;
    // The same blocks must also be recognised as exactly one complete card when they come as a
    // plain sequence without block numbers.
    const std::vector<TBaseControlCard> stored = DecodeSIBackupCards(memory, sundayMorning);
    ASSERT_EQ(stored.size(), 1u);
    EXPECT_TRUE(stored[0].IsValid);
    EXPECT_EQ(stored[0].Stempel, punches);
}

TSICardBlocks BlocksOf(const QJsonValue& sample) {
    TSICardBlocks blocks;
    const QJsonObject given = sample["blocks"].toObject();
    // A sample gives its blocks directly by number, as recorded frames, or both; a frame replaces
    // a block of the same number.
    for (const QString& number : given.keys()) blocks[number.toInt()] = Bytes(given[number]);
    for (const QJsonValue hex : sample["frames"].toArray()) {
        const TSIFrame frame = FrameOf(hex);
        // The answer for a Card5 carries no block number, so its block is stored as 0. Other
        // answers have the number in their first payload byte.
        const int number = frame.Command == SICmd::ReadCard5 ? 0 : SINumber(frame.Payload(), 0);
        // Takes the block from the end, so that a number in front of it does not matter.
        blocks[number] = frame.Payload().right(SIBlockSize);
    }
    return blocks;
}

void CheckRequest(const QJsonValue& hex, const QJsonValue& expect) {
    const int command = expect["command"].toString().toInt(nullptr, 16);
    EXPECT_EQ(FrameOf(hex).Command, command);
    // Some recorded requests repeat the start byte after the wake-up byte. The encoder writes it
    // once, so the repetition is removed before comparing.
    EXPECT_EQ(EncodeSIFrame(command, Bytes(expect["data"])),
              Bytes(hex).replace("\xFF\x02\x02", "\xFF\x02"));
}

} // namespace

TEST(RealDevices, EverySampleDecodesToItsValues) {
    QFile file(qEnvironmentVariable("QV_OUTSIDE") + "/sportident-samples.json");
    // The samples lie outside the project, so their absence skips the test instead of failing it.
    if (!file.open(QIODevice::ReadOnly)) GTEST_SKIP() << "QV_OUTSIDE has no samples";
    const QJsonArray samples = QJsonDocument::fromJson(file.readAll())["samples"].toArray();
    // Unreadable JSON also gives an empty array, which must not pass as a success.
    ASSERT_FALSE(samples.isEmpty());
    for (const QJsonValue sample : samples) {
        // Adds the sample's id to each failure in the helpers, which would otherwise not tell
        // which sample it was.
        SCOPED_TRACE(sample["id"].toString().toStdString());
        const QString type = sample["type"].toString();
        if (type == "request") {
            CheckRequest(sample["hex"], sample["expect"]);
        } else if (type == "answer") {
            CheckAnswer(FrameOf(sample["hex"]), sample["expect"]);
        } else if (type == "system_data") {
            CheckSystemData(sample["address"].toInt(), Bytes(sample["hex"]), sample["expect"]);
        } else {
            CheckCard(BlocksOf(sample), sample["expect"]);
        }
    }
}
