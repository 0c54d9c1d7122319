// Checks whether the header of a data file matches its fields and its size, and repairs it.
#include "engine/storage/DataFile.h"
#include "engine/storage/HeaderFindings.h"
#include "engine/support/FieldValues.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

static const int DefaultIndexPageSize = 4096;
static const int DefaultBlobBlockSize = 512;

// Builds texts such as "Invalid field offset for field Price in table header", where the caller
// passes only "field offset" and the field.
static std::string FieldProblem(const char* invalidPart, const TKarteiFieldDefinition& field) {
    return std::string("Invalid ") + invalidPart + " for field " + field.FieldName.Str() +
           " in table header";
}

// The default constructor of THeaderFindings gives no log and turns repairs off, so the shared
// checks below leave wrong header numbers as they are. All three run to the end, and a single
// finding is enough to raise KARTEI_HEADERCORRUPT. The locale comes first because it has an error
// code of its own.
void TKarteiDataFile::CheckHeader() {
    if (!IsValidLocaleID(FHeader.LocaleID)) Raise(KARTEI_CANNOTLOADLDDRV);
    THeaderFindings findings;
    CheckAndRepairFields(findings);
    CheckAndRepairRecordNumbers(findings);
    CheckAndRepairIndexAndBlobSettings(findings);
    if (findings.HasProblems()) Raise(KARTEI_HEADERCORRUPT);
}

// Runs the same checks as CheckHeader(), but logs what they find and, unless verifyOnly is set,
// corrects it. The result tells whether the header was free of errors before, so it is false even
// if each error could be fixed.
bool TKarteiDataFile::RepairHeader(const TKarteiLogEvent& log, bool verifyOnly) {
    THeaderFindings findings(log, verifyOnly);
    CheckAndRepairFields(findings);
    CheckAndRepairRecordNumbers(findings);
    CheckAndRepairIndexAndBlobSettings(findings);
    if (!IsValidLocaleID(FHeader.LocaleID) &&
        findings.ReportAndMayRepair("Invalid locale in table header"))
        FHeader.LocaleID = 0;

    // These values are set even if no error was found, so a repair always leaves a changed header
    // and changed definitions to be written.
    if (!verifyOnly) {
        FHeader.VersionNum = CurrentVersion;
        FHeader.NextFreeRecord = 0; // the repair of the records creates a new list
        FHeaderIsDirty = FDefinitionsAreDirty = true;
    }
    return !findings.HasProblems();
}

// Checks the numbers that are needed to read the index file and the BLOB file.
void TKarteiDataFile::CheckAndRepairIndexAndBlobSettings(THeaderFindings& findings) {
    // The field definitions are the reference here: the stored count must follow them, not the
    // other way round.
    const auto isBlob = [](const TKarteiFieldDefinition& f) { return f.DataType == dtBlob; };
    const auto blobs = std::count_if(FFieldDefinitions.begin(), FFieldDefinitions.end(), isBlob);
    if (blobs != FHeader.BlobFieldCount &&
        findings.ReportAndMayRepair("Invalid BLOB field count in table header"))
        FHeader.BlobFieldCount = static_cast<std::uint16_t>(blobs);
    if (!IsUsableIndexPageSize(FHeader.IndexPageSize) &&
        findings.ReportAndMayRepair("Invalid index page size in table header"))
        FHeader.IndexPageSize = DefaultIndexPageSize;
    // The block size matters only if there are BLOB fields. A table without them passes with any
    // number here.
    if (blobs > 0 && !IsUsableBlobBlockSize(FHeader.BlobBlockSize) &&
        findings.ReportAndMayRepair("Invalid BLOB block size in table header"))
        FHeader.BlobBlockSize = DefaultBlobBlockSize;
}

// Takes both sizes as they are. Whether they are usable is tested in
// CheckAndRepairIndexAndBlobSettings().
void TKarteiDataFile::SetBlockSizes(int indexPageSize, int blobBlockSize) {
    FHeader.IndexPageSize = indexPageSize;
    FHeader.BlobBlockSize = blobBlockSize;
    FHeaderIsDirty = true;
}

static bool HaveUniqueNames(const std::vector<TKarteiFieldDefinition>& fields) {
    std::vector<std::string_view> names;
    for (const TKarteiFieldDefinition& field : fields) names.push_back(field.FieldName);
    // Sorting brings equal names next to each other, so one pass over neighbours finds any
    // duplicate without comparing each pair.
    std::sort(names.begin(), names.end(), [](auto a, auto b) { return CompareNames(a, b) < 0; });
    return std::adjacent_find(names.begin(), names.end(), SameName) == names.end();
}

