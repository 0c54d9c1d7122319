/*
 * Evaluates expressions for small text records and compares the results, written as text, with
 * expected values. The tables of cases go through Check, which parses each expression anew, fills
 * its columns from a list such as "Nr=5" and reads the result from the root of the tree. Tests
 * that evaluate one tree several times show that a result depends on the current record alone. The
 * fakes near the end take the place of tables, sub-selects and registered functions. Sources are
 * attached to a tree after parsing, but functions have to be registered before it.
 */
#include "Evaluate.h"

#include "engine/support/errors/EngineError.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

// The Windows locale identifier of German (Germany), 0x0407.
constexpr int German = 1031;

// One row of a table: the expression, the columns that are not NULL, and the result as ValueText
// writes it, so a NULL result is expected as "NULL".
struct TCase {
    const char* Text;
    const char* Values;
    const char* Expected;
};

// An exception counts as a failure of its own row, so the rows after it still run. The trace names
// the expression and the record, because the failing line is the same for all rows.
void Check(std::initializer_list<TCase> cases, int localeID = 0) {
    for (const TCase& c : cases) {
        SCOPED_TRACE(std::string(c.Text) + " for " + c.Values);
        EXPECT_NO_THROW(EXPECT_EQ(Evaluate(c.Text, c.Values, localeID), c.Expected));
    }
}

TEST(Evaluation, NullsAreEqualToEachOtherAndToNothingElse) {
    // BothNull is the result when both sides are NULL, OneNull when just one is. OneNull holds for
    // either side, so a number is neither above nor below NULL, and only <> is true.
    const struct {
        const char* Operator;
        const char *BothNull, *OneNull;
    } rows[] = {{"=", "True", "False"},  {"<>", "False", "True"}, {">", "False", "False"},
                {"<", "False", "False"}, {">=", "True", "False"}, {"<=", "True", "False"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.Operator);
        const std::string op = row.Operator;
        EXPECT_EQ(Evaluate("Nr" + op + "Id"), row.BothNull);
        EXPECT_EQ(Evaluate("Nr" + op + "Id", "Nr=5"), row.OneNull);
        EXPECT_EQ(Evaluate("Nr" + op + "Id", "Id=5"), row.OneNull);
        // The constant NULL has to behave like a column that is NULL.
        EXPECT_EQ(Evaluate("Nr" + op + "NULL", "Nr=5"), row.OneNull);
    }
    Check({
        {"Name IS NULL", "", "True"},
        {"Name IS NULL", "Name=A", "False"},
        {"Name IS NOT NULL", "", "False"},
        {"Name = Code", "", "True"},
        {"Name <> Code", "Name=A", "True"},
        // For < and >, NULL counts as an empty text.
        {"Name > Code", "Name=A", "True"},
        {"Name > Code", "", "False"},
        {"Name < Code", "Code=A", "True"},
    });
}

TEST(Evaluation, ComparesAcrossTypes) {
    // Operands of different types have to meet in a type that holds both. A Boolean compared with
    // a number asks whether the number is zero, over all its bits: 4294967296 is 2^32, whose low
    // 32 bits are zero, and still counts as True. A date equals a timestamp at its midnight.
    // 9000000000000000000 can't even be multiplied by 10 in 64 bits, so it can't simply be scaled
    // to match the decimal places of Fee.
    Check({
        {"Nr > Small", "Nr=70000;Small=-3", "True"},
        {"Big = Nr", "Big=5000000000;Nr=705032704", "False"}, // the same low 32 bits
        {"Big > Weight", "Big=3;Weight=2.5", "True"},
        {"Fee = Weight", "Fee=4.35;Weight=4.35", "True"},
        {"Fee = Nr", "Fee=3.00;Nr=3", "True"},
        {"Fee > Nr", "Fee=-0.50;Nr=-1", "True"},
        {"Nr > Fee", "Fee=-0.50;Nr=-1", "False"},
        {"Fee < Big", "Fee=1.00;Big=9000000000000000000", "True"},
        {"Active = Nr", "Active=True;Nr=5", "True"},
        {"Active = Nr", "Active=True;Nr=0", "False"},
        {"Active <> Big", "Active=False;Big=4294967296", "True"},
        {"Born = Stamp", "Born=2024-01-31;Stamp=2024-01-31 00:00", "True"},
        {"Born < Stamp", "Born=2024-01-31;Stamp=2024-01-31 00:01", "True"},
        {"Start > '07:05'", "Start=07:05:00.1", "True"},
        {"Raw = Raw", "Raw=abc", "True"},
        {"Notes = Name", "Notes=long text;Name=long text", "True"},
        {"Name = 'muller'", "Name=Muller", "False"},
    });
    // \xFC is ü in the Windows code page 1252. In German it compares equal to u, while upper and
    // lower case still differ.
    Check({{"Name = 'M\xFCller'", "Name=Muller", "True"},
           {"Name = 'muller'", "Name=Muller", "False"},
           {"Name < 'b'", "Name=A", "True"},
           {"Name > '9'", "Name=A", "True"}},
          German);
}

