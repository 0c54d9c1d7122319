/*
 * Flattens a tree of expression nodes into one run of bytes and builds a tree from such bytes. The
 * packer writes a node, then its left, right and argument nodes, each with everything below it,
 * and fills in their positions as it reaches them. The unpacker reads strictly forward in the same
 * order and takes a position only as a sign that the child exists. So both classes must name the
 * same items with the same widths in the same order, and a change to one needs its counterpart in
 * the other.
 */
#include "engine/expression/ExprPacking.h"

#include "engine/expression/ExprFunctions.h"
#include "engine/support/errors/EngineError.h"

#include <cstring>
#include <string_view>

namespace kartei {

namespace {

// A packed node is a sequence of items, each with its length (32 bits) in front. The last four
// items are the positions of the left and the right node, the number of arguments, and the position
// of the first argument. A position of 0 means none. The packed child nodes follow.
//
// legacyTypes has the legacy number of each node type.
constexpr std::uint8_t legacyTypes[] = {0, 1, 2, 3, 12, 4, 5, 6, 10};
// The elements are single bytes, so sizeof gives their number. A node type without an entry would
// make PackedType read behind the array.
constexpr int TokenTypeCount = sizeof legacyTypes;

int PackedType(int type, TKarteiExprNumbering numbering) {
    return numbering == TKarteiExprNumbering::Legacy ? legacyTypes[type] : type;
}

class TPacker {
public:
    explicit TPacker(TKarteiExprNumbering numbering) : FNumbering(numbering) {}

    std::vector<std::uint8_t> Buffer;

    void Pack(const TKarteiExprToken& token) {
        const std::size_t positions = PackNode(token);
        // `positions` is an offset and not a pointer, because Buffer may move in memory while the
        // child nodes are added.
        PackBelow(token.LeftExpToken, positions);
        PackBelow(token.RightExpToken, positions + 8);
        // Only the first argument needs a position. The others follow directly, each behind
        // everything below the one before.
        if (!token.ArgumentExpTokens.empty()) PutPosition(positions + 24);
        for (const auto& argument : token.ArgumentExpTokens) {
            // A missing argument still takes its place, so that the count and the order stay
            // right. The unpacker returns it as a node, not as null.
            Pack(argument ? *argument : FNothing);
        }
    }

private:
    // Packs the node without its child nodes. Returns the offset where the left node's position
    // must be stored later. The positions of the right node and the arguments belong 8 and 24 bytes
    // behind it.
    std::size_t PackNode(const TKarteiExprToken& token) {
        PutText(token.TokenLiteral);
        Put<std::uint8_t>(static_cast<std::uint8_t>(PackedType(token.TokenType, FNumbering)));
        Put<std::uint8_t>(token.TokenOperator);
        Put<std::uint8_t>(token.OptimizeLevel);
        PutText(token.FieldName);
        Put<std::uint16_t>(token.FieldNumber);
        Put<std::int32_t>(token.DataSize());
        PutText({token.Value.Data(), static_cast<std::size_t>(token.DataSize())});
        Put<bool>(token.IsNull);
        Put<std::int32_t>(token.PartialLength);
        Put<bool>(token.CaseInsensitive);
        Put<bool>(token.Descending);
        Put<std::uint8_t>(token.DataType);
        Put<std::uint8_t>(token.SubType);
        Put<std::uint8_t>(token.DataDecimals);
        // Skips the length in front of the item, to get the offset of the left position itself.
        // Each of the four items takes 8 bytes, 4 for the length and 4 for the value, so the right
        // position is 8 bytes further, the count 16 and the first argument 24.
        const std::size_t positions = Buffer.size() + 4;
        Put<std::int32_t>(0);
        Put<std::int32_t>(0);
        Put<std::int32_t>(static_cast<std::int32_t>(token.ArgumentExpTokens.size()));
        Put<std::int32_t>(0);
        return positions;
    }

    void PackBelow(const TKarteiExprTokenPtr& token, std::size_t position) {
        if (!token) return;
        PutPosition(position);
        Pack(*token);
    }

    // Stores the current end of the buffer, where the next node will start, so it must run just
    // before that node is packed. The root starts at 0 and a child can't, which leaves 0 free to
    // mean none.
    void PutPosition(std::size_t offset) {
        const auto position = static_cast<std::int32_t>(Buffer.size());
        std::memcpy(Buffer.data() + offset, &position, sizeof position);
    }
    void PutText(std::string_view text) {
        const auto length = static_cast<std::int32_t>(text.size());
        const auto* bytes = reinterpret_cast<const std::uint8_t*>(&length);
        Buffer.insert(Buffer.end(), bytes, bytes + sizeof length);
        Buffer.insert(Buffer.end(), text.begin(), text.end());
    }
    template <class T>
    void Put(std::type_identity_t<T> value) {
        PutText({reinterpret_cast<const char*>(&value), sizeof value});
    }

    const TKarteiExprNumbering FNumbering;
    const TKarteiExprToken FNothing; // packed for a missing argument
};

[[noreturn]] void Refuse() {
    RaiseError(KARTEI_REMOTEINVREQUEST);
}

class TUnpacker {
public:
    TUnpacker(std::span<const std::uint8_t> buffer, TKarteiExprNumbering numbering)
        : FRest(reinterpret_cast<const char*>(buffer.data()), buffer.size()),
          FNumbering(numbering) {}