// Must run before CheckAndRepairRecordNumbers(), which leaves a record length of zero to the
// report made here.
void TKarteiDataFile::CheckAndRepairFields(THeaderFindings& findings) {
    // For opening, one sorted search over all names is enough. A repair needs to know which field
    // to rename, so CheckAndRepairName() looks for duplicates field by field instead.
    if (findings.IsForOpening() && !HaveUniqueNames(FFieldDefinitions))
        findings.ReportAndMayRepair("Duplicate field names in table header");
    // The expected offset is summed up from the sizes alone, so one wrong stored offset can't
    // spoil those after it. Each field takes DataSize + 1 bytes: with sizes 4 and 10, the second
    // field begins 5 bytes after the first and a third would begin 11 bytes later.
    int offset = RecordHeaderSize;
    for (std::size_t i = 0; i < FFieldDefinitions.size(); i++) {
        TKarteiFieldDefinition& field = FFieldDefinitions[i];
        CheckAndRepairName(findings, field);
        // Also computes DataSize, which the sum at the end of this loop needs.
        CheckTypeAndRepairLength(findings, field);
        CheckAndRepairValueTexts(findings, field);
        if (field.Decimals != 0 && field.DataType != dtBcd &&
            findings.ReportAndMayRepair(FieldProblem("field decimals", field))) {
            field.Decimals = 0;
            // CheckTypeAndRepairLength() has already computed this from the wrong decimals, so it
            // must be done again.
            ComputeDataDecimals(field);
        }
        if (field.Offset != offset &&
            findings.ReportAndMayRepair(FieldProblem("field offset", field)))
            field.Offset = static_cast<std::uint16_t>(offset);
        if (field.FieldNum != i + 1 &&
            findings.ReportAndMayRepair(FieldProblem("field number", field)))
            field.FieldNum = static_cast<std::uint16_t>(i + 1);
        offset += field.DataSize + 1;
    }

    // The record length is a multiple of 8: an end at 41 gives 48, while 48 stays. If it is too
    // long, no number in the header can help, since the fields themselves need that space.
    const auto length = RoundUp(offset, 8);
    const char* problem = "Invalid physical record length in table header";
    if (length > MaxRecordLength)
        findings.ReportUnfixable(problem);
    else if (FHeader.RecordLength != length && findings.ReportAndMayRepair(problem))
        FHeader.RecordLength = static_cast<std::uint16_t>(length);
    NumberFieldsAndComputeEnd();
    // Uses the sum kept in an int. A repaired Offset has only 16 bits, where 70000 would turn into
    // 4464.
    if (length > MaxRecordLength) FFieldsEnd = static_cast<int>(length);
}

// The tests build on each other: each sees the name as the previous repair left it, and the search
// for duplicates comes last so that it also covers names made up here.
void TKarteiDataFile::CheckAndRepairName(THeaderFindings& findings, TKarteiFieldDefinition& field) {
    const std::string number = std::to_string(field.FieldPos);
    if (TrimText(field.FieldName).empty()) {
        if (findings.ReportAndMayRepair("Invalid field name (blank) for field # " + number +
                                        " in table header"))
            field.FieldName = "Repaired_Fld" + number;
    } else if (!IsIdentStart(field.FieldName.Text[0])) {
        if (findings.ReportAndMayRepair(FieldProblem("field name (first character)", field)))
            field.FieldName = "_" + field.FieldName.Str();
    }
    if (field.FieldName.Length > MaxNameLength &&
        findings.ReportAndMayRepair(FieldProblem("field name (too long)", field)))
        field.FieldName = field.FieldName.Str();

    // When a table is opened, CheckAndRepairFields() has already looked for duplicate names.
    if (findings.IsForOpening()) return;
    const auto taken = [&](std::string_view name) {
        return std::any_of(FFieldDefinitions.begin(), FFieldDefinitions.end(),
                           [&](const TKarteiFieldDefinition& other) {
                               // Compares addresses, so that a field isn't taken for its own
                               // duplicate.
                               return &other != &field && SameName(other.FieldName, name);
                           });
    };
    // Looks at later fields too. Of two equal names the first is therefore renamed, and the second
    // is then unique.
    if (taken(field.FieldName) &&
        findings.ReportAndMayRepair(FieldProblem("field name (duplicate)", field))) {
        std::string ending = "_" + number;
        const std::string old = field.FieldName.Str();
        do {
            // Always starts from the old name and shortens it to make room for the ending. Field 3
            // named "Name" becomes "Name_3" and, if that is taken, "Name_3_", so the result never
            // exceeds MaxNameLength.
            field.FieldName = old.substr(0, MaxNameLength - ending.size()) + ending;
            ending += "_";
        } while (taken(field.FieldName));
    }
}

