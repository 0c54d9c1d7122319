/*
 * Runs the verifier on expressions over the columns in TestColumns and checks the types it
 * assigns, the comparisons it adds, the constants it converts, and the message and position of its
 * errors. Verifying changes the tree in place and can put a new root above it, so the tests read
 * their results from the tree afterwards. Filter expressions go through ParseAndVerify, while
 * parameters and aggregates are parsed with SQLOptions, which allows them.
 */
#include "Expressions.h"

#include "engine/support/errors/EngineError.h"

#include <gtest/gtest.h>

using namespace kartei;

TEST(ExprVerifier, ResultTypes) {
    const struct {
        const char* Text; // is tested in a comparison, as in a filter
        // Sizes of texts include the closing zero. Name + 'abc' gives 20 + 3 + 1 = 24, REPEAT(Code
        // FOR 3) gives 3 * 3 + 1 = 10, and COALESCE takes the 21 of its longest argument.
        int DataType, SubType, DataSize, DataDecimals;
    } cases[] = {
        {"Small + Small", dtInteger, subNone, 4, 0},
        {"Nr * Big", dtLargeInt, subNone, 8, 0},
        {"Nr / 2", dtFloat, subNone, 8, 0},
        {"Price + 1", dtFloat, subMoney, 8, 0},
        {"2 * Price", dtFloat, subMoney, 8, 0},
        {"Fee * Nr", dtBcd, subNone, 34, 2},
        {"Weight - Fee", dtFloat, subNone, 8, 0},
        {"Born + 1", dtDate, subNone, 4, 0},
        {"1 + Stamp", dtTimestamp, subNone, 8, 0},
        {"Born - Born", dtInteger, subNone, 4, 0},
        {"Stamp - Born", dtFloat, subNone, 8, 0},
        {"Name + 'abc'", dtString, subNone, 24, 0},
        {"Nr MOD Big", dtLargeInt, subNone, 8, 0},
        {"MOD(Nr, 2)", dtInteger, subNone, 4, 0},
        {"-Fee", dtBcd, subNone, 34, 2},
        {"UPPER(Code)", dtString, subFixedChar, 4, 0},
        {"REPLACE('a' WITH 'b' IN Name)", dtString, subNone, 21, 0},
        {"LOWER(Notes)", dtBlob, subMemo, 8, 0},
        {"REPEAT(Code FOR 3)", dtString, subFixedChar, 10, 0},
        {"CONCAT(Name WITH Code)", dtString, subNone, 24, 0},
        {"ABS(Fee)", dtBcd, subNone, 34, 2},
        {"CEILING(Weight)", dtLargeInt, subNone, 8, 0},
        {"CAST(Nr AS VARCHAR(20))", dtString, subNone, 21, 0},
        {"CAST(Name AS DECIMAL(10, 4))", dtBcd, subNone, 34, 4},
        {"IF(Active THEN 1 ELSE 2.5)", dtFloat, subNone, 8, 0},
        {"COALESCE(NULL, Code, Name)", dtString, subNone, 21, 0},
        {"NULLIF(Nr, 5)", dtInteger, subNone, 4, 0},
        {"CASE WHEN Active THEN Born END", dtDate, subNone, 4, 0},
    };
    for (const auto& c : cases) {
        // NULL can be compared with each of these types and leaves the type of the other side
        // alone. The equals sign binds weaker than the operators in the texts, so the tested
        // expression is the left operand as a whole.
        const TKarteiExprTokenPtr tree = ParseAndVerify(std::string(c.Text) + " = NULL");
        const TKarteiExprToken& token = *tree->LeftExpToken;
        EXPECT_EQ(std::tuple(token.DataType, token.SubType, token.DataSize(), token.DataDecimals),
                  std::tuple(c.DataType, c.SubType, c.DataSize, c.DataDecimals))
            << c.Text;
    }
}

TEST(ExprVerifier, ConditionsWithoutComparisonAreComparedWithTrue) {
    // The comparison is added where a condition is needed: at the root, beneath NOT, and on each
    // side of AND or OR. Existing comparisons stay as they are. For IF, the whole result is
    // compared and not its branches.
    const std::pair<const char*, const char*> cases[] = {
        {"Active", "(Active = TRUE)"},
        {"NOT Active", "NOT (Active = TRUE)"},
        {"Active = FALSE", "(Active = FALSE)"},
        {"Active AND Nr > 5", "((Active = TRUE) AND (Nr > 5))"},
        {"Nr OR Nr > 5", "((Nr = TRUE) OR (Nr > 5))"},
        {"IF(Active THEN TRUE ELSE FALSE)", "(IF[Active, TRUE, FALSE] = TRUE)"},
    };
    for (const auto& [text, shape] : cases) {
        TKarteiExprTokenPtr tree = ParseAndVerify(text);
        EXPECT_EQ(Shape(tree.get()), shape) << text;
        // The plus signs turn the data types into plain numbers, so that both pairs have matching
        // types.
        EXPECT_EQ(std::pair(+tree->DataType, tree->DataSize()), std::pair(+dtBoolean, 2)) << text;
        Verify(tree); // repeating it changes nothing
        EXPECT_EQ(Shape(tree.get()), shape) << text;
    }
}

