/*
 * Turns a line of text into a card, and a card into the bytes that a SportIdent station would
 * send. SimCard() reads the words in order and SimTime() their times. SimMemory() chooses the
 * layout by SimFamily() and has one of three functions write numbers, times and punches at that
 * layout's fixed places. These share SimTimeBytes() for times and SimCardBytes() for the number,
 * so a change to either affects every card type.
 */
#include "support/chips/SimCard.h"

int SimTime(const QString& text) {
    if (text == "now") return TagesZeit(QTime::currentTime());
    const QStringList parts = text.split(':');
    // Text without a colon, including empty text, means no time. Missing seconds count as 0, and
    // so do parts that aren't numbers.
    if (parts.size() < 2) return Zeit::Keine;
    return parts[0].toInt() * Zeit::Stunde + parts[1].toInt() * Zeit::Minute +
           qRound(parts.value(2).toDouble() * Zeit::Sekunde);
}

TBaseControlCard SimCard(const QString& text) {
    const QStringList words = text.simplified().split(' ');
    TBaseControlCard card{.ChipNr = words[0].toInt(), .LeseZeit = QDateTime::currentDateTime()};
    // Points into card, so that a named station is written straight to its field.
    const QHash<QString, TStempelRec*> stations{{"clear", &card.ClearStempel},
                                                {"check", &card.CheckStempel},
                                                {"start", &card.StartStempel},
                                                {"finish", &card.ZielStempel}};
    int day = WochenTag(QDate::currentDate());
    for (const QString& word : words.mid(1)) {
        const QString name = word.section('=', 0, 0), value = word.section('=', 1);
        if (name == "day") {
            day = value.toInt();
        } else if (stations.contains(name)) {
            *stations[name] = {0, day, SimTime(value)};
        } else {
            // Any other name is read as a station's code, so a misspelt one becomes a punch with
            // code 0. A word without "=" gives a punch without a time.
            card.Stempel.push_back({name.toInt(), day, SimTime(value)});
        }
    }
    return card;
}

// --- SportIdent ---

namespace {

constexpr int Million = 1000000;

// Millions from 7 upwards share the kind 15: 8123456 gives 15, 2000001 gives 2.
int KindOf(int chipNr) {
    const int million = chipNr / Million;
    return million >= 7 ? 15 : million;
}

// Overwrites as many bytes as it puts, so the places behind them don't shift.
void Put(QByteArray& memory, int at, const QByteArray& bytes) {
    memory.replace(at, bytes.size(), bytes);
}

QByteArray Seconds(const TStempelRec& punch) {
    return SimTimeBytes(punch).mid(1, 2);
}

// Packs a punch into four bytes. Bits 8 and 9 of the code go to the top of the first byte: code
// 300 on Tuesday (2) at 10:05 gives 44 2C 8D CC. If exact is set and there is a fraction of a
// second, the first byte's top bit is set and the fraction takes the place of the code.
QByteArray Record(const TStempelRec& punch, bool exact = false) {
    if (punch == TStempelRec()) return "\xEE\xEE\xEE\xEE";
    const QByteArray time = SimTimeBytes(punch);
    if (exact && time[3] != 0) return SIBytes(time[0] | 0x80) + time[3] + Seconds(punch);
    return SIBytes(time[0] | punch.CodeNr >> 8 << 6) + SIBytes(punch.CodeNr) + Seconds(punch);
}

void PutCard5(QByteArray& memory, const TBaseControlCard& card) {
    const QByteArray number = SimCardBytes(card.ChipNr);
    const int count = std::min<int>(36, card.Stempel.size());
    Put(memory, 0, QByteArray(SIBlockSize, '\0'));
    // The low two bytes come first, then the hundred thousands: 312345 gives 30 39 03.
    Put(memory, 4, number.right(2) + number[1]);
    Put(memory, 17, number.right(2) + Seconds(card.StartStempel) + Seconds(card.ZielStempel));
    Put(memory, 23, SIBytes(count + 1) + 'V' + Seconds(card.CheckStempel));
    Put(memory, 30, SIBytes(7, 2));
    for (int i = 0; i < count; ++i) {
        const TStempelRec& punch = card.Stempel[i];
        // The first 30 punches lie in six groups of five, 16 bytes apart: punch 7, counted from 0,
        // starts at 33 + 16 + 6 = 55. The byte before each group holds the code of one of the
        // punches 30 to 35, which have no room for a time.
        if (i < 30)
            Put(memory, 33 + i / 5 * 16 + i % 5 * 3, SIBytes(punch.CodeNr) + Seconds(punch));
        if (i >= 30) Put(memory, 32 + (i - 30) * 16, SIBytes(punch.CodeNr));
    }
}

void PutCard6(QByteArray& memory, const TBaseControlCard& card) {
    const int count = std::min<int>(192, card.Stempel.size());
    Put(memory, 4, "\xED\xED\xED\xED");
    Put(memory, 10, SimCardBytes(card.ChipNr));
    Put(memory, 18, SIBytes(count));
    Put(memory, 20, Record(card.ZielStempel, true) + Record(card.StartStempel, true));
    Put(memory, 28, Record(card.CheckStempel) + Record(card.ClearStempel));
    for (int i = 0; i < count; ++i) {
        // The first 64 punches go to the last two blocks. The others start at byte 4 * 64 = 256
        // and end just before block 6.
        Put(memory, (i < 64 ? 6 : 0) * SIBlockSize + 4 * i, Record(card.Stempel[i]));
    }
}

void PutNewerCard(QByteArray& memory, const TBaseControlCard& card) {
    // Gives the first punch's place and the capacity for each kind. The punches end at byte 256,
    // or at 1024 for kind 15, as 512 + 4 * 128. Kinds that aren't listed get a capacity of 0, so
    // their punches are dropped.
    static const QHash<int, std::pair<int, int>> places{
        {1, {56, 50}}, {2, {136, 30}}, {4, {176, 20}}, {15, {512, 128}}};
    const auto [first, capacity] = places.value(KindOf(card.ChipNr));
    const int count = std::min<int>(capacity, card.Stempel.size());
    Put(memory, 4, "\xEA\xEA\xEA\xEA" + Record(card.CheckStempel));
    Put(memory, 12, Record(card.StartStempel, true) + Record(card.ZielStempel, true));
    Put(memory, 22, SIBytes(count));
    Put(memory, 24, SimCardBytes(card.ChipNr));
    for (int i = 0; i < count; ++i) Put(memory, first + 4 * i, Record(card.Stempel[i]));
}

} // namespace

