#include "engine/filter/KeyCondition.h"

#include "engine/expression/ExprEvaluator.h"
#include "engine/filter/FilterPreparation.h"
#include "engine/filter/KeyValues.h"
#include "engine/support/FieldValues.h"
#include "engine/support/text/LocaleText.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace kartei {

namespace {

// An index tree with more levels is damaged: its pages form a circle.
const int MaxLevels = 64;

// The parts of a condition such as "column = constant".
struct TColumnTest {
    const TKarteiExprToken* Column = nullptr; // null for other conditions
    bool CaseInsensitive = false;
    std::vector<const TKarteiExprToken*> Constants;
};

TColumnTest FindColumnTest(const TKarteiExprToken& condition) {
    const TKarteiExprOperator op = condition.TokenOperator;
    const auto& arguments = condition.ArgumentExpTokens;
    TColumnTest test;
    const TKarteiExprToken* value = nullptr;
    if (condition.TokenType == etCOMPARE ||
        (condition.TokenType == etBINARY && op >= eoEQ && op <= eoLE)) {
        value = condition.LeftExpToken.get();
        test.Constants.push_back(condition.RightExpToken.get());
    } else if (condition.TokenType == etEXTBINARY &&
               (op == eoIN || op == eoNOTIN || op == eoBETWEEN || op == eoNOTBETWEEN)) {
        value = arguments[0].get();
        for (std::size_t i = 1; i < arguments.size(); i++)
            test.Constants.push_back(arguments[i].get());
    } else {
        return test;
    }
    test.CaseInsensitive = condition.CaseInsensitive && condition.TokenType == etCOMPARE;
    if (condition.CaseInsensitive && IsCaseFunctionOfField(*value)) {
        value = value->ArgumentExpTokens[0].get();
        test.CaseInsensitive = true;
    }
    const bool hasConstants =
        std::all_of(test.Constants.begin(), test.Constants.end(),
                    [](const TKarteiExprToken* token) { return token->TokenType == etCONST; });
    if (value->TokenType == etFIELD && hasConstants) test.Column = value;
    return test;
}

// Finds the field's index with the shortest keys, among those that treat letter case as the
// condition does.
std::optional<int> FindIndex(const TKarteiCursor& cursor, const TKarteiFieldDefinition& field,
                             bool caseInsensitive) {
    std::optional<int> best;
    for (int pos = PrimaryIndexPos; pos <= cursor.IndexCount(); pos++) {
        const TKarteiIndexDefinition& index = cursor.GetIndexDefinition(pos);
        if (index.KeyFields[0] != field.FieldNum) continue;
        if (field.DataType == dtString && bool(index.KeyCaseInsensitive) != caseInsensitive)
            continue;
        if (!best || index.KeySize < cursor.GetIndexDefinition(*best).KeySize) best = pos;
    }
    return best;
}

} // namespace

std::optional<TKarteiKeyCondition> TKarteiKeyCondition::Make(TKarteiCursor& cursor,
                                                             TKarteiExprToken& condition) {
    const TColumnTest test = FindColumnTest(condition);
    if (!test.Column || cursor.TableManager()->MissingIndex()) return {};
    const TKarteiFieldDefinition& field =
        cursor.GetPhysicalFieldDefinition(test.Column->FieldNumber);
    const std::optional<int> indexPos = FindIndex(cursor, field, test.CaseInsensitive);
    if (!indexPos) return {};

    TKarteiKeyCondition result(cursor, condition, field, *indexPos);
    for (const TKarteiExprToken* constant : test.Constants)
        if (!result.AddBound(*constant, *test.Column)) return {};
    result.SortAndDeduplicateBounds();
    return result;
}

TKarteiKeyCondition::TKarteiKeyCondition(TKarteiCursor& cursor, TKarteiExprToken& condition,
                                         const TKarteiFieldDefinition& field, int indexPos)
    : FCursor(cursor),
      FCondition(condition),
      FField(field),
      FIndexPos(indexPos),
      FIndex(cursor.GetIndexDefinition(indexPos)),
      FLocaleID(cursor.LocaleID()) {}

// Bounds

