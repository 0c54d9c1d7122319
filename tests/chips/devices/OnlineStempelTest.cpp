/*
 * Fixes the byte layout of the punch records, plain and encrypted, and their way back, because
 * other programs must be able to read the same bytes. Also checks how the list of pending punches
 * shrinks.
 */
#include "chips/punches/OnlineStempel.h"

#include "chips/punches/OnlineStempelRec.h"
#include "support/framework/Print.h"

#include <gtest/gtest.h>

TEST(PunchRecord, HasTheExpectedBytesPlainAndEncrypted) {
    const TOnlineStempelRec rec{"PC-ZIEL", OpTyp::Finish, 999, 123456, 6, 3612345};
    QByteArray bytes = rec.ToBytes();
    EXPECT_EQ(bytes.toHex(),
              "0750432d5a49454c0000000000000000000000000009e70340e2010006000000b91e3700");
    EncryptOnlineStempel(bytes);
    EXPECT_EQ(bytes.toHex(),
              "65a64e355d880f49fe995a3d16e204d41aa116912c5ede5a1a8d7fdd48a23eae9048247f");
    DecryptOnlineStempel(bytes);
    EXPECT_EQ(TOnlineStempelRec::FromBytes(bytes), rec);
}

TEST(PunchRecord, ExtendedRecordHasStartNumberAndLegInsteadOfTheDay) {
    const TOnlineStempelRecExt rec{"Büro", OpTyp::Control, 40000, -1, 258, 3, Zeit::Keine};
    // Skips the length byte and the 20-byte name. The code 40000 is 0x9c40 and appears as 40 9c,
    // low byte first, so it must be read back as unsigned.
    EXPECT_EQ(rec.ToBytes().mid(21).toHex(), "00409cffffffff02010300012a7515");
    EXPECT_EQ(TOnlineStempelRecExt::FromBytes(rec.ToBytes()), rec);
}

TEST(PunchRecord, CutsTheNameToItsField) {
    const TOnlineStempelRec rec{QString(30, 'x'), OpTyp::Start};
    QByteArray bytes = rec.ToBytes();
    // A length of 255 exceeds the field and must be limited to its 20 characters.
    bytes[0] = '\xFF';
    EXPECT_EQ(TOnlineStempelRec::FromBytes(bytes),
              (TOnlineStempelRec{QString(20, 'x'), OpTyp::Start}));
    EXPECT_EQ(TOnlineStempelRec::FromBytes("\x05PC").ChipNr, 0);
}

TEST(PunchList, RemovesOnlyTheDeliveredPunches) {
    TSIOnlineStempelList list;
    for (int chipNr = 1; chipNr <= 3; ++chipNr) list.Add(OpTyp::Control, 31, chipNr, 0, 0);
    list.ClearTempList(2);
    EXPECT_EQ(list.Items().at(0)->As<TBaseOnlineStempel>()->ChipNr, 3);
    // Asking for more than the one remaining punch empties the list.
    list.ClearTempList(5);
    EXPECT_EQ(list.GetLastItem(), nullptr);
}
