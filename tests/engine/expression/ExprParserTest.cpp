/*
 * Checks how expression text becomes a tree, and which errors with which positions come out when
 * it can't. Parse gives the root token, and Shape writes a tree as text, so one string can show
 * precedence and arguments. Tests that need more control drive the parser themselves:
 * SetExpression, then NextToken to load the first token, then the parse method. Small fakes stand
 * for the query around an expression and for registered functions. The last test uses the scanner
 * alone.
 */
#include "Expressions.h"

#include "engine/support/errors/EngineError.h"

#include <gtest/gtest.h>

using namespace kartei;

namespace {

// Reads sub-selects up to their closing parenthesis, without parsing them.
struct TFakeQuery : TKarteiSubSelectSource {
    // The vector holds pointers, so a sub-select stays at its address when more are added. Tokens
    // keep that address as their SourceObject.
    TKarteiSubSelectSource& AddSubSelect() override {
        return *SubSelects.emplace_back(std::make_unique<TFakeQuery>());
    }
    // Stops on the closing parenthesis and leaves it for the caller. The text needs one, as
    // nothing but the word Broken ends the loop otherwise. The parser has to make the sub-select
    // its context before it calls this, which the first check tests.
    void ParseSubSelect(TKarteiExprParser& parser) override {
        EXPECT_EQ(parser.ObjectContext, this);
        while (!parser.CheckToken(')')) {
            if (parser.CheckTokenSymbol("Broken")) parser.InvalidExpressionError();
            parser.NextToken();
        }
    }
    bool BuildSubSelectFilter(TKarteiExprToken&) override { return false; }

    std::vector<std::unique_ptr<TFakeQuery>> SubSelects;
};

// Makes Place known to the parser as long as it lives. The tests only parse, so just the
// definition counts and CustomFunction gives no value.
struct TFakeFunctions : TKarteiFunctionHost {
    TFakeFunctions() { SetFunctionHost(this); }
    ~TFakeFunctions() override { SetFunctionHost(nullptr); }

    const TKarteiFunctionDefinition*
    GetFunctionDefinitionByName(std::string_view name) const override {
        return name == Definition.FunctionName ? &Definition : nullptr;
    }
    std::vector<std::uint8_t> CustomFunction(std::string_view,
                                             std::span<const TKarteiFieldDefinition>,
                                             const std::uint8_t*, const TKarteiParamBlobs&, int,
                                             int) override {
        return {};
    }

    // Place returns an integer and takes exactly two parameters, a text and an integer.
    TKarteiFunctionDefinition Definition = {
        "Place", dtInteger, subNone, {{dtString, subNone}, {dtInteger, subNone}}};
};

} // namespace

TEST(ExprParser, Trees) {
    // Shape puts operators in parentheses and arguments in brackets, so "a - b - c" as "((a - b) -
    // c)" shows grouping from the left. A comparison doesn't chain: parsing stops after "a = 1"
    // and leaves the second = unread. Some trees hold more than the text does: LTRIM(a) gets ' '
    // as the character to trim, CASE a WHEN 1 becomes the test a = 1, and a CASE with a value but
    // no ELSE gets NULL as its last result.
    const std::pair<const char*, const char*> cases[] = {
        {"a OR b AND NOT c = 1 + 2 * 3", "(a OR (b AND NOT (c = (1 + (2 * 3)))))"},
        {"(a OR b) AND c", "((a OR b) AND c)"},
        {"a - b - c", "((a - b) - c)"},
        {"a / b * c MOD d", "(((a / b) * c) MOD d)"},
        {"a || 'b' + c", "((a || 'b') + c)"},
        {"- a - +5", "(-a - +5)"},
        {"a < > b", "(a < > b)"},
        {"a = 1 = 2", "(a = 1)"}, // the caller has to handle the rest
        {"a = 1 b", "(a = 1)"},
        {"5--3\n+ 1", "(5 + 1)"}, // two minus signs begin a comment
        {"a /* b\n*/ + /**/ 1 -- c", "(a + 1)"},
        {"a IS NOT NULL", "(a IS NOT NULL )"},
        {"a NOT BETWEEN 1 AND 2 AND b", "(NOT BETWEEN[a, 1, 2] AND b)"},
        {"a LIKE 'x%' ESCAPE '\\'", "LIKE[a, 'x%', '\\']"},
        {"a not in (1, b + 1)", "not in[a, 1, (b + 1)]"},
        {"[Count] = \"Date\"", "([Count] = \"Date\")"},
        {"SUBSTRING(a FROM 1 FOR 2)", "SUBSTRING[a, 1, 2]"},
        {"Substring(a, 1)", "Substring[a, 1]"},
        {"REPLACE('a' WITH 'b' IN c)", "REPLACE['a', 'b', c]"},
        {"ROUND(a, 2)", "ROUND[a, 2]"},
        {"LTRIM(a)", "LTRIM[' ', a]"},
        {"COALESCE(a, b = 1, 3)", "COALESCE[a, (b = 1), 3]"},
        {"PI + PI() + RAND(RANGE 5) + RAND()", "(((PI[] + PI[]) + RAND[5]) + RAND[])"},
        {"CASE a WHEN 1 THEN 'x' WHEN 2 THEN 'y' END",
         "CASE[WHEN[(a = 1), (a = 2)], THEN['x', 'y', NULL]]"},
        {"CASE WHEN a > 1 THEN 2 ELSE 3 END", "CASE[WHEN[(a > 1)], THEN[2, 3]]"},
    };
    for (const auto& [text, shape] : cases) EXPECT_EQ(Shape(Parse(text).get()), shape) << text;
}