TEST(ExprVerifier, Errors) {
    // These beginnings are shared by several cases. They list the types accepted at a place, so
    // accepting a further type there changes the expected text.
    const std::string dates = "Expected Date, Time, or Timestamp expression but instead found ";
    const std::string numbers =
        "Expected SmallInt, Word, AutoInc, Integer, LargeInt, Currency, Float, "
        "or BCD expression but instead found ";
    const std::string booleans = "Expected Boolean, SmallInt, Word, AutoInc, Integer, or LargeInt "
                                 "expression but instead found ";
    // WIDECHAR(300) gets this message as well as VARCHAR(600), so a wide text reaches the limit
    // with fewer characters.
    const std::string length =
        "Length argument must be greater than 0 and less than or equal to 512";
    const struct {
        const char* Text;
        std::string Message;
        int Line, Column;
    } cases[] = {
        {"Nr = 1 AND\n Unknown = 1", "Expected column name but instead found Unknown", 2, 2},
        {"Name = 5",
         "Expected FixedChar, GUID, String, Memo, or BLOB expression but instead found 5", 1, 8},
        {"Born > '17.05.2001'", dates + "'17.05.2001'", 1, 8},
        {"Nr > 'a'", numbers + "'a'", 1, 6},
        {"Photo = 'a'", "Expected NULL expression but instead found 'a'", 1, 9},
        {"Name AND Active", "Expected Boolean expression but instead found Name", 1, 1},
        {"-Name = 'a'", numbers + "Name", 1, 2},
        {"Wide LIKE 'a'", "Expected FixedChar, GUID, or String expression but instead found Wide",
         1, 1},
        {"UPPER(Nr) = 'A'", "Expected Memo expression but instead found Nr", 1, 7},
        {"IF(Name THEN 1 ELSE 2) = 1", booleans + "Name", 1, 4},
        {"EXTRACT(YEAR FROM Name) = 1", dates + "Name", 1, 19},
        {"COALESCE(NULL, '') = 1",
         "At least one of the COALESCE expression arguments must be a non-NULL value", 1, 10},
        {"CAST(Nr AS VARCHAR(600)) = 'a'", length, 1, 20},
        {"CAST(Name AS WIDECHAR(300)) = 'a'", length, 1, 23},
        {"CAST(Name AS DECIMAL(10,5)) = 1",
         "Scale argument must be an integer less than or equal to 4 but greater than or equal to 0",
         1, 25},
        {"CAST(Nr AS DATE) = 1",
         "Expected FixedChar, String, Bytes, VarBytes, Date, or Timestamp expression but instead "
         "found Nr",
         1, 6},
        {"TEXTSEARCH('a' IN 'b')", "Expected column name but instead found 'b'", 1, 19},
        {"LASTAUTOINC(Name) = 1", "Expected constant value but instead found Name", 1, 13},
    };
    for (const auto& c : cases) {
        try {
            ParseAndVerify(c.Text);
            ADD_FAILURE() << c.Text;
        } catch (const EKarteiEngineError& e) {
            // The clause at the end is the same for all cases, so it is added here and left out of
            // the table.
            EXPECT_EQ(e.Names.Message, c.Message + " in filter expression") << c.Text;
            EXPECT_EQ(std::pair(e.Names.Line, e.Names.Column), std::pair(c.Line, c.Column))
                << c.Text;
        }
    }
}