TEST(Evaluation, LogicStopsWhenTheResultIsKnown) {
    // SQRT(-1) raises an error, and Check fails on an exception. Each row with SQRT therefore
    // passes only if that operand is never evaluated. The last row shows that a Boolean that is
    // NULL counts as false, so NOT makes it True.
    Check({
        {"Nr = 1 AND SQRT(Nr) = 1", "Nr=-1", "False"},
        {"Nr = -1 OR SQRT(Nr) = 1", "Nr=-1", "True"},
        {"Nr IN (-1, SQRT(Nr))", "Nr=-1", "True"},
        {"COALESCE(NULL, Nr, SQRT(Nr))", "Nr=-1", "-1"},
        {"IF(Nr < 0 THEN 0.5 ELSE SQRT(Nr))", "Nr=-1", "0.5"},
        {"CASE WHEN Nr < 0 THEN Nr WHEN SQRT(Nr) = 1 THEN 1 END", "Nr=-1", "-1"},
        {"NOT (Nr = 1)", "Nr=1", "False"},
        {"NOT Active", "", "True"},
    });
}

TEST(Evaluation, CalculatesByTheOperandsTypes) {
    // Integers wrap around on overflow, but two small integers are added as a wider type: 32767 +
    // 32767 is 65534. Division of integers gives a fraction, and division by zero gives NULL. MOD
    // takes the sign of the left operand; the smallest integer MOD -1 needs care, as its quotient
    // doesn't fit and the plain C++ operation is undefined. Decimals keep the larger number of
    // places, so 1.00 + 0.0034 is 1.0034. Dates count in days, times and timestamps in
    // milliseconds: 2024-01-01 to 2024-03-01 is 31 + 29 = 60 days, and one day and one second are
    // 86401000.
    Check({
        {"Nr + 1", "Nr=2147483647", "-2147483648"},
        {"Nr - 1", "Nr=-2147483648", "2147483647"},
        {"Small + Small", "Small=32767", "65534"},
        {"Big + Nr", "Big=9223372036854775807;Nr=1", "-9223372036854775808"},
        {"Big * 2", "Big=5000000000", "10000000000"},
        {"Nr / 2", "Nr=7", "3.5"},
        {"Nr / 0", "Nr=7", "NULL"},
        {"Fee / 0", "Fee=1.00", "NULL"},
        {"Nr MOD 2", "Nr=-7", "-1"},
        {"Nr MOD -2", "Nr=7", "1"},
        {"Nr MOD 0", "Nr=7", "NULL"},
        {"Nr MOD Small", "Nr=-2147483648;Small=-1", "0"},
        {"MOD(Big, Nr)", "Big=-9223372036854775808;Nr=-1", "0"},
        {"Weight + Nr", "Weight=0.5;Nr=2", "2.5"},
        {"Fee * Nr", "Fee=1.25;Nr=3", "3.75"},
        {"Fee + 1", "Fee=1.25", "2.25"},
        {"1 - Fee", "Fee=1.25", "-0.25"},
        {"Fee / Fee * 2", "Fee=3.00", "2.00"},
        {"10 / Fee", "Fee=3.00", "3.33"},
        {"Fee + Weight", "Fee=0.10;Weight=0.2", "0.3"},
        {"Weight / Fee", "Fee=0.50;Weight=3", "6"},
        {"Fee + CAST('0.0034' AS DECIMAL(10,4))", "Fee=1.00", "1.0034"},
        {"Nr + Id", "Nr=1", "NULL"},
        {"-Nr", "Nr=-2147483648", "-2147483648"},
        {"-Fee", "Fee=1.25", "-1.25"},
        {"+Nr", "", "NULL"},
        {"Born + 1", "Born=2023-12-31", "2024-01-01"},
        {"1 + Born", "Born=2024-02-28", "2024-02-29"},
        {"Born - '2024-01-01'", "Born=2024-03-01", "60"},
        {"Start + 60000", "Start=23:58", "23:59"},
        {"Stamp - Born", "Stamp=2024-01-02 00:00:01;Born=2024-01-01", "86401000"},
        {"Stamp + 1000", "Stamp=2024-01-01 23:59:59", "2024-01-02 00:00"},
    });
}

