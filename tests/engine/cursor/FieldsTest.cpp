/*
 * Checks how a cursor converts single fields between the caller's values and a record buffer. Each
 * test creates the table "T" with the fields it needs, writes into a record in memory and reads
 * the result back, without appending the record. ComputedFields adds fields whose values come from
 * expressions: these are parsed and verified against the stored fields, handed to the cursor, and
 * then take part in its field mapping.
 */
#include "engine/cursor/FieldExpressions.h"
#include "engine/expression/ExprParser.h"
#include "engine/expression/ExprVerifier.h"
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

class Fields : public testing::Test {
protected:
    TKarteiCursor& Open(const TestTable& table) {
        FDatabase.Create("T", table);
        return FDatabase.Open("T");
    }
    TestDatabase FDatabase;
};

TEST_F(Fields, TextsAreCutTrimmedAndPutIntoTheirCase) {
    TestTable table;
    table.Field("Text", dtString, 10).Field("Fest", dtString, 10, subFixedChar);
    table.Field("Gross", dtString, 10);
    // Last() means the field added just before, here Gross, so it must be called before the next
    // Field().
    table.Last().CharCase = fcUpperCase;
    table.Field("Klein", dtString, 10);
    table.Last().CharCase = fcLowerCase;
    TKarteiCursor& cursor = Open(table);
    TestRecord record(cursor);
    const auto put = [&](int field, const char* text) {
        cursor.PutField(field, record, text);
        // Room for the ten characters of the longest field and the terminating zero.
        char stored[11];
        // GetField must report a value exactly when the text isn't empty. A text of blanks is
        // trimmed to nothing and therefore reads as Null.
        const bool hasValue = cursor.GetField(field, record, stored);
        EXPECT_EQ(hasValue, stored[0] != 0);
        return std::string(stored);
    };
    EXPECT_EQ(put(1, "Altdorf   "), "Altdorf");
    EXPECT_EQ(put(1, "Altdorf bei Nürnberg"), "Altdorf be");
    EXPECT_EQ(put(1, "   "), "");
    EXPECT_EQ(put(1, ""), "");
    // A field with subFixedChar keeps the trailing spaces that field 1 loses.
    EXPECT_EQ(put(2, "Altdorf   "), "Altdorf   ");
    EXPECT_EQ(put(3, "m\xFCller"), "M\xDCLLER");
    EXPECT_EQ(put(4, "M\xDCLLER"), "m\xFCller");
    // From here on, the ordinary text field keeps its trailing space too.
    cursor.SuppressFieldTrimming = true;
    EXPECT_EQ(put(1, "Ulm "), "Ulm ");
    cursor.PutField(1, record, nullptr);
    EXPECT_TRUE(record.IsNull("Text"));
    EXPECT_EQ(record.Text("Text"), "");
}

TEST_F(Fields, BooleansAreStoredAsOneAndFloatsUnchanged) {
    TKarteiCursor& cursor = Open(TestTable().Field("Ja", dtBoolean).Field("Zeit", dtFloat));
    TestRecord record(cursor);
    // Seven counts as true but isn't 1, so reading 1 shows that PutField converts the value
    // instead of copying it.
    const std::uint16_t seven = 7;
    std::uint16_t stored = 0;
    cursor.PutField(1, record, &seven);
    EXPECT_TRUE(cursor.GetField(1, record, &stored));
    EXPECT_EQ(stored, 1);

    const double time = 1.5;
    double value = 0;
    cursor.PutPhysicalField(2, record, &time);
    EXPECT_TRUE(cursor.GetPhysicalField(2, record, &value));
    EXPECT_EQ(value, 1.5);
    // A null pointer makes the field Null. Reading it then returns false and sets the value to 0,
    // so the 1.5 from before doesn't remain.
    cursor.PutPhysicalField(2, record, nullptr);
    EXPECT_FALSE(cursor.GetPhysicalField(2, record, &value));
    EXPECT_EQ(value, 0);
}

TEST_F(Fields, RecordIDCanOnlyBeRead) {
    TKarteiCursor& cursor = Open(TestTable().Field("Nr", dtInteger));
    TestRecord record(cursor);
    TKarteiRecordHeader header;
    header.ID = 12;
    cursor.SetRecordHeader(record, header);
    int id = 0;
    const int other = 99;
    // The write is ignored without an error: the ID stays at the 12 from the header and doesn't
    // become 99.
    cursor.PutPhysicalField(RecordIDFieldNum, record, &other);
    EXPECT_TRUE(cursor.GetField(RecordIDFieldNum, record, &id));
    EXPECT_EQ(id, 12);
}

