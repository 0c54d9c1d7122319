/*
 * Imports delimited text files into a table, and exports the records that a cursor shows. For a
 * remote cursor, the server does the work. ImportTable reads the file in chunks and passes whole
 * lines to TImport, which keeps its field list and line count from one call to the next.
 * ExportTable collects lines in memory and writes them in blocks. Both sides share the quoting
 * rules: AppendColumn must quote whatever TKarteiImportParser would otherwise read differently.
 */
#include "engine/transfer/TextFiles.h"

#include "engine/maintenance/NewFile.h"
#include "engine/remote/client/RemoteFiles.h"
#include "engine/session/EngineManager.h"
#include "engine/session/Progress.h"
#include "engine/transfer/ErrorLine.h"
#include "engine/transfer/FieldTexts.h"
#include "engine/transfer/ImportParser.h"

namespace kartei {

namespace {

const int ChunkSize = 65536;

// When the session serves a client, the name comes from that client, and the OnGetTextFile handler
// turns it into the path to use.
std::string TextFilePath(const TKarteiCursor& cursor, const std::string& name) {
    const TKarteiSessionManager& session = cursor.Session();
    return session.ServesClient() ? session.OnGetTextFile(cursor, name) : name;
}

// Turns lines into records. FRecord collects the values of the current line, while FColumn and
// FHasValue follow the parser through it. Keeps references to the cursor and the format, so both
// must outlive it.
class TImport {
public:
    TImport(TKarteiCursor& cursor, std::vector<int> fields, const TKarteiTextFormat& format)
        : FCursor(cursor),
          FFields(format.Headers ? std::vector<int>() : std::move(fields)),
          FFormat(format),
          FParser(format.Delimiter, cursor.ProperTableName()),
          FRecord(cursor.RecordSize()),
          FIsHeader(format.Headers) {
        // With headers the list is still empty here, so StoreLine checks it after the first line.
        if (!FIsHeader) CheckFields();
        FCursor.InitRecord(FRecord.data());
    }

    void ImportLines(std::string_view text);
    int Count() const { return FCount; }

private:
    void CheckFields() const {
        if (FFields.empty()) FParser.InvalidError("No fields specified");
    }
    void ReadColumnName();
    void ReadColumnValue();
    void StoreLine();

