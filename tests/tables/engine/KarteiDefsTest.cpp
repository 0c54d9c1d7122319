/*
 * Checks that field and index definitions survive the way into a table and back. A test fills
 * Fields and Indexes, Create converts them with ToEngine and writes a table, and the returned
 * cursor supplies the engine's definitions, from which new TKarteiFieldDef and TKarteiIndexDef
 * objects are built for comparison. Other tests need no table and check the limits, searches and
 * error messages of the two lists. Fields must be complete before indexes are converted, because
 * indexes refer to fields by number.
 */
#include "EngineComponents.h"

#include "engine/maintenance/TableWork.h"
#include "tables/engine/KarteiIndexDefs.h"
#include "tables/memory/MemTable.h"

using namespace kartei;

class KarteiDefs : public EngineComponents {
protected:
    // Creates a table from the definitions, and returns a cursor that has read its file.
    TKarteiCursor& Create(const QString& databaseName = "Memory") {
        TKarteiDatabaseManager& database = *Session.OpenDatabase(databaseName).Handle();
        // The database owns the cursor, so the returned reference is valid only as long as the
        // database keeps it.
        TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
        cursor.SetTableName("Test");
        cursor.Exclusive = true;
        TKarteiTableDefinition definition;
        for (TKarteiFieldDef& def : Fields) {
            // Numbers the fields from 1 in their order. This must happen before the indexes are
            // converted below, which look up their fields in the same list.
            def.FieldNo = static_cast<int>(definition.Fields.size()) + 1;
            definition.Fields.push_back(def.ToEngine());
        }
        for (const TKarteiIndexDef& def : Indexes) {
            definition.SecondaryIndexes.push_back(def.ToEngine(Fields));
        }
        kartei::CreateTable(cursor, definition, true, true);
        return cursor;
    }

    // Both lists belong to this dataset, whose name \"Teiln\" introduces their error messages. It
    // must be declared before them.
    TMemTable Table{"Teiln"};
    TKarteiFieldDefs Fields{Table};
    TKarteiIndexDefs Indexes{Table};
};

TEST_F(KarteiDefs, FieldsOfEveryTypeComeBackFromTheTable) {
    const std::pair<TFieldType, int> types[] = {
        {ftString, 512}, {ftFixedChar, 1},  {ftGuid, 38},    {ftSmallint, 0}, {ftInteger, 0},
        {ftWord, 0},     {ftAutoInc, 0},    {ftLargeint, 0}, {ftFloat, 0},    {ftCurrency, 0},
        {ftBCD, 32},     {ftBoolean, 0},    {ftDate, 0},     {ftTime, 0},     {ftDateTime, 0},
        {ftBytes, 512},  {ftVarBytes, 512}, {ftMemo, 0},     {ftBlob, 0},     {ftGraphic, 0},
    };
    // The number of the type makes each name unique. Types with a variable size are used with a
    // size of their own, the others with 0.
    for (const auto& [type, size] : types) Fields.Add(QString("Feld%1").arg(type), type, size);
    const TKarteiCursor& table = Create();
    for (int i = 0; i < Fields.Count(); ++i) {
        // The engine counts positions from 1, the list from 0.
        const TKarteiFieldDef read(table.GetFieldDefinitionByPos(i + 1));
        EXPECT_EQ(read.Name, Fields[i].Name);
        EXPECT_EQ(read.FieldNo, i + 1);
        EXPECT_EQ(read.DataType(), Fields[i].DataType()) << read.Name.toStdString();
        EXPECT_EQ(read.Size(), Fields[i].Size()) << read.Name.toStdString();
    }
}

TEST_F(KarteiDefs, FieldAttributesComeBackFromTheTable) {
    Fields.Add("Größe", ftString, 20, true, "Häuser", "A", "Z", "Straße & Ort", fcUpperCase);
    Fields.Add("Bild", ftGraphic, 0, false, "", "", "", "", fcNoChange, 6);
    const TKarteiCursor& table = Create();
    const TKarteiFieldDef text(table.GetFieldDefinitionByPos(1));
    EXPECT_EQ(text.Name, "Größe");
    EXPECT_TRUE(text.Required);
    // Joins three attributes to check them at once: \"Häuser\", \"A\" and \"Z\".
    EXPECT_EQ(text.DefaultValue + text.MinValue + text.MaxValue, "HäuserAZ");
    EXPECT_EQ(text.Description, "Straße & Ort");
    EXPECT_EQ(text.CharCase, fcUpperCase);
    EXPECT_EQ(TKarteiFieldDef(table.GetFieldDefinitionByPos(2)).Compression, 6);
}

// Names are cut to 60 characters and descriptions to 100. The umlauts matter: in UTF-8 each takes
// two bytes, so a limit in bytes would leave fewer of them.
TEST_F(KarteiDefs, TextsAreCutByCharacters) {
    TKarteiFieldDef& def = Fields.Add(QString(70, QChar(u'ü')), ftString, 10);
    def.Description = QString(120, QChar(u'ß'));
    const TKarteiFieldDef cut(def.ToEngine());
    EXPECT_EQ(cut.Name, QString(60, QChar(u'ü')));
    EXPECT_EQ(cut.Description, QString(100, QChar(u'ß')));
}

