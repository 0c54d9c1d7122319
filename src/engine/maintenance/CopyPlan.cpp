#include "engine/maintenance/CopyPlan.h"

#include "engine/maintenance/NewTable.h"

#include <algorithm>

namespace kartei {

// Returns 0 if the copy doesn't have the field.
static int FieldNumInCopy(const TKarteiCursor& cursor, const TKarteiCopyPlan& plan, int fieldNum) {
    if (fieldNum == RecordIDFieldNum || fieldNum == RecordHashFieldNum) return fieldNum;
    const int offset = cursor.GetPhysicalFieldDefinitionByNumber(fieldNum).Offset;
    const auto field =
        std::find_if(plan.SourceFields.begin(), plan.SourceFields.end(), [=](const auto& shown) {
            return !shown.ExpressionField && shown.Offset == offset;
        });
    return field == plan.SourceFields.end()
               ? 0
               : static_cast<int>(field - plan.SourceFields.begin()) + 1;
}

// Changes the index to the field numbers of the copy. Returns false if the copy lacks one of the
// fields.
static bool AdaptIndex(const TKarteiCursor& cursor, const TKarteiCopyPlan& plan,
                       TKarteiIndexDefinition& index) {
    for (int i = 0; i < MaxKeyFieldCount && index.KeyFields[i] != 0; i++) {
        const int number = FieldNumInCopy(cursor, plan, index.KeyFields[i]);
        if (number == 0) return false;
        index.KeyFields[i] = static_cast<std::uint16_t>(number);
    }
    return true;
}

TKarteiCopyPlan PlanCopy(const TKarteiCursor& cursor, bool copyIndexes) {
    TKarteiCopyPlan plan{{}, DefinitionOf(cursor)};
    TKarteiTableDefinition& copy = plan.Definition;
    copy.Fields.clear();
    for (int i = 1; i <= cursor.FieldCount(); i++) {
        TKarteiFieldDefinition field = cursor.GetFieldDefinitionByPos(i);
        if (field.Hidden) continue;
        plan.SourceFields.push_back(field);
        field.FieldNum = static_cast<std::uint16_t>(plan.SourceFields.size());
        field.ExpressionField = false; // the copy stores the computed values
        field.ExpressionTokens = 0;
        copy.Fields.push_back(field);
    }
    const auto isLost = [&](TKarteiIndexDefinition& index) {
        return !copyIndexes || !AdaptIndex(cursor, plan, index);
    };
    if (isLost(copy.PrimaryIndex)) copy.PrimaryIndex = AutoPrimaryIndexDefinition();
    if (isLost(copy.TextIndex)) copy.TextIndex = EmptyTextIndexDefinition();
    std::erase_if(copy.SecondaryIndexes, isLost);
    return plan;
}

} // namespace kartei
