/*
 * Checks which table definitions are accepted, which values are filled in or computed for them,
 * and when a changed index needs new keys. The tests of limits and rules start from a valid
 * definition, apply one change through a lambda and compare the error code, so that the code can
 * be traced to this change. The others call the functions directly and look at sizes, offsets and
 * field numbers. Verification needs a cursor but no table on disk; the last two tests create one.
 */
#include "engine/cursor/TableStructure.h"
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

class Structure : public testing::Test {
protected:
    // Returns the error code of a table with this change, or 0 if it is accepted.
    template <class TChange>
    int ErrorOf(TChange change) {
        // Each call starts with a new definition, so that changes don't add up. Fields[0] to
        // Fields[2] have the numbers 1 to 3, and SecondaryIndexes[0] is "Nr".
        TestTable table;
        table.Field("Nr", dtInteger).Field("Name", dtString, 20).Field("Notiz", dtBlob, 0, subMemo);
        table.Index("Nr", {"Nr"}).Index("Name", {"Name"});
        change(table.Definition);
        return EngineErrorOf([&] { VerifyTableParams(FCursor, table.Definition, false); });
    }
    int FieldErrorOf(int dataType, int length, int subType = subNone) {
        return ErrorOf([&](TKarteiTableDefinition& table) {
            TKarteiFieldDefinition& field = table.Fields.emplace_back();
            field.FieldNum = 9;
            field.FieldName = "Neu";
            field.DataType = static_cast<std::uint8_t>(dataType);
            field.SubType = static_cast<std::uint8_t>(subType);
            field.Length = static_cast<std::uint16_t>(length);
        });
    }

    TestDatabase FDatabase;
    TKarteiCursor& FCursor = FDatabase.NewCursor("T");
};

TEST_F(Structure, TableLimits) {
    using TTable = TKarteiTableDefinition;
    EXPECT_EQ(ErrorOf([](TTable&) {}), 0);
    EXPECT_EQ(ErrorOf([](TTable& t) { t.Encrypted = true, t.Password = "  "; }),
              KARTEI_INVALIDPASSWORD);
    EXPECT_EQ(ErrorOf([](TTable& t) { t.LocaleID = 99999; }), KARTEI_CANNOTLOADLDDRV);
    EXPECT_EQ(ErrorOf([](TTable& t) { t.Fields.clear(); }), KARTEI_FLDLIMIT);
    // The added fields are all alike, and a repeated name or number would give a different code.
    // The limit must therefore be checked before the fields themselves. The same goes for the 31
    // indexes below.
    EXPECT_EQ(ErrorOf([](TTable& t) { t.Fields.resize(1025); }), KARTEI_FLDLIMIT);
    EXPECT_EQ(ErrorOf([](TTable& t) { t.IndexPageSize = 512; }), KARTEI_INDEXLIMIT);
    EXPECT_EQ(ErrorOf([](TTable& t) { t.SecondaryIndexes.resize(31); }), KARTEI_INDEXLIMIT);
    EXPECT_EQ(ErrorOf([](TTable& t) { t.BlobBlockSize = 32; }), KARTEI_BLOBLIMIT);
}

TEST_F(Structure, FieldRules) {
    // Renames the first field while the second is still called "Name". " NAME" is therefore
    // refused as a duplicate: spaces around a name and the case of its letters don't count.
    const auto withName = [&](const char* name) {
        return ErrorOf([&](TKarteiTableDefinition& t) { t.Fields[0].FieldName = name; });
    };
    // The last name is in two parts because "b" is a hexadecimal digit and would otherwise become
    // part of the escape sequence.
    for (const char* name : {"  Nummer ", "_Nr",
                             "\xDC"
                             "bung"})
        EXPECT_EQ(withName(name), 0) << name;
    for (const char* name : {"", "recordid", "RecordHash", "1Nr", " NAME"})
        EXPECT_EQ(withName(name), KARTEI_INVALIDFIELDNAME) << name;

    EXPECT_EQ(FieldErrorOf(dtUnknown, 0), KARTEI_INVALIDFLDTYPE);
    EXPECT_EQ(FieldErrorOf(99, 0), KARTEI_INVALIDFLDTYPE);
    for (const int type : {dtString, dtBytes, dtVarBytes}) {
        EXPECT_EQ(FieldErrorOf(type, 0), KARTEI_INVALIDFLDTYPE);
        EXPECT_EQ(FieldErrorOf(type, 512), 0);
        EXPECT_EQ(FieldErrorOf(type, 513), KARTEI_INVALIDFLDTYPE);
    }
    EXPECT_EQ(FieldErrorOf(dtString, 257, subWideChar), KARTEI_INVALIDFLDTYPE);

    const auto change = [&](int field, auto set) {
        return ErrorOf([&](TKarteiTableDefinition& t) { set(t.Fields[field]); });
    };
    using TField = TKarteiFieldDefinition;
    EXPECT_EQ(change(0, [](TField& f) { f.FieldNum = 2; }), KARTEI_INVALIDFLDTYPE);
    EXPECT_EQ(change(0, [](TField& f) { f.Default = "abc"; }), KARTEI_INVALIDVCHKSTRUCT);
    EXPECT_EQ(change(0, [](TField& f) { f.Minimum = "1.5"; }), KARTEI_INVALIDVCHKSTRUCT);
    EXPECT_EQ(change(2, [](TField& f) { f.Maximum = "x"; }), KARTEI_INVALIDVCHKSTRUCT);
    EXPECT_EQ(change(2, [](TField& f) { f.Compression = 9; }), 0);
    EXPECT_EQ(change(2, [](TField& f) { f.Compression = 10; }), KARTEI_INVALIDFLDTYPE);
    EXPECT_EQ(change(1, [](TField& f) { f.Compression = 1; }), KARTEI_INVALIDFLDTYPE);
    EXPECT_EQ(change(1, [](TField& f) { f.ExpressionField = true; }), KARTEI_INVALIDFLDTYPE);
}

