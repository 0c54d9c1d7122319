/*
 * Checks how a parsed condition is rewritten before it is evaluated for records. Prepare parses a
 * text and has the tree rewritten, and Finds then evaluates a tree for one record, given as text
 * such as "Name=Smith;Nr=1". Some tests look into the rewritten tree, for constants that were
 * computed or wildcards that became a comparison of the start. Others check only which records are
 * found, in one test against the unprepared tree. The tests share no state, since each prepares
 * its own trees.
 */
#include "../expression/Evaluate.h"

#include "engine/filter/FilterPreparation.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

constexpr int German = 1031;

TKarteiExprTokenPtr Prepare(std::string_view text, bool caseInsensitive = false,
                            bool noPartialMatch = false, int localeID = German) {
    // The parsed tree ends with this function, so the prepared one must be able to live without
    // it. The callback would supply outer values. None of these conditions has any, so a call
    // fails the test.
    const TKarteiExprTokenPtr tree = ParseAndVerify(text);
    return PrepareFilterTokens(*tree, localeID, caseInsensitive, noPartialMatch,
                               [](const std::uint8_t*, TKarteiExprToken&) { FAIL(); });
}

bool Finds(TKarteiExprToken& filter, std::string_view values) {
    EvaluateFor(filter, values, German);
    // EvaluateFor leaves the result in the root token as a 16-bit boolean. Columns that values
    // does not name are Null, so an empty text stands for a record of Nulls.
    return filter.Value.Get<std::uint16_t>() != 0;
}

TEST(FilterPreparation, ConstantsAreComputedOnce) {
    const struct {
        const char *Text, *Constant;
        TKarteiDataType DataType;
    } rows[] = {
        {"Nr > 2 + 3", "5", dtInteger},
        {"Small > 2 + 3", "5", dtSmallInt},
        {"Fee > 2", "2.00", dtBcd},
        {"Weight > 2", "2", dtFloat},
        {"Stamp > CAST('2024-01-31' AS DATE)", "2024-01-31 00:00", dtTimestamp},
        {"Born > '2024-01-31'", "2024-01-31", dtDate},
        {"UPPER(Name) = UPPER('smith')", "SMITH", dtString},
        {"Nr IS NULL", "NULL", dtInteger},
    };
    // The constant must get the type of the column it is compared with: 2 + 3 becomes a small
    // integer next to Small, and a date becomes a timestamp next to Stamp.
    for (const auto& row : rows) {
        SCOPED_TRACE(row.Text);
        const TKarteiExprTokenPtr filter = Prepare(row.Text);
        const TKarteiExprToken& constant = *filter->RightExpToken;
        EXPECT_EQ(constant.TokenType, etCONST);
        EXPECT_EQ(constant.DataType, row.DataType);
        EXPECT_EQ(ValueText(constant), row.Constant);
        EXPECT_FALSE(constant.InvalidValue);
    }
    EXPECT_TRUE(Prepare("UPPER(Name) = UPPER('smith')")->CaseInsensitive);
    // UPPER(Name) never equals a text in lower case, so ignoring case here would find records that
    // the condition excludes.
    EXPECT_FALSE(Prepare("UPPER(Name) = LOWER('smith')")->CaseInsensitive);
    EXPECT_EQ(Prepare("Nr = 1 AND NOT (1 = 2)")->RightExpToken->TokenType, etCONST);
}

// Each condition compares a column with a constant that the column cannot hold. The prepared filter
// must find the same values as the unprepared condition, including NULL.
TEST(FilterPreparation, ConstantsThatTheColumnCannotHoldFilterCorrectly) {
    const struct {
        const char* Column;
        std::vector<const char*> Values;
        std::vector<const char*> Constants;
    } rows[] = {
        {"Small",
         {"-32768", "-3", "-2", "0", "2", "3", "32767"},
         {"100000", "-100000", "2.5", "-2.5", "32767.5", "1E30", "-1E30"}},
        {"Big", {"-9223372036854775808", "0", "9223372036854775807"}, {"1E30", "-1E30", "0.5"}},
        {"Fee", {"-2.35", "2.34", "2.35", "2.36"}, {"2.345", "2.355", "-2.349", "1E30"}},
    };
    for (const auto& row : rows) {
        const std::string column = row.Column;
        for (const std::string constant : row.Constants) {
            std::vector<std::string> conditions = {column + " IN (" + constant + ", 2)",
                                                   column + " NOT IN (" + constant + ")",
                                                   column + " BETWEEN " + constant + " AND 1E31",
                                                   column + " NOT BETWEEN -3 AND " + constant};
            for (const char* op : {" = ", " <> ", " < ", " <= ", " > ", " >= "}) {
                conditions.push_back(column + op + constant);
            }
            for (const std::string& condition : conditions) {
                SCOPED_TRACE(condition);
                const TKarteiExprTokenPtr filter = Prepare(condition),
                                          plain = ParseAndVerify(condition);
                EXPECT_EQ(Finds(*filter, ""), Finds(*plain, ""));
                for (const std::string value : row.Values) {
                    const std::string record = column + "=" + value;
                    EXPECT_EQ(Finds(*filter, record), Finds(*plain, record)) << record;
                }
            }
        }
    }
    // `Small < 2.5` becomes `Small <= 2`, for which an index can be used.
    const TKarteiExprTokenPtr filter = Prepare("Small < 2.5");
    EXPECT_EQ(filter->TokenOperator, eoLE);
    EXPECT_EQ(filter->RightExpToken->DataType, dtSmallInt);
    EXPECT_TRUE(Finds(*Prepare("Fee = 0.1 + 0.2"), "Fee=0.30"));
    // A date column cannot hold the time of day in this constant, yet earlier dates must still be
    // found.
    EXPECT_TRUE(Finds(*Prepare("Born < CURRENT_TIMESTAMP + 1"), "Born=2024-01-31"));
}

