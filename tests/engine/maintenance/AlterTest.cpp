// Changes the fields, indexes and settings of tables.

#include "engine/maintenance/IndexCheck.h"
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <sstream>

namespace kartei {
namespace {

namespace fs = std::filesystem;

// Definitions means that the data file and the index pages stay as they were, Indexes that the
// pages differ, and Records that there is a new data file.
enum TWay { Definitions, Indexes, Records }; // what is rewritten

// A test usually calls Fill, changes the definition that Now returns, passes it to Alter, and
// reads the result with Values. The helpers close or remove their cursors, because Alter opens the
// table for exclusive use. Losses gather in FNotices unless a test gives a handler of its own.
class AlterTest : public testing::Test {
protected:
    using TNotice = std::pair<TDataLossCause, std::string>;

    static TestTable Teiln() {
        return TestTable()
            .Field("Nr", dtInteger)
            .Field("Name", dtString, 20)
            .Field("Notiz", dtBlob, 0, subMemo)
            .Field("Zeit", dtFloat)
            .Index("Name", {"Name"});
    }
    // Creates the table anew, so loops can call it in each round. Zeit is the index plus 0.75, so
    // the second record has Nr 2 and Zeit 1.75. The memo repeats the name, which lets tests
    // compare both with the same list. An empty name reads back as null.
    void Fill(const std::vector<std::string>& names) {
        FDatabase.Create("Teiln", Teiln());
        TKarteiCursor& cursor = FDatabase.Open("Teiln");
        for (std::size_t i = 0; i < names.size(); i++) {
            TestRecord record(cursor);
            record.Set("Nr", double(i + 1)).Set("Name", names[i]).Set("Zeit", i + 0.75);
            cursor.OpenBlob(3, record, bmReadWrite);
            cursor.PutBlob(3, record, 0, names[i].data(), static_cast<int>(names[i].size()));
            cursor.AppendRecord(record);
        }
        cursor.CloseCursor();
    }

    // Returns the table's present definition, to be changed and passed to Alter.
    TKarteiTableDefinition Now() {
        // Built from Teiln and not read from the table, so it is right only after Fill and before
        // the first change.
        TestTable table = Teiln();
        // With -1 the last automatic number goes on from what the table has.
        // AutomaticNumbersGoOnBehindTheHighest compares this with other values.
        table.Definition.LastAutoIncID = -1;
        return table.Definition;
    }
    void Alter(const TKarteiTableDefinition& definition, TKarteiDataLostEvent onDataLost = {}) {
        TKarteiCursor& cursor = FDatabase.NewCursor("Teiln");
        cursor.Exclusive = true;
        // The collecting handler leaves both flags alone, so the change goes on after a loss.
        // FNotices isn't emptied here; tests that expect losses in several rounds clear it
        // themselves.
        cursor.OnDataLost = onDataLost
                                ? onDataLost
                                : [&](TDataLossCause cause, const std::string& context, bool&,
                                      bool&) { FNotices.emplace_back(cause, context); };
        AlterTable(cursor, definition, true);
        FDatabase.Database().RemoveCursor(cursor);
    }
    // Returns the values of the field as texts, in the order of the primary index.
    std::vector<std::string> Values(const std::string& fieldName) {
        TKarteiCursor& cursor = FDatabase.Open("Teiln");
        // Position 0 is the primary index, and the secondary ones follow. Tests that just look at
        // values thus check these indexes too.
        for (int pos = 0; pos <= cursor.IndexCount(); pos++)
            EXPECT_TRUE(VerifyIndex(Working(cursor), pos, cursor.TotalRecordCount())) << pos;
        const TKarteiFieldDefinition field = cursor.GetFieldDefinitionByName(fieldName);
        std::vector<std::string> values;
        TestRecord record(cursor);
        while (cursor.GetNextRecord(record) == 0) {
            if (record.IsNull(fieldName)) {
                values.push_back("-");
            } else if (field.DataType == dtBlob) {
                // OpenBlob returns the length, from which the buffer gets its size.
                std::string text(cursor.OpenBlob(field.FieldNum, record, bmRead), 0);
                cursor.GetBlob(field.FieldNum, record, 0, text.data(), int(text.size()));
                cursor.FreeBlob(field.FieldNum, record);
                values.push_back(text);
            } else if (field.DataType == dtString) {
                values.push_back(record.Text(fieldName));
            } else {
                // A stream writes 1.0 as "1" and 0.75 as "0.75", so integer and float fields can
                // share their expected texts.
                std::ostringstream text;
                text << record.Number(fieldName);
                values.push_back(text.str());
            }
        }
        FDatabase.Database().RemoveCursor(cursor);
        return values;
    }
    std::map<std::string, std::string> Files() { return FilesOfFolder(FDatabase.File("")); }