TEST_F(Structure, IndexRules) {
    // KeyFields holds field numbers, and 0 ends the list. Below, 7 is no field of the table, 3 is
    // the memo, which can't be part of such a key, and a 0 at the start leaves no key at all.
    const auto change = [&](auto set) {
        return ErrorOf([&](TKarteiTableDefinition& t) { set(t.SecondaryIndexes[0]); });
    };
    using TIndex = TKarteiIndexDefinition;
    EXPECT_EQ(change([](TIndex& i) { i.IndexName = "9"; }), KARTEI_INVALIDINDEXNAME);
    // This is the name of the second index, apart from case and the space.
    EXPECT_EQ(change([](TIndex& i) { i.IndexName = "name "; }), KARTEI_INDEXEXISTS);
    EXPECT_EQ(change([](TIndex& i) { i.KeyFields[0] = 7; }), KARTEI_INVALIDIDXDESC);
    // There must be no gap between the fields.
    EXPECT_EQ(change([](TIndex& i) { i.KeyFields[2] = 2; }), KARTEI_INVALIDIDXDESC);
    EXPECT_EQ(change([](TIndex& i) { i.KeyFields[1] = 3; }), KARTEI_SEARCHCOLREQD);
    EXPECT_EQ(change([](TIndex& i) { i.KeyFields[0] = 0; }), KARTEI_INVALIDKEY);
    EXPECT_EQ(ErrorOf([](TKarteiTableDefinition& t) { t.TextIndex.KeyFields[0] = 1; }),
              KARTEI_SEARCHCOLREQD);
    EXPECT_EQ(ErrorOf([](TKarteiTableDefinition& t) { t.TextIndex.KeyFields[0] = 3; }), 0);

    // A key may use a third of a page: 337 bytes here, including its null flag.
    const auto keyOf = [&](int length) {
        return ErrorOf([&](TKarteiTableDefinition& t) {
            t.IndexPageSize = 1024;
            t.Fields[1].Length = static_cast<std::uint16_t>(length);
        });
    };
    // 335 characters, the ending zero and the null flag make 337 bytes. The record ID adds 4 bytes
    // as the index is not unique: 341, which is 1024 / 3 rounded down. One more character is too
    // much.
    EXPECT_EQ(keyOf(335), 0);
    EXPECT_EQ(keyOf(336), KARTEI_INVALIDKEY);
}

TEST_F(Structure, MissingSettingsGetDefaultValues) {
    TKarteiTableDefinition table;
    table.Fields.resize(2);
    table.Fields[0].FieldNum = 1;
    table.Fields[0].FieldName = " Nr ";
    table.Fields[0].DataType = dtInteger;
    table.Fields[0].Length = 77;
    table.Fields[1].FieldNum = 2;
    table.Fields[1].FieldName = "Name";
    table.Fields[1].DataType = dtString;
    table.Fields[1].Length = 20;
    table.PrimaryIndex = {};
    table.SecondaryIndexes.resize(1);
    table.SecondaryIndexes[0].IndexName = "Nr";
    table.SecondaryIndexes[0].KeyFields[0] = 1;
    VerifyTableParams(FCursor, table, false);

    EXPECT_EQ(table.Fields[0].FieldName, "Nr");
    // An integer has a fixed size, so the length of 77 is cleared. The plus makes an int of the
    // member, so that it is printed as a number whatever its type.
    EXPECT_EQ(+table.Fields[0].Length, 0);
    EXPECT_EQ(+table.Fields[0].Offset, 25);
    // The first field takes 5 bytes from 25 on: its null flag and 4 bytes for the integer.
    EXPECT_EQ(+table.Fields[1].Offset, 30);
    EXPECT_EQ(+table.Fields[1].DataSize, 21);
    EXPECT_EQ(+table.PrimaryIndex.KeyFields[0], RecordIDFieldNum);
    // A null flag and the 4 bytes of the record ID. An index that is not unique appends the ID to
    // its fields, hence 5 + 4 = 9 for "Nr" below.
    EXPECT_EQ(+table.PrimaryIndex.KeySize, 5);
    EXPECT_TRUE(table.PrimaryIndex.KeyUnique);
    EXPECT_EQ(+table.SecondaryIndexes[0].KeySize, 9);
    EXPECT_EQ(+table.SecondaryIndexes[0].KeyFieldCount, 1);
}

