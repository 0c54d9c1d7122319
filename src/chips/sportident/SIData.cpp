/*
 * Converts between the bytes of SportIdent stations and times, punches and settings. DecodeSITime
 * and SICardNumber are the common base, also for the card decoder. Punches arrive in three
 * formats, as a live frame and as extended or short backup records; each decoder picks out its
 * fields and passes them to BuildPunch, so all three give the same kind of result. DecodeSIClock
 * and EncodeSIClock are inverse to each other, except for rounding to 1/256 s.
 */
#include "chips/sportident/SIData.h"

namespace {

constexpr int HalfDay = 12 * 3600; // s
// Seconds from here on are error codes of the station.
constexpr int FirstErrorSeconds = 0xF000;
constexpr int LastError = 14;
constexpr int UnknownDay = 7;
constexpr int FirstYear = 2000;
constexpr int RadioBit = 0x8000; // of the station code, set in punches by radio

// Offsets in a station's settings.
enum TSystemAddress {
    saSerial = 0x00,
    saFirmware = 0x05,
    saProduced = 0x08,
    saModel = 0x0B,
    saMemory = 0x0D,
    saBatteryDate = 0x15,
    saBatteryCapacity = 0x18,
    saPointerHigh = 0x1C,
    saPointerLow = 0x21,
    saCard6Blocks = 0x33,
    saBatteryUsed = 0x35,
    saOverflow = 0x3D,
    saProgram = 0x70,
    saMode = 0x71,
    saCode = 0x72,
    saFeedback = 0x73,
    saProtocol = 0x74,
    saWakeDate = 0x75,
    saWakeTime = 0x78,
    saSleepTime = 0x7B,
};

// Bytes that form no real date give an invalid QDate, which callers must expect.
QDate DateAt(const QByteArray& bytes, int offset) {
    return QDate(FirstYear + SINumber(bytes, offset), SINumber(bytes, offset + 1),
                 SINumber(bytes, offset + 2));
}

// Expects the day byte, followed by two bytes of seconds.
TStempelRec TimeAt(const QByteArray& bytes, int offset, int fraction = 0) {
    return DecodeSITime(SINumber(bytes, offset), SINumber(bytes, offset + 1, 2), fraction);
}

QDateTime MomentOnDate(QDate date, const TStempelRec& time) {
    if (!date.isValid() || time.CodeZeit >= Zeit::Keine) return {};
    // CodeZeit is in 1/100 s, hence the factor 10 for milliseconds.
    return QDateTime(date, QTime::fromMSecsSinceStartOfDay(time.CodeZeit * 10));
}

TPostenPeriod DecodeStationSettings(const QByteArray& data) {
    const QDate wakeDate = DateAt(data, saWakeDate);
    const TStempelRec sleep = TimeAt(data, saSleepTime);
    // The sleep time has only a weekday, so its date is found by counting on from the wake date.
    // Waking on day 6 and sleeping on day 1 gives (1 - 6 + 7) % 7 = 2 days. Without a weekday, the
    // wake date is used.
    const int daysAwake = sleep.CodeTag < 0 ? 0 : (sleep.CodeTag - WochenTag(wakeDate) + 7) % 7;
    return {.IsValid = true,
            .SC = SINumber(data, saProgram),
            .SCTraining = (SINumber(data, saProgram) & 0x20) != 0,
            .ModeId = SINumber(data, saMode),
            .CodeNr = SINumber(data, saCode) | (SINumber(data, saFeedback) & 0xC0) << 2,
            .CPCAutoSend = (SINumber(data, saProtocol) & 0x02) != 0,
            .CPCExtendedProtocol = (SINumber(data, saProtocol) & 0x01) != 0,
            .Weckzeit = MomentOnDate(wakeDate, TimeAt(data, saWakeTime)),
            .EndeZeit = MomentOnDate(wakeDate.addDays(daysAwake), sleep)};
}

TSIPunch BuildPunch(int codeNr, int storedCardNr, TStempelRec time) {
    // The punch exists even if its time is unreadable, so it must not look like a missing one.
    if (time.CodeZeit == Zeit::Keine) time.CodeZeit = Zeit::NotRecorded;
    return {{codeNr, time.CodeTag, time.CodeZeit}, SICardNumber(storedCardNr)};
}

// The record has card (3 bytes), date and half day (2), seconds (2) and 1/256 s (1).
TSIPunch DecodeExtendedRecord(const QByteArray& record, int codeNr) {
    // From the top: 6 bits year, 4 bits month, 5 bits day and 1 bit for the afternoon. For the
    // afternoon of 3 May 2024 this is 24 * 1024 + 5 * 64 + 3 * 2 + 1 = 24903.
    const int bits = SINumber(record, 3, 2);
    const QDate date(FirstYear + (bits >> 10), bits >> 6 & 15, bits >> 1 & 31);
    // Rebuilds the day byte of the other formats, so that DecodeSITime can be used here too. An
    // invalid date becomes the unknown day.
    const int dayByte = (date.isValid() ? WochenTag(date) : UnknownDay) << 1 | (bits & 1);
    return BuildPunch(codeNr, SINumber(record, 0, 3),
                      DecodeSITime(dayByte, SINumber(record, 5, 2), SINumber(record, 7)));
}

// The record has card number (low 2 bytes), seconds (2), day byte (1) and card number (high byte).
TSIPunch DecodeShortRecord(const QByteArray& record, int codeNr) {
    return BuildPunch(codeNr, SINumber(record, 5) << 16 | SINumber(record, 0, 2),
                      DecodeSITime(SINumber(record, 4), SINumber(record, 2, 2)));
}

} // namespace