TEST(ExprParser, KeywordsSelectTheVariantOfAFunction) {
    // The keyword isn't kept as an argument but chooses the operator. It may be in any case, and a
    // comma may take the place of FROM.
    const std::pair<const char*, TKarteiExprOperator> cases[] = {
        {"TRIM(LEADING '0' FROM a)", eoTRIMLEADING}, {"TRIM(both '0', a)", eoTRIMBOTH},
        {"EXTRACT(YEAR FROM a)", eoEXTRACTYEAR},     {"EXTRACT(MSECOND, a)", eoEXTRACTMSECOND},
        {"EXTRACT(DAY FROM a)", eoEXTRACTDAY},
    };
    for (const auto& [text, op] : cases) EXPECT_EQ(Parse(text)->TokenOperator, op) << text;
}

TEST(ExprParser, Constants) {
    // Checks type, size and the NULL flag together, then moves the value out, because the token is
    // destroyed when the lambda returns. The caller can then read the value in the type it
    // expects.
    const auto expect = [](const char* text, int type, int size, bool isNull) {
        const TKarteiExprTokenPtr token = Parse(text);
        EXPECT_EQ(std::tuple(token->TokenType, token->DataType, token->DataSize(), token->IsNull),
                  std::tuple(etCONST, type, size, isNull))
            << text;
        return std::move(token->Value);
    };
    // The size counts the terminator: the doubled quote gives one character, so O'Brien has 7
    // characters and size 8.
    EXPECT_EQ(expect("'O''Brien'", dtString, 8, false).Text(), "O'Brien");
    EXPECT_EQ(expect("''''", dtString, 2, false).Text(), "'");
    // An empty text is the same as NULL.
    expect("''", dtString, 1, true);
    // The number after # is a character code; 65 is A.
    EXPECT_EQ(expect("#65", dtString, 2, false).Text(), "A");
    // A whole number takes the smallest type that holds it. 2147483647 is the largest 32-bit
    // value, so one more becomes a 64-bit integer. 9223372036854775808 is one more than 64 bits
    // can hold and becomes a float.
    EXPECT_EQ(expect("2147483647", dtInteger, 4, false).Get<std::int32_t>(), INT32_MAX);
    EXPECT_EQ(expect("2147483648", dtLargeInt, 8, false).Get<std::int64_t>(), 2147483648);
    EXPECT_EQ(expect("9223372036854775808", dtFloat, 8, false).Get<double>(), 9223372036854775808.);
    EXPECT_EQ(expect("1.5E3", dtFloat, 8, false).Get<double>(), 1500);
    EXPECT_EQ(expect(".5e-1", dtFloat, 8, false).Get<double>(), 0.05);
    EXPECT_EQ(expect("True", dtBoolean, 2, false).Get<std::uint16_t>(), 1);
    expect("NULL", dtUnknown, 0, true);
}