TEST(Evaluation, JoinsTexts) {
    Check({
        {"Name + 'cd'", "Name=ab", "abcd"},
        {"Name || Code", "Code=x", "x"}, // NULL counts as an empty text
        {"CONCAT(Name WITH Notes)", "Name=ab;Notes=cd", "abcd"},
        {"LENGTH(CONCAT(NULL WITH 'x'))", "", "1"},
    });
    // One tree gets a short and then a long text, so the size of the result has to follow each
    // record. The first size is 5: the four characters of "abcd" and the terminator. The second
    // result has 3002 characters.
    TKarteiExprTokenPtr sum = ParseValue("Name + 'cd'");
    EvaluateFor(*sum, "Name=ab");
    EXPECT_EQ(sum->DataSize(), 5);
    const std::string longText(3000, 'x');
    EvaluateFor(*sum, "Name=" + longText);
    EXPECT_EQ(sum->Value.Text(), longText + "cd");
}

TEST(Evaluation, Predicates) {
    // A LIKE pattern has to try later places when an early match fails: in "aabxab", '%ab%b' takes
    // the first ab and then the last b. '%ab_' fails, because the first ab has more than one
    // character after it and the last has none. LIKE is false for a NULL column, so NOT LIKE is
    // true. IN finds NULL in a list that has NULL, since NULLs are equal, but no number is at or
    // above a NULL lower bound in BETWEEN. The doubled backslashes are C++ escapes; the expression
    // has one.
    Check({
        {"Name LIKE 'S_i%h'", "Name=Smith", "True"},
        {"Name LIKE 'a%'", "", "False"},
        {"Name LIKE '%%'", "Name=", "True"},
        {"Name LIKE 'a%%'", "Name=a", "True"},
        {"Name LIKE '%ab%b'", "Name=aabxab", "True"},
        {"Name LIKE '%ab_'", "Name=aabxab", "False"},
        {"Name NOT LIKE 'a%'", "", "True"},
        {"Name LIKE '5\\%' ESCAPE '\\'", "Name=5%", "True"},
        {"Name LIKE '5\\%' ESCAPE '\\'", "Name=50", "False"},
        {"Nr IN (1, 2)", "Nr=2", "True"},
        {"Nr NOT IN (1, 2)", "Nr=2", "False"},
        {"Nr IN (1, NULL)", "", "True"},
        {"Nr IN (NULL)", "Nr=1", "False"},
        {"Nr BETWEEN 1 AND 3", "Nr=3", "True"},
        {"Nr NOT BETWEEN 1 AND 3", "Nr=4", "True"},
        {"Nr BETWEEN NULL AND 3", "Nr=2", "False"},
    });
    // The pattern's ü matches u, _ matches the first l, and the plain l matches the second. The
    // second row shows that m doesn't match M.
    Check({{"Name LIKE '%\xFC_l%'", "Name=Muller", "True"},
           {"Name LIKE 'm%'", "Name=Muller", "False"}},
          German);
}