    TestDatabase FDatabase;
    std::vector<TNotice> FNotices;
};

using TStrings = std::vector<std::string>;

TEST_F(AlterTest, RewritesOnlyWhatIsNecessary) {
    const struct {
        const char* What;
        std::function<void(TKarteiTableDefinition&)> Change;
        TWay Way;
    } cases[] = {
        {"nothing", [](auto&) {}, Definitions},
        {"description", [](auto& table) { table.Description = "Teilnehmer"; }, Definitions},
        {"version", [](auto& table) { table.UserMajorVersion = 12; }, Definitions},
        {"field name", [](auto& table) { table.Fields[1].FieldName = std::string("Name"); },
         Definitions},
        {"field description", [](auto& table) { table.Fields[0].Description = std::string("x"); },
         Definitions},
        {"index name",
         [](auto& table) { table.SecondaryIndexes[0].IndexName = std::string("NachName"); },
         Definitions},
        {"text index", [](auto& table) { table.TextIndex.KeyFields[0] = 2; }, Indexes},
        {"new index",
         [](auto& table) {
             // Index appends to the one that Teiln already has, so the new definition is element 1
             // of the list.
             table.SecondaryIndexes.push_back(
                 Teiln().Index("Zeit", {"Zeit"}, {.Unique = true}).Definition.SecondaryIndexes[1]);
         },
         Indexes},
        {"index direction",
         [](auto& table) { table.SecondaryIndexes[0].KeyDescendingFields[0] = true; }, Indexes},
        {"primary index",
         [](auto& table) {
             table.PrimaryIndex = Teiln().Primary({"Nr", "Name"}).Definition.PrimaryIndex;
         },
         Indexes},
        {"fewer indexes", [](auto& table) { table.SecondaryIndexes.clear(); }, Indexes},
        {"default", [](auto& table) { table.Fields[0].Default = std::string("5"); }, Records},
        {"automatic numbers", [](auto& table) { table.Fields[0].SubType = subAutoInc; }, Records},
        {"longer text", [](auto& table) { table.Fields[1].Length = 30; }, Records},
        {"page size", [](auto& table) { table.IndexPageSize = 8192; }, Records},
        {"locale", [](auto& table) { table.LocaleID = 0; }, Records},
        {"password",
         [](auto& table) {
             table.Encrypted = true;
             table.Password = "geheim";
         },
         Records},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.What);
        Fill({"Chur", "Aarau", "Bern"});
        TKarteiTableDefinition table = Now();
        one.Change(table);
        // Leaves out the file's header, so a change there alone still counts as Definitions.
        const std::string pages =
            ContentOfFile(FDatabase.File("Teiln.idx")).substr(IndexHeaderSize);
        // A second name for the data file shows whether the table still has the same file.
        fs::create_hard_link(FDatabase.File("Teiln.dat"), FDatabase.File("Datei"));
        Alter(table);
        // A rewritten table is a new file under the old name, while the link still leads to the
        // former one. This is asked first, because different index pages alone don't tell whether
        // the records were rewritten.
        const TWay way =
            !fs::equivalent(FDatabase.File("Datei"), FDatabase.File("Teiln.dat")) ? Records
            : ContentOfFile(FDatabase.File("Teiln.idx")).substr(IndexHeaderSize) != pages
                ? Indexes
                : Definitions;
        // The link has to go before the files are counted, and before the next round makes it
        // again.
        fs::remove(FDatabase.File("Datei"));
        EXPECT_EQ(way, one.Way);
        EXPECT_EQ(FNotices.size(), 0u);
        EXPECT_EQ(Files().size(), 4u);

        // The password case comes last, so the others run without a password in the session.
        if (table.Encrypted) FDatabase.Session().AddPassword("geheim");
        EXPECT_EQ(Values("Name"), (TStrings{"Chur", "Aarau", "Bern"}));
        EXPECT_EQ(Values("Notiz"), (TStrings{"Chur", "Aarau", "Bern"}));
        EXPECT_EQ(Values("Zeit"), (TStrings{"0.75", "1.75", "2.75"}));
        TKarteiCursor& cursor = FDatabase.Open("Teiln");
        EXPECT_EQ(cursor.Description(), table.Description);
        EXPECT_EQ(cursor.UserMajorVersion(), table.UserMajorVersion);
        EXPECT_EQ(cursor.IndexPageSize(), table.IndexPageSize);
        EXPECT_EQ(cursor.LocaleID(), table.LocaleID);
        EXPECT_EQ(cursor.Encrypted(), table.Encrypted);
        // A primary index without fields of its own lies on the record ID.
        EXPECT_EQ(cursor.AutoPrimaryIndex(), table.PrimaryIndex.KeyFields[0] == RecordIDFieldNum);
        ASSERT_EQ(cursor.IndexCount(), static_cast<int>(table.SecondaryIndexes.size()));
        for (int i = 1; i <= cursor.IndexCount(); i++)
            EXPECT_EQ(cursor.GetIndexDefinition(i).IndexName.Str(),
                      table.SecondaryIndexes[i - 1].IndexName.Str());
        EXPECT_EQ(+cursor.GetIndexDefinition(TextIndexPos).KeyFieldCount,
                  table.TextIndex.KeyFields[0] != 0);
        EXPECT_EQ(cursor.GetFieldDefinitionByPos(1).Description.Str(),
                  table.Fields[0].Description.Str());
        FDatabase.Database().RemoveCursor(cursor);
    }
}

// Changes the type of each field in turn, and compares the converted values.
TEST_F(AlterTest, ValuesThatFitAreKept) {
    // Has 15 characters: it just fits into length 15, and length 5 leaves "Sonne".
    const std::string longText = "Sonne und Regen";
    // Notices counts the records that lose something. 70000 is too large for dtSmallInt and
    // becomes null, as does text that isn't a number. As an integer, Zeit drops its fraction
    // without notice, but "0.75" cut to "0.7" counts. A memo isn't converted to a number, not even
    // "12", which gives three notices; the fourth record is null anyway and loses nothing.
    const struct {
        const char* Name;
        int DataType, Length, SubType;
        TStrings Expected;
        int Notices;
    } cases[] = {
        {"Name", dtString, 5, subNone, {"12", "Sonne", "70000", "-"}, 1},
        {"Name", dtInteger, 0, subNone, {"12", "-", "70000", "-"}, 1},
        {"Name", dtSmallInt, 0, subNone, {"12", "-", "-", "-"}, 2},
        {"Name", dtBlob, 0, subMemo, {"12", longText, "70000", "-"}, 0},
        {"Notiz", dtString, 15, subNone, {"12", longText, "70000", "-"}, 0},
        {"Notiz", dtString, 5, subNone, {"12", "Sonne", "70000", "-"}, 1},
        {"Notiz", dtInteger, 0, subNone, {"-", "-", "-", "-"}, 3},
        {"Notiz", dtBlob, 0, subGraphic, {"12", longText, "70000", "-"}, 0},
        {"Zeit", dtInteger, 0, subNone, {"0", "1", "2", "3"}, 0},
        {"Zeit", dtString, 3, subNone, {"0.7", "1.7", "2.7", "3.7"}, 4},
        {"Zeit", dtString, 10, subNone, {"0.75", "1.75", "2.75", "3.75"}, 0},
        {"Zeit", dtBlob, 0, subMemo, {"0.75", "1.75", "2.75", "3.75"}, 0},
        {"Nr", dtString, 10, subNone, {"1", "2", "3", "4"}, 0},
        {"Nr", dtFloat, 0, subNone, {"1", "2", "3", "4"}, 0},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(std::string(one.Name) + " " + std::to_string(one.DataType) + " " +
                     std::to_string(one.Length));
        Fill({"12", longText, "70000", ""});
        TKarteiTableDefinition table = Now();
        // Takes away the index on Name, as that field becomes a memo in one of the cases.
        table.SecondaryIndexes.clear();
        for (TKarteiFieldDefinition& field : table.Fields) {
            if (field.FieldName != one.Name) continue;
            field.DataType = static_cast<std::uint8_t>(one.DataType);
            field.Length = static_cast<std::uint16_t>(one.Length);
            field.SubType = static_cast<std::uint8_t>(one.SubType);
        }
        FNotices.clear();
        Alter(table);
        EXPECT_EQ(Values(one.Name), one.Expected);
        // Expects equal notices, one for each lost value, with the field name as context.
        EXPECT_EQ(FNotices, std::vector<TNotice>(one.Notices, {dlFieldConversion, one.Name}));
    }
}

TEST_F(AlterTest, FieldsAreFoundByTheirNumbers) {
    Fill({"Chur", "Aarau"});
    TKarteiTableDefinition table = Now();
    table.Fields[1].FieldName = std::string("Ort");
    // The positions change here, but FieldNum goes along, which tells AlterTable which old field
    // belongs to which new one.
    std::swap(table.Fields[0], table.Fields[1]);
    table.Fields.erase(table.Fields.begin() + 3); // deletes the field Zeit
    TKarteiFieldDefinition& added = table.Fields.emplace_back();
    // The old table has no field 9, so this one counts as new and gets its default in the existing
    // records.
    added.FieldNum = 9;
    added.FieldName = std::string("Land");
    added.DataType = dtString;
    added.Length = 3;
    added.Default = std::string("SUI");
    Alter(table);
    EXPECT_EQ(FNotices, (std::vector<TNotice>(2, {dlFieldDeletion, "Zeit"})));
    EXPECT_EQ(Values("Ort"), (TStrings{"Chur", "Aarau"}));
    EXPECT_EQ(Values("Nr"), (TStrings{"1", "2"}));
    EXPECT_EQ(Values("Notiz"), (TStrings{"Chur", "Aarau"}));
    EXPECT_EQ(Values("Land"), (TStrings{"SUI", "SUI"}));

    TKarteiCursor& cursor = FDatabase.Open("Teiln");
    // The numbers are given out anew by position, so field 9 is now 4.
    for (int i = 1; i <= 4; i++) EXPECT_EQ(+cursor.GetFieldDefinitionByPos(i).FieldNum, i);
    // The index still sorts the same field, though that is now called Ort.
    cursor.SetIndexName("Name");
    cursor.SetToBegin();
    TestRecord record(cursor);
    ASSERT_EQ(cursor.GetNextRecord(record), 0);
    EXPECT_EQ(record.Text("Ort"), "Aarau");
}

TEST_F(AlterTest, RecordsThatDontFitAreReported) {
    for (const bool isInPlace : {true, false}) {
        Fill({"Chur", "Aarau", "Chur", "", "Chur"});
        TKarteiTableDefinition table = Now();
        table.SecondaryIndexes[0] =
            Teiln().Index("Ort", {"Name"}, {.Unique = true}).Definition.SecondaryIndexes[1];
        // Records 3 and 5 repeat "Chur". A key violation names the index, a failed check the
        // field.
        std::vector<TNotice> expected(2, {dlKeyViolation, "Ort"});
        if (!isInPlace) {
            table.Fields[1].Required = true;
            // Record 4 has no name. The records are taken in order, so its notice comes between
            // those of 3 and 5.
            expected.insert(expected.begin() + 1, {dlValidityCheckFail, "Name"});
        }
        FNotices.clear();
        Alter(table);
        EXPECT_EQ(FNotices, expected);
        EXPECT_EQ(Values("Nr"), isInPlace ? (TStrings{"1", "2", "4"}) : (TStrings{"1", "2"}));
        EXPECT_EQ(Files().size(), 4u);
    }
}

TEST_F(AlterTest, DamagedTableLosesNothing) {
    Fill({"Chur", "Aarau"});
    {
        TKarteiCursor& cursor = FDatabase.Open("Teiln", 0, true);
        // Gives the second record the ID of the first one.
        TKarteiHeld<TKarteiRecord>(cursor.Data().GetRecord(nullptr, 2))->SetID(1);
        // The table must be free again before Alter opens it for exclusive use.
        FDatabase.Database().RemoveCursor(cursor);
    }
    TKarteiTableDefinition table = Now();
    // A longer text needs the records rewritten, and the primary index then meets the ID 1 twice.
    table.Fields[1].Length = 30;
    const auto before = Files();
    EXPECT_EQ(EngineErrorOf([&] { Alter(table); }), KARTEI_INDEXCORRUPT);
    // The folder's list of files is compared as well, so a leftover temporary file would show.
    EXPECT_TRUE(Files() == before);
}

TEST_F(AlterTest, StopLeavesTheOldFiles) {
    // Each change causes at least two losses, which the handler below needs. The unique index has
    // exactly two, from the second and third "Chur".
    const std::function<void(TKarteiTableDefinition&)> changes[] = {
        [](auto& table) { table.Fields.pop_back(); },
        [](auto& table) { table.Fields[1].Length = 3; },
        [](auto& table) { table.SecondaryIndexes[0].KeyUnique = true; },
    };
    for (const auto& change : changes) {
        Fill({"Chur", "Aarau", "Chur", "Bern", "Chur"});
        TKarteiTableDefinition table = Now();
        change(table);
        const auto before = Files();
        int asked = 0;
        Alter(table, [&](TDataLossCause, const std::string&, bool& proceed, bool&) {
            // Accepts the first loss and stops at the second. No further question may follow.
            proceed = ++asked < 2;
        });
        EXPECT_EQ(asked, 2);
        EXPECT_TRUE(Files() == before);
    }
}

TEST_F(AlterTest, AnswerHoldsForAllFurtherLosses) {
    Fill({"Chur", "Aarau", "Bern"});
    TKarteiTableDefinition table = Now();
    table.Fields.pop_back();
    int asked = 0;
    Alter(table, [&](TDataLossCause, const std::string&, bool&, bool& stopAsking) {
        asked++;
        // The other flag keeps its preset value, so the remaining two losses are accepted without
        // a question.
        stopAsking = true;
    });
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(Values("Nr"), (TStrings{"1", "2", "3"}));
}

TEST_F(AlterTest, AutomaticNumbersGoOnBehindTheHighest) {
    Fill({"Chur", "Aarau", "Bern"});
    {
        TKarteiCursor& cursor = FDatabase.Open("Teiln");
        TestRecord record(cursor);
        cursor.GetNextRecord(record);
        // Leaves record 1 without a number. As an automatic field it then gets 4, one above the
        // highest, 3.
        cursor.ModifyRecord(record.SetNull("Nr"));
        cursor.CloseCursor();
    }
    TKarteiTableDefinition table = Now();
    table.Fields[0].SubType = subAutoInc;
    Alter(table);
    EXPECT_EQ(Values("Nr"), (TStrings{"4", "2", "3"}));
    EXPECT_EQ(FDatabase.NewCursor("Teiln").LastAutoIncID(), 4);
    // A wanted number below the highest in use has no effect, and a higher one is taken over. 100
    // comes last, since each round starts from the table that the one before left.
    for (const auto& [wanted, expected] : {std::pair{-1, 4}, {1, 4}, {100, 100}}) {
        table.LastAutoIncID = wanted;
        Alter(table);
        EXPECT_EQ(FDatabase.NewCursor("Teiln").LastAutoIncID(), expected);
    }
}

} // namespace
} // namespace kartei
