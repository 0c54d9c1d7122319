// Tables whose records are written and read as delimited text.
#pragma once

#include "engine/transfer/TextFiles.h"
#include "support/engine/CursorTable.h"

#include <gmock/gmock.h>

#include <numeric>

namespace kartei {

// Base of the tests for text files and streams. It makes tables in a test database and passes
// texts through files in the same folder.
class Transfer : public testing::Test {
protected:
    TKarteiCursor& Make(const std::string& name, const TestTable& table) {
        FDatabase.Create(name, table);
        return FDatabase.Open(name);
    }
    static TestTable AllTypes() {
        return TestTable()
            .Field("Text", dtString, 20)
            .Field("Tag", dtDate)
            .Field("Zeit", dtTime)
            .Field("Wann", dtTimestamp)
            .Field("Ja", dtBoolean)
            .Field("Klein", dtSmallInt)
            .Field("Wort", dtWord)
            .Field("Nr", dtInteger)
            .Field("Gross", dtLargeInt)
            .Field("Km", dtFloat)
            .Field("Geld", dtBcd, 0, subNone, 2)
            .Field("Roh", dtBytes, 4)
            .Field("Notiz", dtBlob, 0, subMemo);
    }
    // The columns follow the order of AllTypes. The text is just what an export in the default
    // format writes, so it serves both as input and as expected output. The first record leaves
    // only the BLOB empty, and the second one is null in all 13 fields.
    static constexpr const char* AllValues =
        "\" a \"\"b\"\", 'c';\",1850-02-28,23:59:58,2024-02-29 07:00:01,True,-5,65535,7,"
        "9000000000,1.5,-12.34,\"x,y\",\r\n,,,,,,,,,,,,\r\n";

    static std::vector<int> AllFields(const TKarteiCursor& cursor) {
        std::vector<int> fields(cursor.FieldCount());
        std::iota(fields.begin(), fields.end(), 1);
        return fields;
    }
    int Import(TKarteiCursor& cursor, const std::string& text,
               const TKarteiTextFormat& format = {}) {
        // Binary mode keeps \r\n and single line ends as they are. The temporary stream is closed
        // at the end of this statement, before ImportTable reads the file.
        std::ofstream(FDatabase.File("in.txt"), std::ios::binary) << text;
        return ImportTable(cursor, FDatabase.File("in.txt"), AllFields(cursor), format);
    }
    std::string Export(TKarteiCursor& cursor, const TKarteiTextFormat& format = {}) {
        ExportTable(cursor, FDatabase.File("out.txt"), AllFields(cursor), format);
        return ContentOfFile(FDatabase.File("out.txt"));
    }
    // Returns "line:column message" of the error, or an empty text.
    template <class TCall>
    static std::string PlaceOfError(TCall call) {
        // Only engine errors are caught; other exceptions reach the test and fail it.
        try {
            call();
            return "";
        } catch (const EKarteiEngineError& e) {
            return std::to_string(e.Names.Line) + ":" + std::to_string(e.Names.Column) + " " +
                   e.Names.Message;
        }
    }

    TestDatabase FDatabase;
};

} // namespace kartei