TEST_F(Structure, PageSizeFollowsTheLargestKey) {
    // The ending zero and the null flag take 2 of the key bytes. The expected sizes leave room for
    // 16 keys on a page: 16 * 256 = 4096 still fits the smallest page here, while 16 * 257 = 4112
    // needs the next power of two.
    const auto pageSize = [](int keyBytes) { // the key of a unique index
        TestTable table;
        table.Field("Text", dtString, keyBytes - 2).Index("I", {"Text"}, {.Unique = true});
        return GetMaxPageSize(table.Definition);
    };
    EXPECT_EQ(pageSize(256), 4096);
    EXPECT_EQ(pageSize(257), 8192);
    EXPECT_EQ(pageSize(512), 8192);
    EXPECT_EQ(pageSize(513), 16384);
}

TEST_F(Structure, ChangesThatNeedNewKeys) {
    TestTable table;
    table.Field("Nr", dtInteger).Field("Name", dtString, 20).Index("I", {"Nr", "Name"});
    FDatabase.Create("T", table);
    FCursor.OpenCursor();
    const TKarteiIndexDefinition index = FCursor.GetIndexDefinition(1);
    const auto changed = [&](auto change) {
        TKarteiIndexDefinition newIndex = index;
        std::vector<TKarteiFieldDefinition> fields = table.Definition.Fields;
        change(newIndex, fields);
        return IndexDefinitionChanged(FCursor, index, newIndex, fields);
    };
    // Names don't appear in the keys, so a new name for the index or a field leaves them valid.
    // Order, case rules and the stored case of the text do affect them.
    EXPECT_FALSE(changed([](auto& i, auto&) { i.IndexName = "J"; }));
    EXPECT_FALSE(changed([](auto&, auto& fields) { fields[0].FieldName = "Nummer"; }));
    EXPECT_TRUE(changed([](auto& i, auto&) { i.KeyDescendingFields[1] = true; }));
    EXPECT_TRUE(changed([](auto& i, auto&) { i.KeyCaseInsensitive = true; }));
    EXPECT_TRUE(changed([](auto&, auto& fields) { fields[1].CharCase = fcUpperCase; }));
    EXPECT_EQ(EngineErrorOf([&] { changed([](auto&, auto& fields) { fields.clear(); }); }),
              KARTEI_OUTOFRANGE);
}

TEST_F(Structure, RenumberedFieldsTakeTheirIndexesAlong) {
    TestTable table;
    table.Field("Nr", dtInteger).Field("Name", dtString, 20);
    // The new number of "Nr" is the old number of "Name": 5 becomes 1 and 1 becomes 2. If the
    // numbers were replaced one after the other in the same key, "Nr" would be changed twice and
    // end as 2.
    table.Definition.Fields[0].FieldNum = 5;
    table.Definition.Fields[1].FieldNum = 1;
    table.Index("I", {"Nr", "Name"});
    TKarteiCursor& cursor = FDatabase.NewCursor("T", 0);
    cursor.Exclusive = cursor.AlteringStructure = true;
    CreateTable(cursor, table.Definition, false, true);
    RenumberFields(cursor);
    EXPECT_EQ(+cursor.GetIndexDefinition(1).KeyFields[0], 1);
    EXPECT_EQ(+cursor.GetIndexDefinition(1).KeyFields[1], 2);
    // The record ID is no ordinary field, so its number must not be changed.
    EXPECT_EQ(+cursor.GetIndexDefinition(0).KeyFields[0], RecordIDFieldNum);
    EXPECT_EQ(+cursor.GetPhysicalFieldDefinitionByNumber(1).FieldPos, 1);
    // 5 bytes for "Nr", 22 for "Name" (null flag, 20 characters, ending zero) and 4 for the record
    // ID.
    EXPECT_EQ(cursor.Keys(1).KeySize(), 5 + 22 + 4);
}

} // namespace
} // namespace kartei