TSICardFamily SimFamily(int chipNr) {
    if (chipNr < 500000) return TSICardFamily::Card5;
    return chipNr < Million || chipNr >= 0xFF0000 ? TSICardFamily::Card6 : TSICardFamily::Newer;
}

// Returns four bytes, high byte first. 312345 becomes 00 03 30 39, split at the hundred thousands;
// 8123456 becomes 0F 7B F4 40, with its kind in front.
QByteArray SimCardBytes(int chipNr) {
    const TSICardFamily family = SimFamily(chipNr);
    if (family == TSICardFamily::Card5)
        return SIBytes(chipNr / 100000, 2) + SIBytes(chipNr % 100000, 2);
    return SIBytes(family == TSICardFamily::Newer ? KindOf(chipNr) : 0) + SIBytes(chipNr, 3);
}

QByteArray SimTimeBytes(const TStempelRec& punch) {
    // The length is given because the text contains zero bytes. Seconds() takes the two EE bytes
    // in the middle.
    if (punch.CodeZeit >= Zeit::Keine) return QByteArray("\0\xEE\xEE\0", 4);
    const int seconds = punch.CodeZeit / Zeit::Sekunde;
    // Bit 0 tells the half of the day and the bits above it the weekday: Tuesday 14:00 gives 05
    // and 7200 seconds. The fraction is rounded up, so that 1/100 s becomes 3/256 s and cutting
    // off on the way back gives 1/100 s again.
    return SIBytes((punch.CodeTag & 7) << 1 | seconds / 43200) + SIBytes(seconds % 43200, 2) +
           SIBytes((punch.CodeZeit % Zeit::Sekunde * 256 + 99) / 100);
}

QByteArray SimMemory(const TBaseControlCard& card) {
    QByteArray memory(8 * SIBlockSize, '\xEE');
    const TSICardFamily family = SimFamily(card.ChipNr);
    if (family == TSICardFamily::Card5) PutCard5(memory, card);
    if (family == TSICardFamily::Card6) PutCard6(memory, card);
    if (family == TSICardFamily::Newer) PutNewerCard(memory, card);
    return memory;
}