TEST(ExprParser, Errors) {
    // The message lists all parts that EXTRACT takes, so this text has to follow any change to
    // that list.
    const std::string parts = "YEAR, MONTH, WEEK, DAY, DAYOFWEEK, DAYOFYEAR, HOUR, MINUTE, SECOND, "
                              "or MSECOND";
    // Line and column start at 1 and mostly give the start of the token that didn't fit. When
    // something is missing at the end, they point just past the text: "(a = 1" has 6 characters,
    // and the missing ) is reported in column 7. An open quote or bracket is reported where it
    // began, an open comment where the text ends. Aggregates, asterisks, parameters and table
    // names are errors here because Parse is called without SQLOptions, under which later tests
    // accept them.
    const struct {
        const char* Text;
        std::string Message;
        int Line, Column;
    } cases[] = {
        {"", "Missing expression", 1, 1},
        {"(a = 1", "Missing )", 1, 7},
        {"(a = 1 AND b\n  c)", "Expected ) but instead found c", 2, 3},
        {"a = 'abc", "Expected ' but instead found 'ab", 1, 5},
        {"a = 'abc\nd'", "Expected ' but instead found 'ab", 1, 5},
        {"a = '", "Missing '", 1, 5},
        {"[ab = 1", "Expected ] but instead found [ab = ", 1, 1},
        {"a /* b\n", "Missing /", 2, 1},
        {"a | b", "Expected | but instead found b", 1, 5},
        {"a = 1E", "Expected numeric expression but instead found 1E", 1, 5},
        {"a = 1.2.3", "Expected numeric expression but instead found 1.2.3", 1, 5},
        {"a = #256", "Expected character constant but instead found #256", 1, 5},
        {"a = #", "Expected character constant but instead found #", 1, 5},
        {"a IS 5", "Expected NULL or NOT but instead found 5", 1, 6},
        {"a IS NOT 5", "Expected NULL but instead found 5", 1, 10},
        {"a NOT b", "Expected expression but instead found b", 1, 7},
        {"a BETWEEN 1 OR 2", "Expected AND but instead found OR", 1, 13},
        {"a IN ()", "Expected expression but instead found )", 1, 7},
        {"a IN (SELECT b)", "Invalid expression SELECT found ", 1, 7},
        {"Count = 1", "Invalid expression Count found ", 1, 1},
        {"* = 1", "Invalid expression * found ", 1, 1},
        {"a = ?", "Invalid expression ? found ", 1, 5},
        {"t.a = 1", "Invalid expression . found ", 1, 2},
        {"- - a", "Expected expression but instead found -", 1, 3},
        {"ROUND(a, -2)", "Expected expression but instead found -", 1, 10},
        {"LEFT(a)", "Expected FOR or , but instead found )", 1, 7},
        {"NULLIF(a)", "Expected , but instead found )", 1, 9},
        {"PI(1)", "Expected ) but instead found 1", 1, 4},
        {"TRIM('0' FROM a)", "Expected LEADING, TRAILING, or BOTH but instead found '0'", 1, 6},
        {"EXTRACT(a)", "Expected " + parts + " but instead found a", 1, 9},
        {"CAST(a AS b)", "Expected SQL data type but instead found b", 1, 11},
        {"CASE a THEN 1 END", "Expected WHEN but instead found THEN", 1, 8},
        {"CASE WHEN a THEN 1", "Missing END", 1, 19},
    };
    for (const auto& c : cases) {
        try {
            Parse(c.Text);
            ADD_FAILURE() << c.Text;
        } catch (const EKarteiEngineError& e) {
            EXPECT_EQ(e.ErrorCode, KARTEI_INVALIDFILTER);
            // The parser adds the kind of expression to each message, so the table leaves it out.
            EXPECT_EQ(e.Names.Message, c.Message + " in filter expression") << c.Text;
            EXPECT_EQ(std::pair(e.Names.Line, e.Names.Column), std::pair(c.Line, c.Column))
                << c.Text;
        }
    }
}