TEST(FilterPreparation, WildcardsAtTheEndCompareTheStart) {
    const struct {
        const char* Text;
        int PartialLength; // -1 if it isn't an etCOMPARE node
        const char* Start;
    } rows[] = {
        {"Name = 'Sm*'", 2, "Sm"},
        {"Name <> 'Sm**'", 2, "Sm"},
        {"Name LIKE 'Sm%'", 2, "Sm"},
        {"Name NOT LIKE 'Sm%'", 2, "Sm"},
        {"Name LIKE 'ab\\%%' ESCAPE '\\'", 3, "ab%"},
        {"Name LIKE 'a\\%b%' ESCAPE '\\'", 3, "a%b"},
        {"Name = 'S*m'", -1, ""},
        {"Name = 'S*m*'", -1, ""},
        {"Name LIKE 'S_m%'", -1, ""},
        {"Name LIKE '%m'", -1, ""},
        {"Name LIKE '\\%' ESCAPE '\\'", -1, ""},
        {"Name LIKE Code", -1, ""},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.Text);
        const TKarteiExprTokenPtr filter = Prepare(row.Text);
        EXPECT_EQ(filter->TokenType == etCOMPARE, row.PartialLength >= 0);
        // Other conditions have no start to check, for example those with a wildcard in the middle
        // or with a column as the pattern.
        if (row.PartialLength < 0) continue;
        EXPECT_EQ(filter->PartialLength, row.PartialLength);
        EXPECT_EQ(filter->RightExpToken->Value.Text(), row.Start);
        // The constant keeps only the start and a closing zero byte. In 'ab\%%' the first % is
        // escaped and the second is the wildcard, so the start is ab% with length 3 and size 4.
        EXPECT_EQ(filter->RightExpToken->DataSize(), row.PartialLength + 1);
        EXPECT_TRUE(filter->ArgumentExpTokens.empty());
    }
}

TEST(FilterPreparation, TextFiltersFindWhatTheySay) {
    const struct {
        const char* Text;
        bool CaseInsensitive, NoPartialMatch;
        const char *Found, *NotFound;
    } rows[] = {
        {"Name = 'Sm*'", false, false, "Name=Smith", "Name=smith"},
        {"Name = 'Sm*'", true, false, "Name=smith", "Name=Sonja"},
        {"Name = 'M\xFCller'", true, false, "Name=MULLER", "Name=Mueller"},
        {"Name = 'Sm*'", false, true, "Name=Sm*", "Name=Smith"},
        {"Name <> 'Sm*'", false, false, "", "Name=Smith"},
        {"Name NOT LIKE 'Sm%'", false, false, "", "Name=Smith"},
        {"Name = '*' AND Nr = 1", false, false, "Nr=1", "Name=A"},
        {"Name <> '**' OR Nr = 1", false, false, "Nr=1", "Name=A"},
        {"Name LIKE '%'", false, false, "", nullptr},
        {"Name NOT LIKE '%'", false, false, nullptr, ""},
        {"Name LIKE '\\%' ESCAPE '\\'", false, false, "Name=%", "Name=a"},
        {"-5 < Nr AND Nr < 3", false, false, "Nr=-4", "Nr=-5"},
        {"CASE WHEN 1 = 1 THEN Nr ELSE 0 END = 7", false, false, "Nr=7", "Nr=0"},
        {"NULLIF(Nr, 3) IS NULL", false, false, "Nr=3", "Nr=4"},
        {"LTRIM(Name) = 'a'", false, false, "Name= a", "Name=b"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.Text);
        const TKarteiExprTokenPtr filter =
            Prepare(row.Text, row.CaseInsensitive, row.NoPartialMatch);
        // A null pointer skips a check, because LIKE '%' accepts every record and NOT LIKE '%'
        // accepts none. An empty text is different: it is the record of Nulls, which LIKE '%' must
        // find.
        EXPECT_TRUE(!row.Found || Finds(*filter, row.Found));
        EXPECT_FALSE(row.NotFound && Finds(*filter, row.NotFound));
    }
}

TEST(FilterPreparation, PreparingAFilterTwiceChangesNothing) {
    const TKarteiExprTokenPtr once = Prepare("Name = 'Sm*' AND Nr = 1");
    // After the first pass the text is just Sm, and only the partial length says that longer names
    // match. The second pass must keep it, or Smith would be lost.
    const TKarteiExprTokenPtr twice = PrepareFilterTokens(*once, German, false, false, nullptr);
    EXPECT_TRUE(Finds(*twice, "Name=Smith;Nr=1"));
    EXPECT_FALSE(Finds(*twice, "Name=Sonja;Nr=1"));
}

} // namespace
} // namespace kartei
