// Checks whether the header and definitions of an index file match the table, and repairs them.
// Wrong page numbers are only reported: then the table's repair rebuilds all indexes.
#include "engine/storage/DataFile.h"
#include "engine/storage/HeaderFindings.h"
#include "engine/storage/IndexFile.h"
#include "engine/support/FieldValues.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

static std::string IndexProblem(const std::string& problem, const TKarteiIndexDefinition& index) {
    return problem + " for index " + index.IndexName.Str();
}

void TKarteiIndexFile::CheckHeader() {
    THeaderFindings findings;
    CheckAndRepairIndexes(findings);
    if (findings.HasProblems()) Raise(KARTEI_HEADERCORRUPT);
}

bool TKarteiIndexFile::RepairHeader(const TKarteiLogEvent& log, bool verifyOnly) {
    THeaderFindings findings(log, verifyOnly);
    CheckAndRepairIndexes(findings);
    if (verifyOnly) return !findings.HasProblems();

    for (int i = IndexCount(); i >= 0; i--)
        if (FIndexDefinitions[i].RemoveIndex) DeleteIndex(i, true);
    FHeader.VersionNum = CurrentVersion;
    FHeaderIsDirty = FDefinitionsAreDirty = true;
    return !findings.HasProblems();
}

bool TKarteiIndexFile::IsValidPage(int pageNum) const {
    return pageNum >= 0 && pageNum <= std::max(IOBlocksUsed(), 0);
}

// Checks the number of indexes. If it were too low, the indexes beyond it wouldn't be updated.
void TKarteiIndexFile::CheckAndRepairIndexCount(THeaderFindings& findings) {
    if (FDefinitionsAreDirty) return; // the definitions in the file are outdated
    if (FHeader.IndexCount >= FStoredIndexCount && FHeader.IndexCount <= MaxSecondaryIndexCount)
        return;
    if (!findings.ReportAndMayRepair("Invalid index count in index header")) return;
    SetIndexCount(FStoredIndexCount);
    ReadIndexDefinitions();
}

void TKarteiIndexFile::CheckAndRepairIndexes(THeaderFindings& findings) {
    CheckAndRepairIndexCount(findings);
    if (!IsValidPage(FHeader.NextFreePage))
        findings.ReportAndMayRepair("Invalid free index page pointer");
    for (int i = 0; i <= IndexCount(); i++) {
        FIndexDefinitions[i].RemoveIndex = false;
        if (i == PrimaryIndexPos)
            CheckAndRepairPrimaryIndexDef(findings);
        else
            CheckAndRepairName(findings, i);
        CheckAndRepairKeyFields(findings, i);
        CheckRootPages(findings, i);
    }
    CheckAndRepairTextIndex(findings);
    CheckAndRepairKeyFields(findings, TextIndexPos);
    CheckRootPages(findings, TextIndexPos);
}

void TKarteiIndexFile::CheckAndRepairName(THeaderFindings& findings, int indexPos) {
    TKarteiIndexDefinition& index = FIndexDefinitions[indexPos];
    const std::string number = std::to_string(indexPos);
    if (TrimText(index.IndexName).empty()) {
        if (findings.ReportAndMayRepair(IndexProblem("Invalid index name (blank)", index)))
            index.IndexName = "Repaired_Index" + number;
    } else if (!IsIdentStart(index.IndexName.Text[0])) {
        if (findings.ReportAndMayRepair(IndexProblem("Invalid index name", index)))
            index.IndexName = "_" + index.IndexName.Str();
    }
    if (index.IndexName.Length > MaxNameLength &&
        findings.ReportAndMayRepair(IndexProblem("Invalid index name (too long)", index)))
        index.IndexName = index.IndexName.Str();
    if (NameIsTaken(indexPos, index.IndexName) &&
        findings.ReportAndMayRepair(IndexProblem("Duplicate index name", index))) {
        std::string name = index.IndexName.Str();
        do {
            name = "_" + name;
            index.IndexName = name;
            if (name.size() > MaxNameLength) name = number;
        } while (NameIsTaken(indexPos, index.IndexName));
    }
}

void TKarteiIndexFile::CheckAndRepairPrimaryIndexDef(THeaderFindings& findings) {
    TKarteiIndexDefinition& index = FIndexDefinitions[PrimaryIndexPos];
    const bool hasFields = index.KeyFields[0] != 0;
    if (index.IndexName.Empty() && index.KeyUnique && hasFields) return;
    if (!findings.ReportAndMayRepair("Invalid primary index definition")) return;
    if (!hasFields) index = AutoPrimaryIndexDefinition();
    index.IndexName = {};
    index.KeyUnique = true;
}

void TKarteiIndexFile::CheckAndRepairTextIndex(THeaderFindings& findings) {
    TKarteiIndexDefinition& index = FIndexDefinitions[TextIndexPos];
    if (SameName(index.IndexName, TextIndexName) && index.KeySize == TextIndexKeySize &&
        index.KeyCompressionType == icFull && index.NoKeyStatistics)
        return;
    if (!findings.ReportAndMayRepair(IndexProblem("Invalid index definition", index))) return;
    index.IndexName = std::string_view(TextIndexName);
    index.KeySize = TextIndexKeySize;
    index.KeyCompressionType = icFull;
    index.NoKeyStatistics = true;
}

