// A condition on one column, answered by the keys of an index that begins with this column.
//
// The constants of the condition divide the index into intervals. Within an interval, the condition
// is true for all keys or for none, so only one key is evaluated. Texts that begin like a constant,
// or differ from it only in letter case and accents, are evaluated one by one. Keys are evaluated
// like their records, so that an index never changes a result.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/expression/ExprToken.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiKeyCondition {
public:
    // Returns std::nullopt if no index can answer the condition. Chooses the index with the
    // shortest keys. The condition must outlive the result.
    static std::optional<TKarteiKeyCondition> Make(TKarteiCursor& cursor,
                                                   TKarteiExprToken& condition);

    int IndexPos() const { return FIndexPos; }

    // These need read access.
    TKarteiSparseBitmap FindRecords();
    int EstimateRecordCount(); // 0 if the index has no statistics

private:
    // A constant in the form of a key value. If only the start of a text is compared, Low and High
    // are the first and the last text with this start.
    struct TBound {
        std::string Low;
        std::string High;
    };

    TKarteiKeyCondition(TKarteiCursor& cursor, TKarteiExprToken& condition,
                        const TKarteiFieldDefinition& field, int indexPos);
    bool AddBound(const TKarteiExprToken& constant, const TKarteiExprToken& column);
    bool AddTextBound(const TKarteiExprToken& constant);
    bool IsPrefixContiguous(const TBound& bound) const;
    void SortAndDeduplicateBounds();

    bool IsText() const { return FField.DataType == dtString; }
    int PartialLength() const {
        return FCondition.TokenType == etCOMPARE ? FCondition.PartialLength : 0;
    }
    std::string_view ValueOf(const std::uint8_t* key) const;
    int Compare(std::string_view a, std::string_view b) const;
    int IntervalOf(const std::uint8_t* key) const;
    bool Holds(const std::uint8_t* key);

    template <class TVisit>
    void VisitIndexIntervals(TKarteiIndexTree& tree, TVisit visit) const;
    TKarteiIndexPlace FirstKeyBehind(TKarteiIndexTree& tree, int interval) const;
    void FindInInterval(TKarteiIndexTree& tree, TKarteiIndexPlace& place,
                        const TKarteiIndexPlace& end, TKarteiSparseBitmap& found);

    TKarteiCursor& FCursor;
    TKarteiExprToken& FCondition;
    const TKarteiFieldDefinition& FField;
    const int FIndexPos;
    const TKarteiIndexDefinition& FIndex;
    const int FLocaleID;
    std::vector<TBound> FBounds; // in the order of their values
};

} // namespace kartei