TEST(Evaluation, TextFunctions) {
    // Positions start at 1, and a start of 0 gives the same as 1. A result without characters is
    // NULL. The rows with 2147483647 guard sums such as start + length, which don't fit into 32
    // bits. RIGHT gives NULL for more characters than there are, unlike LEFT, which gives the
    // whole text. REPLACE doesn't search the text it has put in, or 'a' WITH 'xa' would never end.
    // OCCURS counts matches that don't overlap: 'aaaa' holds 'aa' twice, not three times. REPEAT
    // of a NULL text is NULL however large the count.
    Check({
        {"UPPER(Name)", "Name=Smith", "SMITH"},
        {"LOWER(Name)", "", "NULL"},
        {"SUBSTRING('abcdef' FROM 0 FOR 2)", "", "ab"},
        {"SUBSTRING('abcdef' FROM 3)", "", "cdef"},
        {"SUBSTRING('abc' FROM 5)", "", "NULL"},
        {"SUBSTRING('abc' FROM 2 FOR -1)", "", "NULL"},
        {"SUBSTRING(Name FROM Nr FOR Nr)", "Name=abc;Nr=2147483647", "NULL"},
        {"LEFT('abc' FOR 5)", "", "abc"},
        {"LEFT('abc' FOR Nr)", "Nr=2147483647", "abc"},
        {"LEFT('abc' FOR Nr)", "Nr=-1", "NULL"},
        {"RIGHT('abc' FOR 2)", "", "bc"},
        {"RIGHT('abc' FOR 5)", "", "NULL"},
        {"REPEAT('ab' FOR 3)", "", "ababab"},
        {"REPEAT('ab' FOR Nr)", "Nr=-3", "NULL"},
        {"REPEAT(Name FOR Nr)", "Nr=2147483647", "NULL"},
        {"REPLACE('a' WITH 'xa' IN 'aba')", "", "xabxa"},
        {"REPLACE('an' WITH '' IN 'banana')", "", "ba"},
        {"REPLACE('a' WITH '' IN 'aa')", "", "NULL"},
        {"REPLACE('' WITH 'x' IN 'banana')", "", "banana"},
        {"TRIM(BOTH 'x' FROM 'xxaxx')", "", "a"},
        {"TRIM(LEADING 'x' FROM 'xxaxx')", "", "axx"},
        {"TRIM(TRAILING 'x' FROM 'xxaxx')", "", "xxa"},
        {"ALLTRIM('   ')", "", "NULL"},
        {"RTRIM(Code) + '.'", "Code=a  ", "a."},
        {"POS('b' IN 'abcb')", "", "2"},
        {"POS('b' IN Name)", "", "0"},
        {"OCCURS('aa' IN 'aaaa')", "", "2"},
        {"LENGTH(Name)", "", "0"},
        {"LENGTH(Notes)", "Notes=four", "4"},
    });
    // ü becomes Ü (\xDC), while ß (\xDF) stays, as the code page has no capital form of it.
    Check({{"UPPER(Name)", "Name=gr\xFC\xDF", "GR\xDC\xDF"}}, German);
}

TEST(Evaluation, RepeatRefusesWhatCannotFit) {
    try {
        // The result would need 2 * 2147483647 = 4294967294 characters, more than a signed 32-bit
        // size can hold. The request has to end in the engine's out-of-memory error, not in a size
        // that has wrapped around.
        Evaluate("REPEAT('ab' FOR Nr)", "Nr=2147483647");
        FAIL();
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.ErrorCode, KARTEI_OSENOMEM);
    }
}