TEST_F(Fields, AreFoundByPositionNumberAndName) {
    TKarteiCursor& cursor = Open(TestTable().Field("Nr", dtInteger).Field("Name", dtString, 9));
    EXPECT_EQ(cursor.GetFieldDefinitionByName("name").FieldName, "Name");
    EXPECT_EQ(cursor.GetPhysicalFieldDefinitionForFieldName("NR")->FieldName, "Nr");
    EXPECT_TRUE(cursor.FieldExists("NR"));
    EXPECT_FALSE(cursor.FieldExists("Ort"));
    // Fields are numbered from 1, which leaves 0 to say that there is no such field.
    EXPECT_EQ(cursor.GetPhysicalFieldNumber("Ort"), 0);
    // With two fields, 0 and 3 are the positions just outside the valid ones.
    for (const int wrong : {0, 3})
        EXPECT_EQ(EngineErrorOf([&] { cursor.GetFieldDefinitionByPos(wrong); }), KARTEI_OUTOFRANGE);
    EXPECT_EQ(EngineErrorOf([&] { cursor.GetPhysicalFieldDefinitionByNumber(3); }),
              KARTEI_OUTOFRANGE);
    // The exception is caught here, not by EngineErrorOf, because the names it carries are checked
    // as well.
    try {
        cursor.GetFieldDefinitionByName("Ort");
        ADD_FAILURE();
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.Names.FieldName, "Ort");
        EXPECT_EQ(e.Names.TableName, "T");
    }
}

class ComputedFields : public Fields {
protected:
    std::shared_ptr<TKarteiExprToken> Parse(const TKarteiCursor& cursor, const char* text) {
        TKarteiExprParser parser;
        parser.SetExpression(text, 1, 1);
        // The first token must be read before ParseExpression1 is called.
        parser.NextToken();
        TKarteiExprTokenPtr tree = parser.ParseExpression1(pmAllowExtPredicates);
        TKarteiExprVerifier verifier;
        // Gives each field token the number and type of the cursor's physical field with that
        // name. An expression can therefore name only fields that the open table has.
        verifier.OnVerifyField = [&](TKarteiExprToken& token) {
            const auto& field = cursor.GetPhysicalFieldDefinitionByName(token.FieldName);
            token.FieldNumber = field.FieldNum;
            token.SetType(field.DataType, field.SubType, field.DataSize);
            return true;
        };
        verifier.VerifyExpression(tree, true, true, false);
        return tree;
    }
};

TEST_F(ComputedFields, FollowTheFieldsTheyDependOn) {
    TestTable table;
    table.Field("Start", dtInteger).Field("Ziel", dtInteger).Field("Name", dtString, 20);
    table.Field("Notiz", dtBlob, 0, subMemo);
    TKarteiCursor& cursor = Open(table);

    std::vector<TKarteiFieldDefinition> fields = table.Definition.Fields;
    const auto add = [&](const char* name, int type, int length) {
        TKarteiFieldDefinition& field = fields.emplace_back();
        field.FieldNum = static_cast<std::uint16_t>(fields.size());
        field.FieldName = name;
        field.DataType = static_cast<std::uint8_t>(type);
        field.Length = static_cast<std::uint16_t>(length);
        field.ExpressionField = true;
        // The place of the field's expression in the list for SetFieldExpressions, counted from 1:
        // the first computed field is the fifth of all, and 5 - 4 = 1. A different number of
        // stored fields needs a different offset.
        field.ExpressionTokens = static_cast<std::int32_t>(fields.size() - 4);
    };
    add("Zeit", dtInteger, 0);
    add("Kurz", dtString, 3);
    add("Laenge", dtInteger, 0);
    SetFieldExpressions(cursor, {Parse(cursor, "Ziel - Start"), Parse(cursor, "UPPER(Name)"),
                                 Parse(cursor, "LENGTH(Notiz)")});
    const int stored = cursor.RecordSize();
    cursor.SetFieldMapping(fields);
    // A field takes a flag byte and its value: 1 + 4 bytes for an integer, 1 + 3 + 1 for a text of
    // three characters with its terminating zero.
    EXPECT_EQ(cursor.RecordSize(), stored + 5 + 5 + 5);

    // Allocated after SetFieldMapping, because the mapping makes the record longer. The zero bytes
    // make all fields Null at first.
    std::vector<std::uint8_t> record(cursor.RecordSize());
    const auto number = [&](int field) {
        int value = 0;
        return cursor.GetField(field, record.data(), &value) ? value : -1;
    };
    const int start = 100, ziel = 350;
    cursor.PutField(1, record.data(), &start);
    EXPECT_EQ(number(5), -1); // Null as long as one of the fields is Null
    cursor.PutField(2, record.data(), &ziel);
    EXPECT_EQ(number(5), 250);
    cursor.PutField(5, record.data(), &start); // has no effect on a computed field
    EXPECT_EQ(number(5), 250);

    cursor.PutField(3, record.data(), "Altdorf");
    // UPPER gives "ALTDORF", which the field's length of 3 cuts to "ALT".
    char text[4];
    EXPECT_TRUE(cursor.GetField(6, record.data(), text));
    EXPECT_STREQ(text, "ALT");

    // The blob must be open before PutBlob. LENGTH sees the 12 bytes at once, although the record
    // hasn't been saved, so number(7) is read before FreeBlob.
    cursor.OpenBlob(4, record.data(), bmReadWrite);
    cursor.PutBlob(4, record.data(), 0, "nachgemeldet", 12);
    EXPECT_EQ(number(7), 12);
    cursor.FreeBlob(4, record.data());
}

} // namespace
} // namespace kartei
