// One node of an expression, with its type, its current value and its child nodes, which it owns.
//
// Evaluation writes into the nodes, so only one caller at a time may use a tree.
#pragma once

#include "engine/expression/ExprSources.h"
#include "engine/expression/ExprTypes.h"
#include "engine/support/SparseBitmap.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace kartei {

// The bytes of a value, in a buffer of at least MinimumSize bytes. A zero follows the buffer, so
// that no text runs past the end.
class TKarteiValueBuffer {
public:
    static constexpr int MinimumSize = 1024;

    TKarteiValueBuffer() { Resize(MinimumSize); }

    int Size() const { return FSize; }
    // Keeps the bytes and fills new room with zeros. A large buffer shrinks only if the new size
    // fits into MinimumSize.
    void Resize(int size);
    void Clear() { std::memset(FData.get(), 0, static_cast<std::size_t>(FSize)); }

    char* Data() { return FData.get(); }
    const char* Data() const { return FData.get(); }

    // The type must be named: Get<std::int32_t>(), Put<double>(x).
    template <class T>
    T Get() const {
        static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= MinimumSize);
        T value;
        std::memcpy(&value, FData.get(), sizeof value);
        return value;
    }
    template <class T>
    void Put(const std::type_identity_t<T>& value) {
        static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= MinimumSize);
        std::memcpy(FData.get(), &value, sizeof value);
    }
    std::string_view Text() const { return FData.get(); } // up to the first zero

private:
    std::unique_ptr<char[]> FData;
    int FSize = 0;
};

// Stands in a record of parameters instead of a long value. The value itself is in
// TKarteiParamBlobs.
struct TKarteiBlobSlot {
    std::int32_t Length;
    std::int32_t Position;
};
static_assert(sizeof(TKarteiBlobSlot) == 8);

// No expression has more levels, so that walking through it never exhausts the stack.
inline constexpr int MaxExprLevels = 1000;

class TKarteiExprToken;
using TKarteiExprTokenPtr = std::unique_ptr<TKarteiExprToken>;

class TKarteiExprToken {
public:
    std::string TokenLiteral; // source text; for a function only its name
    TKarteiExprTokenType TokenType = etNULL;
    TKarteiExprOperator TokenOperator = eoNOTDEFINED;
    int Line = 0; // in the source text, for messages
    int Column = 0;
    int Height = 1; // levels of the parsed tree from this node down

    // For columns.
    std::string FieldName; // "*" for all columns
    std::uint16_t FieldNumber = 0;
    std::string SourceAlias;                     // the table named before the column
    TKarteiExprDataSource* DataSource = nullptr; // null in a tree from a peer
    // The query that contains the token; for a sub-select, the sub-select's own query. Null in
    // filters and in expressions received from a client or server.
    TKarteiSubSelectSource* SourceObject = nullptr;

    // The value of a constant, or the last computed one. The type is valid even if the value is
    // NULL.
    TKarteiValueBuffer Value;
    bool IsNull = false;
    bool InvalidValue = false; // the constant doesn't fit the type it is compared with
    bool IsParameter = false;  // "?"
    std::uint8_t DataType = dtUnknown;
    std::uint8_t SubType = subNone;
    std::uint8_t DataDecimals = 0; // of BCD

    int PartialLength = 0; // number of leading characters to compare; 0: all
    bool CaseInsensitive = false;
    bool Descending = false;

    TKarteiExprToken* UpperExpToken = nullptr; // the parent, set by VerifyExpression
    TKarteiExprTokenPtr LeftExpToken;          // or the only operand
    TKarteiExprTokenPtr RightExpToken;
    std::vector<TKarteiExprTokenPtr> ArgumentExpTokens;
    TKarteiExprToken* ParamExpToken = nullptr; // another node that supplies this one's value

    // For the filter optimiser.
    TKarteiOptimizeLevel OptimizeLevel = olNone;
    int OptimizeNumber = -1;                     // position of the index chosen, -1 none yet
    int OptimizeCount = 0;                       // estimated records that match
    std::int64_t OptimizeCost = 0;               // estimated bytes to read
    int Level = 0;                               // in a chain of ANDs, from 1
    std::unique_ptr<TKarteiSparseBitmap> Bitmap; // records that match

    // The registered function, after it was looked up.
    const TKarteiFunctionDefinition* FunctionDefinition = nullptr;

    // The value's size in bytes, with the closing zero of a text. The buffer has room for another
    // zero. The setters throw KARTEI_OSENOMEM if memory runs out.
    int DataSize() const { return FDataSize; }
    void SetDataSize(std::int64_t size);
    void SetText(std::string_view text); // the value and its size

    // Sets the decimals to 0.
    void SetType(int dataType, int subType, std::int64_t dataSize);
    void SetBooleanType() { SetType(dtBoolean, subNone, sizeof(std::uint16_t)); }
    void CopyTypeFrom(const TKarteiExprToken& source); // also its size and decimals

    TKarteiExprToken* GetArgumentExpToken(std::size_t index) const {
        return index < ArgumentExpTokens.size() ? ArgumentExpTokens[index].get() : nullptr;
    }
    void SetArgumentExpToken(std::size_t index, TKarteiExprTokenPtr token); // grows the list

    // Copies all but the links to other nodes, the position in the source text, the chosen index
    // and the bitmap.
    void Copy(const TKarteiExprToken& source);
    void CopyValue(const TKarteiExprToken& source);      // with its type
    void CopyAttributes(const TKarteiExprToken& source); // becomes a NULL of the source's type

    bool CheckBitmap(); // returns whether it created a new one
    void FreeBitmap() { Bitmap.reset(); }

    // These return the token as a field of a TKarteiParamRecord. If it is a long text or BLOB, the
    // field holds a TKarteiBlobSlot, and GetParamData adds the content to `blobs`.
    int GetParamDataType() const;
    int GetParamSubType() const;
    int GetParamDataSize() const;
    void GetParamData(void* dest, TKarteiParamBlobs& blobs) const;

    // Compares the nodes without their child nodes. Compares values only for constants.
    bool Compare(const TKarteiExprToken& other) const;
    // `value` must have the token's type. Returns false if the type can't be compared.
    bool CompareValue(const void* value, int size) const;

private:
    bool NeedsBlobParam() const;

    int FDataSize = 0;
};

inline bool IsStringOrBlob(const TKarteiExprToken& token) {
    return token.DataType == dtString || token.DataType == dtBlob;
}
bool IsCaseFunctionToken(const TKarteiExprToken& token);   // UPPER or LOWER
bool IsCaseFunctionOfField(const TKarteiExprToken& token); // UPPER or LOWER of one column
bool IsTextSearchToken(const TKarteiExprToken& token);

} // namespace kartei