TEST(Evaluation, DateFunctions) {
    // Each row holds one part of a date, a time and a timestamp. Parts that a type doesn't have
    // are 0. Weeks follow ISO 8601 and start on Monday: 2021-01-03 is a Sunday, so it is day 7 and
    // still in week 53 of 2020, while Monday 2019-12-30 is already in week 1 of 2020.
    const struct {
        const char* Part;
        const char *Of0101, *OfTime, *OfTimestamp;
    } rows[] = {
        {"YEAR", "2021", "0", "2019"}, {"MONTH", "1", "0", "12"},
        {"DAY", "3", "0", "30"},       {"WEEK", "53", "0", "1"},
        {"DAYOFWEEK", "7", "0", "1"},  {"DAYOFYEAR", "3", "0", "364"},
        {"HOUR", "0", "7", "23"},      {"MINUTE", "0", "5", "59"},
        {"SECOND", "0", "9", "58"},    {"MSECOND", "0", "250", "999"},
    };
    const char* const values = "Born=2021-01-03;Start=07:05:09.250;Stamp=2019-12-30 23:59:58.999";
    for (const auto& row : rows) {
        SCOPED_TRACE(row.Part);
        const std::string start = "EXTRACT(" + std::string(row.Part) + " FROM ";
        EXPECT_EQ(Evaluate(start + "Born)", values), row.Of0101);
        EXPECT_EQ(Evaluate(start + "Start)", values), row.OfTime);
        EXPECT_EQ(Evaluate(start + "Stamp)", values), row.OfTimestamp);
        // Without values Stamp is NULL, and so is each part of it, not 0.
        EXPECT_EQ(Evaluate(start + "Stamp)"), "NULL");
    }
    // The FROMMSECS functions give what is left after the larger units are taken out. 90061001 is
    // one day, one hour, one minute, one second and one millisecond, so each of them yields 1. A
    // year counts as 365 days: 63158400001 is 731 days and 1 ms, which leaves 1 day after 2 years.
    // The limit 86401000 is one day and one second. A GUID has 38 characters with its hyphens and
    // braces.
    Check({
        {"EXTRACT(WEEK FROM '2021-01-10')", "", "1"},
        {"EXTRACT(WEEK FROM '2021-01-11')", "", "2"},
        {"EXTRACT(WEEK FROM '2024-12-30')", "", "1"},
        {"EXTRACT(DAYOFYEAR FROM '2024-12-31')", "", "366"},
        {"YEARSFROMMSECS(Big)", "Big=63158400001", "2"}, // 2 years, 1 day, 1 ms
        {"DAYSFROMMSECS(Big)", "Big=63158400001", "1"},
        {"HOURSFROMMSECS(Nr)", "Nr=90061001", "1"},
        {"MINSFROMMSECS(Nr)", "Nr=90061001", "1"},
        {"SECSFROMMSECS(Nr)", "Nr=-90061001", "-1"},
        {"MSECSFROMMSECS(Nr)", "Nr=90061001", "1"},
        {"MSECSFROMMSECS(Nr)", "", "NULL"},
        {"CURRENT_TIMESTAMP - CURRENT_DATE < 86401000", "", "True"},
        {"LENGTH(CURRENT_GUID)", "", "38"},
    });
}

