/*
 * Exercises expression trees from single nodes to whole packed trees: how a node stores and
 * compares its value, what the search functions find, how trees are rearranged and printed, and
 * how they survive packing into bytes. Trees mostly come from Parse, so the expected shapes also
 * depend on the parser's precedence rules. The packing tests share EveryKind as a rich sample and
 * ExpectRefused as the check that bad bytes end in KARTEI_REMOTEINVREQUEST. Packing itself accepts
 * incomplete or too deep trees, and the refusal comes when they are unpacked.
 */
#include "Expressions.h"

#include "engine/expression/ExprPacking.h"
#include "engine/expression/ExprTree.h"
#include "engine/support/errors/EngineError.h"

#include <gtest/gtest.h>

using namespace kartei;

namespace {

// Contains every kind of node that clients send.
TKarteiExprTokenPtr EveryKind() {
    TKarteiExprTokenPtr tree =
        Parse("NOT a = -5 AND b LIKE 'x%' OR c IN (1, 2.5, 'y') AND UPPER(d) = 'ABC' OR "
              "CASE WHEN e THEN 1 ELSE NULL END > ?",
              SQLOptions);
    // OR groups to the left and AND binds tighter, so the path goes from the root to the first OR,
    // then to its second AND, then to UPPER(d) = 'ABC'. Changing the text above can make this path
    // end at another node or at null.
    TKarteiExprToken& comparison = *tree->LeftExpToken->RightExpToken->RightExpToken;
    // The node is turned into etCOMPARE by hand, which gives PartialLength and CaseInsensitive
    // values that a round trip has to preserve.
    comparison.TokenType = etCOMPARE;
    comparison.PartialLength = 2;
    comparison.CaseInsensitive = true;
    return tree;
}

// Passes only if unpacking throws EKarteiEngineError with this code. An exception of another type
// is not caught here and fails the calling test.
void ExpectRefused(std::span<const std::uint8_t> buffer) {
    try {
        UnpackExprTokens(buffer);
        ADD_FAILURE() << buffer.size() << " bytes";
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.ErrorCode, KARTEI_REMOTEINVREQUEST);
    }
}

} // namespace

TEST(ExprToken, ValueGrowsWithItsTextAndIsZeroTerminated) {
    TKarteiExprToken token;
    EXPECT_EQ(token.Value.Size(), 1024);
    // 1999 characters and the closing zero make 2000 bytes, so the buffer grows beyond its initial
    // 1024.
    token.SetText(std::string(1999, 'x'));
    EXPECT_EQ(token.DataSize(), 2000);
    EXPECT_EQ(token.Value.Size(), 2000);
    // Shrinking gives back the larger buffer but keeps 1024 bytes and the first 10 characters.
    // Text() must end after those 10, although more x's were stored before.
    token.SetDataSize(10);
    EXPECT_EQ(token.Value.Size(), 1024);
    EXPECT_EQ(token.Value.Text(), std::string(10, 'x'));
    // With no zero left in the buffer, Text() has to stop at the buffer's end instead of reading
    // on.
    std::memset(token.Value.Data(), 'y', 1024);
    EXPECT_EQ(token.Value.Text().size(), 1024u);
    EXPECT_THROW(token.SetDataSize(std::int64_t(1) << 32), EKarteiEngineError);
}

TEST(ExprToken, LongTextsAreStoredAsBlobsInParameterRecords) {
    // Returns the two numbers of a blob parameter's 8-byte record and the count of collected
    // blobs. The values start as -1, so a slot that GetParamData leaves unwritten shows up in the
    // result.
    const auto slot = [](const TKarteiExprToken& token) {
        TKarteiParamBlobs blobs;
        std::int32_t values[2] = {-1, -1};
        EXPECT_EQ(token.GetParamDataSize(), 8);
        token.GetParamData(values, blobs);
        return std::tuple(values[0], values[1], blobs.size());
    };
    TKarteiExprToken token;
    token.DataType = dtString;
    // 512 characters are the longest text passed as a string, with 513 bytes including the zero.
    // One more character turns the parameter into a memo blob.
    token.SetText(std::string(512, 'x'));
    EXPECT_EQ(std::pair(token.GetParamDataType(), token.GetParamDataSize()),
              std::pair(+dtString, 513));
    token.SetText(std::string(513, 'x'));
    EXPECT_EQ(std::pair(token.GetParamDataType(), token.GetParamSubType()),
              std::pair(+dtBlob, +subMemo));
    EXPECT_EQ(slot(token), std::tuple(514, 1, 1u)); // includes the closing zero
    token.DataType = dtBlob;
    token.SubType = subMemo;
    // The same text counts 513 bytes as a real blob, one less than above, because a blob's length
    // leaves out the closing zero.
    EXPECT_EQ(slot(token), std::tuple(513, 1, 1u));
    // Null writes 0 to both slots and adds no blob, but the record keeps its 8 bytes.
    token.IsNull = true;
    EXPECT_EQ(slot(token), std::tuple(0, 0, 0u));
}