TEST(ExprParser, TooDeepTextIsRefused) {
    EXPECT_THROW(Parse(std::string(100000, '(')), EKarteiEngineError);
    // Without any parentheses, each + still puts the tree so far under a new token, so the tree
    // would be 100000 levels deep. The limit has to count such chains too, or code that walks the
    // tree recursively could run out of stack.
    std::string chain = "1";
    for (int i = 0; i < 100000; ++i) chain += "+1";
    EXPECT_THROW(Parse(chain), EKarteiEngineError);
    // Ordinary nesting has to stay below the limit.
    EXPECT_NO_THROW(Parse(std::string(100, '(') + "a" + std::string(100, ')')));
}

TEST(ExprParser, StatementsAllowTableNamesAggregatesAndAsterisks) {
    const TKarteiExprTokenPtr column = Parse("[Teiln.dat].Nr", SQLOptions);
    // The file extension is dropped from the alias, while TokenLiteral keeps the text as it was
    // written.
    EXPECT_EQ(column->SourceAlias, "Teiln");
    EXPECT_EQ(column->FieldName, "Nr");
    EXPECT_EQ(column->TokenLiteral, "[Teiln.dat].Nr");
    EXPECT_EQ(Shape(Parse("COUNT(*) + 1", SQLOptions).get()), "(COUNT[*] + 1)");
    EXPECT_EQ(Parse("*", SQLOptions)->FieldName, "*");
    // An asterisk may stand alone or in COUNT, but not as an operand.
    EXPECT_THROW(Parse("1 + *", SQLOptions), EKarteiEngineError);
    // With this one option taken out, LIKE is refused although the other statement options remain.
    EXPECT_THROW(Parse("a LIKE 'b'", SQLOptions & ~pmAllowExtPredicates), EKarteiEngineError);
}

TEST(ExprParser, ParametersAreListedInOrder) {
    std::vector<TKarteiExprToken*> parameters;
    TKarteiExprParser parser;
    // Collects pointers to tokens that the tree owns, so the list is usable only as long as the
    // tree.
    parser.ConstantParameters = &parameters;
    parser.SetExpression("a = ? AND b IN (1, ?)", 1, 1);
    parser.NextToken();
    const TKarteiExprTokenPtr tree = parser.ParseExpression1(SQLOptions);
    ASSERT_EQ(parameters.size(), 2u);
    // The root is AND. The first parameter is the right side of "a = ?"; the second is argument 2
    // of IN, after b at 0 and the constant 1 at 1.
    EXPECT_EQ(parameters[0], tree->LeftExpToken->RightExpToken.get());
    EXPECT_EQ(parameters[1], tree->RightExpToken->GetArgumentExpToken(2));

    // CASE copies its value for each test, so the value can't be a parameter.
    EXPECT_THROW(Parse("CASE ? WHEN 1 THEN 2 END", SQLOptions), EKarteiEngineError);
}

TEST(ExprParser, SubSelects) {
    TFakeQuery query;
    TKarteiExprParser parser;
    parser.ObjectContext = &query;
    parser.SetExpression("a NOT IN (SELECT b FROM c ) AND d", 1, 1);
    parser.NextToken();
    const TKarteiExprTokenPtr tree = parser.ParseExpression1(SQLOptions);
    // The sub-select is one argument whose literal is its source text, without the blank before
    // the parenthesis.
    EXPECT_EQ(Shape(tree.get()), "(NOT IN[a, SELECT b FROM c] AND d)");
    EXPECT_EQ(tree->LeftExpToken->TokenOperator, eoNOTSUBIN);
    ASSERT_EQ(query.SubSelects.size(), 1u);
    EXPECT_EQ(tree->LeftExpToken->GetArgumentExpToken(1)->SourceObject, query.SubSelects[0].get());
    // The column d comes after the sub-select and has to belong to the outer query again, so the
    // parser must have put its context back.
    EXPECT_EQ(tree->RightExpToken->SourceObject, &query);

    parser.SetExpression("a IN (SELECT Broken)", 1, 1);
    parser.NextToken();
    EXPECT_THROW(parser.ParseExpression1(SQLOptions), EKarteiEngineError);
    // The context also has to be put back when a sub-select ends with an exception. Otherwise the
    // parser would go on with the inner query for the next expression.
    EXPECT_EQ(parser.ObjectContext, &query);
}

