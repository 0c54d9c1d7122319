/*
 * Checks the one-line records in which columns, label fields, web servers and pictures are stored
 * in layout files. Most tests write an object, read the text into a fresh one and compare the two,
 * or read a fixed text and compare the values. Reading has to cope with separators inside texts,
 * with older spellings and with extreme numbers, and it returns false for a record with invalid
 * numbers.
 */
#include "platform/system/Secrets.h"
#include "reports/model/GrafikFeld.h"
#include "reports/model/LabelFeld.h"
#include "reports/model/RptLabelListe.h"
#include "reports/model/WebServer.h"

#include <gtest/gtest.h>

namespace {

// These texts contain the separators and quotes of the records themselves, and also outer blanks
// and umlauts, which a careless reader would cut off or split.
const char* const AwkwardTexts[] = {
    "",          ",a",    "x\",b", "\"", "\"quoted\"", "a;b", "Ergänzung für Läufer",
    "\"\",\"\"", "1,2,3", " x ",
};

// Differs from the plain Arial font in style and colour, so a lost font or a lost part of it is
// noticed.
TZNFont BoldFont() {
    TZNFont font = CreateArialFont();
    font.Bold = true;
    font.Color = Qt::red;
    return font;
}

} // namespace

TEST(StoredRecords, KeepTextsWithSpecialCharacters) {
    for (const char* text : AwkwardTexts) {
        for (const bool withFont : {false, true}) {
            TRptLabel column;
            column.OrgText = column.LabelText = text;
            column.FeldId = 5;
            column.ShowField = false;
            column.Breite = 300;
            column.Format = 2;
            if (withFont) column.Font = BoldFont();
            TRptLabel columnRead;
            EXPECT_TRUE(columnRead.ReadFromIniString(column.WriteToIniString())) << text;
            EXPECT_EQ(columnRead.OrgText, text);
            EXPECT_EQ(columnRead.LabelText, text);
            // Comparing the written texts also covers values without a check of their own, such as
            // the width 300 and the format 2.
            EXPECT_EQ(columnRead.WriteToIniString(), column.WriteToIniString());
            EXPECT_EQ(columnRead.Font, column.Font);

            // The field name is tested without quotes, while FixedText has to keep them. FeldId
            // stays at its default, because a field with an id such as 5 does not store its
            // FixedText.
            TLabelFeld feld{.Feldname = QString(text).remove('"'), .FixedText = text, .XPos = 5};
            if (withFont) feld.Font = BoldFont();
            TLabelFeld feldRead;
            EXPECT_TRUE(feldRead.ReadFromIniString(feld.WritetoIniString())) << text;
            EXPECT_EQ(feldRead, feld) << text;
        }

        const TWebServer server{text, text, text, text, true};
        TWebServer serverRead;
        EXPECT_TRUE(serverRead.ReadFromIniString(server.WritetoIniString()));
        EXPECT_EQ(serverRead, server) << text;

        const TGrafikFeld picture{QString(text) + ".jpg", 10, -2, 30, true};
        TGrafikFeld pictureRead;
        EXPECT_TRUE(pictureRead.ReadFromIniString(picture.WritetoIniString())) << text;
        EXPECT_EQ(pictureRead, picture) << text;
    }
}