TEST(Evaluation, NumberFunctions) {
    // Halves are rounded away from zero. 1.125 is exact in binary and becomes 1.13, but 1.005 is
    // stored slightly below its decimal value and becomes 1. Decimals keep their two places, so
    // 12.35 TO 1 is 12.40. The -2 stands in parentheses because ROUND takes no sign directly
    // there. CEIL must not take Big through a double, which would turn 9223372036854775807 into
    // 9223372036854775808. The smallest integers have no positive counterpart, so ABS leaves them
    // as they are. Results that are undefined or too large, such as LOG(0) or FLOOR(1E300), are
    // NULL.
    Check({
        {"ABS(Nr)", "Nr=-2147483648", "-2147483648"},
        {"ABS(Small)", "Small=-5", "5"},
        {"ABS(Big)", "Big=-9223372036854775808", "-9223372036854775808"},
        {"ABS(Fee)", "Fee=-1.25", "1.25"},
        {"ROUND(Weight TO 2)", "Weight=1.125", "1.13"},
        {"ROUND(Weight TO 2)", "Weight=-1.125", "-1.13"},
        {"ROUND(Weight TO 2)", "Weight=1.005", "1"},
        {"ROUND(Weight)", "Weight=2.5", "3"},
        {"ROUND(Weight TO 20)", "Weight=0.1", "0.1"},
        {"ROUND(Weight TO 20)", "Weight=12345.678", "12345.678"},
        {"ROUND(Weight TO (-2))", "Weight=1250", "1300"},
        {"ROUND(Nr TO 1)", "Nr=15", "15"},
        {"ROUND(Fee TO 1)", "Fee=12.35", "12.40"},
        {"TRUNCATE(Fee TO 1)", "Fee=12.39", "12.30"},
        {"TRUNC(Weight TO 2)", "Weight=-1.239", "-1.23"},
        {"TRUNC(Weight)", "", "NULL"},
        {"CEILING(Weight)", "Weight=4000000000.5", "4000000001"},
        {"FLOOR(Weight)", "Weight=-0.5", "-1"},
        {"FLOOR(Weight)", "Weight=1E300", "NULL"},
        {"FLOOR(Fee)", "Fee=-1.25", "-2"},
        {"CEIL(Big)", "Big=9223372036854775807", "9223372036854775807"},
        {"SIGN(Fee)", "Fee=-1.25", "-1"},
        {"SQRT(16)", "", "4"},
        {"LOG(0)", "", "NULL"},
        {"ACOS(2)", "", "NULL"},
        {"EXP(1000)", "", "NULL"},
        {"COT(0)", "", "NULL"},
        {"LOG10(1000)", "", "3"},
        {"POWER(2 TO 10)", "", "1024"},
        {"POWER(2 TO Nr)", "", "NULL"},
        {"DEGREES(PI())", "", "180"},
        {"ROUND(ATAN2(1, -1) TO 4)", "", "2.3562"},
        {"RAND(RANGE 1)", "", "0"},
        {"RAND() < 1", "", "True"},
    });
    // These two raise an error, unlike LOG(0) or ACOS(2), which give NULL.
    for (const char* text : {"SQRT(-1)", "POWER(0 TO -1)"}) {
        try {
            Evaluate(text);
            ADD_FAILURE() << text;
        } catch (const EKarteiEngineError& e) {
            EXPECT_EQ(e.ErrorCode, KARTEI_SQLPARSE);
            // Compares only the first four characters, "SQRT" or "POWE", to see that the message
            // begins with the function.
            EXPECT_EQ(e.Names.Message.substr(0, 4), std::string(text).substr(0, 4));
        }
    }
}

TEST(Evaluation, ChoosesAndConverts) {
    // A condition has to look at all bits of a number: 65536 has 16 low bits of zero and still
    // chooses 'yes'. Casts to smaller integers keep the low bits, so 70000 becomes 70000 - 65536 =
    // 4464, and floats lose their fraction towards zero. Text that can't be converted, such as the
    // 30th of February, gives NULL. A number cast to MEMO becomes its digits, "65", not the
    // character with that code. A time cast to a timestamp falls on the current day, so 00:01 is
    // 60000 ms after CURRENT_DATE.
    Check({
        {"IF(Active THEN 1 ELSE 2.5)", "Active=True", "1"},
        {"IF(Nr THEN 'yes' ELSE 'no')", "Nr=65536", "yes"},
        {"IFNULL(Name THEN 'none' ELSE Name)", "", "none"},
        {"IFNULL(Name, 'none', Name)", "Name=x", "x"},
        {"COALESCE(Name, Code)", "", "NULL"},
        {"COALESCE(Name, Notes)", "Notes=text", "text"},
        {"NULLIF(Nr, 3)", "Nr=3", "NULL"},
        {"NULLIF(Small, Nr)", "Small=-5;Nr=4", "-5"},
        {"CASE Nr WHEN 1 THEN 'one' WHEN 2 THEN 'two' ELSE 'many' END", "Nr=2", "two"},
        {"CASE Nr WHEN 1 THEN 'one' WHEN 2 THEN 'two' ELSE 'many' END", "Nr=3", "many"},
        {"CASE WHEN Nr = 1 THEN 'one' END", "Nr=3", "NULL"},
        {"CAST('2024-02-30' AS DATE)", "", "NULL"},
        {"CAST(Nr AS SMALLINT)", "Nr=70000", "4464"},
        {"CAST(Nr AS WORD)", "Nr=-1", "65535"},
        {"CAST(Weight AS INTEGER)", "Weight=-2.7", "-2"},
        {"CAST(Nr AS BOOLEAN) = TRUE", "Nr=5", "True"},
        {"CAST('abc' AS INTEGER)", "", "NULL"},
        {"CAST(Notes AS VARCHAR(4))", "Notes=longer", "long"},
        {"CAST(Name AS MEMO)", "Name=abc", "abc"},
        {"CAST(Nr AS MEMO)", "Nr=65", "65"},
        {"CAST(Start AS TIMESTAMP) - CURRENT_DATE", "Start=00:01", "60000"},
    });
}