static void RemoveKeyField(TKarteiIndexDefinition& index, int i) {
    for (const int last = MaxKeyFieldCount - 1; i < last; i++) {
        index.KeyFields[i] = index.KeyFields[i + 1];
        index.KeyDescendingFields[i] = index.KeyDescendingFields[i + 1];
    }
    index.KeyFields[i] = 0;
    index.KeyDescendingFields[i] = false;
}

// Returns an empty text if the field can be part of the index.
static std::string KeyFieldProblem(int fieldNum, const TKarteiFieldDefinition* field,
                                   bool isTextIndex) {
    const bool isBlob = field && field->DataType == dtBlob;
    if (!field || (isBlob && !isTextIndex))
        return "Invalid field number " + std::to_string(fieldNum);
    if (!isTextIndex || field->DataType == dtString || (isBlob && field->SubType == subMemo))
        return "";
    return "Invalid field type " +
           FieldTypeText(field->DataType, field->SubType, field->DataSize, field->Decimals);
}

void TKarteiIndexFile::CheckAndRepairKeyFields(THeaderFindings& findings, int indexPos) {
    TKarteiIndexDefinition& index = FIndexDefinitions[indexPos];
    const bool isTextIndex = indexPos == TextIndexPos;
    int count = 0;
    int keySize = 0;
    for (int i = 0; i < MaxKeyFieldCount;) {
        const int fieldNum = index.KeyFields[i];
        if (fieldNum == 0 && (i + 1 == MaxKeyFieldCount || index.KeyFields[i + 1] == 0)) break;
        const TKarteiFieldDefinition* field = FDataFile.GetFieldDefinitionByNumber(fieldNum);
        const std::string problem = KeyFieldProblem(fieldNum, field, isTextIndex);
        if (problem.empty()) {
            count++;
            keySize += KeyDataSize(*field) + 1;
        } else if (findings.ReportAndMayRepair(problem + " in index " + index.IndexName.Str(),
                                               ", error fixed and field removed from index")) {
            RemoveKeyField(index, i);
            continue;
        }
        i++;
    }
    if (!isTextIndex) CheckAndRepairKeySize(findings, indexPos, keySize);

    // When a table is opened, report a wrong number of key fields only if it is 0 or too high.
    const bool none = index.KeyFieldCount == 0 && !isTextIndex;
    if ((findings.IsForOpening() ? none || index.KeyFieldCount > count
                                 : index.KeyFieldCount != count) &&
        findings.ReportAndMayRepair(IndexProblem(
            "Invalid key field count of " + std::to_string(index.KeyFieldCount), index)))
        index.KeyFieldCount = static_cast<std::uint8_t>(count);
}

// `computed` is the size of the key's fields, without the record ID of a non-unique index.
void TKarteiIndexFile::CheckAndRepairKeySize(THeaderFindings& findings, int indexPos,
                                             int computed) {
    TKarteiIndexDefinition& index = FIndexDefinitions[indexPos];
    if (computed == 0 || computed > std::min(MaxKeySize, BufferSize() / 3)) {
        index.RemoveIndex = findings.ReportAndMayRepair(
            IndexProblem("Invalid key size of " + std::to_string(computed), index),
            ", error fixed and index removed");
        return;
    }
    const bool unique = index.KeyUnique || indexPos == PrimaryIndexPos;
    const int keySize = computed + (unique ? 0 : 4);
    const int found = index.KeySize;
    if ((findings.IsForOpening() ? found == 0 || found > KeyBufferSize : found != keySize) &&
        findings.ReportAndMayRepair(
            IndexProblem("Invalid key size of " + std::to_string(found), index)))
        index.KeySize = static_cast<std::uint16_t>(keySize);
}

void TKarteiIndexFile::CheckRootPages(THeaderFindings& findings, int indexPos) {
    const TKarteiIndexDefinition& index = FIndexDefinitions[indexPos];
    const int root = FHeader.RootPages[indexPos];
    const auto isSame = [&](int other) { return other == root; };
    const bool isShared =
        root != 0 && std::any_of(FHeader.RootPages, FHeader.RootPages + indexPos, isSame);
    const bool isLost =
        root == 0 && indexPos != TextIndexPos && FHeader.RootPages[PrimaryIndexPos] != 0;
    // Report shared and lost root pages only when a table is opened. A repair finds them when it
    // looks for the keys.
    if (!IsValidPage(root) || (findings.IsForOpening() && (isShared || isLost)))
        findings.ReportAndMayRepair(IndexProblem("Invalid root page pointer", index));
    if (!IsValidPage(FHeader.DataRootPages[indexPos]))
        findings.ReportAndMayRepair(IndexProblem("Invalid data root page pointer", index));
}

} // namespace kartei