    TKarteiExprTokenPtr Unpack(int level = 1) {
        if (level > MaxExprLevels) Refuse();
        auto token = std::make_unique<TKarteiExprToken>();
        UnpackValue(*token);
        const bool hasLeft = Get<std::int32_t>() != 0;
        const bool hasRight = Get<std::int32_t>() != 0;
        const auto count = Get<std::int32_t>();
        const bool hasArguments = Get<std::int32_t>() != 0;
        // The order must be the one in which Pack writes the child nodes, because nothing here
        // jumps to a stored position.
        if (hasLeft) token->LeftExpToken = Unpack(level + 1);
        if (hasRight) token->RightExpToken = Unpack(level + 1);
        for (int i = 0; hasArguments && i < count; ++i) {
            token->ArgumentExpTokens.push_back(Unpack(level + 1));
        }
        if (!HasOperands(*token)) Refuse();
        return token;
    }

private:
    void UnpackValue(TKarteiExprToken& token) {
        token.TokenLiteral = GetText();
        token.TokenType = GetTokenType();
        token.TokenOperator = static_cast<TKarteiExprOperator>(Get<std::uint8_t>());
        token.OptimizeLevel = static_cast<TKarteiOptimizeLevel>(Get<std::uint8_t>());
        token.FieldName = GetText();
        token.FieldNumber = Get<std::uint16_t>();
        const auto size = Get<std::int32_t>();
        const std::string_view value = GetText();
        if (size < 0 || value.size() != static_cast<std::size_t>(size)) Refuse();
        // Flags are read as bytes and compared with 0, because a bool must not hold any other byte
        // than 0 or 1.
        token.IsNull = Get<std::uint8_t>() != 0;
        token.PartialLength = Get<std::int32_t>();
        token.CaseInsensitive = Get<std::uint8_t>() != 0;
        token.Descending = Get<std::uint8_t>() != 0;
        token.DataType = Get<std::uint8_t>();
        token.SubType = Get<std::uint8_t>();
        token.DataDecimals = Get<std::uint8_t>();

        // Adds the closing zero of a text if it is missing, since evaluation relies on it.
        const bool isText =
            token.DataType == dtString || (token.DataType == dtBlob && token.SubType == subMemo);
        const bool lacksZero = isText && size > 0 && value.find('\0') == value.npos;
        // A text of 3 bytes without a zero gets a data size of 4. The sum is 64 bits wide, so that
        // adding 1 to the largest 32-bit size doesn't overflow. The size has to be set before the
        // bytes are copied.
        token.SetDataSize(std::int64_t(size) + lacksZero);
        value.copy(token.Value.Data(), value.size());
    }

    TKarteiExprTokenType GetTokenType() {
        const auto number = Get<std::uint8_t>();
        // Searches for the reverse of PackedType: legacy 12 gives type 4, and legacy 4 gives type
        // 5. A number without a match, such as legacy 7, is refused.
        for (int type = 0; type < TokenTypeCount; ++type) {
            if (PackedType(type, FNumbering) == number) {
                return static_cast<TKarteiExprTokenType>(type);
            }
        }
        Refuse();
    }

    static bool HasOperands(const TKarteiExprToken& token) {
        switch (token.TokenType) {
        case etUNARY:
            return token.LeftExpToken != nullptr;
        case etBINARY:
        case etCOMPARE:
            return token.LeftExpToken && token.RightExpToken;
        case etEXTBINARY:
        case etFUNC:
            if (token.ArgumentExpTokens.size() < RequiredArgumentCount(token.TokenOperator)) {
                return false;
            }
            // In a CASE, argument 1 must have more arguments of its own than argument 0, for
            // example at least 3 if the other has 2. The indexes rely on RequiredArgumentCount
            // being at least 2 for eoCASE.
            return token.TokenOperator != eoCASE ||
                   token.ArgumentExpTokens[1]->ArgumentExpTokens.size() >
                       token.ArgumentExpTokens[0]->ArgumentExpTokens.size();
        default:
            return true;
        }
    }

    std::string_view GetText() {
        std::int32_t length;
        if (FRest.size() < sizeof length) Refuse();
        std::memcpy(&length, FRest.data(), sizeof length);
        FRest.remove_prefix(sizeof length);
        if (length < 0 || FRest.size() < static_cast<std::size_t>(length)) Refuse();
        const std::string_view text = FRest.substr(0, static_cast<std::size_t>(length));
        FRest.remove_prefix(text.size());
        return text;
    }
    template <class T>
    T Get() {
        const std::string_view text = GetText();
        T value;
        if (text.size() != sizeof value) Refuse();
        std::memcpy(&value, text.data(), sizeof value);
        return value;
    }

    std::string_view FRest;
    const TKarteiExprNumbering FNumbering;
};

} // namespace

std::vector<std::uint8_t> PackExprTokens(const TKarteiExprToken* token,
                                         TKarteiExprNumbering numbering) {
    TPacker packer(numbering);
    if (token) packer.Pack(*token);
    // Buffer is a member and not a local variable, so without the move it would be copied.
    return std::move(packer.Buffer);
}

TKarteiExprTokenPtr UnpackExprTokens(std::span<const std::uint8_t> buffer,
                                     TKarteiExprNumbering numbering) {
    return buffer.empty() ? nullptr : TUnpacker(buffer, numbering).Unpack();
}

} // namespace kartei