TEST(Evaluation, ValuesOfOneRecordDoNotAffectTheNext) {
    // Values of one record must not affect the next one.
    const TKarteiExprTokenPtr tree = ParseValue("IF(Nr MOD Small THEN Name ELSE Code)");
    // The order of the rows matters, as they share one tree. The second makes the condition NULL,
    // which chooses ELSE. The third needs that NULL cleared again, as 3 MOD 2 is 1, and then has a
    // NULL Name. The last needs the NULL of the result cleared and must show nothing of the longer
    // "abcdef".
    for (const TCase& c : {TCase{"", "Nr=3;Small=2;Name=abcdef", "abcdef"},
                           {"", "Nr=3;Small=0;Name=abcdef;Code=x", "x"},
                           {"", "Nr=3;Small=2", "NULL"},
                           {"", "Nr=3;Small=2;Name=a", "a"}}) {
        EvaluateFor(*tree, c.Values);
        EXPECT_EQ(ValueText(*tree), c.Expected) << c.Values;
    }
}

TEST(Evaluation, ColumnsWithoutASourceAreAnError) {
    const TKarteiExprTokenPtr tree = ParseValue("Nr = 1");
    try {
        // The last argument supplies the column values. Without it, the column has to raise an
        // error and not count as NULL.
        EvaluateExprTokens(*tree, nullptr, 0, nullptr);
        FAIL();
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.ErrorCode, KARTEI_SQLPARSE);
        EXPECT_EQ(e.Names.Message, "Internal error: Column \"Nr\" specified illegally");
    }
}

// Plays both the table behind a text search and the query behind a sub-select. Trees refer to it
// by plain pointers, so it has to outlive their evaluation.
class TTestSource : public TKarteiExprDataSource, public TKarteiSubSelectSource {
public:
    bool TextSearch(int, std::string_view, std::string_view words, std::string_view text) override {
        return text.find(words) != std::string_view::npos;
    }
    int TextOccurs(int, std::string_view, std::string_view, std::string_view text) override {
        return static_cast<int>(text.size());
    }
    int GetLastAutoIncID() override { return 17; }

    TKarteiSubSelectSource& AddSubSelect() override { return *this; }
    void ParseSubSelect(TKarteiExprParser&) override {}
    bool BuildSubSelectFilter(TKarteiExprToken& condition) override {
        // Reads the left operand of IN, which has to hold its value before the filter is built. It
        // is read as a 32-bit integer, so the operand has to be of that type. Only 5 is found.
        return condition.ArgumentExpTokens[0]->Value.Get<std::int32_t>() == 5;
    }
};