    TKarteiCursor& FCursor;
    // Holds a field position for each column of the file. Position 0 means that the column is
    // ignored.
    std::vector<int> FFields;
    const TKarteiTextFormat& FFormat;
    TKarteiImportParser FParser;
    TKarteiBytes FRecord;
    bool FIsHeader;
    // Counts from 0, as an index into FFields.
    std::size_t FColumn = 0;
    bool FHasValue = false; // for the current column
    int FCount = 0;
};

void TImport::ImportLines(std::string_view text) {
    using enum TKarteiImportParser::TToken;
    FParser.SetExpression(text);
    for (;;) {
        switch (FParser.NextToken()) {
        case tkValue:
            // Reject two values in one column, such as 'a'b.
            if (std::exchange(FHasValue, true)) FParser.InvalidExpressionError();
            FIsHeader ? ReadColumnName() : ReadColumnValue();
            break;
        case tkDelimiter:
            FColumn++;
            FHasValue = false;
            break;
        case tkCarriageReturn:
            // Only a carriage return with a line feed ends a line. A line feed alone is an error
            // below.
            if (FParser.NextToken() != tkLineFeed) FParser.ExpectedTokenError('\n');
            // Must come before IncLine, so that an error while storing names the line just read.
            StoreLine();
            FParser.IncLine();
            break;
        case tkLineFeed:
            FParser.InvalidExpressionError();
        case tkEnd:
            // Stores a last line that has no line end. After a complete line there is nothing
            // left, and StoreLine does nothing.
            if (!FIsHeader) StoreLine();
            return;
        }
    }
}

void TImport::ReadColumnName() {
    // Fills columns without a name with 0. For the header A,,B the list becomes A's position, 0
    // and B's position.
    FFields.resize(FColumn);
    FFields.push_back(FCursor.GetFieldPos(FParser.TokenAsString()));
}

void TImport::ReadColumnValue() {
    // Only columns with a value get here, so extra delimiters at the end of a line do no harm. A
    // line may also have fewer columns than fields, which then stay as InitRecord left them.
    if (FColumn >= FFields.size()) FParser.InvalidError("Invalid number of fields");
    const int fieldPos = FFields[FColumn];
    if (fieldPos == 0) return;
    const TKarteiFieldDefinition& field = FCursor.GetFieldDefinitionByPos(fieldPos);
    if (field.DataType == dtBlob) return;
    std::uint8_t value[ValueBufferSize];
    if (!TextToFieldValue(FParser.TokenAsString(), field, FFormat, value))
        FParser.InvalidExpressionError();
    FCursor.PutField(fieldPos, FRecord.data(), value);
}

void TImport::StoreLine() {
    // A line with only a delimiter isn't empty, since FColumn is 1. It gives a record without
    // values.
    const bool isEmpty = FColumn == 0 && !FHasValue;
    FColumn = 0;
    FHasValue = false;
    // A blank header line leaves no fields, and CheckFields rejects it.
    if (std::exchange(FIsHeader, false)) return CheckFields();
    if (isEmpty) return;
    WithErrorLine(FParser.Line(),
                  [&] { FCursor.AppendRecord(FRecord.data(), {.RefreshFilter = false}); });
    FCount++;
    // Clears the record, or an empty column in the next line would keep the value from this one.
    FCursor.InitRecord(FRecord.data());
}

// Always quotes texts, but other values only if they couldn't be read otherwise.
void AppendColumn(std::string& line, std::string_view text, bool isText, char delimiter) {
    // Has no closing zero, so the search below is given its size.
    const char special[] = {delimiter, '"', '\''};
    // The parser skips blanks before a value, so a text that begins with one needs quotes to keep
    // it.
    const bool isPlain = !isText && !text.starts_with(' ') &&
                         text.find_first_of(special, 0, sizeof special) == std::string_view::npos;
    // An empty text gets no quotes even in a string field, so it looks the same as NULL in the
    // file.
    if (isPlain || text.empty()) {
        line += text;
    } else {
        line += '"';
        // Doubles only the quote that encloses the text: a"b becomes "a""b", and single quotes
        // stay as they are.
        for (const char c : text) line.append(c == '"' ? 2 : 1, c);
        line += '"';
    }
    line += delimiter;
}

// The line must end with a delimiter, so it needs at least one column. ExportTable rejects an
// empty field list for this reason.
void ReplaceLastDelimiterByLineEnd(std::string& line) {
    line.pop_back(); // the delimiter
    line += "\r\n";
}

[[noreturn]] void RaiseExportError(const TKarteiCursor& cursor, const std::string& message,
                                   std::string_view fieldName = {}) {
    RaiseError(KARTEI_EXPORTERROR, {.TableName = cursor.ProperTableName(),
                                    .FieldName = std::string(fieldName),
                                    .Message = message});
}

void AppendLine(std::string& text, const TKarteiCursor& cursor, const std::uint8_t* record,
                const std::vector<int>& fields, const TKarteiTextFormat& format) {
    std::uint8_t value[ValueBufferSize];
    for (const int fieldPos : fields) {
        const TKarteiFieldDefinition& field = cursor.GetFieldDefinitionByPos(fieldPos);
        // BLOBs and NULLs become empty columns, so that the later columns keep their places.
        const bool hasValue = field.DataType != dtBlob && cursor.GetField(fieldPos, record, value);
        const auto column = hasValue ? FieldValueToText(value, field, format) : "";
        // A missing text means that the conversion failed, which differs from an empty text.
        if (!column) RaiseExportError(cursor, "Error exporting data value", field.FieldName);
        AppendColumn(text, *column, field.DataType == dtString, format.Delimiter);
    }
    ReplaceLastDelimiterByLineEnd(text);
}

} // namespace

int ImportTable(TKarteiCursor& cursor, const std::string& fileToImport, std::vector<int> fields,
                const TKarteiTextFormat& format) {
    if (cursor.Remote()) {
        ImportOrExportOnServer(cursor, REQUEST_IMPORTTABLE, fileToImport, fields, format);
        return 0; // the server doesn't send the number of records
    }
    TKarteiEngineFile file(cursor.Engine().Files);
    file.FileName = TextFilePath(cursor, fileToImport);
    file.Exclusive = file.ReadOnly = true;
    file.OpenFile();
    TKarteiProgress progress(cursor.Session(), cursor.OnProgress);
    TImport import(cursor, std::move(fields), format);
    // The records are appended without refreshing the filter, so one refresh follows at the end,
    // also after an error.
    TKarteiScopeGuard refresh([&] { cursor.ForceRefresh(); });
    const std::int64_t size = file.GetSize();
    std::string text; // begins with the line that the last chunk left incomplete
    while (file.GetPos() < size) {
        const auto count =
            static_cast<int>(std::min<std::int64_t>(ChunkSize, size - file.GetPos()));
        const std::size_t rest = text.size();
        text.resize(rest + count);
        file.Read(text.data() + rest, count);
        // Searches only the new bytes, since the rest from earlier chunks has no line feed.
        const std::size_t lineFeed = std::string_view(text).substr(rest).rfind('\n');
        // The line is longer than the text read so far, so the next chunk is added to it.
        if (lineFeed == std::string_view::npos) continue;
        import.ImportLines(std::string_view(text).substr(0, rest + lineFeed + 1));
        // Must follow ImportLines, whose parser refers to this text without copying it. If a chunk
        // ends in "\r\nAB", "AB" stays and the next chunk continues it. A cut after the line feed
        // never separates it from its carriage return.
        text.erase(0, rest + lineFeed + 1);
        if (file.GetPos() < size) progress.Reached(file.GetPos(), size);
    }
    import.ImportLines(text);
    refresh.Run();
    progress.Finish();
    return import.Count();
}

int ExportTable(TKarteiCursor& cursor, const std::string& exportToFile,
                const std::vector<int>& fields, const TKarteiTextFormat& format) {
    if (fields.empty()) RaiseExportError(cursor, "No fields specified for export data");
    if (cursor.Remote()) {
        ImportOrExportOnServer(cursor, REQUEST_EXPORTTABLE, exportToFile, fields, format);
        return 0; // the server doesn't send the number of records
    }
    TKarteiProgress progress(cursor.Session(), cursor.OnProgress);
    TKarteiNewFile file(cursor.Engine().Files, TextFilePath(cursor, exportToFile));
    std::string text;
    const auto write = [&] {
        file.File().Write(text.data(), static_cast<int>(text.size()));
        text.clear();
    };
    if (format.Headers) {
        for (const int fieldPos : fields)
            AppendColumn(text, cursor.GetFieldDefinitionByPos(fieldPos).FieldName, false,
                         format.Delimiter);
        ReplaceLastDelimiterByLineEnd(text);
    }
    const int count = cursor.ReadShownRecords(progress, [&](int, const std::uint8_t* record) {
        AppendLine(text, cursor, record, fields, format);
        // Writes only after whole lines, so a block can exceed ChunkSize by part of a line.
        if (text.size() >= ChunkSize) write();
    });
    write();
    // Comes after the last write, so an error while exporting never gets as far as replacing the
    // old file.
    file.ReplaceOldFile();
    progress.Finish();
    return count;
}

} // namespace kartei