TEST(ExprToken, Comparisons) {
    // Names of fields match regardless of case, while text constants must match exactly.
    EXPECT_TRUE(Parse("Name")->Compare(*Parse("NAME")));
    EXPECT_TRUE(Parse("'abc'")->Compare(*Parse("'abc'")));
    EXPECT_FALSE(Parse("'abc'")->Compare(*Parse("'ABC'")));
    EXPECT_FALSE(Parse("NULL")->Compare(*Parse("1")));

    // Two bytes holding 5 equal TRUE, so Booleans are compared by being non-zero and not by their
    // bits.
    const std::uint16_t five = 5;
    EXPECT_TRUE(Parse("TRUE")->CompareValue(&five, 2));
    // The sizes passed include the closing zero: 5 for "abcd" and 4 for "abc".
    EXPECT_FALSE(Parse("'abc'")->CompareValue("abcd", 5));
    EXPECT_TRUE(Parse("'abc'")->CompareValue("abc", 4));
}

TEST(ExprTree, FindsFieldsConstantsOperatorsAndAggregates) {
    // The flags follow the order of the search functions in the check below. NOT counts at the
    // root but not beneath a minus, as "-(NOT a)" shows. A field inside SUM is a field reference
    // but not a plain field, whereas one inside UPPER is both.
    const struct {
        const char* Text;
        bool Field, Constant, Not, PlainField, TextSearch, Aggregate;
    } cases[] = {
        {"1 + 2", false, true, false, false, false, false},
        {"NOT (a = 1)", true, true, true, true, false, false},
        {"-(NOT a)", true, false, false, true, false, false},
        {"SUM(a) + 1", true, true, false, false, false, true},
        {"UPPER(a) IN (b)", true, false, false, true, false, false},
        {"b OR TEXTSEARCH('c' IN a)", true, true, false, true, true, false},
    };
    for (const auto& c : cases) {
        const TKarteiExprTokenPtr tree = Parse(c.Text, SQLOptions);
        EXPECT_EQ(std::tuple(ExprHasFieldReference(*tree), ExprHasConstant(*tree),
                             ExprHasNotOperator(*tree), ExprHasNonAggregateField(*tree),
                             ExprHasTextSearch(*tree), ExprHasAggregate(*tree)),
                  std::tuple(c.Field, c.Constant, c.Not, c.PlainField, c.TextSearch, c.Aggregate))
            << c.Text;
    }
    // The search goes down into the arguments of LENGTH before it moves on to c, so b comes first.
    const TKarteiExprTokenPtr tree = Parse("1 IN (LENGTH(b), c)");
    EXPECT_EQ(FindFirstFieldToken(*tree)->FieldName, "b");
}

TEST(ExprTree, ConditionsCanBeReversedJoinedAndExchanged) {
    TKarteiExprTokenPtr tree = Parse("a <= b");
    // Swapping the operands requires mirroring the operator as well, or the condition would change
    // its meaning.
    ReverseCompareToken(*tree);
    EXPECT_EQ(tree->TokenOperator, eoGE);
    EXPECT_EQ(ExprTokensToText(tree.get()), "b >= a");

    // With a null tree the first condition becomes the root itself, and each later one puts a new
    // AND above what is there.
    tree = nullptr;
    for (const char* name : {"a", "b", "c"}) AddAndToken(tree, Parse(name));
    EXPECT_EQ(Shape(tree.get()), "((a AND b) AND c)");

    Verify(tree = Parse("(Nr = 1 AND Nr = 2) AND Nr = 3"));
    // The exchanged nodes lie on different levels. Both references stay usable because neither
    // subtree contains the other.
    ExchangeSubTrees(*tree->RightExpToken, *tree->LeftExpToken->LeftExpToken);
    EXPECT_EQ(Shape(tree.get()), "(((Nr = 3) AND (Nr = 2)) AND (Nr = 1))");
}

TEST(ExprTree, IsConvertedBackToReadableText) {
    for (const char* text :
         {"a IN (1 , 2)", "a NOT BETWEEN 1 AND 2", "a LIKE 'x%' '\\'", "NOT a = -5",
          "EXTRACT(MONTH,d)", "TRIM(BOTH '0',a)", "COALESCE(a,b,c)"}) {
        std::string source(text);
        // The printed form leaves out the word ESCAPE, so the text to parse has to be written
        // separately from the text expected back.
        if (source == "a LIKE 'x%' '\\'") source = "a LIKE 'x%' ESCAPE '\\'";
        EXPECT_EQ(ExprTokensToText(Parse(source).get()), text);
    }
    EXPECT_EQ(ExprTokensToText(ParseAndVerify("CAST(Nr AS VARCHAR(20)) = 'a'").get()),
              "CAST(Nr,VARCHAR(20)) = 'a'");
}

