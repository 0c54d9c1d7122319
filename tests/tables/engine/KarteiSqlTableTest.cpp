// A table created by SQL, read through TKarteiTable.
#include "EngineComponents.h"

#include "support/engine/Sql.h"
#include "tables/engine/KarteiTable.h"

class KarteiSqlTable : public EngineComponents {
protected:
    // The statement runs on the client's database handle, and Client and Table are given the same
    // Path(), so a table created here is the one that Table reads.
    void Run(const std::string& sql) { kartei::RunSql(*Client.Database->Handle(), sql); }

    TTestClient Client{Path()};
    TKarteiTable Table{Path(), "t"};
};

TEST_F(KarteiSqlTable, HasEveryType) {
    // The number is the expected Size(). It is the count of decimals for DECIMAL(9, 2), the
    // declared length for VARCHAR(512), a fixed 38 for GUID, and 0 where a type has no size.
    const std::tuple<std::string, TFieldType, int> types[] = {
        {"SMALLINT", ftSmallint, 0},
        {"WORD", ftWord, 0},
        {"INT", ftInteger, 0},
        {"INTEGER IDENTITY", ftAutoInc, 0},
        {"LARGEINT", ftLargeint, 0},
        {"DECIMAL(9, 2)", ftBCD, 2},
        {"FLOAT", ftFloat, 0},
        {"MONEY", ftCurrency, 0},
        {"CHAR(3)", ftFixedChar, 3},
        {"VARCHAR(512)", ftString, 512},
        {"GUID", ftGuid, 38},
        {"BYTES(4)", ftBytes, 4},
        {"VARBYTES(5)", ftVarBytes, 5},
        {"DATE", ftDate, 0},
        {"TIME", ftTime, 0},
        {"TIMESTAMP", ftDateTime, 0},
        {"BOOLEAN", ftBoolean, 0},
        {"BLOB", ftBlob, 0},
        {"MEMO", ftMemo, 0},
        {"GRAPHIC", ftGraphic, 0},
    };
    std::string columns;
    // A column is named after the number of its type, so a type may appear just once in the list,
    // or two columns would share a name.
    for (const auto& [word, type, size] : types)
        columns += ", c" + std::to_string(type) + " " + word;
    // substr(2) drops the ", " in front of the first column.
    Run("CREATE TABLE t (" + columns.substr(2) + ")");
    Table.FieldDefs().Update();
    for (const auto& [word, type, size] : types) {
        const TKarteiFieldDef& field = Table.FieldDefs().Find(QString("c%1").arg(type));
        EXPECT_EQ(std::pair(field.DataType(), field.Size()), std::pair(type, size)) << word;
    }
    // The statement gave no options, so these are the defaults, read while the table is closed.
    EXPECT_EQ(std::tuple(Table.LocaleID(), Table.UserMajorVersion(), Table.UserMinorVersion(),
                         Table.IndexPageSize(), Table.BlobBlockSize(), Table.LastAutoIncValue()),
              std::tuple(0, 1, 0, 4096, 512, 0));
    EXPECT_FALSE(Table.TextIndexStopWords().isEmpty());
}

TEST_F(KarteiSqlTable, HasEveryOption) {
    Run("CREATE TABLE t (Nr AUTOINC, Name VARCHAR(20) DESCRIPTION 'Runner' NOT NULL UNIQUE "
        "DEFAULT 'NN' MIN 'A' MAX 'ZZ' CHARCASE UPPER, Note MEMO COMPRESS 6, "
        "NOCASE PRIMARY KEY (Name DESC, Nr) COMPRESS FULL NOKEYSTATS "
        "TEXT INDEX (Name, Note) STOP WORDS 'DER DIE' SPACE CHARS ' ,' INCLUDE CHARS 'AN' "
        "DESCRIPTION 'Entries' INDEX PAGE SIZE 8192 BLOB BLOCK SIZE 1024 LOCALE CODE 1031 "
        "ENCRYPTED WITH 'secret' USER MAJOR VERSION 3 USER MINOR VERSION 2 LAST AUTOINC 100)");
    // The table is encrypted, so the session needs the password before Update() reads the
    // definitions.
    Session.AddPassword("secret");
    Table.FieldDefs().Update();
    const TKarteiFieldDef name = Table.FieldDefs().Find("Name");
    EXPECT_EQ(std::tuple(name.Description, name.Required, name.DefaultValue, name.MinValue,
                         name.MaxValue, name.CharCase),
              std::tuple("Runner", true, "NN", "A", "ZZ", fcUpperCase));
    EXPECT_EQ(Table.FieldDefs().Find("Note").Compression, 6);

    Table.IndexDefs().Update();
    // The primary key has no name in the statement and is found at position 0.
    const TKarteiIndexDef& key = Table.IndexDefs()[0];
    EXPECT_EQ(std::tuple(key.Fields, key.DescFields(), key.Compression, key.NoKeyStatistics),
              std::tuple("Name;Nr", "Name", icFull, true));
    // One descending field is enough for ixDescending, NOCASE gives ixCaseInsensitive, and a
    // primary key is also unique.
    EXPECT_EQ(key.Options(), ixPrimary | ixUnique | ixDescending | ixCaseInsensitive);
    // UNIQUE in the column definition created an index of its own, found under the column's name.
    EXPECT_EQ(Table.IndexDefs().Find("Name").Options(), ixUnique);

    EXPECT_EQ(std::tuple(Table.TextIndexFields(), Table.TextIndexStopWords().join(' '),
                         Table.TextIndexSpaceChars(), Table.TextIndexIncludeChars()),
              std::tuple("Name;Note", "DER DIE", " ,", "AN"));
    EXPECT_EQ(std::tuple(Table.Description(), Table.IndexPageSize(), Table.BlobBlockSize(),
                         Table.LocaleID(), Table.Password(), Table.UserMajorVersion(),
                         Table.UserMinorVersion()),
              std::tuple("Entries", 8192, 1024, 1031, "secret", 3, 2));
    Table.Open();
    Table.Append();
    Table.Post();
    // LAST AUTOINC 100 is the last number already used, so the new record gets 101. It can be
    // posted empty although Name is NOT NULL, because Name has a default within MIN and MAX.
    EXPECT_EQ(Table.LastAutoIncValue(), 101);
}