// Counterpart of the Errors test: these combinations must pass. Photo may be compared with NULL,
// though not with 'a', and a text may stand on either side of a date, as in '2001-05-17' IN
// (Born).
TEST(ExprVerifier, AllowedOperands) {
    for (const char* text :
         {"Photo = NULL", "Photo IS NOT NULL", "Notes = Name", "Notes > 'a'", "Active = 5",
          "Nr = Active", "Fee > Weight", "Raw = Raw", "Stamp >= Born",
          "Born BETWEEN '2001-01-01' AND '2001-12-31'", "'2001-05-17' IN (Born)",
          "Nr IN (1, 2.5, Fee)", "ROUND(Weight, 2) = 1",
          "Start > '10:30' AND Stamp < '2001-05-17 10:30'", "CAST(NULL AS DATE) = Born",
          "YEARSFROMMSECS(Big) = 1", "Name || Notes LIKE '%a'",
          "CASE Nr WHEN 1 THEN 'a' END = Name",
          "RAND(5) > PI AND Born = CURRENT_DATE AND CURRENT_GUID <> Name"}) {
        EXPECT_NO_THROW(ParseAndVerify(text)) << text;
    }
}

TEST(ExprVerifier, TextsComparedWithDatesBecomeDates) {
    const TKarteiExprTokenPtr tree = ParseAndVerify("Born > '0001-01-31'");
    EXPECT_EQ(tree->RightExpToken->DataType, dtDate);
    // Dates are stored as day numbers in which 1 January of year 1 is day 1, so 31 January is 31.
    EXPECT_EQ(tree->RightExpToken->Value.Get<std::int32_t>(), 31);

    const TKarteiExprTokenPtr extract = ParseAndVerify("EXTRACT(HOUR FROM '00:01') = 1");
    // Argument 0 of EXTRACT is the value it reads from, not the word HOUR.
    const TKarteiExprToken* time = extract->LeftExpToken->GetArgumentExpToken(0);
    EXPECT_EQ(time->DataType, dtTime);
    // A text with only a time becomes dtTime, counted in milliseconds: one minute is 60 * 1000.
    EXPECT_EQ(time->Value.Get<std::int32_t>(), 60000);
}

TEST(ExprVerifier, ParametersTakeTheTypeOfTheirPlace) {
    TKarteiExprVerifier verifier;
    verifier.OnVerifyField = VerifyTestColumn;
    std::vector<TKarteiExprToken*> parameters;
    // Repeats the steps of Parse and Verify because the parser needs the parameter list and the
    // verifier gets true as its last argument, neither of which those helpers offer.
    const auto verify = [&](const char* text) {
        TKarteiExprParser parser;
        // The pointers refer to nodes of the previous tree, so they are dropped before another
        // text is parsed.
        parameters.clear();
        parser.ConstantParameters = &parameters;
        parser.SetExpression(text, 1, 1);
        parser.NextToken();
        TKarteiExprTokenPtr tree = parser.ParseExpression1(SQLOptions);
        verifier.VerifyExpression(tree, true, true, true);
        return tree;
    };
    // The tree must stay alive while the parameters are examined, because it owns the nodes they
    // point to.
    const TKarteiExprTokenPtr tree = verify("Fee = ? AND ? LIKE Name AND LEFT(? FOR ?) = 'a'");
    ASSERT_EQ(parameters.size(), 4u);
    // In the order of the question marks: the first takes its type from Fee, the second from Name,
    // the third is the text given to LEFT and the last is its length.
    const int types[] = {dtBcd, dtString, dtString, dtInteger};
    for (std::size_t i = 0; i < 4; ++i) {
        EXPECT_EQ(parameters[i]->DataType, types[i]) << i;
        // Verifying settles the type only, and the parameter has no value yet.
        EXPECT_TRUE(parameters[i]->IsNull) << i;
    }
    // The decimals of Fee are taken over along with its type.
    EXPECT_EQ(parameters[0]->DataDecimals, 2);
    // Neither side has a type that the other could take.
    EXPECT_THROW(verify("? = ?"), EKarteiEngineError);
}

TEST(ExprVerifier, Aggregates) {
    // A sum gets a wider type than its column: SmallInt adds up as Integer, and Integer as
    // LargeInt.
    const std::tuple<const char*, int, int> cases[] = {
        {"SUM(Small)", dtInteger, 4}, {"SUM(Nr)", dtLargeInt, 8},  {"AVG(Fee)", dtBcd, 34},
        {"COUNT(*)", dtInteger, 4},   {"MIN(Name)", dtString, 21}, {"STDDEV(Nr)", dtFloat, 8},
    };
    for (const auto& [text, type, size] : cases) {
        TKarteiExprTokenPtr tree = Parse(text, SQLOptions);
        Verify(tree);
        // Verifying may put a comparison with TRUE above the aggregate, which is then the left
        // operand. Otherwise the aggregate is still the root.
        const TKarteiExprToken& token = tree->TokenType == etBINARY ? *tree->LeftExpToken : *tree;
        EXPECT_EQ(std::pair(+token.DataType, token.DataSize()), std::pair(type, size)) << text;
    }
}