TEST_F(KarteiDefs, FieldsOfInvalidSizeAreRejected) {
    struct TSizeCase {
        TFieldType DataType;
        int Size;
        bool IsValid;
    };
    // The limits are 512 for strings and 32 for BCD, and types without a variable size accept no
    // size at all. 65537 would become 1 if it were cut to 16 bits before the check.
    const TSizeCase cases[] = {
        {ftString, 0, true},      {ftString, 512, true}, {ftString, 513, false},
        {ftString, 65537, false}, {ftBytes, -1, false},  {ftBCD, 32, true},
        {ftBCD, 33, false},       {ftInteger, 4, false}, {ftMemo, 1, false},
    };
    for (const TSizeCase& c : cases) {
        EXPECT_EQ(ErrorOf([&] { Fields.Add("Feld", c.DataType, c.Size); }),
                  c.IsValid ? "" : "Ungültige Feldgröße")
            << c.DataType << " " << c.Size;
    }
    // Only the three valid cases were added, so a rejected field leaves no trace in the list. They
    // all have the same name, which Add permits.
    EXPECT_EQ(Fields.Count(), 3);
    // This was the string of size 512. The new type brings its usual size of 20 and replaces the
    // old one.
    Fields[1].SetDataTypeAndUsualSize(ftFixedChar);
    EXPECT_EQ(Fields[1].Size(), 20);
}

TEST_F(KarteiDefs, FieldsNeedANameAndAreFoundByIt) {
    EXPECT_EQ(ErrorOf([&] { Fields.Add("", ftInteger); }), "Teiln: Feldname fehlt");
    Fields.Add("Name", ftString, 20);
    // Inserted before \"Name\", so \"Nr\" must now be at position 0. The search ignores case.
    Fields.Insert(0, TKarteiFieldDef(TFieldDef{"Nr", ftInteger}));
    EXPECT_EQ(&Fields.Find("NR"), &Fields[0]);
    EXPECT_EQ(ErrorOf([&] { Fields.Find("Ort"); }), "Teiln: Das Feld 'Ort' wurde nicht gefunden");
}

TEST_F(KarteiDefs, IndexesComeBackFromTheTable) {
    for (const char* name : {"Nr", "Name", "Vorname"}) Fields.Add(name, ftString, 20);
    Indexes.Add("A", "Name;Nr", ixUnique | ixCaseInsensitive, "nr", icFull, true);
    Indexes.Add("B", "Vorname;RecordID", ixDescending);
    const TKarteiCursor& table = Create();
    // The list now differs from the table: field 1 has a new name, and a copy of field 3 stands in
    // front. Index A still refers to the fields 2 and 1, which gives \"Name;Nummer\".
    Fields[0].Name = "Nummer";
    Fields.Insert(0, Fields[2]); // fields are identified by their numbers, not by their positions
    const TKarteiIndexDef a(table.GetIndexDefinition(1), 1, Fields);
    EXPECT_EQ(a.Name, "A");
    EXPECT_EQ(a.Fields, "Name;Nummer");
    EXPECT_EQ(a.DescFields(), "Nummer");
    // ixDescending was not given for A. It is set on reading because one of the fields is
    // descending.
    EXPECT_EQ(a.Options(), ixUnique | ixCaseInsensitive | ixDescending);
    EXPECT_EQ(a.Compression, icFull);
    EXPECT_TRUE(a.NoKeyStatistics);
    const TKarteiIndexDef b(table.GetIndexDefinition(2), 2, Fields);
    // With ixDescending and no list of descending fields, all fields of the index are descending.
    EXPECT_EQ(b.DescFields(), "Vorname;RecordID");
    // Index 0 is the primary index. None was defined, so the table has one on RecordID.
    const TKarteiIndexDef primary(table.GetIndexDefinition(0), 0, Fields);
    EXPECT_EQ(primary.Fields, "RecordID");
    EXPECT_EQ(primary.Options(), ixPrimary | ixUnique);
}

TEST_F(KarteiDefs, IndexesAreFoundByTheirFields) {
    int updates = 0;
    // The list is filled on demand: the first search calls this handler, and the later ones use
    // the result, so the count stays 1.
    Indexes.OnUpdate = [&] {
        ++updates;
        Indexes.Add("", "Nr", ixPrimary);
        Indexes.Add("X", "NameX");
        Indexes.Add("Lang", "Name;Vorname", ixCaseInsensitive);
        Indexes.Add("Kurz", "Name");
    };
    const auto find = [&](const char* fields, bool caseInsensitive) {
        const TKarteiIndexDef* def = Indexes.GetIndexForFields(fields, caseInsensitive);
        return def ? def->Name : QString("-");
    };
    // \"X\" doesn't fit, since whole field names are compared, and \"Lang\" ignores case, which
    // leaves \"Kurz\". The next search wants an index that ignores case and gets \"Lang\", whose
    // first field is enough.
    EXPECT_EQ(find("name", false), "Kurz");
    EXPECT_EQ(find("Name", true), "Lang");
    EXPECT_EQ(find("Nam", false), "-");
    EXPECT_EQ(updates, 1);
    EXPECT_EQ(ErrorOf([&] { Indexes.FindIndexForFields("Ort"); }),
              "Teiln: Kein Index für die Felder 'Ort' vorhanden");
    EXPECT_EQ(ErrorOf([&] { Indexes.Add("KURZ", "Nr"); }), "Teiln: Doppelter Indexname 'KURZ'");
    // Add accepts an index on an unknown field. The error comes only when the index is converted
    // for the engine.
    EXPECT_EQ(ErrorOf([&] { Indexes.Add("Ort", "Ort").ToEngine(Fields); }),
              "Teiln: Das Feld 'Ort' wurde nicht gefunden");
}
