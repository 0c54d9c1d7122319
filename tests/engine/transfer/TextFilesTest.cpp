/*
 * Checks the import and export of delimited text. A test imports a text into a new table and
 * compares either the exported lines or the line and column of the error. A failed import keeps
 * the records of the lines before the error, and a failed export keeps the earlier file.
 */
#include "Transfer.h"

namespace kartei {
namespace {

using namespace std::string_literals;

class TextFiles : public Transfer {
protected:
    TKarteiCursor& Runners(const std::string& name = "Teiln") {
        TestTable table;
        table.Field("Nr", dtInteger).Field("Name", dtString, 10).Field("Strecke", dtInteger);
        // Last() is Strecke here. Its default 1 appears where a line leaves the column out or
        // empty.
        table.Last().Default = std::string("1");
        return Make(name, table);
    }
};

TEST_F(TextFiles, EveryTypeComesBackInEveryFormat) {
    TKarteiCursor& source = Make("Quelle", AllTypes());
    EXPECT_EQ(Import(source, AllValues), 2);
    EXPECT_EQ(Export(source), AllValues);

    // The comma is both delimiter and decimal character, so numbers with decimals must be quoted.
    const TKarteiTextFormat german = {',', true, "dd.mm.yyyy", "hh:mm:ss.zzz", ','};
    EXPECT_THAT(Export(source, german), testing::HasSubstr(",\"1,5\",\"-12,34\","));
    const TKarteiTextFormat english = {'\t', false, "m/d/yyyy", "h:mm:ss am/pm", '.'};
    EXPECT_THAT(Export(source, english), testing::HasSubstr("\t2/28/1850\t11:59:58 pm\t"));
    for (const TKarteiTextFormat& format : {german, english, TKarteiTextFormat{.Delimiter = ':'}}) {
        // to_string turns the character into its number, such as 9 for the tab, which can stand in
        // a file name.
        TKarteiCursor& copy = Make("Kopie" + std::to_string(format.Delimiter), AllTypes());
        Import(copy, Export(source, format), format);
        EXPECT_EQ(Export(copy), AllValues) << format.Delimiter;
    }
}

TEST_F(TextFiles, ReadsQuotesBlanksEmptyColumnsAndHeaders) {
    TKarteiCursor& cursor = Runners();
    // Blanks before a quote are skipped, two quotes stand for one, and the empty line is not a
    // record. Inside an unquoted text a quote is an ordinary character.
    EXPECT_EQ(Import(cursor, "1,  'a,''b',\r\n\r\n2,x\"y,3"), 2);
    // Headings match without regard to case, and a column without a heading is skipped, here
    // "egal".
    EXPECT_EQ(Import(cursor, "name,,NR\r\nKurz,egal,5\r\n", {.Headers = true}), 1);
    EXPECT_EQ(Export(cursor), "1,\"a,'b\",1\r\n2,\"x\"\"y\",3\r\n5,\"Kurz\",1\r\n");
    EXPECT_EQ(EngineErrorOf([&] { Import(cursor, "Verein\r\n", {.Headers = true}); }),
              KARTEI_OUTOFRANGE);
    EXPECT_EQ(PlaceOfError([&] { Import(cursor, "\r\n1", {.Headers = true}); }),
              "1:2 No fields specified in import data");
}

TEST_F(TextFiles, AnErrorNamesItsPlaceAndKeepsTheLinesBefore) {
    const std::pair<std::string, std::string> cases[] = {
        {"2,'abc\r\n", "2:3 Expected ' but instead found 'ab"},
        {"2,\"", "2:3 Expected \" but instead found "},
        {"2\r3", "2:3 Expected \n but instead found 3"},
        {"2\r", "2:3 Missing \n"},
        {"2\n3", "2:2 Invalid expression \n found "},
        {"2,a, x", "2:6 Invalid expression x found "},
        {"2,'a'b", "2:6 Invalid expression b found "},
        {"2\0,a\r\n"s, "2:2 Invalid expression  found "},
        {"2,a,1,9", "2:7 Invalid number of fields"}};
    TKarteiCursor& cursor = Runners();
    int count = 0;
    for (const auto& bad : cases) {
        EXPECT_EQ(PlaceOfError([&] { Import(cursor, "1\r\n" + bad.first); }),
                  bad.second + " in import data");
        EXPECT_EQ(cursor.RecordCount(), ++count);
    }
}

TEST_F(TextFiles, TimestampBefore1899KeepsItsDayAndTime) {
    TKarteiCursor& cursor = Make("Tage", TestTable().Field("Wann", dtTimestamp));
    // A time counted from the wrong end of the day would come back as 16:59:59.
    Import(cursor, "1850-02-28 07:00:01");
    EXPECT_EQ(Export(cursor), "1850-02-28 07:00:01\r\n");
}

TEST_F(TextFiles, NumberThatTheFieldCannotHoldIsRefused) {
    TKarteiCursor& cursor =
        Make("Zahlen", TestTable().Field("Klein", dtSmallInt).Field("Wort", dtWord));
    // These numbers are one beyond the limits of their types; the limits themselves are accepted
    // below.
    for (const char* line : {"32768", "-32769", ",65536", ",-1"})
        EXPECT_EQ(EngineErrorOf([&] { Import(cursor, line); }), KARTEI_IMPORTERROR) << line;
    Import(cursor, "-32768,65535\r\n32767,0");
    EXPECT_EQ(Export(cursor), "-32768,65535\r\n32767,0\r\n");
}

TEST_F(TextFiles, RecordThatTheTableRefusesNamesItsLine) {
    TKarteiCursor& cursor = Make("Teiln", TestTable().Field("Nr", dtInteger).Primary({"Nr"}));
    EXPECT_EQ(PlaceOfError([&] { Import(cursor, "1\r\n\r\n2\r\n1\r\n3"); }), "4:0 ");
    EXPECT_EQ(EngineErrorOf([&] { Import(cursor, "1"); }), KARTEI_KEYVIOL);
    EXPECT_EQ(cursor.RecordCount(), 2);
}

TEST_F(TextFiles, LinesAreCountedAcrossChunksAndMayBeLongerThanOne) {
    TKarteiCursor& cursor = Runners();
    // The first line has 65535 bytes before its \r\n, so a border at 65536 falls between \r and
    // \n. The second line is longer than three times that size.
    const std::string text = "1," + std::string(65533, 'a') + "\r\n2," + std::string(200000, 'b');
    EXPECT_EQ(PlaceOfError([&] { Import(cursor, text + ",2\r\nx"); }),
              "3:1 Invalid expression x found  in import data");
    EXPECT_EQ(Export(cursor), "1,\"aaaaaaaaaa\",1\r\n2,\"bbbbbbbbbb\",2\r\n");
}

TEST_F(TextFiles, FailedExportLeavesTheOldFile) {
    TKarteiCursor& cursor = Make("Tage", TestTable().Field("Tag", dtDate));
    Import(cursor, "2024-01-02");
    Export(cursor);
    TestRecord record(cursor);
    cursor.AppendRecord(record.Set("Tag", -5));
    // Taken after AppendRecord, which changes the files of the table. The comparison would also
    // find a temporary file left behind.
    const auto before = FilesOfFolder(FDatabase.File(""));
    EXPECT_EQ(EngineErrorOf([&] { Export(cursor); }), KARTEI_EXPORTERROR);
    EXPECT_TRUE(FilesOfFolder(FDatabase.File("")) == before);
}

} // namespace
} // namespace kartei