// Returns false if the constant can't be compared with keys.
bool TKarteiKeyCondition::AddBound(const TKarteiExprToken& constant,
                                   const TKarteiExprToken& column) {
    if (IsText()) return AddTextBound(constant);
    if (constant.IsNull) return true; // Null has an interval of its own
    TKarteiExprToken value;
    value.CopyValue(constant);
    // If the constant doesn't fit the column's type exactly, no key is equal to it.
    if (ConvertConstantToFieldType(value, column) != 0) return false;
    if (value.DataType != FField.DataType) return false;
    std::string key(KeyDataSize(FField) + 1, '\0');
    BuildKeyValue(FField, value.Value.Data(), key.data(), false, 0);
    key.erase(0, 1);
    FBounds.push_back({key, key});
    return true;
}

// Doesn't cut the text to the column's length. Treats Null as an empty text.
bool TKarteiKeyCondition::AddTextBound(const TKarteiExprToken& constant) {
    const bool isText = constant.DataType == dtString || constant.DataType == dtBlob;
    if (!isText && !constant.IsNull) return false;
    std::string text(constant.Value.Text());
    if (FIndex.KeyCaseInsensitive) UpperCaseLocale(FLocaleID, text);
    TBound bound{text, text};
    if (PartialLength() > 0)
        bound.High.append(FField.DataSize, static_cast<char>(CharsInLocaleOrder(FLocaleID).back()));
    if (!IsPrefixContiguous(bound)) return false;
    FBounds.push_back(std::move(bound));
    return true;
}

// Returns whether texts with the same start are neighbours in the index. In Danish they may not be:
// "Aa" comes after "Z", far from "Ab".
bool TKarteiKeyCondition::IsPrefixContiguous(const TBound& bound) const {
    if (FLocaleID == 0 || bound.Low == bound.High) return true;
    std::string text = bound.Low + ' ';
    for (int letter = ' '; letter < 256; letter++) {
        text.back() = static_cast<char>(letter);
        if (Compare(text, bound.Low) < 0 || Compare(text, bound.High) > 0) return false;
    }
    return true;
}

void TKarteiKeyCondition::SortAndDeduplicateBounds() {
    std::sort(FBounds.begin(), FBounds.end(),
              [&](const TBound& a, const TBound& b) { return Compare(a.Low, b.Low) < 0; });
    const auto same = [&](const TBound& a, const TBound& b) { return Compare(a.Low, b.Low) == 0; };
    FBounds.erase(std::unique(FBounds.begin(), FBounds.end(), same), FBounds.end());
}

// Keys

std::string_view TKarteiKeyCondition::ValueOf(const std::uint8_t* key) const {
    const auto* value = reinterpret_cast<const char*>(key) + 1;
    const auto size = static_cast<std::size_t>(KeyDataSize(FField));
    return {value, IsText() ? strnlen(value, size) : size};
}

// Compares two values in the order of the index, but ignores letter case. The order still fits,
// since case only decides between texts with the same letters.
int TKarteiKeyCondition::Compare(std::string_view a, std::string_view b) const {
    return IsText() && FLocaleID != 0 ? CompareStringsLocale(FLocaleID, a, b, true) : a.compare(b);
}

// The condition's bounds divide the keys into intervals. Returns the key's interval: 0 for Null, 2
// for keys at the first bound, 4 at the second. Odd numbers are between the bounds.
int TKarteiKeyCondition::IntervalOf(const std::uint8_t* key) const {
    if (*key == 0) return 0;
    const std::string_view value = ValueOf(key);
    const auto bound = std::partition_point(FBounds.begin(), FBounds.end(), [&](const TBound& b) {
        return Compare(value, b.High) > 0;
    });
    const bool isAtBound = bound != FBounds.end() && Compare(value, bound->Low) >= 0;
    return 2 * static_cast<int>(bound - FBounds.begin()) + (isAtBound ? 2 : 1);
}

bool TKarteiKeyCondition::Holds(const std::uint8_t* key) {
    EvaluateExprTokens(FCondition, key, FLocaleID,
                       [this](const std::uint8_t* keyField, TKarteiExprToken& column) {
                           ReadKeyValue(FField, keyField, column);
                       });
    return IsTrue(FCondition);
}

// Intervals

