// A temporary data folder, short definitions of tables, and records whose fields are accessed by
// name.
//
//     TestDatabase db;
//     db.Create("Teiln", TestTable().Field("Nr", dtInteger).Field("Name", dtString, 20)
//                                   .Index("Name", {"Name"}));
//     TKarteiCursor& cursor = db.Open("Teiln");
//     TestRecord record(cursor);
//     record.Set("Nr", 5).Set("Name", "Altdorf");
//
// A second session works like another PC in the same folder. With ThroughServer, all sessions are
// clients of a server that owns the folder.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/maintenance/TableWork.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/session/EngineManager.h"
#include "engine/support/FieldValues.h"
#include "support/engine/EngineErrorOf.h"
#include "support/engine/TempFolder.h"

#include <cstring>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

// Builds a definition by chained calls. Fields come first, because Index() and Primary() look up
// their names among the fields defined so far.
class TestTable {
public:
    TKarteiTableDefinition Definition;

    explicit TestTable(int localeID = 1031, int indexPageSize = 4096) {
        Definition.LocaleID = localeID;
        Definition.IndexPageSize = indexPageSize;
    }

    TestTable& Field(std::string_view name, int dataType, int length = 0, int subType = subNone,
                     int decimals = 0) {
        TKarteiFieldDefinition field;
        // Field numbers start at 1, in the order of the calls.
        field.FieldNum = static_cast<std::uint16_t>(Definition.Fields.size() + 1);
        field.FieldName = name;
        field.DataType = static_cast<std::uint8_t>(dataType);
        field.SubType = static_cast<std::uint8_t>(subType);
        field.Length = static_cast<std::uint16_t>(length);
        field.Decimals = static_cast<std::uint8_t>(decimals);
        // Has to run before the offsets are advanced, as it determines DataSize.
        ComputeDataSize(field);
        ComputeDataDecimals(field);
        field.Offset = static_cast<std::uint16_t>(FOffset);
        // The extra byte is the null flag in front of each value. A field at offset 100 with a
        // DataSize of 4 occupies 100 to 104, so the next one starts at 105.
        FOffset += field.DataSize + 1;
        Definition.Fields.push_back(field);
        return *this;
    }
    // Gives access to properties that Field() can't set: Last().Required = true;
    TKarteiFieldDefinition& Last() { return Definition.Fields.back(); }

    struct TKind {
        bool Unique = false;
        bool CaseInsensitive = false;
        bool Descending = false; // applies to all fields
        int Compression = icNone;
        bool NoKeyStatistics = false;
    };
    TestTable& Index(std::string_view name, std::initializer_list<std::string_view> fields,
                     const TKind& kind) {
        Definition.SecondaryIndexes.push_back(MakeIndex(name, fields, kind));
        return *this;
    }
    // A separate overload, because GCC and Clang reject {} as a default argument here: it would
    // need the member initializers of TKind before TestTable is complete. Within a function body
    // they are available.
    TestTable& Index(std::string_view name, std::initializer_list<std::string_view> fields) {
        return Index(name, fields, {});
    }
    TestTable& Primary(std::initializer_list<std::string_view> fields) {
        Definition.PrimaryIndex = MakeIndex("", fields, {.Unique = true});
        return *this;
    }

private:
    TKarteiIndexDefinition MakeIndex(std::string_view name,
                                     std::initializer_list<std::string_view> fields,
                                     const TKind& kind) const {
        TKarteiIndexDefinition index;
        index.IndexName = name;
        index.KeyUnique = kind.Unique;
        index.KeyCaseInsensitive = kind.CaseInsensitive;
        index.KeyDescending = kind.Descending;
        index.KeyCompressionType = static_cast<std::uint8_t>(kind.Compression);
        index.NoKeyStatistics = kind.NoKeyStatistics;
        // Keys that may repeat take 4 more bytes than unique ones. With one field whose
        // KeyDataSize is 4, a unique key has 4 + 1 = 5 bytes, any other 4 + 5 = 9.
        int size = kind.Unique ? 0 : 4;
        for (std::string_view fieldName : fields) {
            for (const TKarteiFieldDefinition& field : Definition.Fields) {
                if (field.FieldName != fieldName) continue;
                size += KeyDataSize(field) + 1;
                index.KeyDescendingFields[index.KeyFieldCount] = kind.Descending;
                // Advances the count only here, since the line above fills the same slot of the
                // parallel array.
                index.KeyFields[index.KeyFieldCount++] = field.FieldNum;
            }
        }
        index.KeySize = static_cast<std::uint16_t>(size);
        return index;
    }