void TKarteiDataFile::CheckTypeAndRepairLength(THeaderFindings& findings,
                                               TKarteiFieldDefinition& field) {
    if (field.DataType == dtUnknown)
        findings.ReportUnfixable(FieldProblem("field data type (Unknown)", field));

    const bool hasLength =
        field.DataType == dtString || field.DataType == dtBytes || field.DataType == dtVarBytes;
    const int maxLength = field.SubType == subWideChar ? MaxWideStringLength : MaxStringLength;
    const auto problem = [&] { return FieldProblem("field length", field); };
    const auto problemWithLength = [&] {
        // Evaluated before the length is corrected, so the log shows the wrong number.
        return problem() + " (" + std::to_string(field.Length) + ")";
    };
    if (!hasLength) {
        if (field.Length != 0 && findings.ReportAndMayRepair(problem())) field.Length = 0;
    } else if (field.Length > maxLength) {
        if (findings.ReportAndMayRepair(problemWithLength()))
            field.Length = static_cast<std::uint16_t>(maxLength);
    } else if (field.Length == 0 && !findings.IsForOpening()) {
        // Nothing in the definition tells the true length, so a repair can only report it. Opening
        // tolerates a length of zero.
        findings.ReportUnfixable(problemWithLength());
    }
    // Done even if nothing was corrected, because the sizes must match the type and length before
    // CheckAndRepairFields() adds them up.
    ComputeDataSize(field);
    ComputeDataDecimals(field);
}

// Judges each text by itself against the data type, so a bad default doesn't cost the field its
// limits.
void TKarteiDataFile::CheckAndRepairValueTexts(THeaderFindings& findings,
                                               TKarteiFieldDefinition& field) {
    if (!IsValidValueText(field.Default, field.DataType) &&
        findings.ReportAndMayRepair(FieldProblem("default value", field)))
        field.Default = "";
    if (!IsValidValueText(field.Minimum, field.DataType) &&
        findings.ReportAndMayRepair(FieldProblem("minimum value", field)))
        field.Minimum = "";
    if (!IsValidValueText(field.Maximum, field.DataType) &&
        findings.ReportAndMayRepair(FieldProblem("maximum value", field)))
        field.Maximum = "";
}

// Checks the header's counts against the size of the file.
void TKarteiDataFile::CheckAndRepairRecordNumbers(THeaderFindings& findings) {
    const int length = IOBlockSize();
    if (length == 0) return; // already reported by CheckAndRepairFields
    // A file shorter than its header counts as having no records, not a negative number.
    const std::int64_t recordBytes = std::max<std::int64_t>(GetSize() - HeaderSize(), 0);
    const std::int64_t records = recordBytes / length;
    // With records of 64 bytes and 200 bytes after the header, there are 3 whole records and 8
    // bytes left over, which are cut off.
    if (recordBytes % length != 0 &&
        findings.ReportAndMayRepair("Physical records not aligned on even record size boundaries"))
        TruncateTo(HeaderSize() + records * length);
    const auto isUnfinished = [&] {
        // Called only if the count is wrong, so an ordinary opening doesn't read the list. A
        // repair accepts no such excuse.
        return findings.IsForOpening() && !ReadUnfinishedRecords().empty();
    };
    // The number is one past the last record: 4 if the file holds 3.
    if (FHeader.NextEndingRecord != records + 1 && !isUnfinished() &&
        findings.ReportAndMayRepair("Physical record count not correct"))
        FHeader.NextEndingRecord = static_cast<std::int32_t>(records + 1);
    // Zero stands for an empty list, and the last record is the highest valid number.
    // RepairHeader() resets the pointer later anyway, but the error must still be logged and
    // counted.
    if ((FHeader.NextFreeRecord < 0 || FHeader.NextFreeRecord > records) &&
        findings.ReportAndMayRepair("Invalid next free record pointer"))
        FHeader.NextFreeRecord = 0;
}

} // namespace kartei
