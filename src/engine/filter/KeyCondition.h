// A condition on one column, answered by the keys of an index that begins with this column.
//
// The constants of the condition cut the index into stretches. In each the condition holds for all
// keys or for none, so it is evaluated for one of them. Only texts that differ from a constant in
// nothing but letter case and accents, or begin like it, are asked one by one. A key is evaluated
// as its record would be: an index never changes a result.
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
    // Nothing when no index can answer the condition. Of several the one with the shortest keys
    // does. The condition must outlive the result.
    static std::optional<TKarteiKeyCondition> Make(TKarteiCursor& cursor,
                                                   TKarteiExprToken& condition);

    int IndexPos() const { return FIndexPos; }

    // For both the caller has read access.
    TKarteiSparseBitmap FindRecords();
    int CountRecords(); // an estimate; 0 where the index keeps no statistics

private:
    // A constant as it would stand in a key. Where only the start of a text counts, Low and High
    // are the first and the last text with this start.
    struct TBound {
        std::string Low;
        std::string High;
    };

    TKarteiKeyCondition(TKarteiCursor& cursor, TKarteiExprToken& condition,
                        const TKarteiFieldDefinition& field, int indexPos);
    bool AddBound(const TKarteiExprToken& constant, const TKarteiExprToken& column);
    bool AddTextBound(const TKarteiExprToken& constant);
    bool StartStaysTogether(const TBound& bound) const;
    void SortBounds();

    bool IsText() const { return FField.DataType == dtString; }
    int PartialLength() const {
        return FCondition.TokenType == etCOMPARE ? FCondition.PartialLength : 0;
    }
    std::string_view ValueOf(const std::uint8_t* key) const;
    int Compare(std::string_view a, std::string_view b) const;
    int StretchOf(const std::uint8_t* key) const;
    bool Holds(const std::uint8_t* key);

    template <class TVisit>
    void VisitStretches(TKarteiIndexTree& tree, TVisit visit) const;
    TKarteiIndexPlace FirstBehind(TKarteiIndexTree& tree, int stretch) const;
    void FindInStretch(TKarteiIndexTree& tree, TKarteiIndexPlace& place,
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