TEST(ExprPacking, UnpackedTreeEqualsTheOriginal) {
    const TKarteiExprTokenPtr tree = EveryKind();
    EXPECT_TRUE(CompareExprTokens(tree.get(), CopyExprTokens(tree.get()).get()));
    for (const auto numbering : {TKarteiExprNumbering::Current, TKarteiExprNumbering::Legacy}) {
        const auto packed = PackExprTokens(tree.get(), numbering);
        const TKarteiExprTokenPtr unpacked = UnpackExprTokens(packed, numbering);
        EXPECT_TRUE(CompareExprTokens(tree.get(), unpacked.get()));
        // Packing again and comparing the bytes also covers packed fields that CompareExprTokens
        // might not look at.
        EXPECT_EQ(PackExprTokens(unpacked.get(), numbering), packed);
    }
    // A null tree and an empty buffer stand for each other.
    EXPECT_TRUE(PackExprTokens(nullptr).empty());
    EXPECT_EQ(UnpackExprTokens({}), nullptr);
}

TEST(ExprPacking, BytesOfANode) {
    TKarteiExprToken token;
    token.TokenLiteral = "x";
    token.TokenType = etFIELD;
    token.FieldName = "x";
    token.SetType(dtInteger, subNone, 4);
    const auto packed = PackExprTokens(&token);
    EXPECT_EQ(packed.size(), 117u);
    // Numbers are stored with the lowest byte first, so the literal's length 1 appears as 1, 0, 0,
    // 0 before its letter.
    EXPECT_EQ(std::vector(packed.begin(), packed.begin() + 10),
              (std::vector<std::uint8_t>{1, 0, 0, 0, 'x', 1, 0, 0, 0, etFIELD}));
    // Index 9 holds the token type, which Legacy numbering writes as 4 for a field.
    EXPECT_EQ(PackExprTokens(&token, TKarteiExprNumbering::Legacy)[9], 4);

    // A node stores the position of its first child 28 bytes before its own end.
    const TKarteiExprTokenPtr negative = Parse("-a");
    const std::size_t end = 2 + 0 + 0 + 111;
    // The child follows directly after the root, so its position equals the root's end, 113. That
    // fits in one byte, which is why comparing the lowest byte is enough.
    EXPECT_EQ(PackExprTokens(negative.get())[end - 28], end);
}

TEST(ExprPacking, DamagedTreesAreRefused) {
    const auto packed = PackExprTokens(EveryKind().get());
    // Starts at 1 because an empty buffer is valid and gives a null tree. Every shorter beginning
    // of the packed bytes must be refused.
    for (std::size_t size = 1; size < packed.size(); ++size) {
        // A copy with this exact size, so that the sanitizer notices reading past its end.
        ExpectRefused(std::vector(packed.begin(), packed.begin() + static_cast<long>(size)));
    }
    // No value of a single byte may cause reading past the end.
    for (std::size_t i = 0; i < packed.size(); ++i) {
        for (const std::uint8_t value : {0, 255}) {
            auto damaged = packed;
            damaged[i] = value;
            // Either outcome is fine, since a changed byte may still describe a valid tree. An
            // exception of another type would fail the test.
            try {
                UnpackExprTokens(damaged);
            } catch (const EKarteiEngineError&) {
            }
        }
    }
}

TEST(ExprPacking, IncompleteAndTooDeepTreesAreRefused) {
    for (const char* text : {"a = 1", "-a", "a BETWEEN 1 AND 2", "a LIKE 'b'", "POS('a' IN b)",
                             "CASE WHEN a THEN 1 END", "EXTRACT(DAY FROM a)", "IF(a, b, c)"}) {
        TKarteiExprTokenPtr tree = Parse(text);
        // Each tree loses one part it needs. CASE loses it inside its second argument, nodes
        // without an argument list lose the left operand, and the others lose their last argument.
        if (tree->TokenOperator == eoCASE) {
            tree->ArgumentExpTokens[1]->ArgumentExpTokens.pop_back();
        } else if (tree->ArgumentExpTokens.empty()) {
            tree->LeftExpToken.reset();
        } else {
            tree->ArgumentExpTokens.pop_back();
        }
        ExpectRefused(PackExprTokens(tree.get()));
    }

    TKarteiExprTokenPtr deep = Parse("a");
    // Each AND adds one level above the tree. Starting from the single field, the loop ends with
    // exactly MaxExprLevels levels, the deepest tree still accepted, and one more AND is refused.
    for (int i = 1; i < MaxExprLevels; ++i) AddAndToken(deep, Parse("a"));
    EXPECT_NE(UnpackExprTokens(PackExprTokens(deep.get())), nullptr);
    AddAndToken(deep, Parse("a"));
    ExpectRefused(PackExprTokens(deep.get()));

    TKarteiExprTokenPtr text = Parse("'abc'");
    // Three bytes hold the letters without the closing zero. Unpacking adds it again, so the size
    // becomes 4.
    text->SetDataSize(3);
    const TKarteiExprTokenPtr unpacked = UnpackExprTokens(PackExprTokens(text.get()));
    EXPECT_EQ(unpacked->Value.Text(), "abc");
    EXPECT_EQ(unpacked->DataSize(), 4);
}