    int FOffset = RecordHeaderSize;
};

// Makes the engine a server with the folder as database "WK". StartSession() logs in as
// administrator.
class TestClients {
public:
    TestClients(TKarteiEngineManager& server, const std::string& folder,
                const std::string& privateFolder);
    ~TestClients();
    TKarteiSessionManager& StartSession();

private:
    // Only a reference: the server must outlive this object. TestDatabase therefore destroys its
    // clients before it resets the engine.
    TKarteiEngineManager& FServer;
    // Declared before FEngine and so destroyed after it; the folder exists as long as the client
    // engine does.
    TTempFolder FConfigFolder;
    TKarteiEngineManager FEngine;
};

// Returns the cursor that has the table's files open, here or on the server. Use it only between
// two requests.
TKarteiCursor& Working(TKarteiCursor& cursor);

// Owns the folders, the engine and the sessions of a test. Sessions and databases are opened on
// first use, so a test can simply name a session number. After construction, FClients alone tells
// whether the calls go through a server.
class TestDatabase {
public:
    // Read by the constructor, so a change doesn't affect a TestDatabase that already exists.
    static inline bool ThroughServer = false; // set it for the whole program

    TKarteiEngineManager Engine;

    // With inMemory, uses the in-memory database instead of a folder.
    explicit TestDatabase(bool inMemory = false) : FInMemory(inMemory) {
        if (ThroughServer)
            FClients = std::make_unique<TestClients>(Engine, FFolder / "", FPrivateFolder / "");
        else
            Engine.Initialize();
    }
    ~TestDatabase() {
        // The order matters: clients go before the server they use. The engine is reset here and
        // not left to its own destructor, because Engine is declared first and would outlive the
        // folders.
        FClients.reset();
        Engine.Reset();
    }

    // Session 0 always exists. Each other number is another user of the folder.
    TKarteiSessionManager& Session(int number = 0) {
        // Creates all sessions up to the number, so Session(2) on a new object starts 0, 1 and 2.
        // FSessions and FDatabases grow together and share their indexes.
        while (static_cast<int>(FSessions.size()) <= number) {
            FSessions.push_back(FClients ? &FClients->StartSession() : &Engine.StartSession());
            FSessions.back()->LockWait = 1;
            FSessions.back()->SetPrivateDirectory(FPrivateFolder / "");
            FDatabases.push_back(&FSessions.back()->OpenDatabase(
                FInMemory ? "Memory" : "WK", FInMemory ? "" : FFolder / "", false, false));
        }
        return *FSessions[number];
    }
    TKarteiDatabaseManager& Database(int session = 0) {
        // Called for its effect: it makes sure that the database with this index is open.
        Session(session);
        return *FDatabases[session];
    }
    std::string File(const std::string& name) const { return FFolder / name; }

    void Create(const std::string& tableName, const TestTable& table) {
        if (!FClients)
            return Database().CloseTable(Database().CreateTable(tableName, table.Definition, {}));
        // Through a server, the table is created by way of a cursor, which is made exclusive first
        // and removed afterwards. The table is left closed in both cases.
        TKarteiCursor& cursor = NewCursor(tableName);
        cursor.Exclusive = true;
        CreateTable(cursor, table.Definition, true, false);
        Database().RemoveCursor(cursor);
    }
    // Returns a closed cursor, for settings that must precede opening.
    TKarteiCursor& NewCursor(const std::string& tableName, int session = 0) {
        TKarteiDatabaseManager& database = Database(session);
        // The qualified name is needed, since the member NewCursor() hides the free function.
        TKarteiCursor& cursor = kartei::NewCursor(database);
        cursor.SetTableName(tableName);
        return cursor;
    }
    TKarteiCursor& Open(const std::string& tableName, int session = 0, bool exclusive = false) {
        TKarteiCursor& cursor = NewCursor(tableName, session);
        cursor.Exclusive = exclusive;
        cursor.OpenCursor();
        return cursor;
    }

private:
    const bool FInMemory;
    TTempFolder FFolder;
    TTempFolder FPrivateFolder; // for temporary tables
    std::unique_ptr<TestClients> FClients;
    std::vector<TKarteiSessionManager*> FSessions;
    std::vector<TKarteiDatabaseManager*> FDatabases;
};