// Older cards store a series above a 16-bit number, and the printed number has the series as its
// hundred thousands. 3 * 65536 + 12345 = 208953 becomes 312345. Series 0 and 1 add nothing, and
// numbers from 500000 are already complete.
int SICardNumber(int storedNumber) {
    constexpr int FirstCard6 = 500000, PerSeries = 100000;
    if (storedNumber >= FirstCard6) return storedNumber;
    const int series = storedNumber >> 16;
    return (storedNumber & 0xFFFF) + (series > 1 ? series * PerSeries : 0);
}

TStempelRec DecodeSITime(int dayByte, int seconds, int fraction) {
    if (seconds >= FirstErrorSeconds) {
        // The error is in the low four bits of the high byte: 0xF300 gives error 3. The clamp
        // keeps the result between 1 and LastError.
        return {0, -1, Zeit::GeraeteFehler + std::clamp(seconds >> 8 & 15, 1, LastError)};
    }
    // Seconds count within a half day, so larger values below the error range are no time.
    if (seconds >= HalfDay) return {};
    const int day = dayByte >> 1 & 7;
    // Bit 0 of the day byte marks the afternoon and bits 1 to 3 hold the weekday. Day byte 0x0B
    // with 3600 seconds means 13:00 on day 5, and a fraction of 128 adds half a second.
    return {0, day == UnknownDay ? -1 : day,
            (seconds + (dayByte & 1) * HalfDay) * Zeit::Sekunde + fraction * Zeit::Sekunde / 256};
}

TPostenDaten DecodeSISystemData(const QByteArray& data) {
    constexpr int SecondsPerHour = 3600; // the battery values are in mAs
    const int model = SINumber(data, saModel, 2);
    // The backup address is split over two places. A high part above 2 counts as no valid pointer
    // and gives -1.
    const int pointerHigh = SINumber(data, saPointerHigh, 2);
    return {.wPeriod = DecodeStationSettings(data),
            .IsBS7Posten = true,
            .CfgValid = true,
            .Boardnumber = SINumber(data, saSerial, 4),
            .Model = model,
            .BoardVersionAlt = model & 15,
            .SoftVersion = QString::fromLatin1(data.mid(saFirmware, 3)),
            .ProdDate = DateAt(data, saProduced).startOfDay(),
            .BattKap = SINumber(data, saBatteryCapacity, 4) / SecondsPerHour,
            .BattVerbrauch = SINumber(data, saBatteryUsed, 3) / SecondsPerHour,
            .BattDatum = DateAt(data, saBatteryDate).startOfDay(),
            .BMS = SINumber(data, saMemory),
            .BackupPointer =
                pointerHigh > 2 ? -1 : pointerHigh << 16 | SINumber(data, saPointerLow, 2),
            .IsBackupOverflow = SINumber(data, saOverflow) != 0,
            .Is192ExtMode = SINumber(data, saCard6Blocks) == 0xFF};
}

QDateTime DecodeSIClock(const QByteArray& clock) {
    return MomentOnDate(DateAt(clock, 0), TimeAt(clock, 3, SINumber(clock, 6)));
}

// Writes 7 bytes in the layout that DecodeSIClock reads. At 13:00:00.5 there are 46800 seconds, so
// the afternoon bit is 1, the seconds are 3600 and the last byte is 500 * 256 / 1000 = 128.
QByteArray EncodeSIClock(const QDateTime& time) {
    const QDate date = time.date();
    const int seconds = time.time().msecsSinceStartOfDay() / 1000;
    return SIBytes(date.year() - FirstYear) + SIBytes(date.month()) + SIBytes(date.day()) +
           SIBytes(WochenTag(date) << 1 | seconds / HalfDay) + SIBytes(seconds % HalfDay, 2) +
           SIBytes(time.time().msec() * 256 / 1000);
}

// The frame has card kind (1 byte), card number (3), day byte (1), seconds (2), 1/256 s (1) and
// address (3).
std::optional<TSIPunch> DecodeSIPunch(const TSIFrame& frame) {
    const QByteArray data = frame.Payload();
    if (data.size() < 11) return std::nullopt;
    TSIPunch punch =
        BuildPunch(frame.StationCode(), SINumber(data, 1, 3), TimeAt(data, 4, SINumber(data, 7)));
    // Only a punch without the radio bit gets a backup address; otherwise the field keeps its
    // default.
    if (!(SINumber(frame.Data, 0, 2) & RadioBit)) punch.BackupAddress = SINumber(data, 8, 3);
    return punch;
}

// The records don't contain the station's code, so the caller supplies it. An incomplete record at
// the end is ignored.
std::vector<TSIPunch> DecodeSIBackupPunches(const QByteArray& bytes, bool extended, int codeNr) {
    const int size = SIBackupRecordSize(extended);
    std::vector<TSIPunch> punches;
    for (int at = 0; at + size <= bytes.size(); at += size) {
        const QByteArray record = bytes.mid(at, size);
        // Records that consist only of FF or only of 00 hold no punch.
        if (record.count('\xFF') == size || record.count('\0') == size) continue;
        punches.push_back((extended ? DecodeExtendedRecord : DecodeShortRecord)(record, codeNr));
    }
    return punches;
}
