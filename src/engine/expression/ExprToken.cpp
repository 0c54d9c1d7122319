/*
 * Keeps the value of an expression node consistent with its type and size, and copies, exports and
 * compares it. Size changes go through SetDataSize, which grows the buffer before it records the
 * new size; SetText, SetType and CopyTypeFrom build on it. For a parameter record, short values
 * are written in place, while long texts and BLOBs go to a separate list and leave a slot behind.
 * The pointer to the application's function host is also kept here, shared by the whole process.
 */
#include "engine/expression/ExprToken.h"

#include "engine/support/Decimals.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/LocaleText.h"

#include <new>
#include <tuple>

namespace kartei {

namespace {

TKarteiFunctionHost* theFunctionHost = nullptr;

} // namespace

TKarteiFunctionHost* FunctionHost() {
    return theFunctionHost;
}

void SetFunctionHost(TKarteiFunctionHost* host) {
    // The host isn't owned, so it must outlive its use here or be replaced by null first.
    theFunctionHost = host;
}

void TKarteiValueBuffer::Resize(int size) {
    size = std::max(size, MinimumSize);
    // A buffer of 5000 bytes stays as it is when 3000 are wanted, which avoids a new allocation;
    // when 500 are wanted, it is replaced by one of 1024.
    if (size == FSize || (size > MinimumSize && size < FSize)) return;
    const std::size_t room = static_cast<std::size_t>(size) + 1;
    // With nothrow, lack of memory is reported as an engine error. FData is replaced only later,
    // so the old value is still intact at that point.
    std::unique_ptr<char[]> data(new (std::nothrow) char[room]);
    if (!data) RaiseError(KARTEI_OSENOMEM);
    // FSize is 0 when the constructor calls, so nothing is copied from the null FData.
    const std::size_t kept = static_cast<std::size_t>(std::min(size, FSize));
    if (kept) std::memcpy(data.get(), FData.get(), kept);
    std::memset(data.get() + kept, 0, room - kept);
    FData = std::move(data);
    FSize = size;
}

void TKarteiExprToken::SetDataSize(std::int64_t size) {
    if (size == FDataSize) return;
    // Checked while the size still has 64 bits, since narrowing it first could turn a huge size
    // into a small one.
    if (size < 0 || size >= INT32_MAX) RaiseError(KARTEI_OSENOMEM);
    Value.Resize(static_cast<int>(size));
    FDataSize = static_cast<int>(size);
    // This index is valid even if the size equals Value.Size(), because Resize allocates one byte
    // more.
    Value.Data()[size] = 0;
}

// The text "abc" gets a data size of 4. The text must not be a view of this token's own Value,
// because resizing may free those bytes before they are copied.
void TKarteiExprToken::SetText(std::string_view text) {
    SetDataSize(static_cast<std::int64_t>(text.size()) + 1);
    text.copy(Value.Data(), text.size());
    // SetDataSize puts its zero one byte further on, or returns early if the size is the same, so
    // the closing zero must be written here.
    Value.Data()[text.size()] = 0;
}

// Leaves the bytes of the value as they are, apart from the zero behind a changed size; the caller
// must store a value that suits the new type.
void TKarteiExprToken::SetType(int dataType, int subType, std::int64_t dataSize) {
    DataType = static_cast<std::uint8_t>(dataType);
    SubType = static_cast<std::uint8_t>(subType);
    DataDecimals = 0;
    SetDataSize(dataSize);
}

void TKarteiExprToken::CopyTypeFrom(const TKarteiExprToken& source) {
    SetType(source.DataType, source.SubType, source.FDataSize);
    // Must follow SetType, which resets the decimals.
    DataDecimals = source.DataDecimals;
}

void TKarteiExprToken::SetArgumentExpToken(std::size_t index, TKarteiExprTokenPtr token) {
    // Positions that are skipped hold null until they are set, and GetArgumentExpToken returns
    // null for them.
    if (index >= ArgumentExpTokens.size()) ArgumentExpTokens.resize(index + 1);
    ArgumentExpTokens[index] = std::move(token);
}

// DataSource and SourceObject aren't owned, so both nodes refer to the same objects afterwards.
// Child nodes that this node already has stay in place.
void TKarteiExprToken::Copy(const TKarteiExprToken& source) {
    TokenLiteral = source.TokenLiteral;
    TokenType = source.TokenType;
    TokenOperator = source.TokenOperator;
    Height = source.Height;
    FieldName = source.FieldName;
    FieldNumber = source.FieldNumber;
    SourceAlias = source.SourceAlias;
    DataSource = source.DataSource;
    SourceObject = source.SourceObject;
    IsParameter = source.IsParameter;
    PartialLength = source.PartialLength;
    CaseInsensitive = source.CaseInsensitive;
    Descending = source.Descending;
    OptimizeLevel = source.OptimizeLevel;
    OptimizeCount = source.OptimizeCount;
    OptimizeCost = source.OptimizeCost;
    Level = source.Level;
    CopyValue(source);
}

void TKarteiExprToken::CopyValue(const TKarteiExprToken& source) {
    // This buffer may stay larger than the source's, so the copy below must use the source's size;
    // its own could read past the source's end.
    Value.Resize(source.Value.Size());
    // Copies the whole buffer: for a NULL, DataSize may be 0, but the value's bytes are still read.
    std::memcpy(Value.Data(), source.Value.Data(), static_cast<std::size_t>(source.Value.Size()));
    FDataSize = source.FDataSize;
    IsNull = source.IsNull;
    InvalidValue = source.InvalidValue;
    DataType = source.DataType;
    SubType = source.SubType;
    DataDecimals = source.DataDecimals;
}

void TKarteiExprToken::CopyAttributes(const TKarteiExprToken& source) {
    const bool isText =
        source.DataType == dtString || (source.DataType == dtBlob && source.SubType == subMemo);
    // An empty text still needs its closing zero, hence size 1; other types get 0.
    SetType(source.DataType, source.SubType, isText ? 1 : 0);
    DataDecimals = source.DataDecimals;
    IsNull = true;
    InvalidValue = source.InvalidValue;
    // SetType can leave old bytes behind, and evaluation may read the bytes of a NULL.
    Value.Clear();
}

bool TKarteiExprToken::CheckBitmap() {
    if (Bitmap) return false;
    Bitmap = std::make_unique<TKarteiSparseBitmap>();
    return true;
}

bool TKarteiExprToken::NeedsBlobParam() const {
    // The closing zero doesn't count towards the length, so a text of exactly MaxStringLength
    // characters is still stored in place.
    return DataType == dtBlob || (DataType == dtString && FDataSize - 1 > MaxStringLength);
}

int TKarteiExprToken::GetParamDataType() const {
    return NeedsBlobParam() ? +dtBlob : DataType;
}

int TKarteiExprToken::GetParamSubType() const {
    return NeedsBlobParam() && DataType == dtString ? +subMemo : SubType;
}

int TKarteiExprToken::GetParamDataSize() const {
    return NeedsBlobParam() ? static_cast<int>(sizeof(TKarteiBlobSlot)) : FDataSize;
}

// The destination needs room for GetParamDataSize() bytes. It may be unaligned, as the data is
// copied bytewise.
void TKarteiExprToken::GetParamData(void* dest, TKarteiParamBlobs& blobs) const {
    if (!NeedsBlobParam()) {
        std::memcpy(dest, Value.Data(), static_cast<std::size_t>(FDataSize));
        return;
    }
    TKarteiBlobSlot slot = {};
    if (!IsNull) {
        // A memo's length leaves out the closing zero: a data size of 6 gives 5. The maximum keeps
        // a data size of 0 from giving -1.
        slot.Length = SubType == subMemo ? std::max(FDataSize - 1, 0) : FDataSize;
        blobs.emplace_back(Value.Data(), Value.Data() + slot.Length);
        // Read after the value was added, so the first one gets position 1 and 0 remains free for
        // NULL.
        slot.Position = static_cast<std::int32_t>(blobs.size());
    }
    std::memcpy(dest, &slot, sizeof slot);
}

bool TKarteiExprToken::Compare(const TKarteiExprToken& other) const {
    const auto attributes = [](const TKarteiExprToken& token) {
        return std::tuple(token.TokenType, token.TokenOperator, token.PartialLength,
                          token.CaseInsensitive, token.Descending, token.DataType, token.SubType,
                          token.FDataSize, token.DataDecimals);
    };
    if (attributes(*this) != attributes(other) ||
        CompareTextNoCase(FieldName, other.FieldName) != 0 ||
        CompareTextNoCase(SourceAlias, other.SourceAlias) != 0) {
        return false;
    }
    // The data sizes are known to be equal here, so one length serves both buffers. Constants that
    // hold the same number in different types have already been rejected.
    return TokenType != etCONST ||
           (IsNull == other.IsNull && std::memcmp(Value.Data(), other.Value.Data(),
                                                  static_cast<std::size_t>(FDataSize)) == 0);
}

// Doesn't look at IsNull, so a caller to whom NULL matters must check it first. The size counts
// only for texts, BLOBs and bytes; for other types the value must have the full width of the type.
bool TKarteiExprToken::CompareValue(const void* value, int size) const {
    const auto same = [&]<class T>(T) {
        T other;
        // Copied rather than cast, because the value may lie at any address in a record.
        std::memcpy(&other, value, sizeof other);
        return Value.Get<T>() == other;
    };
    switch (DataType) {
    case dtString:
    case dtBlob:
    case dtBytes:
    case dtVarBytes:
        // An exact comparison of bytes, so case matters, and for a text the size must include the
        // closing zero.
        return size == FDataSize &&
               std::memcmp(Value.Data(), value, static_cast<std::size_t>(size)) == 0;
    case dtDate:
    case dtInteger:
    case dtTime:
        return same(std::int32_t());
    case dtBoolean: {
        std::uint16_t other;
        std::memcpy(&other, value, sizeof other);
        // Any value but zero is true, so 1 and 65535 are equal here.
        return !Value.Get<std::uint16_t>() == !other;
    }
    case dtSmallInt:
    case dtWord:
        // Reading a signed value as unsigned doesn't matter for equality: -1 becomes 65535 on both
        // sides.
        return same(std::uint16_t());
    case dtFloat:
    case dtTimestamp:
        return same(double());
    case dtBcd: {
        TKarteiBcd other;
        std::memcpy(&other, value, sizeof other);
        // Compares the converted amounts, since different bytes can stand for the same number.
        return BcdToCurrency(Value.Get<TKarteiBcd>()) == BcdToCurrency(other);
    }
    case dtLargeInt:
        return same(std::int64_t());
    default:
        return false;
    }
}

bool IsCaseFunctionToken(const TKarteiExprToken& token) {
    return token.TokenType == etFUNC &&
           (token.TokenOperator == eoUPPER || token.TokenOperator == eoLOWER);
}

bool IsCaseFunctionOfField(const TKarteiExprToken& token) {
    // The count is tested before the first argument is used; that argument must not be null.
    return IsCaseFunctionToken(token) && token.ArgumentExpTokens.size() == 1 &&
           token.ArgumentExpTokens[0]->TokenType == etFIELD;
}

bool IsTextSearchToken(const TKarteiExprToken& token) {
    return token.TokenType == etFUNC && token.TokenOperator == eoTEXTSEARCH;
}

} // namespace kartei