TEST(Evaluation, GetsValuesFromTablesAndQueries) {
    TTestSource source;
    const TKarteiExprTokenPtr search = ParseValue("TEXTSEARCH('red' IN Notes)");
    EvaluateFor(*search, "Notes=red wine");
    EXPECT_EQ(ValueText(*search), "False"); // there is no table to search
    // A text search finds its table through the column argument, which is argument 1 after the
    // words to search for.
    search->ArgumentExpTokens[1]->DataSource = &source;
    EvaluateFor(*search, "Notes=red wine");
    EXPECT_EQ(ValueText(*search), "True");

    const TKarteiExprTokenPtr lastID = ParseValue("LASTAUTOINC('Team')");
    // LASTAUTOINC has no column, so the source belongs to the function's own token.
    lastID->DataSource = &source;
    EvaluateFor(*lastID, "");
    EXPECT_EQ(ValueText(*lastID), "17");

    const TKarteiExprTokenPtr in = ParseValue("Nr IN (5)");
    // The tree is parsed as a plain list and then changed into a sub-select, so the test needs no
    // query parser. The query hangs on argument 1, where the list began.
    in->TokenOperator = eoSUBIN;
    in->ArgumentExpTokens[1]->SourceObject = &source;
    EvaluateFor(*in, "Nr=5");
    EXPECT_EQ(ValueText(*in), "True");
    in->TokenOperator = eoNOTSUBIN;
    EvaluateFor(*in, "Nr=5");
    EXPECT_EQ(ValueText(*in), "False");
    in->ArgumentExpTokens[1]->SourceObject = nullptr; // as in a tree that came from a client
    EXPECT_THROW(EvaluateFor(*in, "Nr=5"), EKarteiEngineError);
}

// Is the global function host as long as it lives. Only one should exist at a time, because the
// destructor sets the host to null and doesn't bring back an earlier one.
class TTestFunctions : public TKarteiFunctionHost {
public:
    TTestFunctions() { SetFunctionHost(this); }
    ~TTestFunctions() override { SetFunctionHost(nullptr); }

    const TKarteiFunctionDefinition*
    GetFunctionDefinitionByName(std::string_view name) const override {
        return SameName(name, FDefinition.FunctionName) ? &FDefinition : nullptr;
    }
    std::vector<std::uint8_t> CustomFunction(std::string_view functionName,
                                             std::span<const TKarteiFieldDefinition> params,
                                             const std::uint8_t* record,
                                             const TKarteiParamBlobs& blobs, int, int) override {
        Calls += std::string(functionName) + "(";
        for (const auto& param : params) {
            // A parameter's slot begins with a byte that is 0 for NULL; the value follows it.
            // Texts end with a zero, so they can be read as C strings.
            const std::uint8_t* slot = record + param.Offset;
            Calls += param.FieldName.Str() + (slot[0] ? "=" : " NULL");
            if (slot[0] && param.DataType == dtString)
                Calls += reinterpret_cast<const char*>(slot + 1);
            // The bytes of a Blob arrive outside the record. Index 0 is enough, as these calls
            // have at most one Blob.
            if (slot[0] && param.DataType == dtBlob) Calls += std::to_string(blobs[0].size());
            Calls += ";";
        }
        Calls += ")";
        // Thrown after the call is written down, so a test can see the parameters of a call that
        // failed.
        if (Fails) throw std::runtime_error("no");
        return {'o', 'k', 0};
    }

    std::string Calls;
    bool Fails = false;

private:
    TKarteiFunctionDefinition FDefinition{
        "Club", dtString, subNone, {{dtString, subNone}, {dtString, subNone}}};
};

TEST(Evaluation, CallsRegisteredFunctions) {
    // Has to exist before ParseValue, or the parser doesn't know Club as a function.
    TTestFunctions functions;
    const TKarteiExprTokenPtr tree = ParseValue("Club(Name, 'a  ')");
    EvaluateFor(*tree, "Name=   ");
    // Trailing spaces are cut from parameters: 'a  ' arrives as "a", and a Name of spaces only as
    // NULL. The parameter names are made from the column, or from "Param" for a constant, and the
    // position.
    EXPECT_EQ(functions.Calls, "CLUB(_Name_1 NULL;Param_2=a;)");
    EXPECT_EQ(ValueText(*tree), "ok");

    functions.Calls.clear();
    functions.Fails = true;
    EvaluateFor(*tree, "Name=" + std::string(600, 'x'));
    // A text of 600 characters is passed as a Blob, with its terminator 601 bytes, although the
    // parameter is declared as a string.
    EXPECT_EQ(functions.Calls, "CLUB(_Name_1=601;Param_2=a;)");
    // An exception from the function gives NULL and doesn't end the evaluation.
    EXPECT_EQ(ValueText(*tree), "NULL");
}

} // namespace
} // namespace kartei
