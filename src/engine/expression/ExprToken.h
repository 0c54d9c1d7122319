// One node of an expression: what it is, its type, its present value and the nodes below it.
//
// Each node owns the nodes below it, so whoever holds the root frees the whole tree. Evaluation
// writes into the nodes: a tree is used by one caller at a time.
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

// The bytes of a value. There is always room for MinimumSize, more than any value but long texts
// and BLOBs takes, and a zero behind the room: no text runs past it.
class TKarteiValueBuffer {
public:
    static constexpr int MinimumSize = 1024;

    TKarteiValueBuffer() { Resize(MinimumSize); }

    int Size() const { return FSize; }
    // Keeps the bytes and fills new room with zeros. Short values give the room of long ones back,
    // long ones keep what they have.
    void Resize(int size);
    void Clear() { std::memset(FData.get(), 0, static_cast<std::size_t>(FSize)); }

    char* Data() { return FData.get(); }
    const char* Data() const { return FData.get(); }

    // Get<std::int32_t>(), Put<double>(x): the type is always named.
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

// What stands in a record of parameters for a long value, see TKarteiParamBlobs.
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
    std::string TokenLiteral; // source text; of a function its name alone
    TKarteiExprTokenType TokenType = etNULL;
    TKarteiExprOperator TokenOperator = eoNOTDEFINED;
    int Line = 0; // in the source text, for messages
    int Column = 0;
    int Height = 1; // levels from here down, as they were parsed

    // Of columns.
    std::string FieldName; // "*" for all columns
    std::uint16_t FieldNumber = 0;
    std::string SourceAlias;                     // the table named before the column
    TKarteiExprDataSource* DataSource = nullptr; // none in a tree that came from a peer
    // The query in which the token was written; of a sub-select that one. None in filters and in
    // trees from peers.
    TKarteiSubSelectSource* SourceObject = nullptr;

    // The value: of a constant, or the last one computed. Its type stands while it is NULL too.
    TKarteiValueBuffer Value;
    bool IsNull = false;
    bool InvalidValue = false; // the constant doesn't fit the type it is compared with
    bool IsParameter = false;  // "?"
    std::uint8_t DataType = dtUnknown;
    std::uint8_t SubType = subNone;
    std::uint8_t DataDecimals = 0; // of BCD

    int PartialLength = 0; // so many leading characters are compared; 0: all
    bool CaseInsensitive = false;
    bool Descending = false;

    TKarteiExprToken* UpperExpToken = nullptr; // the node above, see VerifyExpression
    TKarteiExprTokenPtr LeftExpToken;          // or the only operand
    TKarteiExprTokenPtr RightExpToken;
    std::vector<TKarteiExprTokenPtr> ArgumentExpTokens;
    TKarteiExprToken* ParamExpToken = nullptr; // another node that supplies this one's value

    // Of the filter optimiser.
    TKarteiOptimizeLevel OptimizeLevel = olNone;
    int OptimizeNumber = -1;                     // position of the index chosen, -1 none yet
    int OptimizeCount = 0;                       // estimated records that match
    std::int64_t OptimizeCost = 0;               // estimated bytes to read
    int Level = 0;                               // in a chain of ANDs, from 1
    std::unique_ptr<TKarteiSparseBitmap> Bitmap; // records that match

    // Of a registered function, once it was looked up.
    const TKarteiFunctionDefinition* FunctionDefinition = nullptr;

    // Bytes of the value; of a text with its closing zero. There is room for them and a zero
    // behind. Raises KARTEI_OSENOMEM when there can't be.
    int DataSize() const { return FDataSize; }
    void SetDataSize(std::int64_t size);
    void SetText(std::string_view text); // the value and its size

    // Sets type and size together; decimals become 0.
    void SetType(int dataType, int subType, std::int64_t dataSize);
    void SetTypeOf(const TKarteiExprToken& source); // also its size and decimals

    // Null beyond the last one.
    TKarteiExprToken* GetArgumentExpToken(std::size_t index) const {
        return index < ArgumentExpTokens.size() ? ArgumentExpTokens[index].get() : nullptr;
    }
    void SetArgumentExpToken(std::size_t index, TKarteiExprTokenPtr token); // grows the list

    // Everything but the nodes around it, its position, the index chosen and the bitmap.
    void Copy(const TKarteiExprToken& source);
    void CopyValue(const TKarteiExprToken& source);      // with its type
    void CopyAttributes(const TKarteiExprToken& source); // becomes a NULL of the source's type

    bool CheckBitmap(); // makes one where there is none; whether it is new
    void FreeBitmap() { Bitmap.reset(); }

    // As the value of a parameter in a record. Long texts and BLOBs take a slot of 8 bytes there.
    int GetParamDataType() const;
    int GetParamSubType() const;
    int GetParamDataSize() const;
    void GetParamData(void* dest, TKarteiParamBlobs& blobs) const;

    // Whether both nodes, without those below, are the same. Values count for constants only.
    bool Compare(const TKarteiExprToken& other) const;
    // Whether this value equals that one of the same type. False where it can't be told.
    bool CompareValue(const void* value, int size) const;

private:
    bool IsLongParam() const;

    int FDataSize = 0;
};

bool IsCaseFunctionToken(const TKarteiExprToken& token);   // UPPER or LOWER
bool IsCaseFunctionOfField(const TKarteiExprToken& token); // of one column
bool IsTextSearchToken(const TKarteiExprToken& token);

} // namespace kartei