// Calls visit(place, end) for each interval that has keys. `place` is the interval's first key.
// `end` is the first key of the next interval, or empty after the last interval.
template <class TVisit>
void TKarteiKeyCondition::VisitIndexIntervals(TKarteiIndexTree& tree, TVisit visit) const {
    const int step = FIndex.KeyDescendingFields[0] ? -1 : 1;
    TKarteiIndexPlace place = tree.First();
    while (place) {
        const int interval = IntervalOf(place.Key());
        TKarteiIndexPlace end = FirstKeyBehind(tree, interval);
        // In a damaged index with keys in the wrong order, the loop might never end.
        if (end && (IntervalOf(end.Key()) - interval) * step <= 0)
            FCursor.Index().RaiseCorruptError();
        visit(place, end);
        place = std::move(end);
    }
}

// The interval must have keys.
TKarteiIndexPlace TKarteiKeyCondition::FirstKeyBehind(TKarteiIndexTree& tree, int interval) const {
    const int step = FIndex.KeyDescendingFields[0] ? -1 : 1;
    const auto lastWithin = [&](const TKarteiPage& page) {
        int last = 0;
        for (int end = page.NumberOfKeys() + 1; last + 1 < end;) {
            const int middle = (last + end) / 2;
            const bool isBehind = (IntervalOf(page.GetKey(middle)) - interval) * step > 0;
            (isBehind ? end : last) = middle;
        }
        return std::max(1, last);
    };
    TKarteiIndexPlace place{tree.GetRootPage()};
    for (int level = 1; place;) {
        const int entry = lastWithin(*place.Page);
        place.SequenceNumber += place.Page->IsLeaf() ? entry : place.Page->GetPageKeyCount(entry);
        place.KeyCounter = entry;
        if (place.Page->IsLeaf()) break;
        if (level++ > MaxLevels) FCursor.Index().RaiseCorruptError();
        place.Page = tree.GetPage(place.Page->GetRecordNumber(entry));
    }
    if (place && !tree.Next(place)) place.Page.reset();
    return place;
}

TKarteiSparseBitmap TKarteiKeyCondition::FindRecords() {
    const auto find = [&](TKarteiIndexTree& tree) {
        TKarteiSparseBitmap found(FCursor.PhysicalRecordsUsed());
        VisitIndexIntervals(tree, [&](TKarteiIndexPlace& place, const TKarteiIndexPlace& end) {
            FindInInterval(tree, place, end, found);
        });
        return found;
    };
    return FCursor.Walk(find, FIndexPos);
}

void TKarteiKeyCondition::FindInInterval(TKarteiIndexTree& tree, TKarteiIndexPlace& place,
                                         const TKarteiIndexPlace& end, TKarteiSparseBitmap& found) {
    const int interval = IntervalOf(place.Key());
    const bool evaluatesEach = IsText() && interval > 0 && interval % 2 == 0;
    bool holds = Holds(place.Key());
    if (!holds && !evaluatesEach) return;
    // Evaluates the condition again only if the compared text differs from the previous key's.
    const int size = KeyDataSize(FField);
    const int length = PartialLength() > 0 ? std::min(PartialLength(), size) : size;
    std::string evaluatedText(reinterpret_cast<const char*>(place.Key()) + 1, length);
    do {
        if (evaluatesEach && std::memcmp(place.Key() + 1, evaluatedText.data(), length) != 0) {
            evaluatedText.assign(reinterpret_cast<const char*>(place.Key()) + 1, length);
            holds = Holds(place.Key());
        }
        if (holds) found.SetBit(place.RecordNumber());
    } while (tree.Next(place) && !(end && place.Page->Number() == end.Page->Number() &&
                                   place.KeyCounter == end.KeyCounter));
}

int TKarteiKeyCondition::EstimateRecordCount() {
    if (FIndex.NoKeyStatistics) return 0;
    const auto count = [&](TKarteiIndexTree& tree) {
        int total = 0;
        VisitIndexIntervals(
            tree, [&](const TKarteiIndexPlace& place, const TKarteiIndexPlace& end) {
                if (!Holds(place.Key())) return;
                const int next = end ? end.SequenceNumber : tree.Last().SequenceNumber + 1;
                total += next - place.SequenceNumber;
            });
        return total;
    };
    return FCursor.Walk(count, FIndexPos);
}

} // namespace kartei