TEST(StoredRecords, HugeColumnWidthsCauseNoOverflow) {
    TRptLabel column;
    EXPECT_TRUE(column.ReadFromIniString("\"Stnr\",\"\",5,1,2147483647,2147483647,0,"));
    TRptLabelListe columns;
    // Three widths of 2147483647 do not fit into an int, so adding them as stored would overflow.
    for (int i = 0; i < 3; ++i) columns.Add(column);
    EXPECT_GT(columns.GetPrinterGesamtBreite(), 0);
    columns.CalculateXPos();
    // Each width counts as 10'000 at most, which gives 3 * 10'000.
    EXPECT_EQ(columns.GetPrinterGesamtBreite(), 30'000);
}

TEST(StoredRecords, HugeFontsAndPicturesCauseNoOverflow) {
    TRptLabel column;
    EXPECT_TRUE(column.ReadFromIniString("\"Stnr\",\"\",5,1,0,120,0,ARIAL,2147483647,B,1,clRed,0"));
    EXPECT_EQ(column.Font->Size, 1000);
    TGrafikFeld picture;
    EXPECT_TRUE(picture.ReadFromIniString("Logo.bmp,-2147483648,20,2147483647,0,"));
    // Position and width are limited to 10'000 in either direction, while the 20 in between is
    // kept.
    EXPECT_EQ(picture, (TGrafikFeld{"Logo.bmp", -10'000, 20, 10'000, false}));
}

TEST(StoredRecords, ReadOlderFiles) {
    TRptLabel column;
    // Semicolons and commas may be mixed, and a blank before a number is skipped. The second text
    // is the user's caption and is displayed instead of the first.
    EXPECT_TRUE(column.ReadFromIniString("\"Stnr\",\"Nr\",5;1;0; 120;2;ARIAL,9,B,1,clRed,0"));
    EXPECT_EQ(column.GetDisplayText(), "Nr");
    EXPECT_EQ(column.Breite, 120);
    EXPECT_EQ(column.Font->Size, 9);

    TWebServer server;
    EXPECT_TRUE(server.ReadFromIniString("ftp.example.org;lists;hans;geheim;1;"));
    EXPECT_EQ(server, (TWebServer{"ftp.example.org", "lists", "hans", "geheim", true}));
    // An empty record leaves the server as it was, so hans remains. A short one such as "a;b"
    // replaces everything, and the missing values return to their defaults.
    EXPECT_TRUE(server.ReadFromIniString(""));
    EXPECT_EQ(server.Username, "hans");
    EXPECT_TRUE(server.ReadFromIniString("a;b"));
    EXPECT_EQ(server, (TWebServer{"a", "b"}));

    TGrafikFeld picture;
    // Backslashes in the path are converted to slashes.
    EXPECT_TRUE(picture.ReadFromIniString("C:\\Bilder\\Logo.bmp;10; 20 ,30,0,"));
    EXPECT_EQ(picture, (TGrafikFeld{"C:/Bilder/Logo.bmp", 10, 20, 30, false}));
}

TEST(StoredRecords, RejectInvalidNumbers) {
    // A word in place of a number makes the record invalid, and so does a picture record that ends
    // too early.
    EXPECT_FALSE(TRptLabel().ReadFromIniString("\"Stnr\",\"\",5,1,left,120,2,"));
    EXPECT_FALSE(TLabelFeld().ReadFromIniString("Text,\"Start\",0,5,x,60,1,"));
    EXPECT_FALSE(TGrafikFeld().ReadFromIniString("Logo.bmp,1,2,"));
}

TEST(StoredRecords, EncryptThePassword) {
    const TWebServer server{"host", "", "hans", "geheim"};
    EXPECT_FALSE(server.WritetoIniString().contains("geheim"));
    QString foreign = server.WritetoIniString();
    // Encrypted texts begin with the same five characters, which show where the password starts in
    // the record. The four characters behind them are overwritten, so decryption must fail.
    const qsizetype password = foreign.indexOf(ProtectSecret("x").left(5)) + 5;
    foreign.replace(password, 4, "0000"); // as if encrypted by another user
    TWebServer read;
    // A password that can't be decrypted becomes empty, but the record stays valid and the user
    // only loses this one value.
    EXPECT_TRUE(read.ReadFromIniString(foreign));
    EXPECT_EQ(read.Password, "");
    EXPECT_EQ(read.Username, "hans");
}

TEST(StoredRecords, OnlyFixedFieldsKeepTheirText) {
    // With a field id the text comes from the data, so the stored record has an empty text in
    // place of the x.
    const TLabelFeld name{.Feldname = "Name", .FixedText = "x", .FeldId = 5};
    EXPECT_TRUE(name.WritetoIniString().startsWith("Name,\"\",5,"));
}