TEST(ExprParser, RegisteredFunctions) {
    // Without a function host, the name is an ordinary column.
    EXPECT_EQ(Parse("Place")->TokenType, etFIELD);
    const TFakeFunctions functions;
    const TKarteiExprTokenPtr call = Parse("Place(a, 5 + 1)");
    EXPECT_EQ(call->TokenOperator, eoCUSTOMFUNC);
    EXPECT_EQ(call->TokenLiteral, "Place");
    // The type comes from the function's definition, not from its arguments. The unary plus turns
    // the type codes into plain numbers, so the pairs can be compared.
    EXPECT_EQ(std::pair(+call->DataType, call->DataSize()), std::pair(+dtInteger, 4));
    // Brackets make the name a column even while a function of that name is registered.
    EXPECT_EQ(Parse("[Place]")->TokenType, etFIELD);
    // The number of arguments has to match the definition: none, one and three are all refused.
    EXPECT_THROW(Parse("Place"), EKarteiEngineError);
    EXPECT_THROW(Parse("Place(a)"), EKarteiEngineError);
    EXPECT_THROW(Parse("Place(a, 1, 2)"), EKarteiEngineError);
}

TEST(ExprParser, DataTypes) {
    // Also checks that the type used up the whole text, so a part such as IDENTITY or "(5)" can't
    // be left unread without notice.
    const auto parse = [](const char* text) {
        TKarteiExprParser parser;
        parser.SetExpression(text, 1, 1);
        parser.NextToken();
        auto token = std::make_unique<TKarteiExprToken>();
        EXPECT_TRUE(parser.ParseDataTypeExpression(*token, 0)) << text;
        EXPECT_TRUE(parser.CheckToken(tcEnd)) << text;
        return token;
    };
    EXPECT_EQ(parse("INTEGER IDENTITY")->SubType, subAutoInc);
    EXPECT_EQ(parse("Money")->SubType, subMoney);
    // Length, or precision and scale, are kept as arguments 1 and 2. They may be left out, as in
    // the last line for DECIMAL.
    EXPECT_EQ(parse("CHAR(5)")->GetArgumentExpToken(1)->TokenLiteral, "5");
    EXPECT_EQ(parse("DECIMAL(10, 2)")->GetArgumentExpToken(2)->TokenLiteral, "2");
    EXPECT_EQ(parse("DECIMAL")->DataType, dtBcd);

    TKarteiExprParser parser;
    TKarteiExprToken token;
    parser.SetExpression("DEFAULT", 1, 1);
    parser.NextToken();
    // With true as the last argument, a word that is no data type gives false and not an error.
    // The word stays the current token, so the caller can read it as something else.
    EXPECT_FALSE(parser.ParseDataTypeExpression(token, 0, true));
    EXPECT_TRUE(parser.CheckTokenSymbol("DEFAULT"));
}

TEST(ExprScanner, PartsOfTheText) {
    TKarteiExprScanner scanner;
    scanner.SetExpression("SELECT  a +\r\n b FROM c", 3, 10);
    scanner.NextToken();
    EXPECT_EQ(std::pair(scanner.CurLine(), scanner.GetCurColumn()), std::pair(3, 10));
    const TKarteiExprScanner::TMark start = scanner.CurrentMark();
    scanner.NextToken();
    scanner.MarkExpression();
    while (!scanner.CheckTokenSymbol("FROM")) scanner.NextToken();
    // Both calls stop before the current token, FROM, but give different texts. ExpressionAsString
    // starts at MarkExpression and joins the tokens with single blanks; TextSince starts at its
    // mark and keeps blanks and line breaks as written.
    EXPECT_EQ(scanner.ExpressionAsString(), "a + b");
    EXPECT_EQ(scanner.TextSince(start), "SELECT  a +\r\n b");
    // The line break raises the line to 4 and starts the columns at 1 again. FROM follows " b ",
    // so it stands in column 4.
    EXPECT_EQ(std::pair(scanner.CurLine(), scanner.GetCurColumn()), std::pair(4, 4));
}