// A record buffer for a cursor's table. Texts are 8-bit.
class TestRecord {
public:
    // Starts with zeros, which makes every field null. The table's data file is only referenced
    // and must outlive the record.
    explicit TestRecord(const TKarteiCursor& cursor)
        : FData(cursor.Data()), FBytes(cursor.RecordSize()) {}
    TestRecord(const TKarteiCursor& cursor, const std::uint8_t* record) : TestRecord(cursor) {
        std::copy_n(record, FBytes.size(), FBytes.data());
    }
    explicit TestRecord(const TKarteiDataFile& data) : FData(data), FBytes(data.RecordLength()) {}

    std::uint8_t* Buffer() { return FBytes.data(); }
    // Lets a record be passed directly where a function expects a buffer.
    operator std::uint8_t*() { return Buffer(); }
    void Clear() { std::fill(FBytes.begin(), FBytes.end(), 0); }

    TestRecord& Set(std::string_view name, std::string_view text) {
        std::uint8_t* value = Value(name);
        // Clears the whole value first, so that a shorter text leaves nothing of a longer former
        // one.
        std::memset(value, 0, Field(name).DataSize);
        // Leaves at least one zero at the end, on which Text() relies. With a DataSize of 21, a
        // text of 30 characters is cut to 20.
        text.copy(reinterpret_cast<char*>(value), Field(name).DataSize - 1);
        // An empty text counts as null, unlike the number 0, which is stored as a value.
        value[-1] = !text.empty();
        return *this;
    }
    TestRecord& Set(std::string_view name, const char* text) {
        return Set(name, std::string_view(text));
    }
    TestRecord& Set(std::string_view name, double number) {
        std::uint8_t* value = Value(name);
        switch (Field(name).DataSize) {
        case 2:
            // The step through int keeps the bits of unsigned values: 40000 becomes -25536, which
            // is 40000 again when read as unsigned. Converting a double directly to a type that
            // can't hold it is undefined.
            StoreValue(value, static_cast<std::int16_t>(static_cast<int>(number))); // or unsigned
            break;
        case 4:
            StoreValue(value, static_cast<std::int32_t>(number));
            break;
        default:
            // Eight-byte integers and floating-point numbers can't be told apart by size, so the
            // type decides.
            if (Field(name).DataType == dtLargeInt)
                StoreValue(value, static_cast<std::int64_t>(number));
            else
                StoreValue(value, number);
        }
        value[-1] = 1;
        return *this;
    }
    TestRecord& SetNull(std::string_view name) {
        // Starts one byte before the value to clear the null flag too.
        std::memset(Value(name) - 1, 0, Field(name).DataSize + 1);
        return *this;
    }

    bool IsNull(std::string_view name) { return Value(name)[-1] == 0; }
    std::string Text(std::string_view name) { return reinterpret_cast<char*>(Value(name)); }
    // Ignores the null flag; a field emptied by SetNull() or Clear() gives 0. Two-byte values are
    // read as signed, so a stored 40000 comes back as -25536. Large integers are exact up to 2^53,
    // the limit of a double.
    double Number(std::string_view name) {
        const std::uint8_t* value = Value(name);
        switch (Field(name).DataSize) {
        case 2:
            return LoadValue<std::int16_t>(value);
        case 4:
            return LoadValue<std::int32_t>(value);
        default:
            return Field(name).DataType == dtLargeInt
                       ? static_cast<double>(LoadValue<std::int64_t>(value))
                       : LoadValue<double>(value);
        }
    }

private:
    const TKarteiFieldDefinition& Field(std::string_view name) const {
        // The name must exist in the table, since the result is dereferenced at once.
        return *FData.GetFieldDefinitionByName(name);
    }
    // Offset is the place of the null flag and the value follows it, which is why the other
    // methods find the flag at value[-1].
    std::uint8_t* Value(std::string_view name) { return Buffer() + Field(name).Offset + 1; }

    const TKarteiDataFile& FData;
    std::vector<std::uint8_t> FBytes;
};

} // namespace kartei
